/*
 * Ties the kernel numbers to their names through one table, which serves both directions: writing
 * looks up the name of a number, reading the number of a name.
 */
#include "geometry/rbf_type.h"

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

static constexpr kbs_EnumName rows[] = {
    {kge_RBF_IDENTITY, "kge_RBF_IDENTITY"},
    {kge_RBF_LINEAR, "kge_RBF_LINEAR"},
    {kge_RBF_THIN_PLATE_SPLINE, "kge_RBF_THIN_PLATE_SPLINE"},
    {kge_RBF_GAUSSIAN, "kge_RBF_GAUSSIAN"},
    {kge_RBF_GAUSSIAN_AUTO, "kge_RBF_GAUSSIAN_AUTO"},
    {kge_RBF_GAUSSIAN_AUTO_LOCAL, "kge_RBF_GAUSSIAN_AUTO_LOCAL"},
    {kge_RBF_TRANS_FUNC, "kge_RBF_TRANS_FUNC"},
    {kge_RBF_ONE_SIDE_CUBIC_SPLINE, "kge_RBF_ONE_SIDE_CUBIC_SPLINE"},
    {kge_RBF_HAIRY, "kge_RBF_HAIRY"},
    {kge_RBF_HAIRY_AUTO, "kge_RBF_HAIRY_AUTO"},
    {kge_RBF_HAIRY_AUTO_LOCAL, "kge_RBF_HAIRY_AUTO_LOCAL"},
};
// Initialised at compile time, so that static objects of other sources can use it whatever the
// order of their construction.
constinit const kbs_EnumNames kge_rbfTypeNames(rows);

ksm_OutStream& kge_writeRBFType(ksm_OutStream& out, int32_t type) {
  out.writeText(kge_rbfTypeNames.name(type));
  return out;
}

// Takes one whole word, so the name must not run into the text after it.
ksm_InStream& kge_readRBFType(ksm_InStream& in, int32_t& type) {
  krt_String word;
  word.readWord(in);
  type = kge_rbfTypeNames.value(word.c_str());
  return in;
}

kbs_String kge_rbfTypeName(int32_t type) { return kge_rbfTypeNames.name(type); }
