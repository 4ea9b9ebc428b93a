/*
 * Takes the dot product of the input with each row of a matrix, and returns either these
 * components or the input minus the rows weighted by them. basis() supplies the rows, directly
 * from a float matrix or from an expanded copy of a quantised one, which is kept from call to
 * call.
 */
#include "featurevector/operators/projection_map.h"

#include "kernel/basic/dot_product.h"
#include "kernel/runtime/object_class.h"
#include "tensor/compact_mat.h"
#include "tensor/float_mat.h"

KBS_CLASS(qop_PrjVecMap, qop_ProjectionMap);
KBS_CLASS(qqc_PrjVecMap, qop_ProjectionMap);

const kts_FloatVecArr& qop_ProjectionMap::basis() const {
  if (const auto* matrix = kbs_maybe<kts_FloatMat>(subSpace.object.get())) return *matrix;
  const auto& quantised = subSpace.as<const kts_CompactMat>();
  // The kept copy is matched by the address of the matrix, not by its content.
  if (work_->quantised.get() != &quantised) {
    krt_require(quantised.height >= 0 && quantised.height <= quantised.vecArr.size());
    // Cleared first, so that an expansion that stops halfway isn't taken for a complete one later.
    work_->quantised = nullptr;
    work_->expanded.setSize(quantised.height);
    for (int32_t i = 0; i < quantised.height; ++i)
      work_->expanded[i].copy(quantised.vecArr.elementAs<kbs_Object>(i));
    work_->quantised = subSpace.object;
  }
  return work_->expanded;
}

void qop_ProjectionMap::map(const kts_FloatVec& in, kts_FloatVec& out) const {
  const kts_FloatVecArr& rows = basis();
  for (const kts_FloatVec& row : rows)
    krt_require(intoSubSpace ? row.size() <= in.size() : row.size() == in.size());

  kts_FloatVec& components = work_->components;
  components.setSize(rows.size());
  kbs_dotProducts(rows.size(), components.data(), [&](int32_t i) {
    return kbs_FloatPair{rows[i].data(), in.data(), rows[i].size()};
  });

  if (intoSubSpace) {
    out = components;
  } else {
    out = in;
    // All components come from the unreduced input. With the row (1, 0) stored twice, (3, 4) has
    // components 3 and 3 and leaves (-3, 4).
    for (int32_t k = 0; k < rows.size(); ++k) {
      const float component = components[k];
      for (int32_t i = 0; i < out.size(); ++i) out[i] -= rows[k][i] * component;
    }
  }
  out += adjVec;
}

void qop_ProjectionMap::fields(kbs_FieldIo& io) {
  // Drops the expanded rows, which belong to the matrix that is about to be replaced.
  if (io.reading()) work_.reset();
  const int32_t version = io.bareVersion(101);
  io("sub space =      ", subSpace);
  io("into sub space = ", intoSubSpace);
  io("adj vec =        ", adjVec);
  // Version 100 has one more field, which must be read past and may only hold -1.
  if (version == 100) {
    int32_t subSpaceDim = -1;
    io("sub space dim = ", subSpaceDim);
    krt_require(subSpaceDim == -1);
  }
}
