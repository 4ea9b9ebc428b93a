// A model file has one line for each entry:
//
//   copy      kpi_MAIN_BYTE_IMAGE	to kpi_TEMP_IMAGE
//   reference kpi_MAIN_BYTE_IMAGE	to kpi_MUG_SHOT
//   remove    kpi_TEMP_IMAGE
#include "pipeline/copy_converter.h"

#include "kernel/basic/command.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_CopyCnv, kpi_Module);

void kpi_CopyCnv::inProcess() {
  for (const Entry& entry : entries) {
    if (entry.destination == kpi_UNUSED) {
      record_.items().remove(entry.source);
      continue;
    }
    const krt_TmplPtr<kbs_Object> source = record_.object(entry.source);
    kbs_ObjectRef& destination = record_.itemRef(entry.destination);
    if (entry.mode != copyMode) {
      destination.object = source;
    } else if (entry.destination != entry.source) {
      if (destination.object == source) destination.clear();  // a copy parts ids that shared it
      record_.getOrCreate(entry.destination, source->classId())->copy(*source);
    }
  }
}

void kpi_CopyCnv::clear() {
  kpi_Module::clear();
  entries.clear();
}

static kpi_CopyCnv::Entry parse(const kbs_String& line) {
  kbs_Command words(line);
  const kbs_String verb = words.nextToken();
  const auto nextId = [&] { return kpi_objectIdFromName(words.nextToken().c_str()); };
  if (verb == "remove") return {kpi_CopyCnv::copyMode, nextId(), kpi_UNUSED};
  krt_require(verb == "copy" || verb == "reference");
  const int32_t source = nextId();
  if (words.peekToken(1) == "to") words.nextToken();
  return {verb == "copy" ? kpi_CopyCnv::copyMode : kpi_CopyCnv::referenceMode, source, nextId()};
}

static void writeLine(kbs_FieldIo& io, const kpi_CopyCnv::Entry& entry) {
  const bool removes = entry.destination == kpi_UNUSED;
  io.text(removes                               ? "remove    "
          : entry.mode == kpi_CopyCnv::copyMode ? "copy      "
                                                : "reference ");
  io.text(kpi_objectIdName(entry.source));
  if (!removes) {
    io.text("\tto ");
    io.text(kpi_objectIdName(entry.destination));
  }
  io.lineEnd();
}

ksm_OutStream& kpi_CopyCnv::write(ksm_OutStream& out) const {
  kpi_Module::write(out);
  kbs_FieldIo io(out, descriptor());
  io.valueVersion(200);
  if (out.isText()) {
    for (const Entry& entry : entries) writeLine(io, entry);
    io.text("end_of_list\n");
    endComment(io);
    return out;
  }
  out.writeI32(int32_t(entries.size()));
  for (const Entry& entry : entries) {
    kbs_IntArr values;
    values.append(entry.mode).append(entry.source).append(entry.destination);
    values.write(out);
  }
  return out;
}

ksm_InStream& kpi_CopyCnv::read(ksm_InStream& in) {
  clear();
  kpi_Module::read(in);
  kbs_FieldIo io(in, descriptor());
  io.valueVersion(200);
  if (in.isText()) {
    while (!in.acceptKeyword("end_of_list")) {
      kbs_String line;
      line.readLine(in);
      entries.push_back(parse(line));
    }
    return in;
  }
  const int32_t count = in.readCount(22);  // a header, the size and three values each
  for (int32_t i = 0; i < count; ++i) {
    kbs_IntArr values;
    values.read(in);
    krt_require(values.size() >= 3);
    entries.push_back({values[0], values[1], values[2]});
  }
  return in;
}
