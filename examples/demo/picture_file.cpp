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

// The name as one word for the shell, which no program takes for an option.
std::string shellWord(const std::string& fileName) {
  std::string word = fileName[0] == '-' ? "'./" : "'";
  for (const char c : fileName) word += c == '\'' ? "'\\''" : std::string(1, c);
  return word + "'";
}

// The converters keep a picture's depth and may write a PGM, hence the two further steps.
bool advise(const std::string& fileName, const char* problem, const char* converter) {
  std::printf("%s %s. Convert it with netpbm, and try the result:\n", fileName.c_str(), problem);
  std::printf("  %s %s | pnmdepth 255 | ppmtoppm > %s\n", converter, shellWord(fileName).c_str(),
              shellWord(fileName + ".ppm").c_str());
  return false;
}

// The third number in the header of a PGM or PPM; 0 when it is missing.
long whiteLevel(std::istream& header) {
  long number = 0;
  for (int i = 0; i < 3; ++i) {
    for (std::string comment; (header >> std::ws).peek() == '#';) std::getline(header, comment);
    if (!(header >> number)) return 0;
  }
  return number;
}

}  // namespace

bool readPictureFile(const std::string& fileName, qmx_DCR& record) {
  std::string magic(2, '\0');
  std::ifstream file(fileName, std::ios::binary);
  if (!file.read(magic.data(), 2)) {
    std::printf("%s cannot be read: there is no such file, or it is empty.\n", fileName.c_str());
    return false;
  }
  if (magic == "\xFF\xD8")
    return advise(fileName, "is a JPEG, which the library doesn't read", "jpegtopnm");
  if (magic == "\x89P")
    return advise(fileName, "is a PNG, which the library doesn't read", "pngtopnm");
  if (magic >= "P1" && magic <= "P4")
    return advise(fileName, "is a PBM, or a PGM or PPM in text form", "cat");
  if (magic != "P5" && magic != "P6" && magic != "BM" && magic != "II" && magic != "MM")
    return advise(fileName, "is no binary PGM or PPM, no BMP and no TIFF", "anytopnm");
  // The library refuses two bytes a sample, and takes a smaller maximum for 255 without a word.
  if (const long white = magic[0] == 'P' ? whiteLevel(file) : 0; white != 0 && white != 255)
    return advise(fileName, "doesn't have 8 bits a sample", "cat");
  if (!libraryReads({fileName.c_str(), &record}))
    return advise(fileName, "is damaged, compressed or misnamed", "anytopnm");
  const bool empty = record.imageWidth() == 0 || record.imageHeight() == 0;
  if (empty) std::printf("%s has no pixels.\n", fileName.c_str());
  return !empty;
}
