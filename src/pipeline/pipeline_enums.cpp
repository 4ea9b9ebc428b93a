#include "pipeline/pipeline_enums.h"

static constexpr kbs_EnumName listModeRows[] = {
    {kpi_SEQUENTIAL_PROCESSING, "kpi_SEQUENTIAL_PROCESSING"},
    {kpi_SEQUENTIAL_PROCESSING, "SequentialProcessing"},
    {kpi_SELECT_HIGHEST_CONFIDENCE, "kpi_SELECT_HIGHEST_CONFIDENCE"},
    {kpi_SELECT_HIGHEST_CONFIDENCE, "SelectHighestConfidence"},
    {kpi_SELECT_FIRST_APPROVAL, "kpi_SELECT_FIRST_APPROVAL"},
    {kpi_SELECT_FIRST_APPROVAL, "SelectFirstApproval"},
    {kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT,
     "kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT"},
    {kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT, "SelectHighestConfidenceMemoryEfficient"},
};
constinit const kbs_EnumNames kpi_listModeNames(listModeRows);

ksm_OutStream& kpi_writeListMode(ksm_OutStream& out, int32_t mode) {
  return kpi_listModeNames.write(out, mode);
}
ksm_InStream& kpi_readListMode(ksm_InStream& in, int32_t& mode) {
  return kpi_listModeNames.read(in, mode);
}

static constexpr kbs_EnumName actionTypeRows[] = {
    {kpi_WAIVE, "kpi_WAIVE"}, {kpi_WAIVE, "Waive"},           {kpi_ENFORCE, "kpi_ENFORCE"},
    {kpi_ENFORCE, "Enforce"}, {kpi_FALLBACK, "kpi_FALLBACK"}, {kpi_FALLBACK, "Fallback"},
};
constinit const kbs_EnumNames kpi_actionTypeNames(actionTypeRows);

ksm_OutStream& kpi_writeActionType(ksm_OutStream& out, int32_t type) {
  return kpi_actionTypeNames.write(out, type);
}
ksm_InStream& kpi_readActionType(ksm_InStream& in, int32_t& type) {
  return kpi_actionTypeNames.read(in, type);
}

static constexpr kbs_EnumName sectionTypeRows[] = {
    {kpi_SMOOTH_GRAPH_BOUNDING_BOX, "kpi_SMOOTH_GRAPH_BOUNDING_BOX"},
    {kpi_SMOOTH_GRAPH_BOUNDING_BOX, "SmoothGraphBoundingBox"},
    {kpi_GRAPH_BOUNDING_BOX, "kpi_GRAPH_BOUNDING_BOX"},
    {kpi_GRAPH_BOUNDING_BOX, "GraphBoundingBox"},
    {kpi_BOUNDING_BOX, "kpi_BOUNDING_BOX"},
    {kpi_BOUNDING_BOX, "BoundingBox"},
    {kpi_WHOLE_IMAGE, "kpi_WHOLE_IMAGE"},
    {kpi_WHOLE_IMAGE, "WholeImage"},
    {kpi_BOUNDING_POLYGON, "kpi_BOUNDING_POLYGON"},
    {kpi_BOUNDING_POLYGON, "BoundingPolygon"},
    {kpi_POI_BOUNDING_BOX, "kpi_POI_BOUNDING_BOX"},
    {kpi_POI_BOUNDING_BOX, "PoiBoundingBox"},
};
constinit const kbs_EnumNames kpi_sectionTypeNames(sectionTypeRows);

ksm_OutStream& kpi_writeSectionType(ksm_OutStream& out, int32_t type) {
  return kpi_sectionTypeNames.write(out, type);
}
ksm_InStream& kpi_readSectionType(ksm_InStream& in, int32_t& type) {
  return kpi_sectionTypeNames.read(in, type);
}
const char* kpi_sectionTypeName(int32_t type) { return kpi_sectionTypeNames.name(type); }

static constexpr kbs_EnumName momentumModeRows[] = {
    {kpi_STD_MOMENTUM, "kpi_STD_MOMENTUM"},
    {kpi_STD_MOMENTUM, "StdMomentum"},
    {kpi_FLX_MOMENTUM, "kpi_FLX_MOMENTUM"},
    {kpi_FLX_MOMENTUM, "FlxMomentum"},
};
constinit const kbs_EnumNames kpi_momentumModeNames(momentumModeRows);

