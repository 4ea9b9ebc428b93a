/*
 * Compares picture records and moves them to and from streams. One routine, fields, serves reading
 * and writing, in text and in binary, so the order of its calls is the stored format and a change
 * there affects both directions. Small helpers handle the tag, the time and values that start on a
 * line of their own.
 */
#include "image/image_info.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kim_ImageInfo, kbs_Object);

bool kim_ImageInfo::operator==(const kbs_Object& other) const {
  const kim_ImageInfo* info = kbs_maybe<kim_ImageInfo>(&other);
  // An object of another class gives a null pointer here and so compares unequal. Of the
  // acquisition time only the seconds count, and the confidence may differ slightly; the other
  // members must match by their own ==.
  return info && acquisitionTime.seconds == info->acquisitionTime.seconds && id == info->id &&
         sequenceNumber == info->sequenceNumber && sequenceCounter == info->sequenceCounter &&
         imageNumber == info->imageNumber && boundingBox == info->boundingBox &&
         boundingPolygon == info->boundingPolygon && cameraParam == info->cameraParam &&
         imageTag == info->imageTag && principalMatrix == info->principalMatrix &&
         kts_near(confidence, info->confidence) &&
         backgroundSuppression == info->backgroundSuppression &&
         histogramEqualization == info->histogramEqualization;
}

void kim_ImageInfo::clear() {
  imageTag = kbs_String();
  boundingPolygon.clear();
}

// In text the tag is read as the rest of its line, so that an empty tag stays empty.
static void tagField(kbs_FieldIo& io, kbs_String& tag) {
  io.label("image tag =        ");
  // Text bypasses io.value and takes exactly one line. A tag with a line end inside would leave
  // its remainder to be read as the next field.
  if (!io.isText())
    io.value(tag);
  else if (io.writing())
    tag.writeText(io.out());
  else
    tag.readLine(io.in().skipSpaces());
  io.lineEnd();
}

static void timeField(kbs_FieldIo& io, kbs_Time& time) {
  io.label("acquisition time = ");
  io.value(time);  // ends its line itself
}

template <class Value>
static void blockField(kbs_FieldIo& io, const char* label, Value& value) {
  io.label(label);
  io.lineEnd();
  io.value(value);
  io.lineEnd();
}

void kim_ImageInfo::fields(kbs_FieldIo& io) {
  io.label("version = ");
  io.inlineVersion(200);
  io.lineEnd();
  // The two formats differ in order: text has the time before the tag, binary has it after.
  // Exactly one of the two timeField calls runs.
  if (io.isText()) timeField(io, acquisitionTime);
  tagField(io, imageTag);
  if (!io.isText()) timeField(io, acquisitionTime);
  io("id =               ", id);
  io("sequence number =  ", sequenceNumber);
  io("sequence counter = ", sequenceCounter);
  io("image number =     ", imageNumber);
  io.label("bounding box:");
  io.lineEnd();
  boundingBox.fields(io);
  io.lineEnd();
  blockField(io, "bounding polygon =", boundingPolygon);
  // Checked once the polygon has been read: 1000 corners pass, 1001 fail. Writing does not check
  // the count.
  if (io.reading()) krt_require(boundingPolygon.size() <= maxCorners);
  blockField(io, "camera param:", cameraParam);
  blockField(io, "principal matrix:", principalMatrix);
  io("confidence =  ", confidence);
  io("background suppression =  ", backgroundSuppression);
  io("histogram equalization =  ", histogramEqualization);
}
