// The files that streams have open. When the fatal path ends only a thread, no destructor runs, so
// it closes them from here. No file stays open between two calls of the library.
#pragma once

void krt_noteOpenFile(int fd);
void krt_closeFile(int fd);  // does nothing when the fatal path has closed it
void krt_closeAllFiles();
