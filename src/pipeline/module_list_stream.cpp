#include "kernel/basic/field_io.h"
#include "kernel/runtime/nesting.h"
#include "pipeline/module_list.h"

// The heading of a module in a model file, a comment.
static std::string banner(size_t index, const char* className) {
  const std::string line = std::string(80, '#') + "\n";
  const std::string emptyLine = "#" + std::string(78, ' ') + "#\n";
  krt_String title;
  title.format("#         ( %i )   Module %s", int(index), className);
  std::string text = title.c_str();
  if (text.size() < 79) text.resize(79, ' ');
  return "\n" + line + emptyLine + text + "#\n" + emptyLine + line;
}

ksm_OutStream& kpi_ModuleList::write(ksm_OutStream& out) const {
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  kpi_Module::write(out);
  kbs_FieldIo io(out, descriptor());
  io.version(201);
  kpi_ListMode written = mode;
  io("module list mode = ", written, kpi_listModeNames);
  if (!out.isText()) out.writeI32(size());
  for (size_t i = 0; i < modules_.size(); ++i) {
    io.text(banner(i, modules_[i]->classId().name).c_str());
    modules_[i]->write(out);
    io.lineEnd();
  }
  io.text("\nend_of_list\n");
  io.label("shared item manager = ");
  sharedItemManager.write(out);
  io.lineEnd();
  endComment(io);
  return out;
}

ksm_InStream& kpi_ModuleList::read(ksm_InStream& in) {
  const kbs_ClassId next = kbs_ClassId::peek(in);
  if (!next.isKindOf(descriptor())) {  // a plain list of modules, the form of old models
    krt_require(next.isKindOf(kbs_ObjectFList::descriptor()) ||
                next.isKindOf(kbs_ObjectList::descriptor()));
    kbs_ObjectFList modules;
    modules.read(in);
    assignAny(modules, kbs_SHARE);  // nobody else holds what has just been read
  } else if (in.isText() && in.acceptKeyword("kpi_ModuleList via")) {
    kbs_ObjectRef list;
    list.read(in);
    krt_require(bool(list));
    assignAny(*list.object, kbs_SHARE);
  } else {
    kpi_Module::read(in);
    kbs_FieldIo io(in, descriptor());
    const int32_t version = io.version(201);
    io("module list mode = ", mode, kpi_listModeNames);
    readModules(in);
    if (version > 200) io("shared item manager = ", sharedItemManager);
  }
  return in;
}

void kpi_ModuleList::readModules(ksm_InStream& in) {
  Modules modules;
  const auto take = [&](const krt_TmplPtr<kbs_Object>& object) {
    krt_require(bool(object));
    modules.push_back(&kbs_as<kpi_Module>(*object));
  };
  if (in.isText()) {
    while (!in.acceptKeyword("end_of_list")) {
      kbs_ObjectRef module;
      module.read(in);
      take(module.object);
    }
  } else {
    const int32_t count = in.readCount(6);  // a class header each
    for (int32_t i = 0; i < count; ++i) take(kbs_readObject(in));
  }
  setModules(std::move(modules));
  updateKind();
}
