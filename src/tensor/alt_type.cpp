/*
 * Translates alignment types to their names and back, for text streams. Writing and reading share
 * one table, so what is written can be read again.
 */
#include "tensor/alt_type.h"

// These words are what streams contain: after renaming one, text written earlier no longer
// matches.
static constexpr kbs_EnumName names[] = {
    {kts_IDENTITY, "kts_IDENTITY"},
    {kts_TRANS, "kts_TRANS"},
    {kts_TRANS_SCALE, "kts_TRANS_SCALE"},
    {kts_RIGID, "kts_RIGID"},
    {kts_LINEAR, "kts_LINEAR"},
    {kts_TRANS_SCALE_XYZ, "kts_TRANS_SCALE_XYZ"},
    {kts_RIGID_MIRROR, "kts_RIGID_MIRROR"},
    {kts_RIGID_L2, "kts_RIGID_L2"},
    {kts_RIGID_MIRROR_L2, "kts_RIGID_MIRROR_L2"},
};
constinit const kbs_EnumNames kts_altTypeNames(names);

kbs_String kts_altTypeName(int32_t type) { return kbs_String(kts_altTypeNames.name(type)); }

ksm_OutStream& kts_writeAltType(ksm_OutStream& out, int32_t type) {
  return kts_altTypeName(type).writeText(out);
}

ksm_InStream& kts_readAltType(ksm_InStream& in, int32_t& type) {
  kbs_String word;
  word.readWord(in);
  type = kts_altTypeNames.value(word.c_str());
  return in;
}
