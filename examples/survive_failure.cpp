// Lives on after a failure. By default the library ends the program when something is wrong; on
// request it ends only the thread that called it.
#include <idrel/face.h>
#include <pthread.h>

#include <cstdio>

struct Job {
  const char* fileName;
  qmx_GeneralModule* finder;
  int faces;
};

void* countFaces(void* argument) {
  Job& job = *static_cast<Job*>(argument);
  qmx_DCR picture;
  picture.readGrayByteImage(job.fileName);
  picture >> *job.finder;
  while (job.finder->out().approved()) ++job.faces;
  return nullptr;
}

bool succeeds(Job& job) {
  idrel_error_status = 0;
  pthread_t thread;
  if (pthread_create(&thread, nullptr, countFaces, &job) != 0) return false;
  pthread_join(thread, nullptr);
  return idrel_error_status == 0;
}

int main() {
  qmx_setWarningHandler([](const char* text) { std::printf("warning: %s\n", text); });
  qmx_GeneralModule finder;
  finder.read("models/find_faces.txt");
  throw_handling_thread_and_syncronized = 1;

  Job jobs[] = {{"no such picture.pgm", &finder, 0}, {"examples/pictures/group.pgm", &finder, 0}};
  for (Job& job : jobs) {
    if (succeeds(job))
      std::printf("%s: %d faces\n", job.fileName, job.faces);
    else
      std::printf("%s: failed\n", job.fileName);
  }
  return jobs[1].faces == 3 ? 0 : 1;
}
