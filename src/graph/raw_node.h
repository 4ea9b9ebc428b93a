// A landmark: its number and the groups that it belongs to.
#pragma once

#include "kernel/basic/flags.h"
#include "kernel/runtime/object_impl.h"

class kgp_RawNode : public kbs_ObjectImpl<kgp_RawNode, kbs_Object> {
 public:
  int32_t id = 0;                         // not necessarily unique in a graph
  kbs_Flags groupBitField = 0x80000000u;  // new and read nodes always belong to group 31

  bool isIn(kbs_Flags groups) const { return (groupBitField.word & groups.word) != 0; }
  bool equals(const kgp_RawNode& other) const {
    return id == other.id && groupBitField.word == other.groupBitField.word;
  }
  bool operator==(const kbs_Object& other) const override;
  ksm_InStream& read(ksm_InStream& in) override;  // text needs no class header
  void fields(kbs_FieldIo& io);
};

using kgp_RawNodePtr = krt_TmplPtr<kgp_RawNode>;
