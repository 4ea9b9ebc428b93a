// Cuts a face out of its picture into a standard patch. The reference graph is centred in the patch
// and scaled to the reference distance; the picture is warped so that the face's landmarks fall on
// it. One object serves one call at a time.
#pragma once

#include "detector/image_trafo.h"
#include "detector/ref_distance.h"
#include "image/byte_image.h"
#include "kernel/basic/number_arrs.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"

class qlf_PatchImageTrafo : public kbs_ObjectImpl<qlf_PatchImageTrafo, qde_ImageTrafo> {
 public:
  qlf_PatchImageTrafo() = default;
  qlf_PatchImageTrafo(const kgp_SpatialGraph& refGraphA, bool fullWarpA, int32_t widthA,
                      int32_t heightA, const qde_RefDistance& refDistanceA,
                      const kts_Float2DVec& offsetA);

  kbs_ObjectRef refGraph;   // a kgp_SpatialGraph
  kbs_ObjectRef nodeIdMap;  // a kbs_IntArr of pairs: the ids of nodes that mirror each other
  // Mirrors faces with a negative pan; needs the node id map. A face that shares fewer than three
  // nodes with the reference graph cannot be mirrored and stays as it is.
  bool enforcePositivePan = false;
  bool depthFit = true;   // turns the reference to the face's tilt and pan
  bool fullWarp = false;  // puts every landmark on its place, not only the face as a whole
  int32_t width = -1;     // -1: the target keeps its own
  int32_t height = -1;
  qde_RefDistance refDistance;
  kts_Float2DVec offset;  // of the reference's centre from the patch's
  bool histEqualization = false;

  // True for grey images. `transform` also takes two chroma images, unless fullWarp is set.
  bool canTransform(const kbs_ClassId& sourceClass, const kbs_ClassId& targetClass) const override;
  bool canPlace(const kgp_SpatialGraph& graph) const override;
  using qde_ImageTrafo::transform;
  void transform(const kim_Image& source, const kgp_SpatialGraph& graph, kim_Image& target,
                 kgp_SpatialGraph* targetGraph) override;

  // Left and right nodes exchange their positions, by the node id map. A node without its partner
  // takes over the partner's id.
  void exchangeSides(kgp_SpatialGraph& graph) const;

  void fields(kbs_FieldIo& io);

 private:
  struct Layout;
  struct Work {
    kbs_ByteArr warpBuffer;
    kim_ByteImage shrunk;
  };

  void exchangeIds(kgp_SpatialGraph& graph) const;
  kgp_SpatialGraph facingPositivePan(const kgp_SpatialGraph& graph) const;
  kgp_SpatialGraph centredReference() const;
  Layout layOut(const kgp_SpatialGraph& face, const kim_Image& target) const;
  void warpAffinely(const kim_Image& source, const Layout& layout, kim_Image& target,
                    kgp_SpatialGraph& face);
  void warpFully(const kim_ByteImage& source, const Layout& layout, kim_ByteImage& target,
                 kgp_SpatialGraph& face, bool moveFace);

  kbs_Scratch<Work> work_;
};
