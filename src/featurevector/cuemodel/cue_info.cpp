/*
 * Stores a site as text or binary and derives the jet length and kernel reach from its figures.
 * fields() chooses the route by direction, form and version: text is written as one keyed line and
 * read back by its keys, while binary values are told apart by their order alone. Text rounds the
 * figures, so a value read back from it may differ slightly.
 */
#include "featurevector/cuemodel/cue_info.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "featurevector/creator/feature_vector_creator.h"
#include "kernel/runtime/mem_out_stream.h"
#include "kernel/runtime/object_class.h"

KBS_CLASS(qfv_CueInfo, kbs_Object);

namespace {

// Like "%5.3f" or "%+5.3f", but never with the decimal comma of the application's locale.
std::string fixed(float value, size_t width, int decimals, bool withSign = false) {
  // The largest float has 39 digits before the point, so sign, point and three decimals fit
  // easily.
  char digits[64];
  char* end =
      std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, decimals).ptr;
  std::string text(digits, end);
  if (withSign && text[0] != '-') text.insert(0, 1, '+');
  // The min keeps the unsigned subtraction from wrapping when the text is wider than the field.
  // With width 6, two decimals and a sign, 1.5 gets one space before +1.50.
  return std::string(width - std::min(width, text.size()), ' ') + text;
}

std::string fixed(const kts_Float3DVec& vec, size_t width, int decimals) {
  return "(" + fixed(vec.x, width, decimals, true) + "," + fixed(vec.y, width, decimals, true) +
         "," + fixed(vec.z, width, decimals, true) + ")";
}

std::string inOneLine(const kbs_Object& object) {
  ksm_MemOutStream out(ksm_TEXT);
  object.write(out);
  std::string text(out.data(), out.data() + out.size());
  std::replace(text.begin(), text.end(), '\n', ' ');
  return text;
}

}  // namespace

void qfv_CueInfo::share(const qfv_CueInfo& other) {
  qfv_CueParam::operator=(other);
  ivmap.object = other.ivmap.object;
  map.object = other.map.object;
}

void qfv_CueInfo::mirror() {
  pos.x = -pos.x;
  surface.x = -surface.x;
  // Negated in 64 bits, because the smallest int32_t has no positive counterpart.
  spin = int32_t(-int64_t(spin));
  ang = -ang;
}

int32_t qfv_CueInfo::valueCount() const {
  return qfr_checkedCount(levels, std::abs(int64_t(spin)));
}

double qfv_CueInfo::logPrecision() const {
  // A precision between 0 and 1 would have a negative logarithm, and kernelRadius() takes its
  // root.
  krt_require(prec == 0 || prec >= 1);
  return std::log(prec == 0 ? 100.0 : prec);
}

float qfv_CueInfo::kernelRadius() const {
  // The envelope falls to 1 / prec at sigma * sqrt(2 ln prec) / wave number. With k = 0.5, factor
  // = 0.5 and three levels the last wave number is 0.125; sigma = 2 and prec = 100 then give about
  // 48.6.
  const double lastWaveNumber = k * std::pow(double(factor), double(levels) - 1);
  return float(sigma * std::sqrt(2 * logPrecision()) / lastWaveNumber);
}

void qfv_CueInfo::fields(kbs_FieldIo& io) {
  // writeLine() puts the version into the line itself, so this case leaves before bareVersion().
  if (io.writing() && io.isText()) return writeLine(io.out());
  const int32_t version = io.bareVersion(103);
  if (!io.isText())
    binaryFields(io, version);
  else if (version >= 101)
    readLine(io);
  else
    readLabelled(io);
}

void qfv_CueInfo::writeLine(ksm_OutStream& out) const {
  std::string line = "1.03 score=" + fixed(score, 5, 3);
  line += " pos=" + fixed(pos, 6, 2) + " surface=" + fixed(surface, 5, 3);
  line += " k=" + fixed(k, 5, 3) + " factor=" + fixed(factor, 5, 3);
  if (sigma != 0) line += " sigma=" + fixed(sigma, 5, 3);
  if (radius != 0) line += " radius=" + fixed(radius, 5, 3);
  line += " ang=" + fixed(ang, 5, 1) + " axp=" + fixed(axp, 5, 3) + " prec=" + fixed(prec, 5, 1);
  line += " levels=" + std::to_string(levels) + " spin=" + std::to_string(spin);
  if (ivmap) line += " ivmap= " + inOneLine(*ivmap.object);
  if (map) line += " map= " + inOneLine(*map.object);
  out.writeText(line.c_str());
}

void qfv_CueInfo::readLine(kbs_FieldIo& io) {
  io.optional("score=", score);
  io.optional("pos=", pos);
  io.optional("surface=", surface);
  io.optional("k=", k);
  io.optional("factor=", factor);
  io.optional("sigma=", sigma);
  io.optional("radius=", radius);
  io.optional("ang=", ang);
  io.optional("axp=", axp);
  io.optional("prec=", prec);
  io.optional("levels=", levels);
  io.optional("spin=", spin);
  io.optional("ivmap=", ivmap);
  io.optional("map=", map);
}

// Versions below 101 have other keys; radius, ang, axp and both maps are not touched here.
void qfv_CueInfo::readLabelled(kbs_FieldIo& io) {
  io.optional("position =", pos);
  io.optional("surface =", surface);
  io.optional("k abs =", k);
  io.optional("factor =", factor);
  io.optional("sigma =", sigma);
  io.optional("levels =", levels);
  io.optional("spin =", spin);
  io.optional("precision =", prec);
  io.optional("score =", score);
}

// Without keys, the order and the version tests are the format. A further value needs a higher
// version and its own test, or existing data would be read out of step.
void qfv_CueInfo::binaryFields(kbs_FieldIo& io, int32_t version) {
  const auto values = [&](auto&... value) { (io.value(value), ...); };
  values(pos, surface, k, factor, sigma);
  if (version >= 102) values(radius, ang, axp);
  values(levels, spin, prec, score);
  if (version >= 103) values(ivmap);
  if (version >= 102) values(map);
}
