/*
 * Gives the module's classes their ids and enters them, each with its base class, in the table
 * from which objects are created by id. kgc_initModule is the way in: it initialises the two
 * modules this one builds on, then registers the table, and does so once however often it is
 * called. Registration hands over kgc_createObject, which leads back into the same table.
 */
#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

// The ids run on without a gap from 0x16000. They also appear in templates: kgc_JetTemplate
// accepts only 0x16020 and 0x16022, the rows of kgc_APhCompactCueArr and kgc_APhReducedCueArr, so
// these two must keep their numbers.
static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x16000, kgc_NoClass, kgc_NoClass),
    KBS_ROW(0x16001, kgc_GaborParam, kbs_Object),
    KBS_ROW(0x16002, kgc_SpcTrafo, kbs_Object),
    KBS_ROW(0x16003, kgc_FrqTrafo, kbs_Object),
    KBS_ROW(0x16004, kgc_SpcKernel, kbs_Object),
    KBS_ROW(0x16005, kgc_FrqKernel, kbs_Object),
    KBS_ROW(0x16006, kgc_AbsCue, kvc_Cue),
    KBS_ROW(0x16007, kgc_APhCue, kvc_Cue),
    KBS_ROW(0x16008, kgc_AbsHomCueArr, kvc_CueCollection),
    KBS_ROW(0x16009, kgc_APhHomCueArr, kvc_CueCollection),
    KBS_ROW(0x1600a, kgc_AbsHomCueImg, kvc_CueImage),
    KBS_ROW(0x1600b, kgc_APhHomCueImg, kvc_CueImage),
    KBS_ROW(0x1600c, kgc_AbsPyrCueImg, kvc_CueImage),
    KBS_ROW(0x1600d, kgc_APhPyrCueImg, kvc_CueImage),
    KBS_ROW(0x1600e, kgc_APhSpcCueImg, kvc_CueImage),
    KBS_ROW(0x1600f, kgc_AbsHomTrf, kvc_Trafo),
    KBS_ROW(0x16010, kgc_APhHomTrf, kvc_Trafo),
    KBS_ROW(0x16011, kgc_AbsPyrTrf, kvc_Trafo),
    KBS_ROW(0x16012, kgc_APhPyrTrf, kvc_Trafo),
    KBS_ROW(0x16013, kgc_APhSpcTrf, kvc_Trafo),
    KBS_ROW(0x16014, kgc_AbsNetCue, kvc_Cue),
    KBS_ROW(0x16015, kgc_AbsNetCueArr, kvc_CueCollection),
    KBS_ROW(0x16016, kgc_AbsNetGraph, kvc_CueGraph),
    KBS_ROW(0x16017, kgc_APhBunchCue, kgc_APhHomCueArr),
    KBS_ROW(0x16018, kgc_APhBunchCueArr, kvc_CueCollection),
    KBS_ROW(0x16019, kgc_APhBunchGraph, kvc_CueGraph),
    KBS_ROW(0x1601a, kgc_DispGraphImageRelator, kvc_GraphImageRelator),
    KBS_ROW(0x1601b, kgc_DispCueArrThrRelator, kvc_DispSimRelator),
    KBS_ROW(0x1601c, kgc_DispCueArrThrWgtRelator, kvc_DispSimRelator),
    KBS_ROW(0x1601d, kgc_NetIntegrator, kvc_Integrator),
    KBS_ROW(0x1601e, kgc_TrainDataParam, kbs_Object),
    KBS_ROW(0x1601f, kgc_NetGraphTrainParam, kvc_GraphTrainParam),
    KBS_ROW(0x16020, kgc_APhCompactCueArr, kvc_CueCollection),
    KBS_ROW(0x16021, kgc_APhCompactCueArrRelator, kvc_Relator),
    KBS_ROW(0x16022, kgc_APhReducedCueArr, kvc_CueCollection),
};
// Sized by the rows, so that a new row brings its descriptor with it. Being constinit, both
// objects exist before any dynamic initialiser runs.
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* kgc_createObject(uint32_t classId) { return table.create(classId); }

void kgc_registerModule() { table.registerModule(kgc_createObject); }

void kgc_initModule() {
  static bool started = false;
  // The flag is set before the calls below, so a call that comes back here while they run returns
  // at once.
  if (std::exchange(started, true)) return;
  // Many rows name kvc_ classes as their bases, and the network classes work on a knn_Net.
  kvc_initModule();
  knn_initModule();
  kgc_registerModule();
}
