#include "picture_file.h"

#include <pthread.h>

#include <cstdio>
#include <fstream>

namespace {

struct Job {
  const char* fileName;
  qmx_DCR* record;
};

void* readInColour(void* argument) {
  const Job& job = *static_cast<Job*>(argument);
  job.record->readImage(job.fileName);
  return nullptr;
}

// The library may still refuse the file. That shall end only a thread, not the demo.
bool libraryReads(Job job) {
  std::fflush(stdout);
  throw_handling_thread_and_syncronized = 1;
  idrel_error_status = 0;
  pthread_t thread;
  const bool started = pthread_create(&thread, nullptr, readInColour, &job) == 0;
  if (started) pthread_join(thread, nullptr);
  throw_handling_thread_and_syncronized = 0;
  return started && idrel_error_status == 0;
}

bool advise(const std::string& fileName, const char* problem, const char* converter) {
  std::printf("%s %s. Convert it with netpbm, and try picture.ppm:\n  %s '%s' > picture.ppm\n",
              fileName.c_str(), problem, converter, fileName.c_str());
  return false;
}

}  // namespace

bool readPictureFile(const std::string& fileName, qmx_DCR& record) {
  std::string magic(2, '\0');
  if (!std::ifstream(fileName, std::ios::binary).read(magic.data(), 2)) {
    std::printf("%s cannot be read: there is no such file, or it is empty.\n", fileName.c_str());
    return false;
  }
  if (magic == "\xFF\xD8")
    return advise(fileName, "is a JPEG, which the library doesn't read", "jpegtopnm");
  if (magic == "\x89P")
    return advise(fileName, "is a PNG, which the library doesn't read", "pngtopnm");
  if (magic != "P5" && magic != "P6" && magic != "BM" && magic != "II" && magic != "MM")
    return advise(fileName, "is no binary PGM or PPM, no BMP and no TIFF", "anytopnm");
  return libraryReads({fileName.c_str(), &record}) ||
         advise(fileName, "is damaged, compressed or misnamed", "anytopnm");
}
