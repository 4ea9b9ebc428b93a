#include <iterator>
#include <utility>

#include "kernel/runtime/module_inits.h"
#include "kernel/runtime/module_table.h"

static constexpr kbs_ClassRow rows[] = {
    KBS_NAME_ROW(0x401000, qfr_NoClass, qfr_NoClass),
    KBS_ROW(0x401001, qfr_QdeFaceFinder, kpi_Module),
    KBS_NAME_ROW(0x401002, qfr_BckImgMDC, kpi_Module),
    KBS_NAME_ROW(0x401003, qfr_DifImgMDC, kpi_Module),
    KBS_NAME_ROW(0x401004, qfr_LinearLightCor, kpi_Module),
    KBS_NAME_ROW(0x401005, qfr_ObjectSizeFilter, kpi_Module),
    KBS_ROW(0x401006, qfr_SivCue, kvc_Cue),
    KBS_NAME_ROW(0x401007, qfr_PoiMarker, kpi_Module),
    KBS_NAME_ROW(0x401008, qfr_IdCueCollectionRelator, kvc_CueCollectionRelator),
    KBS_NAME_ROW(0x401009, qfr_Identifier, qfr_NoClass),
    KBS_NAME_ROW(0x40100a, qfr_Verifier, qfr_NoClass),
    KBS_ROW(0x40100b, qfr_FacadeGraphCreator, kpi_Module),
    KBS_ROW(0x40100c, qfr_QbfLandmarker, kpi_Module),
    KBS_ROW(0x40100d, qfr_QdeLandmarker, kpi_Module),
    KBS_NAME_ROW(0x40100e, qfr_InterlaceMotionCor, kpi_Module),
    KBS_ROW(0x40100f, qfr_FaceFinder, kpi_Module),
    KBS_NAME_ROW(0x401010, qfr_ExperimentalConverter, kpi_Module),
    KBS_NAME_ROW(0x401011, qfr_DispCueArrThrIndexRelator, kvc_DispSimRelator),
    KBS_NAME_ROW(0x401012, qfr_RangePoiScanner, kpi_Module),
    KBS_NAME_ROW(0x401013, qfr_AbsFocusSpcCueImg, kvc_CueImage),
    KBS_NAME_ROW(0x401014, qfr_AbsPyrFocusSpcCueImg, kvc_CueImage),
    KBS_ROW(0x401015, qfr_Converter, kpi_Module),
    KBS_ROW(0x401016, qfr_LiveCheckModule, kpi_Module),
    KBS_ROW(0x401017, qfr_GroupCue, kvc_CueCollection),
    KBS_ROW(0x401018, qfr_GroupRelator, kvc_Relator),
    KBS_NAME_ROW(0x401019, qfr_CpsCue, kvc_CueCollection),
    KBS_NAME_ROW(0x40101a, qfr_CscCue, kvc_CueCollection),
    KBS_NAME_ROW(0x40101b, qfr_ExperimentalCue, kvc_Cue),
    KBS_NAME_ROW(0x40101c, qfr_ExperimentalRelator, kvc_Relator),
    KBS_ROW(0x40101d, qfr_FusedConverter, kpi_Module),
    KBS_ROW(0x40101e, qfr_FusedCue, kvc_Cue),
    KBS_ROW(0x40101f, qfr_FusedRelator, kvc_Relator),
    KBS_ROW(0x401020, qfr_QualityFilter, kpi_Module),
    KBS_NAME_ROW(0x401021, qfr_FeatureVectorCreator, kbs_Object),
    KBS_ROW(0x401022, qfr_GaborFeatureVectorCreator, qfr_FeatureVectorCreator),
    KBS_ROW(0x401023, qfr_DirectFeatureVectorCreator, qfr_FeatureVectorCreator),
    KBS_ROW(0x401024, qfr_FeatureVectorCreatorArr, qfr_FeatureVectorCreator),
    KBS_ROW(0x401025, qfr_HighResFeatureVectorCreator, qfr_FeatureVectorCreator),
    KBS_ROW(0x401026, qfr_AdvancedConverter, kpi_Module),
    KBS_NAME_ROW(0x401027, qfr_CascadeRelator, kvc_Relator),
    KBS_NAME_ROW(0x401028, qfr_FermiRelator, kvc_Relator),
    KBS_NAME_ROW(0x401029, qfr_DummyRelator, kvc_Relator),
    KBS_ROW(0x40102a, qfr_ScalarMapRelator, kvc_Relator),
    KBS_NAME_ROW(0x40102b, qfr_ConfCue, kvc_Cue),
    KBS_NAME_ROW(0x40102c, qfr_ConfConverter, kpi_Module),
    KBS_NAME_ROW(0x40102d, qfr_DistanceRelator, kvc_Relator),
    KBS_ROW(0x40102e, qfr_QbfFaceFinder, kpi_Module),
    KBS_NAME_ROW(0x40102f, qfr_MirrorConverter, kpi_Module),
    KBS_NAME_ROW(0x401030, qfr_MirrorCue, kvc_Cue),
    KBS_ROW(0x401031, qfr_SowGrowClusterRelator, kvc_Relator),
    KBS_ROW(0x401032, qfr_AdvancedSowGrowRelator, kvc_Relator),
    KBS_ROW(0x401033, qfr_MultiPoseFaceDetector, kpi_Module),
    KBS_ROW(0x401034, qfr_SowGrowClusterer, kvc_Clusterer),
    KBS_ROW(0x401035, qfr_StdClusterRelator, kvc_ClusterRelator),
    KBS_ROW(0x401036, qfr_FrontRelator, kvc_Relator),
    KBS_ROW(0x401037, qfr_GradPhaseFeatureVectorCreator, qfr_FeatureVectorCreator),
    KBS_ROW(0x401038, qfr_SowGrowStampClusterer, kvc_Clusterer),
};
static constinit kbs_ClassId descriptors[std::size(rows)];
static constinit kbs_ModuleTable table(rows, descriptors);

kbs_Object* qfr_createObject(uint32_t classId) { return table.create(classId); }

void qfr_registerModule() { table.registerModule(qfr_createObject); }

void qfr_initModule() {
  static bool started = false;
  if (std::exchange(started, true)) return;
  qbs_init();
  qfs_initModule();
  qde_initModule();
  kpi_init();
  krf_initModule();
  qbf_initModule();
  qpf_initModule();
  qfr_registerModule();
}
