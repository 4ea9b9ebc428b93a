// An object that comes from a file, and the name by which to find it again.
#pragma once

#include "kernel/basic/string.h"
#include "kernel/runtime/nesting.h"
#include "kernel/runtime/object.h"

class kbs_FileLink {
 public:
  const kbs_String& fileName() const { return fileName_; }
  krt_TmplPtr<kbs_Object> object;  // null while not loaded

  bool isEmpty() const { return !object && fileName_.isEmpty(); }
  void clear();

  // Takes the name and, when it begins with "./", the directory it is relative to. Loads nothing.
  void setName(const krt_String& name, const char* directory = nullptr);
  void setFileName(const char* name);  // and loads the object
  void load();                         // along "KPL_PATH"; an empty file gives no object
  kbs_Object* loaded();  // the object, loaded first when only a name is there; or null
  void makeInline();     // loads everything below and forgets the names

  // The name as it stands, up to the line end, in every mode.
  ksm_OutStream& writeFileName(ksm_OutStream& out) const;
  ksm_InStream& readFileName(ksm_InStream& in);
  void readInline(ksm_InStream& in);

 private:
  kbs_String fileName_;
  kbs_String baseDirectory_;
  krt_FileChain chain_;
};

using kbs_ObjectFileLink = kbs_FileLink;

// Begins with "./": relative to the file that names it.
bool kbs_explicitLocalPath(const char* path);
// The directory that "./" stands for in the file that is read. Empty when the name is looked for
// along "KPL_PATH": without "./", in data from memory, and when the file was opened by its bare
// name and has no such neighbour.
krt_String kbs_localDirectory(const char* name, const ksm_InStream& in);
// Where the file of that name is: under the directory when it is local to it, else along
// "KPL_PATH".
kbs_String kbs_resolveFile(const char* name, const char* directory);

// The older form of a link: "data:" and the object, or "file =" and the name.
ksm_InStream& kbs_readFileLink(ksm_InStream& in, kbs_FileLink& link);
