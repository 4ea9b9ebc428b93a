// The files that streams have open. When the fatal path ends only a thread, no destructor runs, so
// it closes them from here. No file stays open between two calls of the library.
#pragma once

void krt_noteOpenFile(int fd);
// False when the system reports an error, which may be the first word of data that it could not
// store. Does nothing when the fatal path has closed the file.
bool krt_closeFile(int fd);
void krt_closeAllFiles();
