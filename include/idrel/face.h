// Idrel Face: analyses faces in pictures, and tells whether two show the same person.
//
//   qmx_DCR record;                         // a picture and everything known about it
//   record.readGrayByteImage("group.pgm");
//
//   qmx_GeneralModule module;               // what to do with it, read from a model file
//   module.read("find_faces.txt");
//
//   record >> module;
//   const qmx_DCR result = module.out();    // the same record with the results
//
// models/README.md tells what the models that come with the library do, and which threshold holds.
//
// What holds everywhere:
//
// - Failures don't come back. A damaged file, a missing result or a wrong argument writes the line
//   "Idrel Face lib fatal error, exiting..." to the log (standard error, or Android's log) and ends
//   the process with exit status 1. The end of this file shows how to end a thread instead. To
//   learn what was wrong, stop in AndroidThrowExit with a debugger: the call stack names it.
// - One call at a time. The library starts no threads and takes no locks.
// - Arguments are copied, except templates: relators and search engines keep pointers to them.
// - Pictures and the model files of modules are looked for in the directories that the environment
//   variable KPL_PATH lists (separated by blanks or ";"), then under the name as given. All other
//   files, also those of relators and search engines, are opened under the name as given. Files
//   that the library creates can be read by their owner alone.
// - Models are trusted with time and memory: one can ask for a very long scan.
// - Models, and records or pre-templates read from a file, can name any readable file, which is
//   then read too. In a record or a pre-template from memory such a name is fatal.
//
// Needs C++11.
#ifndef IDREL_FACE_H
#define IDREL_FACE_H

#include <pthread.h>

#include <cstdarg>
#include <cstdint>

#define IDREL_API __attribute__((visibility("default")))

// Parts of the library's inside, which applications only pass along.
class kbs_ObjectRef;
class kpi_CommonDCR;
class kpi_Module;
class kvc_Relator;

class qmx_Module;

// The layout of pixels: row after row, from the top, without gaps.
enum qmx_ImageType : int {
  qmx_GRAY_BYTE_IMAGE = 1,  // a byte a pixel
  qmx_RGB_BYTE_IMAGE = 2    // three bytes a pixel: red, green, blue
};

// What a face is judged by, such as gender; the numbers belong to the model file.
typedef int qmx_ObjectClassType;

// ---- Records ------------------------------------------------------------------------------------

// A picture and what has been found out about it.
//
// Copies share their contents: what is put into one is seen by all, only approval is each one's
// own. `copy` makes an independent record, but not of everything.
//
// A getter is fatal when its value isn't there, unless it says what it returns instead. So ask
// whether a result is approved before you read the face from it.
class IDREL_API qmx_DCR {
 public:
  qmx_DCR();
  qmx_DCR(const qmx_DCR& other);
  explicit qmx_DCR(const kpi_CommonDCR& record);
  virtual ~qmx_DCR();
  virtual qmx_DCR& operator=(const qmx_DCR& other);
  virtual qmx_DCR& operator=(const kpi_CommonDCR& record);
  // Drops the face box and the landmarks of a result: in the copy `getBoundingBox` is fatal and
  // `numberOfNodes` is 0. Modules still know where the face is: a template maker makes the same
  // template of the copy, and a landmarker brings back the landmarks, but not the box.
  qmx_DCR& copy(const qmx_DCR& other);
  void free();  // starts anew; copies keep their contents

  // Runs the module on this record. Its `out` hands back the result. Modules may change the picture
  // that they are given: to keep yours, run them on a `copy`. When a module cuts, turns or scales
  // the picture, box and landmarks still fit the one that the finder or landmarker saw.
  qmx_Module& operator>>(qmx_Module& module) const;
  qmx_DCR& operator>>(qmx_DCR& target) const;  // target = *this

