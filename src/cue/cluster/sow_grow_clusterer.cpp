#include "cue/cluster/sow_grow_clusterer.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(qfr_SowGrowClusterer, kvc_Clusterer);
KBS_CLASS(qfr_SowGrowStampClusterer, kvc_Clusterer);

static void settingsFields(kbs_FieldIo& io, qfr_SowGrowSettings& settings) {
  io.bareVersion(100);
  io("sim thr =                   ", settings.simThr);
  io("max sim thr =               ", settings.maxSimThr);
  io("fuse thr =                  ", settings.fuseThr);
  io("create clusters pairs cap = ", settings.createClustersPairsCap);
  io("assign clusters pairs cap = ", settings.assignClustersPairsCap);
}

void qfr_SowGrowClusterer::fields(kbs_FieldIo& io) { settingsFields(io, settings); }
void qfr_SowGrowStampClusterer::fields(kbs_FieldIo& io) { settingsFields(io, settings); }
