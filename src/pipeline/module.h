// One step of processing: a finder, a landmarker, a converter, a template maker, or a list of them.
// `in` takes a record and does the work, `out` hands it back with the results.
//
// A module works on a record that shares the caller's items, so what it finds lands there. It
// approves the record (dcr().setApproved) when it found what it looks for; modules that process
// approved records only let others pass.
//
// A new module derives through kbs_ObjectImpl, overrides inProcess and lists its parameters in
// `fields`. Its operator= copies the parameters, not the record; the compiler's own will do. If it
// needs landmarks and may process records that aren't approved, its inProcess begins with
// kpi_hasNoFace (no_face.h).
#pragma once

#include <cstdint>

#include "graphics/graphics.h"
#include "pipeline/common_dcr.h"

class kbs_ObjectList;

enum kpi_ModuleKind : int32_t {
  kpi_DATA_SOURCE = 1,
  kpi_DATA_SINK = 2,
  kpi_DATA_PROCESS = 3,
  kpi_DATA_CONTAINER = 4,
};

class kpi_Module : public kbs_ObjectImpl<kpi_Module, kbs_Object> {
 public:
  kpi_Module() = default;
  kpi_Module(const kpi_Module& other) : kpi_Module() { *this = other; }
  kpi_Module& operator=(const kpi_Module& other);  // neither the record nor the owner

  int32_t moduleId = 0;             // not interpreted here
  bool processApprovedOnly = true;  // lets other records pass unchanged
  krt_TmplPtr<kbs_Object> auxiliaryRef;
  kpi_Module* owner = nullptr;  // the list that holds this module

  virtual kpi_Module& in(const kpi_CommonDCR& record);
  // Takes back the approval afterwards, so an `out` that finds nothing new gives an unapproved
  // record.
  virtual kpi_CommonDCR out();
  virtual kpi_CommonDCR& dcr() { return record_; }
  virtual bool approved() { return dcr().approved(); }
  virtual int32_t moduleKind() const { return kpi_DATA_PROCESS; }
  virtual void reset() {}  // forgets what was carried over from earlier pictures
  // Drops the faces that wait to be handed out. A module that runs others passes it on to them.
  virtual void forgetFaces() {}

  // Takes over the other module's parameters.
  void assign(const kpi_Module& other) { copy(other); }

  // Where to draw what the module sees, if anywhere.
  const kgr_GraphicsPtr& sharedRef() const { return sharedRef_; }
  virtual void setSharedRef(const kgr_GraphicsPtr& target) { sharedRef_ = target; }

  // Commands by name, for settings that an application changes. What the argument points to and
  // what the result means is up to the command; one that nobody knows is fatal.
  virtual bool canExecute(const krt_String& command) const;
  virtual std::intptr_t execute(const krt_String& command, const void* argument);
  virtual krt_TmplPtr<kbs_Object> executeWithObjects(const krt_String& command,
                                                     kbs_ObjectList& arguments);

  // An object that the lists around this module offer under a name, or null.
  virtual krt_TmplPtr<kbs_Object> findSharedItem(const kbs_String& name) const;

  krt_TmplPtr<kpi_Module> cloneModule() const;

  void fields(kbs_FieldIo& io);

 protected:
  virtual void inProcess() {}   // the work, on dcr()
  virtual void outProcess() {}  // puts results into dcr() before `out` hands it over

  void endComment(kbs_FieldIo& io) const;  // the last text line of most modules

  kpi_CommonDCR record_;

 private:
  void readMasks(kbs_FieldIo& io);

  kgr_GraphicsPtr sharedRef_;
};