  // The picture. Putting one in approves the record; results of an earlier picture stay, so `free`
  // a record that is used again. Some modules want an `imageID` for a picture from memory.
  void putImage(const void* data, unsigned int width, unsigned int height, qmx_ImageType type);
  void putGrayByteImage(const void* data, unsigned int width, unsigned int height);
  // These forms are read, all uncompressed:
  //
  //   .pgm, .ppm    binary (P5 in .pgm, P6 in .ppm), one byte a sample; 255 is taken for white
  //   .bmp          1, 4, 8 or 24 bits a pixel, bottom row first, with the 40-byte Windows header
  //   .tif, .tiff   8 bits a sample: grey (black is zero), RGB or palette
  //
  // Any other is fatal, such as 16-bit PGM, PPM and TIFF, 32-bit and OS/2 BMP, and RGBA, CMYK or
  // white-is-zero TIFF. The extension decides, so a good PPM named "x.pnm" is fatal too. A file
  // that is merely cut short (by up to 64 MB, and no TIFF) gives a warning and black pixels.
  void readGrayByteImage(const char* fileName);
  void readImage(const char* fileName);  // the same, in colour
  int imageWidth() const;
  int imageHeight() const;
  // The bytes that getImage needs. Both write the size through pointers that aren't null. Colours
  // come back changed by 1 or 2, pure red and cyan by up to 35.
  int imageSize(qmx_ImageType type, int* width, int* height) const;
  void getImage(qmx_ImageType type, int* width, int* height, void* buffer, int bufferSize) const;
  // As many pixels as the buffer holds; returns their number.
  unsigned int getGrayByteImage(void* buffer, unsigned int size) const;

  // The face. Modules approve a record when they found what they look for; most pass over records
  // that aren't approved.
  bool approved() const;
  void approved(bool on);
  float confidence() const;
  void confidence(float value);
  // The right and lower edges lie just outside.
  void getBoundingBox(float& xMin, float& yMin, float& xMax, float& yMax) const;
  void getBoundingBox(float* xMin, float* yMin, float* xMax, float* yMax) const;
  // In degrees. Tilt is positive with the nose up, pan with the nose to the right of the picture,
  // roll with the head turned clockwise. False: unknown. A model that doesn't estimate the pose,
  // such as find_eyes.txt, leaves the angle at which the finder looked: with find_faces.txt, the
  // nearest quarter turn.
  bool getPoseAngles(float* tilt, float* pan, float* roll) const;
  // 1: surely. Surely not is 0 with some classifiers and -1 with others. -1 is also unknown.
  float classConfidence(qmx_ObjectClassType type) const;
  float age() const;
  // The same face in a sequence of pictures. A tracker of one face always gives 0, whoever it is. A
  // tracker of several ends a track at the first frame that hides the face. A pause or another
  // frame size ends none: whoever then stands where a face was last seen mostly gets its id, even
  // after hours. So put in a black frame first, and give it its time: it ends all tracks, and no id
  // comes again.
  int trackID() const;

  // The landmarks, by index, or by the id that tells what they mark. A landmarker starts from what
  // the record knows, so a second run moves them slightly.
  int numberOfNodes() const;  // 0: none
  int nodeID(int index) const;
  float nodeXPosition(int index) const;
  float nodeYPosition(int index) const;
  float nodeZPosition(int index) const;
  bool getNodePosition(int nodeId, float* x, float* y, float* z) const;  // false: no such landmark
  // Tells where a face is, for modules that start from there: the eye that is on the left when the
  // face is upright, the other eye, the mouth. One of them may be left out, with a coordinate that
  // is NaN or above 1e10; the others must be finite. This doesn't approve the record: after a
  // finder that found nobody, call `approved(true)`, or modules pass over it.
  //
  // Only modules see these points: `numberOfNodes` and the landmark getters don't change, and
  // `getPoseAngles` doesn't measure them. A landmarker gives the record landmarks, but no face box.
  //
  // Template makers are fatal for eyes that lie in one point. For eyes that both lie beside the
  // picture, as those of a larger copy may, they make no template and don't approve the result.
  // With an eye left out, run a landmarker first: make_template.txt goes by the eyes alone, and one
  // gives a useless template.
  void setFaceCoordinates(float x0, float y0, float x1, float y1, float x2, float y2);

