// The two tables of qlf_ChannelDetector, in the form in which people write them:
//
//   feature table:
//   "frontal" = ( "pre.txt", "main.txt" change: "clip stages = 2;" )
//   end_of_table
//   channel table:
//   "frontal": ( "reference;", "mirrorhor;", "roll 90;" )
//   end_of_table
//
// A row of the first becomes a kbs_ObjectList of its name (a kbs_StringObj) and its features; a row
// of the second a kbs_StringListObj of the name and the instructions.
#pragma once

#include "kernel/basic/object_list.h"
#include "stagedfeature/feature/feature.h"

// Each replaces the rows. False, and nothing is read, when no such table follows.
bool qlf_readFeatureTable(ksm_InStream& in, kbs_ObjectList& rows);
bool qlf_readChannelTable(ksm_InStream& in, kbs_ObjectList& rows);

// The first row of that name; fatal when there is none.
kbs_ObjectList& qlf_featureRow(kbs_ObjectList& rows, const krt_String& name);

// The feature itself for "reference;", otherwise a changed clone. An instruction without a final
// ";" changes nothing.
krt_TmplPtr<qlf_Feature> qlf_deriveChannel(qlf_Feature& feature, const krt_String& instruction);
