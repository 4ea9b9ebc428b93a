// The record that travels through the processing modules: a picture and everything that has been
// found out about it, one object under each id (object_id.h).
//
// Copying by constructor or operator= shares the items: whoever works on a copy works on the same
// objects. `copy`, `deepCopy` and `clone` make items of their own.
#pragma once

#include "kernel/basic/data_carrier.h"
#include "kernel/basic/object_set.h"
#include "pipeline/object_id.h"

class kim_Image;
class kim_ImageInfo;
class kts_FloatRect;
class kvc_PreCue;

// A status bit of every record; those without it are of an earlier form.
constexpr uint32_t kpi_CURRENT_FORMAT = 0x01000000;

class kpi_CommonDCR : public kbs_ObjectImpl<kpi_CommonDCR, kbs_DataCarrier> {
 public:
  kpi_CommonDCR();
  kpi_CommonDCR(const kpi_CommonDCR& other) = default;
  kpi_CommonDCR& operator=(const kpi_CommonDCR& other) = default;

  kbs_ObjectSet& items() const { return *items_; }

  // The item as a T, or of a kind of T. An empty element counts as absent.
  template <class T>
  T& item(int32_t id) const {  // fatal when it is absent or of another class
    return kbs_as<T>(*object(id));
  }
  template <class T>
  T* find(int32_t id) const {  // null when it is absent, fatal when it is of another class
    kbs_Object* found = findObject(id);
    return found ? &kbs_as<T>(*found) : nullptr;
  }
  // The item, which is made, or replaced by a new T, unless its class is exactly T.
  //
  // Ask for an image only to overwrite all of it. When somebody outside of the record holds it,
  // too, it is left to them, and all ids that share it get a new one. `input` is an image that the
  // caller itself holds; that reference isn't counted.
  template <class T>
  T& make(int32_t id, const kbs_Object* input = nullptr) {
    return static_cast<T&>(*getOrCreate(id, T::descriptor(), input));
  }

  kbs_Object* object(int32_t id) const;      // fatal when it is absent
  kbs_Object* findObject(int32_t id) const;  // null when it is absent
  kbs_Object* getOrCreate(int32_t id, const kbs_ClassId& itemClass,
                          const kbs_Object* input = nullptr);  // as make
  kbs_ObjectRef& itemRef(int32_t id);  // the element itself, made empty when the id is new
  int32_t idCount(const kbs_Object& item) const;  // how many ids share it
  void replace(const kbs_Object& item, const krt_TmplPtr<kbs_Object>& successor);  // under all ids

  bool approved() const { return isApproved(); }
  void setApproved(bool approved) { status_.setBits(kbs_APPROVED, approved); }
  kbs_Flags statusWord() const { return status_; }  // as stored, without what status() adds
  void setStatusWord(kbs_Flags status) { status_ = status; }

  // What is asked for most. Most of these stand in the image information, too: setters write both,
  // getters prefer the item. Asking for what is in neither is fatal.
  int32_t imageId() const;
  void setImageId(int32_t id);  // also in the template
  int32_t imageNr() const;
  const kbs_String& imageTag() const;
  void setImageTag(const kbs_String& tag);
  int32_t trackId() const;
  float confidence() const;
  bool hasConfidence() const;
  void setConfidence(float confidence);
  float classConfidence(int32_t classType) const;  // -1 when unknown
  double acquisitionTime() const;                  // seconds
  void setAcquisitionTime(double seconds);
  kts_FloatRect* facadeBoundingBox() const;
  kvc_PreCue* preCue(int32_t id = kpi_PRE_CUE) const;
  void setUserData(const void* data, uint32_t size);
  uint32_t getUserData(void* buffer, uint32_t capacity) const;  // the number of bytes copied

  // Puts a grey or colour picture in and approves the record. A colour picture becomes a grey one
  // and its colours. `setImage` shares the pixels, except those of an RGB picture.
  void setImage(const krt_TmplPtr<kim_Image>& image);
  void setImageCopy(const kim_Image& image);
  // For a new main picture: what was done to the one before it has not been done to this one.
  void forgetPreprocessing();

  kbs_Object& copy(const kbs_Object& other) override { return deepCopy(other); }
  // Copies all items but the temporary ones. Of its own items this record keeps the others, but not
  // the colours or the pose that go with a picture or face that is replaced.
  kbs_Object& deepCopy(const kbs_Object& other) override;
  // For use after deepCopy: copies the landmarks and the box that the application sees, which are
  // temporary. Where the other record has none, those of this one stay only with a main graph of
  // its own, by which modules still go.
  void copyFacade(const kpi_CommonDCR& other);
  void clear() override;  // other records that shared the items keep them

  // Leaves out the temporary items, and colours that fit no grey picture among the others.
  ksm_OutStream& write(ksm_OutStream& out) const override;
  // Reads into the shared items. Takes the records of earlier versions, too.
  ksm_InStream& read(ksm_InStream& in) override;

 private:
  void copyItem(int32_t id, const kbs_Object& item);
  void addLegacyItems();

  krt_TmplPtr<kbs_ObjectSet> items_;
};

// Gives the items of the earliest binary records their present ids; fatal for an unknown one.
void kpi_mapLegacyObjectId(kbs_ObjectSet& items);
