// Helpers for the modules that make the template of a face.
#pragma once

#include "cue/cue.h"
#include "kernel/basic/scratch.h"
#include "pipeline/run_module.h"

// Makes the cue the record's template, inside a kvc_IdCue with the id of the picture.
void kpi_storeTemplate(kpi_CommonDCR& record, int32_t imageId, const krt_TmplPtr<kvc_Cue>& cue);
// The record's template without its kvc_IdCue; fatal when there is none.
const kvc_Cue& kpi_storedTemplate(const kpi_CommonDCR& record);
// Called once before several makers make a template together. Removes that of an earlier face and
// returns the picture's id, or 0 where a finder that found nothing left it without one.
int32_t kpi_startTemplate(kpi_CommonDCR& record);
// Runs a maker and returns a clone of the template that is in the record then, or nothing. A maker
// that lets the face pass leaves the template of the one before it.
kbs_ObjectRef kpi_templateBy(kpi_Module& maker, kpi_CommonDCR& record);

// Keeps doubtful and small faces from getting a template. A limit of -1 switches its test off.
struct qfh_FaceGate {
  float minEyeDistance = -1;
  float minConfidence = -1;

  // A record that isn't admitted loses its template, which may be that of an earlier face.
  bool admit(kpi_CommonDCR& record) const;
};

// A maker that answers "get template id" with the format id of its templates: as the address of an
// int32, or as a kbs_IntObj.
class qfr_TemplateMaker : public kpi_Module {
 public:
  static constexpr const char* getTemplateId = "get template id";

  virtual int32_t templateId() const = 0;

  bool canExecute(const krt_String& command) const override { return command == getTemplateId; }
  std::intptr_t execute(const krt_String& command, const void* argument) override;
  krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                             kbs_ObjectList& arguments) override;

 private:
  kbs_Scratch<int32_t> commandResult_;
};