  // The template: a small block of bytes that stands for the face in comparisons.
  unsigned int templateSize() const;  // bytes; 0: none, as where a maker leaves a face out
  // Returns the number of 32-bit words. The buffer must be aligned for them.
  int getTemplate(void* buffer, unsigned int size) const;

  // The pre-template, from which later versions can make a new template.
  unsigned int preTemplateSize() const;  // 0: none
  unsigned int getPreTemplate(void* buffer, unsigned int size) const;
  // These don't approve the record: call `approved(true)` before a module gets it.
  void putPreTemplate(const void* data, unsigned int size);
  void readPreTemplate(const char* fileName);

  // Where the picture comes from. Most template makers, and modules that cut or improve pictures,
  // are fatal for a record without an image id. Reading a picture file gives it the id 0, and so do
  // finders and landmarkers: finder, eyes and template in a row need none from you. Set one when a
  // picture from memory goes straight to such a module, as after `setFaceCoordinates`.
  int imageID() const;
  void imageID(int id);
  int imageNr() const;
  void imageNr(int number);
  double acquisitionTime() const;  // seconds
  // Trackers need a clock that never goes back: at a frame that is earlier than the last, even by a
  // tenth of a second, they forget all faces and give ids from 0 again.
  void setAcquisitionTime(double seconds);
  // As strncpy: fills the buffer, and ends the text with a zero byte only when there is room.
  void getImageTag(char* buffer, int length) const;
  void putImageTag(const char* tag);

  // Bytes of your own that travel along. Putting them in approves the record.
  unsigned int userDataSize() const;
  unsigned int getUserData(void* buffer, unsigned int size) const;  // returns the bytes copied
  void putUserData(const void* data, unsigned int size);

  // The whole record, as a file or a block of memory with the same bytes. The face box and the
  // landmarks of a result are not part of it, but as after `copy` modules still know where the face
  // is: a later version can make new templates of such records. Reading replaces the contents of
  // all copies.
  //
  // Store a checksum beside it. Unlike templates and pre-templates, a record has none, and one
  // flipped bit can give the template of a stranger.
  //
  // A block that is too small is fatal: allow 4 bytes a pixel (also for a picture that a model has
  // put aside), the pre-template, your own data, and some thousands for the rest.
  void write(const char* fileName) const;
  void read(const char* fileName);
  int write(void* buffer, unsigned int capacity) const;  // returns the bytes used
  void read(const void* data, unsigned int size);

  // For the library itself.
  kpi_CommonDCR& dcr() { return *record_; }
  const kpi_CommonDCR& dcr() const { return *record_; }

 private:
  void rawInit();

  kpi_CommonDCR* record_;
};

// ---- Modules ------------------------------------------------------------------------------------

// Something that can be run on a record.
class IDREL_API qmx_Module {
 public:
  virtual ~qmx_Module();
  virtual kpi_Module& module() = 0;
  virtual const kpi_Module& module() const = 0;

  virtual void in(const qmx_DCR& record) const;
  // Some modules, such as finders of several faces, have more than one result: call `out` until a
  // record isn't approved. All results share the contents of the record that went in, so each call
  // overwrites the results before it, and a list of them shows the last face every time. So run the
  // other modules on a face, and read out what you want to keep, before the next call. A `copy` for
  // later holds the whole picture: 12 MB for 12 grey megapixels, 36 MB in colour.
  virtual qmx_DCR out() const;

