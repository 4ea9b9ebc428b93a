#include "kernel/basic/file_link.h"

#include "kernel/basic/object_ref.h"
#include "kernel/runtime/open_stream.h"
#include "kernel/runtime/paths.h"

bool kbs_explicitLocalPath(const char* path) {
  return path && path[0] == '.' && (path[1] == '/' || path[1] == '\\');
}

krt_String kbs_localDirectory(const char* name, const ksm_InStream& in) {
  if (!kbs_explicitLocalPath(name)) return {};
  const krt_String directory = in.directoryName();
  const bool bareName = krt_directoryOf(in.fileName()).isEmpty();
  if (bareName && !krt_fileExists((directory + "/" + name).c_str(), krt_READABLE)) return {};
  return directory;
}

kbs_String kbs_resolveFile(const char* name, const char* directory) {
  if (directory && directory[0] && kbs_explicitLocalPath(name))
    return krt_String(directory) + "/" + (name + 2);
  return kbs_findFile(name, kbs_SEARCH_PATH, krt_READABLE);
}

void kbs_FileLink::clear() {
  object = nullptr;
  fileName_ = kbs_String();
  baseDirectory_ = kbs_String();
}

void kbs_FileLink::setName(const krt_String& name, const char* directory) {
  fileName_ = krt_withSlashes(name);
  baseDirectory_ = kbs_explicitLocalPath(fileName_.c_str()) ? directory : nullptr;
  chain_ = krt_FileChain::current;
}

void kbs_FileLink::setFileName(const char* name) {
  setName(name);
  load();
}

void kbs_FileLink::load() {
  const krt_FileChainGuard chain(chain_.fromStranger ? chain_ : krt_FileChain::current);
  krt_NestingGuard guard(krt_FileChain::current.length, krt_FileChain::current.longest());
  const kbs_String path = kbs_resolveFile(fileName_.c_str(), baseDirectory_.c_str());
  const char* dot = std::strrchr(path.c_str(), '.');
  const char* className = kbs_classNameOfExtension(dot ? dot + 1 : "");
  if (std::strcmp(className, "kbs_NoClass") != 0) {
    const krt_TmplPtr<kbs_Object> picture = krt_adopt(kbs_classByName(className).createObject());
    picture->readFromFile(path);
    object = picture;
    return;
  }
  const krt_TmplPtr<ksm_InStream> in = ksm_openInStream(path, ksm_DETECT);
  object = in->eof() ? nullptr : kbs_readObject(*in);
}

kbs_Object* kbs_FileLink::loaded() {
  if (!object && !fileName_.isEmpty()) load();
  return object.get();
}

void kbs_FileLink::makeInline() {
  kbs_Object* held = loaded();
  if (!held) return clear();
  // A list of files may name itself.
  krt_NestingGuard guard(krt_Nesting::objects, krt_Nesting::deepestObject);
  fileName_ = kbs_String();
  held->resolveRefs();
}

ksm_OutStream& kbs_FileLink::writeFileName(ksm_OutStream& out) const {
  fileName_.writeText(out);
  out.writeText("\n");
  return out;
}

ksm_InStream& kbs_FileLink::readFileName(ksm_InStream& in) {
  krt_require(in.mayNameFiles);
  clear();
  if (in.isText()) in.skipSpaces();
  kbs_String name;
  name.readLine(in);
  setName(name);
  return in;
}

void kbs_FileLink::readInline(ksm_InStream& in) { object = kbs_readObject(in); }

ksm_InStream& kbs_readFileLink(ksm_InStream& in, kbs_FileLink& link) {
  bool isInline;
  if (in.isText())
    isInline = in.acceptKeyword("data:") || !in.acceptKeyword("file =");
  else
    in.readBool(isInline);
  if (isInline)
    link.readInline(in);
  else
    link.readFileName(in);
  return in;
}