ksm_OutStream& kpi_writeMomentumMode(ksm_OutStream& out, int32_t mode) {
  return kpi_momentumModeNames.write(out, mode);
}
ksm_InStream& kpi_readMomentumMode(ksm_InStream& in, int32_t& mode) {
  return kpi_momentumModeNames.read(in, mode);
}

static constexpr kbs_EnumName poseEstModeRows[] = {
    {kpi_LINEAR_RANSAC, "kpi_LINEAR_RANSAC"},
    {kpi_LINEAR_RANSAC, "LinearRansac"},
};
constinit const kbs_EnumNames kpi_poseEstModeNames(poseEstModeRows);

ksm_OutStream& kpi_writePoseEstMode(ksm_OutStream& out, int32_t mode) {
  return kpi_poseEstModeNames.write(out, mode);
}
ksm_InStream& kpi_readPoseEstMode(ksm_InStream& in, int32_t& mode) {
  return kpi_poseEstModeNames.read(in, mode);
}

static constexpr kbs_EnumName graphInsertModeRows[] = {
    {kpi_REPLACE_GRAPH, "kpi_REPLACE_GRAPH"},
    {kpi_COND_REPLACE_GRAPH, "kpi_COND_REPLACE_GRAPH"},
    {kpi_INSERT_INTO_GRAPH, "kpi_INSERT_INTO_GRAPH"},
    {kpi_ADD_TO_LIST, "kpi_ADD_TO_LIST"},
    {kpi_REPOSITION_GRAPH, "kpi_REPOSITION_GRAPH"},
};
constinit const kbs_EnumNames kpi_graphInsertModeNames(graphInsertModeRows);

ksm_OutStream& kpi_writeGraphInsertMode(ksm_OutStream& out, int32_t mode) {
  return kpi_graphInsertModeNames.write(out, mode);
}
const char* kpi_graphInsertModeName(int32_t mode) { return kpi_graphInsertModeNames.name(mode); }

static constexpr kbs_EnumName scanModeRows[] = {
    {kpi_SCAN_DETECT, "kpi_SCAN_DETECT"},
    {kpi_SCAN_JET_NET, "kpi_SCAN_JET_NET"},
    {kpi_SCAN_JET_NET_ARR, "kpi_SCAN_JET_NET_ARR"},
    {kpi_SCAN_JET, "kpi_SCAN_JET"},
    {kpi_SCAN_JET_ARR, "kpi_SCAN_JET_ARR"},
    {kpi_SCAN_JET_NET_GRAPH, "kpi_SCAN_JET_NET_GRAPH"},
    {kpi_SCAN_JET_NET_GRAPH_ARR, "kpi_SCAN_JET_NET_GRAPH_ARR"},
    {kpi_SCAN_JET_GRAPH, "kpi_SCAN_JET_GRAPH"},
    {kpi_SCAN_JET_GRAPH_MATCH, "kpi_SCAN_JET_GRAPH_MATCH"},
    {kpi_SCAN_JET_GRAPH_ARR, "kpi_SCAN_JET_GRAPH_ARR"},
    {kpi_SCAN_JET_GRAPH_MATCH_ARR, "kpi_SCAN_JET_GRAPH_MATCH_ARR"},
    {kpi_SCAN_CUE, "kpi_SCAN_CUE"},
    {kpi_SCAN_CUE_ARR, "kpi_SCAN_CUE_ARR"},
    {kpi_SCAN_CUE_GRAPH, "kpi_SCAN_CUE_GRAPH"},
    {kpi_SCAN_CUE_GRAPH_ARR, "kpi_SCAN_CUE_GRAPH_ARR"},
    {kpi_SCAN_CUE_GRAPH_MATCH, "kpi_SCAN_CUE_GRAPH_MATCH"},
    {kpi_SCAN_CUE_GRAPH_MATCH_ARR, "kpi_SCAN_CUE_GRAPH_MATCH_ARR"},
};
constinit const kbs_EnumNames kpi_scanModeNames(scanModeRows);

ksm_OutStream& kpi_writeScanMode(ksm_OutStream& out, int32_t mode) {
  return kpi_scanModeNames.write(out, mode);
}
const char* kpi_scanModeName(int32_t mode) { return kpi_scanModeNames.name(mode); }