  // Settings and questions by name. Which ones a module answers depends on its class and its model
  // file, so ask first: any other is fatal. A list passes a command on to the one member that knows
  // it; if several do, that is fatal. Angles are in degrees.
  //
  //   for finders and trackers   the argument points to
  //   "set range"                2 floats: the least and the greatest eye distance, in pixels
  //   "set scale range"          the same
  //   "set region"               4 int32: left, top, right, bottom; no area: the whole picture
  //   "set roll"                 1 float: how far faces may be turned to either side
  //   "set roll step range"      2 floats: the step between two scans, then as "set roll"
  //   "set roll range"           2 floats: from, to
  //   "set pan range"            the same, for turning left and right (yaw)
  //   "set tilt range"           the same, for nodding (pitch)
  //   "set sensitivity"          1 float: higher finds more faces, and more false ones
  //   "set smoothness"           1 float from 0 to 1: how much a tracker calms its landmarks
  //   "set quality"              1 float from 0 to 1: how often a tracker looks again
  //
  // A region with left > right or top > bottom is fatal, so put corners that come from a mouse in
  // order. "set range" with the greater distance first finds next to nothing.
  //
  // Confidences sink as the sensitivity rises, so a threshold for them holds for one sensitivity.
  //
  // "set roll" gives only the angles that the model has. With the grey detectors, as in
  // find_faces.txt, those are quarter turns: 90 adds faces that lie on their side, 180 those that
  // are upside down, and 45 adds nothing. Each turn also brings false faces, which can take the
  // place of true ones. The sensitivity of these detectors goes in whole steps.
  //
  //   for others                 the argument points to       the result is the address of
  //   "get template id"          nothing                      an int32: the templates' format
  //   "set pretemplate mode"     a text: "off", "out" (store one in place of a template), "in"
  //                              (make the template of it) or "restore" (its picture)
  //   "get number of classes"    nothing                      an int32; 0 without a classifier
  //   "get class type"           an int32: the class's index  an int32 for `classConfidence`, or 0
  //   "get class tag"            an int32: the class's index  a text
  //   "reset"                    nothing: a live check forgets the frames that it has seen
  //
  // An address is valid until the module's next call.
  bool canExecute(const char* command) const;
  std::intptr_t execute(const char* command, const void* argument);
};

// A module from a model file. A copy is independent of the original.
class IDREL_API qmx_GeneralModule : public qmx_Module {
 public:
  qmx_GeneralModule();
  qmx_GeneralModule(const qmx_GeneralModule& other);
  ~qmx_GeneralModule() override;
  kpi_Module& module() override;
  const kpi_Module& module() const override;
  void in(const qmx_DCR& record) const override;
  qmx_DCR out() const override;
  virtual qmx_GeneralModule& operator=(const qmx_GeneralModule& other);

  void read(const char* fileName);
  void read(const void* data, unsigned int size);  // the bytes of a model file

  // For the library itself.
  kbs_ObjectRef& objectRef() { return *module_; }
  const kbs_ObjectRef& objectRef() const { return *module_; }

 private:
  void rawInit();

  kbs_ObjectRef* module_;
};

// ---- Templates ----------------------------------------------------------------------------------

// The similarity of two templates, as an application may want to define it.
typedef float (*qmx_Similarity)(void* user, const void* templateA, const void* templateB);

// Compares templates. Higher scores are more alike; what counts as the same person is a threshold
// that comes with the model file.
//
// Only templates made by the same model can be compared, so store its "get template id" with each.
// One with another id is fatal, even a single one in a gallery; between models that share an id,
// the scores mean nothing.
//
// Templates are blocks of bytes from qmx_DCR::getTemplate, aligned for 32-bit words. The relator
// never copies them: a gallery, the array of pointers included, has to stay until another is
// assigned. Each template is checked for damage first, and a damaged one is fatal, also for a whole
// gallery: to find it there, `compare` each with itself.
//
// That check trusts the first word, the template's length in bytes, and reads so far. A template
// from outside, such as a file or a database, must be at least that long. Test it yourself:
//
//   const bool whole = sizeInBytes >= 4 && words[0] <= sizeInBytes;
class IDREL_API qmx_Relator {
 public:
  // Compares compact templates: a vector of features with a few bits for each, the kind that
  // make_template.txt makes. Read a model file for all others.
  qmx_Relator();
  qmx_Relator(const qmx_Relator& other);  // with a relator of its own and the same gallery
  virtual ~qmx_Relator();
  virtual qmx_Relator& operator=(const qmx_Relator& other);

