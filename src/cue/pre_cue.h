// What a template maker keeps of a face before it makes the template: a small picture, the
// landmarks and an id, so that a better maker can make the template anew.
#pragma once

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/object_impl.h"

class kgp_SpatialGraph;
class kim_ByteImage;
class kim_Image;
class kim_RGBByteImage;
class kim_SegmLCByteImage;
class kim_UVByteImage;

class kvc_PreCue : public kbs_ObjectImpl<kvc_PreCue, kbs_Object> {
 public:
  virtual int32_t binarySize() const;  // the bytes that write puts into a binary stream
  virtual int32_t id() const = 0;
  virtual int32_t width() const = 0;  // of the picture
  virtual int32_t height() const = 0;

  // A kind of pre-cue overrides the parts it has; asking for another is fatal.
  virtual bool hasGraph() const { return false; }
  virtual void graph(kgp_SpatialGraph& out) const;
  virtual bool hasImage() const { return false; }
  virtual void image(kim_ByteImage& out) const;
  virtual bool hasColor() const { return false; }
  virtual void uvImage(kim_UVByteImage& out) const;

  // Made from the parts. Say `using kvc_PreCue::image;` where you override the one above.
  virtual void image(kim_SegmLCByteImage& out) const;
  virtual void image(kim_RGBByteImage& out) const;
  virtual void image(kim_Image& out) const;  // by the class of `out`

  bool operator==(const kbs_Object& other) const override;
};

class kvc_PreCueCreator : public kbs_ObjectImpl<kvc_PreCueCreator, kbs_Object> {
 public:
  virtual kbs_ObjectRef create(const kim_Image& image, const kgp_SpatialGraph& graph,
                               int32_t id) const;
  virtual const kbs_ClassId& preCueClass() const = 0;
  // `out` is of that class.
  virtual void fill(const kim_Image& image, const kgp_SpatialGraph& graph, int32_t id,
                    kvc_PreCue& out) const = 0;

  bool operator==(const kbs_Object& other) const override;
};
