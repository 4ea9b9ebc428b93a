/*
 * Compares the class tables built into the library with a list of names written down by hand. The
 * first test walks each table by id, checks the name and the base found there, and looks the name
 * up again to arrive at the same id; it also checks that the table starts and ends where the list
 * does. The second test asks for classes by name and checks which of them descend from which,
 * mainly across tables. Nothing here creates an object, so only the registered descriptions are
 * tested.
 */
#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "kernel/runtime/class_id.h"

namespace {

// Matches a four-character prefix followed by "NoClass", such as kim_NoClass: 4 + 7 = 11
// characters. The length is tested first, because substr(4) throws for a name shorter than four
// characters.
bool isPlaceholder(const std::string& name) {
  return name.size() == 11 && name.substr(4) == "NoClass";
}

// The classes of each table in the order of their ids, which count up from the table's first id.
// Model files and templates store the ids, so a name keeps its place and a new one goes to the end.
constexpr struct {
  // In the first table the placeholder has id 0, kbs_AbsPhaseArr 1 and kbs_BoolArr 2. Gaps count
  // as well: "removed" holds 19 there, which is why kbs_Reserved20 comes out as 20. Taking a
  // "removed" entry out of the list would shift the expected id of each name behind it by one.
  uint32_t firstId;  // of the placeholder; the first name has the next one
  // Names are separated by white space, and line breaks mean nothing, so a list can be wrapped
  // freely. An entry "removed" or one ending in NoClass stands for a place without a usable class.
  // An empty string describes a table that has its placeholder and nothing more, as the one at
  // 0x400000.
  const char* names;
} tables[] = {
    {0x0, R"(
      kbs_AbsPhaseArr kbs_BoolArr kbs_ByteArr kbs_Command kbs_ComplexArr kbs_DoubleArr
      kbs_FloatArr kbs_FloatArrArr kbs_FloatArrArrArr kbs_IntArr kbs_Object kbs_RGBByteArr
      kbs_ShortArr kbs_String kbs_Time kbs_IntAssoc kbs_DataCarrier kbs_WString removed
      kbs_Reserved20 kbs_ObjectList kbs_ObjectArr kbs_ObjectRef kbs_ObjectFRef kbs_FloatObj
      kbs_IntObj kbs_StringObj kbs_StringListObj kbs_BoolObj kbs_ObjectFList kbs_DoubleObj
      kbs_ObjectSet kbs_ObjectCollection kbs_CodeVersion kbs_Int64Arr kbs_StringArr kbs_Int64Obj
      kbs_Test)"},
    {0x1000, R"(
      kts_AbsPhaseVec removed kts_ComplexMat kts_ComplexVec kts_Double2DMat kts_Double2DVec
      kts_Double3DMat kts_Double3DVec kts_DoubleVec kts_Float2DMat kts_Float2DVec
      kts_Float2DVecArr kts_Float3DMat kts_Float3DMatArr kts_Float3DVec kts_Float3DVecArr
      kts_FloatMat kts_FloatPolygon kts_FloatRect kts_FloatVec kts_Int2DVec kts_Int2DVecArr
      kts_Int3DVec kts_Int3DVecArr kts_IntPolygon kts_IntRect kts_FloatAlt kts_Line
      kts_FloatVecArr kts_FloatRectObj kts_Float2DAlt kts_Float3DAlt kts_VectorMap2D
      kts_VectorMap3D kts_VectorMap kts_SparseMat kts_SparseAlt kts_CompactVec kts_CompactMat
      kts_CompactAlt kts_ScalarRelation kts_Normalizer kts_VectorMapArr kts_VectorMap2DArr
      kts_ScalarMap kts_VectorRelation kts_DoubleVecArr kts_DoubleMat kts_ScalarOperator)"},
    {0x2000, R"(
      kgr_Bitmap kgr_Bmp kgr_Tiff kgr_ImageGear kgr_Graphics kgr_LTRasterPro kgr_Pgm kgr_GDIPlus
      kgr_Ppm)"},
    {0x3000, R"(
      kge_Object2D kge_Cluster2D removed kge_BallCluster2D kge_Object3D kge_Cluster3D removed
      removed removed removed kge_RBFMap3D kge_Cluster3DArr kge_Cluster2DArr kge_RBFMap2D)"},
    {0x4000, R"(
      kim_AbsPhaseImage kim_AbsPhsImgArr kim_BackgrSuppr kim_NoClass kim_ByteImage kim_Camera
      kim_CmplImgArr kim_ComplexImage kim_FloatImage kim_FltImgArr kim_HistEqualization kim_Image
      kim_ImageInfo removed kim_ImgPtrArr kim_IntImage kim_NoClass kim_PyramidalImage
      kim_RGBByteImage removed kim_SegmLCByteImage kim_ShortImage kim_StereoImage kim_NoClass
      kim_ToneDownBckSpp kim_UVByteImage kim_NoClass kim_BoundaryExtractor kim_Sep2DConvolution
      kim_ImageVecMap)"},
    {0x7000, R"(
      kgp_BunchGraph kgp_BunchNode kgp_Edge kgp_Graph kgp_JetGraph kgp_JetNode kgp_ObjGraph
      kgp_ObjNode kgp_PlainGraph kgp_PlainGraphList kgp_PlainNode kgp_RawGraph kgp_RawNode
      kgp_SpatialGraph kgp_SpatialNode kgp_JetNetGraph kgp_JetNetNode kgp_SpatialMap
      kgp_VectorMap2DCreator kgp_GraphMetric kgp_StdGraphMetric kgp_GraphMerger)"},
    {0xb000, R"(
      kpi_BckSupCnv kpi_CommonDCR kpi_CopyCnv kpi_CrpRszCnv kpi_DataChannel removed removed
      removed kpi_GeneralModule kpi_VisualCueCnv kpi_HstEquCnv removed removed kpi_Landmarker
      kpi_Module kpi_ModuleList kpi_MotionCor kpi_PlnGrpCnv kpi_PosCorCnv kpi_PoseEst
      kpi_RFObjectFinder kpi_SpcGrpCnv kpi_StatusCnv removed kpi_VideoSource
      kpi_AdvancedLandmarker kpi_MPEGSource kpi_PoiScanner kpi_AltCnv kpi_LocalMarker
      kpi_AdvancedPoiScanner kpi_MultiCueExtractor kpi_MotionCorState kpi_SharedItem
      kpi_SharedItemManager kpi_RFLandmarker kpi_DetectorTest)"},
    {0xc000, R"(
      kst_FloatPCAResult kst_Histogram kst_PCA kst_PCAResult kst_FloatLinEstResult
      kst_LinearEstimator kst_SvdEstimator kst_Kalman kst_KalmanReg kst_KalmanSeq kst_KalmanSRIF
      kst_LDA kst_ICA kst_SVM kst_SVMTrainParam kst_IdentityKernel kst_GaussianKernel
      kst_SVMTrainData kst_FermiKernel)"},
    {0xd000, R"(
      knn_Node knn_Layer knn_Net knn_LearnParam knn_MlpNode knn_MlpLayer knn_MlpNet
      knn_MlpLearnParam knn_FastMlpNet knn_TrainParam knn_ActivityScheme knn_BoostedClassifier
      knn_AdaBoostParam)"},
    {0x15000, R"(
      kvc_Cue kvc_CueImage kvc_Trafo kvc_Relator kvc_CueCollection kvc_CueGraph kvc_CueArr
      kvc_GraphImageRelator kvc_IdCue kvc_CueCollectionRelator kvc_DispSimRelator kvc_Integrator
      kvc_GraphTrainParam kvc_ScanDispGraphImageRelator kvc_FloatCue kvc_CompactCue
      kvc_CompactCueRelator kvc_ObjectCue kvc_ArrRelator kvc_ExtCue kvc_ExtRelator kvc_Clusterer
      kvc_ClusterRelator kvc_Searcher kvc_PreCue kvc_PreCueCreator)"},
    {0x16000, R"(
      kgc_GaborParam kgc_SpcTrafo kgc_FrqTrafo kgc_SpcKernel kgc_FrqKernel kgc_AbsCue kgc_APhCue
      kgc_AbsHomCueArr kgc_APhHomCueArr kgc_AbsHomCueImg kgc_APhHomCueImg kgc_AbsPyrCueImg
      kgc_APhPyrCueImg kgc_APhSpcCueImg kgc_AbsHomTrf kgc_APhHomTrf kgc_AbsPyrTrf kgc_APhPyrTrf
      kgc_APhSpcTrf kgc_AbsNetCue kgc_AbsNetCueArr kgc_AbsNetGraph kgc_APhBunchCue
      kgc_APhBunchCueArr kgc_APhBunchGraph kgc_DispGraphImageRelator kgc_DispCueArrThrRelator
      kgc_DispCueArrThrWgtRelator kgc_NetIntegrator kgc_TrainDataParam kgc_NetGraphTrainParam
      kgc_APhCompactCueArr kgc_APhCompactCueArrRelator kgc_APhReducedCueArr)"},
    {0x1f000, R"(
      krf_Feature krf_ScanFeature krf_CascadeFeature krf_ScanParam krf_LocalCascadeFeature
      krf_NoClass krf_DbfCentipede krf_SlantDetector krf_DbfSet krf_LocalFeatureSet
      krf_NodeFeature krf_TreeFeature krf_LocalTreeFeature)"},
    {0x400000, ""},
    {0x401000, R"(
      qfr_QdeFaceFinder qfr_BckImgMDC qfr_DifImgMDC qfr_LinearLightCor qfr_ObjectSizeFilter
      qfr_SivCue qfr_PoiMarker qfr_IdCueCollectionRelator qfr_Identifier qfr_Verifier
      qfr_FacadeGraphCreator qfr_QbfLandmarker qfr_QdeLandmarker qfr_InterlaceMotionCor
      qfr_FaceFinder qfr_ExperimentalConverter qfr_DispCueArrThrIndexRelator qfr_RangePoiScanner
      qfr_AbsFocusSpcCueImg qfr_AbsPyrFocusSpcCueImg qfr_Converter qfr_LiveCheckModule
      qfr_GroupCue qfr_GroupRelator qfr_CpsCue qfr_CscCue qfr_ExperimentalCue
      qfr_ExperimentalRelator qfr_FusedConverter qfr_FusedCue qfr_FusedRelator qfr_QualityFilter
      qfr_FeatureVectorCreator qfr_GaborFeatureVectorCreator qfr_DirectFeatureVectorCreator
      qfr_FeatureVectorCreatorArr qfr_HighResFeatureVectorCreator qfr_AdvancedConverter
      qfr_CascadeRelator qfr_FermiRelator qfr_DummyRelator qfr_ScalarMapRelator qfr_ConfCue
      qfr_ConfConverter qfr_DistanceRelator qfr_QbfFaceFinder qfr_MirrorConverter qfr_MirrorCue
      qfr_SowGrowClusterRelator qfr_AdvancedSowGrowRelator qfr_MultiPoseFaceDetector
      qfr_SowGrowClusterer qfr_StdClusterRelator qfr_FrontRelator
      qfr_GradPhaseFeatureVectorCreator qfr_SowGrowStampClusterer)"},
    {0x413000, R"(
      qfs_Projector qfs_ImageProjector qfs_PolarMap qfs_KernelMap qfs_LdpMap qfs_LocalMapArr
      qfs_IdentityMap qfs_SplitMap qfs_BiMap qfs_KernelScalarMap qfs_SubVecMap qfs_TransVecMap
      qfs_CascadeMap qfs_ScalarMapRelator qfs_LdcScalarMap qfs_Hist2DScalarMap qfs_SimNormer
      qfs_AvgSimNormer qfs_L1SimNormer qfs_L2SimNormer qfs_DummySimNormer qfs_MaxQSimNormer
      qfs_StdDevSimNormer qfs_SimNormerArr qfs_WindowSimNormer qfs_RelatorSimNormerArrRelator)"},
    {0x415000, R"(
      qfh_Converter qfh_DispRelator qfh_BinRelator qfh_BitCue qfh_BitPatch64 qfh_BitPatch32
      qfh_BitPatch16 qfh_PatchConverter qfh_BitPatch64Relator qfh_SivRelator qfh_AreaRelator
      qfh_RegionClassifier qfh_ClassifierCascade qfh_RFScalarMap qfh_BitImageCue
      qfh_BitImageConverter qfh_BitImageRelator qfh_AdvancedConverter qfh_TwinRelator qfh_TwinCue
      qfh_TwinConverter qfh_BitImgCue qfh_BitImgConverter qfh_BitImgRelator
      qfh_BitImgRigid32Relator qfh_TwinArrRelator qfh_TwinCue1Relator qfh_TwinCue2Relator
      qfh_BitVecArrCue qfh_BitVecArrCueRelator)"},
    {0x416000, R"(
      qbf_Scanner qbf_Feature qbf_Cascade qbf_BitParam qbf_Detector qbf_ScanDetector
      qbf_FullFeature qbf_Sequence qbf_L04Cpt6x6Ftr qbf_L04Cpt4x4Ftr qbf_L01Cpt4x4Ftr
      qbf_L01Sum2x2Ftr qbf_L01Raa2x2Ftr qbf_L01Roo2x2Ftr qbf_L01Rao2x2Ftr qbf_L00Tld1x1Ftr
      qbf_L01Tld1x1Ftr qbf_AdvancedLocalScanDetector qbf_LocalScanner qbf_Loose1x8Feature
      qbf_Loose2x4Feature qbf_L04Dns2x2Ftr qbf_CoverFeature qbf_I04Dns2x2Ftr qbf_I04Tld2x4Ftr
      qbf_I04Dns2x4Ftr qbf_L01Tld2x4Ftr qbf_L01Dns2x4Ftr qbf_L04Dns2x4Ftr qbf_W16Dns3x3Ftr
      qbf_L04Dns3x3Ftr qbf_L06Dns3x3Ftr qbf_W16Dns4x4Ftr qbf_L06Dns4x4Ftr qbf_L06DnsNx4x4Ftr
      qbf_LocalDetector qbf_LocalScanDetector qbf_LocalScanInfo qbf_L04Tld2x4Ftr)"},
    {0x41c000, R"(
      qpf_Feature qpf_Sequence qpf_LogisticFeature qpf_Sample qpf_Scanner qpf_ScanDetector
      qpf_PixelFeature qpf_NdpFeature qpf_RectFeature qpf_FourierFeature qpf_GlpFeature
      qpf_SatScanner qpf_SatDetector qpf_SatFeature qpf_RollEstimator qpf_LocalScanner
      qpf_LocalDetector qpf_CompactRectFeature qpf_PyramidSatFeature qpf_PoseFeature
      qpf_PyramidSatDetector qpf_EigenShapeMap)"},
    {0x41f000, R"(
      qde_Detector qde_DetInfo qde_DetInfoArr qde_LocalDetector qde_FacePose
      qde_LocalDetectorSequence qde_LocalDetectorPrlArr qde_LocalPoseDetector qde_PoseEstimator
      qde_LinearPoseEstimator qde_DetectorModule qde_BoxParam qde_Tracker qde_TrackerModule
      qde_TrackInfo qde_TrackInfoArr qde_ImageTrafo qde_RefDistance qde_StdGraphMerger)"},
    {0x423000, R"(
      qqc_Converter qqc_Cue qqc_Relator qqc_Quantizer qqc_VecMapArrChnVecMap
      qqc_VecMapPrlArrVecMap qqc_SubVecMap qqc_PrjVecMap qqc_L2NormVecMap qqc_PairAvgVecMap
      qqc_AddVecMap qqc_ScaleVecMap qqc_IdentityVecMap qqc_Fd2AbsVecMap)"},
    {0x424000, R"(
      qgc_Classifier qgc_RectGenderFeature qgc_GaborGenderFeature qgc_LogLossGaborFeature
      qgc_QclClassifier)"},
    {0x425000, R"(
      qlf_Feature qlf_Patch qlf_Opinion qlf_Sequence qlf_PatchSize qlf_CompactRectData
      qlf_CompactRectFeature qlf_CompactQuadData qlf_CompactQuadFeature qlf_CompactWaveData
      qlf_CompactWaveFeature qlf_Specs qlf_ChannelDetector qlf_AngleMap qlf_LocalDetector
      qlf_ChannelArr qlf_AdvancedDetector qlf_BinClassifier qlf_BinSymClassifier qlf_MclRegSclMap
      qlf_PatchImageTrafo qlf_MultiClassifier qlf_SingleLocalDetector qlf_Branch qlf_Tree)"},
    {0x426000, "qcs_Exhaustive"},
    {0x427000, R"(
      qcf_RectData qcf_QuadData qcf_WaveData qcf_Patch qcf_Opinion qcf_Feature qcf_Sequence
      qcf_Specs qcf_RectFeature qcf_QuadFeature qcf_WaveFeature qcf_PatchSize qcf_ChannelArr
      qcf_AngleMap qcf_PatchBuf qcf_PrecisionDetector qcf_Image3C)"},
    {0x428000, R"(
      qfv_CueInfo qfv_CueModel qfv_CueInfoList qfv_CueModelFvc qfv_SymCueModel qfv_CompactFvc
      qfv_Gabor qfv_AdvancedFvc qfv_PatchFvc qfv_ImageTrafoFixedPatchFvc)"},
    {0x429000, R"(
      qtr_Flow qtr_Filter qtr_StdTracker qtr_ScalarFilter qtr_KalmanScalarFilter qtr_RigidFilter
      qtr_GaborFlow qtr_Corrector qtr_Revisor qtr_ScanRevisor qtr_Range qtr_Track qtr_MultiTracker
      qtr_StdTrack qtr_RigidPlanarFilter)"},
    {0x42a000, R"(
      qcl_BinClassifier qcl_BinClassifierModule qcl_MultiClassifier qcl_MultiClassifierModule
      qcl_Switch qcl_BinSwitch)"},
    {0x42b000, R"(
      qpt_SclPreCue qpt_SclPreCueCreator qpt_JpvParam qpt_Jpv qpt_JpvPreCue qpt_JpvPreCueCreator)"},
    {0x42c000, R"(
      qop_VecMapArrChnVecMap qop_SubVecMap qop_CubVecMap qop_SquVecMap qop_LinInterpSclOp
      qop_LogitSclOp qop_VecMapPrlArrVecMap qop_PrjVecMap qop_L2NormVecMap qop_PairAvgVecMap
      qop_AddVecMap qop_ScaleVecMap qop_IdentityVecMap qop_Fd2AbsVecMap qop_Fourier32ImgVecMap)"},
};

TEST(ModuleTables, EveryClassIsKnownByIdAndByName) {
  for (const auto& table : tables) {
    // Starts on the placeholder and is raised before each lookup. For the table at 0x2000 this
    // makes kgr_Bitmap 0x2001 and, as the ninth name, kgr_Ppm 0x2009; the id after that, 0x200a,
    // must then be unknown.
    uint32_t id = table.firstId;
    // The first id of a table does not count as a class. This differs from the NoClass entries
    // further inside a table, such as 0x4004, which must be accepted as ids below.
    EXPECT_FALSE(kbs_isClassId(id));
    std::istringstream names(table.names);
    for (std::string name; names >> name;) {
      // An assertion and not an expectation: the lines below take the description for this id and
      // use it, so the test stops at the first id that is unknown. The tables after it are then
      // not looked at in that run.
      ASSERT_TRUE(kbs_isClassId(++id)) << name;
      const kbs_ClassId& classId = kbs_classById(id);
      // Holds for "removed" and NoClass entries too, so a library table must carry these very
      // words in such places. A name inserted in the middle of a library table shows up here as a
      // mismatch at its own place and at the places after it, up to the end of the list.
      EXPECT_EQ(classId.name, name) << "Files store the id 0x" << std::hex << id;
      // Tests both directions. A class whose base name is a placeholder must have no base pointer,
      // and one that names a real base must have the pointer set. A base that was named but not
      // linked up therefore fails here, as does a pointer beside a placeholder name.
      EXPECT_EQ(classId.base == nullptr, isPlaceholder(classId.baseName)) << name;
      // These words cannot lead back to a single id: "removed" occurs in several tables, and
      // kim_NoClass alone stands four times in the table at 0x4000. The checks by id above have
      // already covered them.
      if (name == "removed" || isPlaceholder(name)) continue;
      // Starts at 0, which is the first table's placeholder and never the id of a listed name. If
      // the lookup fails and writes nothing, the comparison below fails as well instead of reading
      // an undefined value.
      uint32_t found = 0;
      EXPECT_TRUE(kbs_isClassName(classId.name, &found)) << name;
      // Closes the circle from id to name and back to id. Two classes with the same name could not
      // both pass, since the lookup gives one id for a name.
      EXPECT_EQ(found, id) << name;
    }
    // Catches a class that was added to the library's table but not to the list. The message is
    // built only when the check fails, that is when the id does exist, so asking for the class by
    // id + 1 is in order there. The remedy is to add the new name at the end of its list.
    EXPECT_FALSE(kbs_isClassId(id + 1))
        << kbs_classById(id + 1).name << " has no place in the table";
  }
}

TEST(ModuleTables, BasesReachAcrossModules) {
  // Classes are given by name, so that rows from many modules need no headers of their own. The
  // rows with false matter as much as the others: an isKindOf that always agreed would pass
  // without them. They also show that a similar name proves nothing, as qbf_ScanDetector is a
  // qde_Detector while qbf_LocalScanDetector is not.
  const struct {
    const char* name;
    const char* base;
    bool kindOf;
  } cases[] = {
      {"kts_FloatMat", "kts_VectorMap", true},
      {"kpi_CommonDCR", "kbs_DataCarrier", true},
      {"kgc_APhBunchCue", "kvc_Cue", true},
      {"kst_SVM", "kts_ScalarMap", true},
      {"qbf_ScanDetector", "qde_Detector", true},
      {"qbf_LocalScanDetector", "qde_Detector", false},
      {"qfv_AdvancedFvc", "qfr_FeatureVectorCreator", true},
      {"qfr_FusedCue", "kvc_Cue", true},
      {"qfr_FusedCue", "kpi_Module", false},
      {"kbs_String", "kbs_Object", false},
  };
  for (const auto& c : cases) {
    // The question is put to the derived class, with the possible base as argument; swapping the
    // two would ask the opposite. For a row such as qfr_FusedCue and kvc_Cue the answer depends on
    // base links that lead from one table into another, here from 0x401000 to 0x15000.
    EXPECT_EQ(kbs_classByName(c.name).isKindOf(kbs_classByName(c.base)), c.kindOf)
        << c.name << " and " << c.base;
  }
}

}  // namespace