  void read(const char* fileName);
  void read(const void* data, unsigned int size);  // the bytes of a model file

  // Without the check, templates have to come from memory that cannot have been damaged.
  void consistencyCheck(bool on);

  float compare(const void* templateA, const void* templateB) const;

  void assignGallery(const void* const* templates, unsigned int count);
  // The scores of up to `count` gallery templates, from `first` on; returns how many there are.
  unsigned int compareToGallery(const void* probe, float* scores, unsigned int first,
                                unsigned int count) const;

  // Everything below needs a model file with a clusterer or a cluster relator.
  //
  // The model may set a "pairs cap". A long list of unlabelled templates is then split into chunks
  // that never meet: for createClusters about 5000 each with a cap of 25000000. assignClusters
  // assigns nothing once the labelled templates are as many as its cap. Without a cap (-1, as in
  // compare_faces.txt) the time is quadratic, and so is the memory for templates that are alike:
  // 10000 of one person take 800 MB.

  // Groups templates that seem to show the same person. `labels` holds the group of each template;
  // any negative number means none, as for all of them at first; a label above INT32_MAX is fatal.
  // New groups get the numbers after the highest label, and after INT32_MAX the free ones from 0; a
  // template that is like no other keeps its label. Templates that have a group take no part: when
  // new pictures arrive, run assignClusters first, then this for the rest. Returns the number of
  // new groups. A negative threshold stands for the one of the model file, a maxClusterSize of 0
  // for groups of any size.
  //
  // A similarity of your own needs the scale of the model's: above its "max sim thr", two templates
  // count as copies of one picture. Without the check, the pointers may then point to anything,
  // unless the model keeps the templates of one picture apart (qfr_SowGrowStampClusterer). Null
  // takes the relator.
  int createClusters(const void* const* templates, int* labels, unsigned int count, float threshold,
                     int maxClusterSize, qmx_Similarity similarity, void* user) const;
  int createClusters(const void* const* templates, long* labels, unsigned int count,
                     float threshold, int maxClusterSize, qmx_Similarity similarity,
                     void* user) const;
  // Adds the templates without a group to the groups of the others; one that joins can bring in
  // more that are like it. Returns how many found a group. A similarity of your own is called for
  // every pair, also for two that have a group.
  int assignClusters(const void* const* templates, int* labels, unsigned int count, float threshold,
                     qmx_Similarity similarity, void* user) const;
  int assignClusters(const void* const* templates, long* labels, unsigned int count,
                     float threshold, qmx_Similarity similarity, void* user) const;
  // Picks at most subsetSize templates that stand for all of them; returns how many.
  int createClusterSubSet(const void* const* templates, unsigned int count, unsigned int subsetSize,
                          int* indices) const;
  float compareClusters(const void* const* clusterA, unsigned int countA,
                        const void* const* clusterB, unsigned int countB) const;
  float compareToCluster(const void* probe, const void* const* cluster, unsigned int count) const;

  // For the library itself.
  kvc_Relator* internalRelatorPtr() const;  // null: none was read

 private:
  struct State;
  void rawInit();

  State* state_;
};

// Finds the templates of a gallery that are most like another one.
class IDREL_API qmx_SearchEngine {
 public:
  qmx_SearchEngine();
  qmx_SearchEngine(const qmx_SearchEngine& other);  // without the gallery: assign one to the copy
  virtual ~qmx_SearchEngine();
  virtual qmx_SearchEngine& operator=(const qmx_SearchEngine& other);

  void read(const char* fileName);
  void read(const void* data, unsigned int size);  // the bytes of a model file

  // The templates have to stay until another gallery is assigned; the relator, which must have read
  // a model file, and the array of pointers need not.
  void assign(const void* const* templates, int count, const qmx_Relator& relator);
  // The best matches first, as positions in the gallery with their scores; returns how many. Both
  // arrays hold maxResults elements; those beyond the matches become -1 and 0.
  int search(const void* probe, int maxResults, int* ids, float* scores) const;

