// Names of files: "/" separates, and a backslash counts as one.
#pragma once

#include "kernel/basic/string.h"

constexpr int krt_READABLE = 4;  // an access mode
constexpr const char* kbs_SEARCH_PATH = "KPL_PATH";

krt_String ksm_currentDir();
bool krt_fileExists(const char* path, int accessMode);
krt_String krt_withSlashes(const krt_String& path);
krt_String krt_directoryOf(const krt_String& path);  // without the last "/", but "D:/" keeps it
bool krt_isAbsolutePath(const char* path);

// The file in the first directory of the variable's list where it is accessible; otherwise the
// name. Blanks and ";" separate directories.
kbs_String kbs_findFile(const char* name, const char* variable, int accessMode,
                        bool* found = nullptr);

// The class that reads files of an extension; "kbs_NoClass" for one without a class of its own.
const char* kbs_classNameOfExtension(const krt_String& extension);
