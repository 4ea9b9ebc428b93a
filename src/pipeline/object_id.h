// The keys of a record's items. Model files name them; records store the numbers.
#pragma once

#include "kernel/basic/enum_names.h"

enum kpi_ObjectId : int32_t {
  kpi_UNUSED = 0xb000,  // no item: fatal where one is made
  kpi_MAIN_BYTE_IMAGE,  // kim_ByteImage
  kpi_MAIN_UV_IMAGE,    // kim_UVByteImage, the colours of the grey image
  kpi_MAIN_IMAGE_INFO,  // kim_ImageInfo
  kpi_MAIN_ROI_MAP,
  kpi_MAIN_SPATIAL_GRAPH,  // kgp_SpatialGraph, the landmarks
  kpi_MAIN_PLAIN_GRAPH,
  kpi_MAIN_POI_CLUSTER,
  kpi_USER_DATA,  // kbs_ByteArr
  kpi_USER1,
  kpi_USER2,
  kpi_USER3,
  kpi_MAIN_CUE,
  kpi_AUDIO_BUFFER,
  kpi_IMAGE_TAG,  // kbs_StringObj
  kpi_MUG_SHOT,
  kpi_MAIN_VISUAL_CUE,   // a kvc_Cue, mostly a kvc_IdCue: the template
  kpi_IMAGE_ID,          // kbs_IntObj
  kpi_CONFIDENCE,        // kbs_FloatObj
  kpi_ACQUISITION_TIME,  // kbs_DoubleObj, seconds
  kpi_GRAPH_LIST,        // kbs_ObjectList
  kpi_POSE_INFO,         // a kbs_FloatArr that begins with the three pose angles
  kpi_CLASS_INFO,        // kbs_ObjectSet of a kbs_FloatObj for each class type
  kpi_TRACK_ID,          // kbs_IntObj
  kpi_PRE_CUE,           // a kvc_PreCue
  kpi_CLASS_TYPE,        // kbs_IntObj
  kpi_CLASS_VALUE,       // kbs_FloatObj
  kpi_AGE,               // kbs_FloatObj

  kpi_TEMPORARY_TYPES = 0xb200,  // what follows is neither written nor copied
  kpi_TEMP_IMAGE,
  kpi_ALPHA_MASK,
  kpi_SEGM_IMAGE,
  kpi_TEMP_IMAGE_INFO,
  kpi_IMAGE_TRAFO_OBJ_LIST,
  kpi_IMAGE_TRAFO_DCR_OBJ_LIST,
  kpi_SPATIAL_GRAPH_OBJ_LIST,
  kpi_TEMP_SPATIAL_GRAPH,
  kpi_AUX1_PLAIN_GRAPH,
  kpi_AUX2_PLAIN_GRAPH,
  kpi_AUX1_SPATIAL_GRAPH,
  kpi_AUX2_SPATIAL_GRAPH,
  kpi_MAIN_JET_ARR,
  kpi_MAIN_COM_RESULT,
  kpi_MODALITY_LIST,
  kpi_MAIN_ROI,  // kts_FloatRectObj
  kpi_TEMP_POI_CLUSTER,
  kpi_MAIN_CONF_ARR,
  kpi_TEMP_CONF_ARR,
  kpi_MAIN_SIZE_ARR,
  kpi_TEMP_SIZE_ARR,
  kpi_MAIN_IMAGE_TRAFO_DCR,
  kpi_TEMP_ALT,
  kpi_SCALED_BYTE_IMAGE,
  kpi_SCALED_SPATIAL_GRAPH,
  kpi_SCALED_POI_CLUSTER,
  kpi_SCALE_ALT,
  kpi_MAIN_CUE_TRAFO,
  kpi_MAIN_CUE_IMAGE,
  kpi_FACADE_IMAGE,
  kpi_FACADE_GRAPH,         // kgp_SpatialGraph, what the application sees
  kpi_FACADE_BOUNDING_BOX,  // kts_FloatRect, likewise
  kpi_GABOR_CUE_DATA,
  kpi_MAIN_CUE_GRAPH,
  kpi_PROPERTY_LIST,
  kpi_DISP_COR_DATA,
};

extern const kbs_EnumNames kpi_objectIdNames;  // for the stream forms of classes

// Fatal for an id without a name and for a text that names none.
const char* kpi_objectIdName(int32_t id);
int32_t kpi_objectIdFromName(const char* name);
// Text: the name as a bare word. Binary: the number, unchecked.
ksm_OutStream& kpi_writeObjectId(ksm_OutStream& out, int32_t id);
ksm_InStream& kpi_readObjectId(ksm_InStream& in, int32_t& id);
