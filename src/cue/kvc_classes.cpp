/*
 * Lists the module's classes, each with its id and its base, and sets up the table that creates
 * objects by id. Initialising the module first starts the two modules named in kvc_initModule and
 * then registers the table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The ids rise by one per row from 0x15000, so kvc_FloatCue with 0x1500f is in row 15.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x15000, kvc_NoClass, kvc_NoClass),
    KBS_NAME_ROW(0x15001, kvc_Cue, kbs_Object),
    KBS_NAME_ROW(0x15002, kvc_CueImage, kvc_Cue),
    KBS_NAME_ROW(0x15003, kvc_Trafo, kbs_Object),
    KBS_ROW(0x15004, kvc_Relator, kbs_Object),
    KBS_NAME_ROW(0x15005, kvc_CueCollection, kvc_Cue),
    KBS_ROW(0x15006, kvc_CueGraph, kvc_Cue),
    KBS_ROW(0x15007, kvc_CueArr, kvc_CueCollection),
    KBS_ROW(0x15008, kvc_GraphImageRelator, kvc_Relator),
    KBS_ROW(0x15009, kvc_IdCue, kvc_Cue),
    KBS_ROW(0x1500a, kvc_CueCollectionRelator, kvc_Relator),
    KBS_ROW(0x1500b, kvc_DispSimRelator, kvc_Relator),
    KBS_NAME_ROW(0x1500c, kvc_Integrator, kbs_Object),
    KBS_NAME_ROW(0x1500d, kvc_GraphTrainParam, kbs_Object),
    KBS_ROW(0x1500e, kvc_ScanDispGraphImageRelator, kvc_GraphImageRelator),
    KBS_ROW(0x1500f, kvc_FloatCue, kvc_Cue),
    KBS_ROW(0x15010, kvc_CompactCue, kvc_Cue),
    KBS_ROW(0x15011, kvc_CompactCueRelator, kvc_Relator),
    KBS_ROW(0x15012, kvc_ObjectCue, kvc_Cue),
    KBS_ROW(0x15013, kvc_ArrRelator, kbs_Object),
    KBS_ROW(0x15014, kvc_ExtCue, kvc_Cue),
    KBS_ROW(0x15015, kvc_ExtRelator, kvc_Relator),
    KBS_NAME_ROW(0x15016, kvc_Clusterer, kbs_Object),
    KBS_NAME_ROW(0x15017, kvc_ClusterRelator, kbs_Object),
    KBS_NAME_ROW(0x15018, kvc_Searcher, kbs_Object),
    KBS_NAME_ROW(0x15019, kvc_PreCue, kbs_Object),
    KBS_NAME_ROW(0x1501a, kvc_PreCueCreator, kbs_Object),
};
// One descriptor per row. Both this array and the table are initialised statically, before any
// constructor that runs at startup.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kvc_createObject(uint32_t classId) { return table.create(classId); }

void kvc_registerModule() { table.registerModule(kvc_createObject); }

void kvc_initModule() {
  static bool started = false;
  // The flag is set before the other modules start, so a call that leads back here returns at
  // once.
  if (std::exchange(started, true)) return;
  kim_initModule();
  kgp_initModule();
  kvc_registerModule();
}