  // Some engines put their gallery in order first, step by step, and can keep the order in a file.
  int clusterStep(float* progress);  // returns 0 when nothing is left to do
  void saveClusterData(const char* fileName) const;
  void loadClusterData(const char* fileName);

 private:
  struct State;
  void rawInit();

  State* state_;
};

// ---- Messages -----------------------------------------------------------------------------------

// The library warns of what it can go on from, such as a picture file that is cut short, and says
// why it refuses a BMP file or a 16-bit PGM or PPM. The text is valid during the call. With null,
// as at first, warnings are dropped.
typedef void (*qmx_WarningHandler)(const char* text);
IDREL_API void qmx_setWarningHandler(qmx_WarningHandler handler);

// An error text for applications that want one; the library itself makes none. The text begins with
// the name of the class and is cut after about 1000 characters.
class IDREL_API qmx_Error {
 public:
  qmx_Error();  // no text
  qmx_Error(const qmx_Error& other);
  explicit qmx_Error(const char* format, ...) __attribute__((format(printf, 2, 3)));
  virtual ~qmx_Error();
  virtual qmx_Error& operator=(const qmx_Error& other);
  virtual const char* name() const;

  // On 32-bit x86, where a va_list is a char*, hand in texts as const char*.
  qmx_Error& msg(const char* format, ...) __attribute__((format(printf, 2, 3)));
  qmx_Error& msg(const char* format, va_list arguments);
  const char* text() const { return text_; }

 private:
  void rawInit();

  char* text_;
};

class IDREL_API qmx_BoundsError : public qmx_Error {
 public:
  qmx_BoundsError();
  qmx_BoundsError(const qmx_BoundsError& other);
  explicit qmx_BoundsError(const char* format, ...) __attribute__((format(printf, 2, 3)));
  ~qmx_BoundsError() override;
  qmx_BoundsError& operator=(const qmx_Error& other) override;
  qmx_BoundsError& operator=(const qmx_BoundsError& other);
  const char* name() const override;
};

// The product and its version, 22 characters; copied as by strncpy.
IDREL_API void qmx_about(char* buffer, int length);

// ---- Living on after a failure ------------------------------------------------------------------

// An application that must not end with the library sets the flag, calls the library on a thread of
// its own, and waits for that thread. After a failure the thread has ended and the status is 1. (To
// wait for other things, too, wait on the condition, under the lock: it is signalled just before.)
// The thread must be a plain one: a language runtime, such as Python's, would wait forever for one
// that it started itself.
//
// Records and modules that were in use can then only be destroyed; all others can be used again,
// and so can relators and search engines. Memory of the failed call is lost: for a damaged picture
// file it can be several times the size of the file, for a malicious one hundreds of MB. Whoever
// reads many files from strangers does it in a process that can be started again.
//
//   throw_handling_thread_and_syncronized = 1;
//   idrel_error_status = 0;
//   pthread_create(&thread, nullptr, analysePicture, &job);
//   pthread_join(thread, nullptr);
//   if (idrel_error_status != 0) ...
//
// Four things still end the process:
//
// - a call that fails inside a destructor, a noexcept function or a `try` with `catch (...)`;
// - an unwinder other than glibc's, which comes with libc++, or with -static-libgcc together with
//   -static-libstdc++: link the application with -lgcc_s behind its sources;
// - a failure on the main thread: the process ends with its last thread, and its exit status is 0;
// - running out of memory, which may throw std::bad_alloc.
extern IDREL_API std::uint8_t throw_handling_thread_and_syncronized;
extern IDREL_API std::int32_t idrel_error_status;
extern IDREL_API pthread_mutex_t idrel_complete_lock;
extern IDREL_API pthread_cond_t idrel_complete_condition;

// Where every failure ends; an application may end there, too.
[[noreturn]] IDREL_API void AndroidThrowExit();

#endif
