#include "graph/raw_node.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kgp_RawNode, kbs_Object);

bool kgp_RawNode::operator==(const kbs_Object& other) const {
  const auto* node = kbs_maybe<kgp_RawNode>(&other);
  return node && equals(*node);
}

ksm_InStream& kgp_RawNode::read(ksm_InStream& in) {
  const bool hasHeader = kbs_ClassId::peek(in).isKindOf(descriptor());
  krt_require(hasHeader || in.isText());
  if (hasHeader) kbs_Object::read(in);
  kbs_FieldIo io(in, descriptor());
  fields(io);
  return in;
}

void kgp_RawNode::fields(kbs_FieldIo& io) {
  io("id = ", id);
  io.label("group bit field = ");
  if (io.reading() && io.isText() && io.in().acceptKeyword("no groups"))
    groupBitField = 0;
  else
    io.value(groupBitField);
  io.lineEnd();
  if (io.reading()) groupBitField.setBit(31, true);
}
