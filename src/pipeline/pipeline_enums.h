// The choices that model files make for processing modules. A class streams one with its names:
// io("action type = ", actionType, kpi_actionTypeNames).
//
// The functions write and read one alone: in text its name as a bare word, in binary the number,
// unchecked. Values and words without a match are fatal.
#pragma once

#include "kernel/basic/enum_names.h"

// How a module list handles a record.
enum kpi_ListMode : int32_t {
  kpi_SEQUENTIAL_PROCESSING = 1,
  kpi_SELECT_HIGHEST_CONFIDENCE = 2,
  kpi_SELECT_FIRST_APPROVAL = 3,
  kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT = 4,
};
extern const kbs_EnumNames kpi_listModeNames;
ksm_OutStream& kpi_writeListMode(ksm_OutStream& out, int32_t mode);
ksm_InStream& kpi_readListMode(ksm_InStream& in, int32_t& mode);

// What a converter does when its work seems done or its input is missing.
enum kpi_ActionType : int32_t { kpi_WAIVE = 1, kpi_ENFORCE = 2, kpi_FALLBACK = 3 };
extern const kbs_EnumNames kpi_actionTypeNames;
ksm_OutStream& kpi_writeActionType(ksm_OutStream& out, int32_t type);
ksm_InStream& kpi_readActionType(ksm_InStream& in, int32_t& type);

// The part of an image that a converter works on.
enum kpi_SectionType : int32_t {
  kpi_SMOOTH_GRAPH_BOUNDING_BOX = 1,
  kpi_GRAPH_BOUNDING_BOX = 2,
  kpi_BOUNDING_BOX = 3,
  kpi_WHOLE_IMAGE = 4,
  kpi_BOUNDING_POLYGON = 5,
  kpi_POI_BOUNDING_BOX = 6,
};
extern const kbs_EnumNames kpi_sectionTypeNames;
ksm_OutStream& kpi_writeSectionType(ksm_OutStream& out, int32_t type);
ksm_InStream& kpi_readSectionType(ksm_InStream& in, int32_t& type);
const char* kpi_sectionTypeName(int32_t type);

enum kpi_MomentumMode : int32_t { kpi_STD_MOMENTUM = 1, kpi_FLX_MOMENTUM = 2 };
extern const kbs_EnumNames kpi_momentumModeNames;
ksm_OutStream& kpi_writeMomentumMode(ksm_OutStream& out, int32_t mode);
ksm_InStream& kpi_readMomentumMode(ksm_InStream& in, int32_t& mode);

enum kpi_PoseEstMode : int32_t { kpi_LINEAR_RANSAC = 1 };
extern const kbs_EnumNames kpi_poseEstModeNames;
ksm_OutStream& kpi_writePoseEstMode(ksm_OutStream& out, int32_t mode);
ksm_InStream& kpi_readPoseEstMode(ksm_InStream& in, int32_t& mode);

enum kpi_GraphInsertMode : int32_t {
  kpi_REPLACE_GRAPH = 1,
  kpi_COND_REPLACE_GRAPH = 2,
  kpi_INSERT_INTO_GRAPH = 3,
  kpi_ADD_TO_LIST = 4,
  kpi_REPOSITION_GRAPH = 5,
};
extern const kbs_EnumNames kpi_graphInsertModeNames;
ksm_OutStream& kpi_writeGraphInsertMode(ksm_OutStream& out, int32_t mode);
const char* kpi_graphInsertModeName(int32_t mode);

enum kpi_ScanMode : int32_t {
  kpi_SCAN_DETECT = 0,
  kpi_SCAN_JET_NET = 1,
  kpi_SCAN_JET_NET_ARR = 2,
  kpi_SCAN_JET = 3,
  kpi_SCAN_JET_ARR = 4,
  kpi_SCAN_JET_NET_GRAPH = 5,
  kpi_SCAN_JET_NET_GRAPH_ARR = 6,
  kpi_SCAN_JET_GRAPH = 7,
  kpi_SCAN_JET_GRAPH_MATCH = 8,
  kpi_SCAN_JET_GRAPH_ARR = 9,
  kpi_SCAN_JET_GRAPH_MATCH_ARR = 10,
  kpi_SCAN_CUE = 11,
  kpi_SCAN_CUE_ARR = 12,
  kpi_SCAN_CUE_GRAPH = 13,
  kpi_SCAN_CUE_GRAPH_ARR = 14,
  kpi_SCAN_CUE_GRAPH_MATCH = 15,
  kpi_SCAN_CUE_GRAPH_MATCH_ARR = 16,
};
extern const kbs_EnumNames kpi_scanModeNames;
ksm_OutStream& kpi_writeScanMode(ksm_OutStream& out, int32_t mode);
const char* kpi_scanModeName(int32_t mode);
