/*
 * Carries out a short text on a grey feature, in place. The text is stripped of blanks and tabs
 * and cut at its semicolons; applyItem then matches each piece against the known keywords and
 * calls the feature's own operation. The items act in turn on the same feature, so a later one
 * works on what the earlier ones left.
 */
#include "stagedfeature/feature/channel_instruction.h"

#include <clocale>
#include <cstdlib>
#include <string>
#include <string_view>

#include "kernel/basic/int_utils.h"

namespace {

// Removes the keyword when the item begins with it.
bool accept(std::string_view& item, std::string_view keyword) {
  if (!item.starts_with(keyword)) return false;
  item.remove_prefix(keyword.size());
  return true;
}

// Both give the number that the text begins with, or 0.
int32_t leadingInteger(std::string_view text) {
  // A view need not end in a null character, so strtoll reads a copy; a number too large is held
  // at the limit of int32_t.
  return kbs_saturate(int64_t(std::strtoll(std::string(text).c_str(), nullptr, 10)));
}

// Models have a decimal point, whatever the application's locale has.
double leadingFraction(std::string_view text) {
  // Without the cut, a locale with a decimal comma would read "7,5" as 7.5 and not as 7.
  std::string number(text.substr(0, text.find(',')));
  if (const size_t point = number.find('.'); point != std::string::npos)
    number.replace(point, 1, std::localeconv()->decimal_point);
  return std::strtod(number.c_str(), nullptr);
}

void setAngle(qlf_Feature& feature, float qsf_PoseSpecs::*angle, std::string_view value) {
  qlf_Specs specs = feature.specs();
  specs.*angle = float(leadingInteger(value));
  feature.setSpecs(specs);
}

// "activestages=all" is tried before "activestages=", which would read "all" as 0. With 10 stages,
// "clipstages=3" leaves 7 active.
void applyItem(qlf_Feature& feature, std::string_view item) {
  if (item == "mirrorhor")
    feature.mirror(0);
  else if (item == "mirrorver")
    feature.mirror(90);
  else if (accept(item, "roll"))
    feature.rotate(float(leadingFraction(item)));
  else if (accept(item, "activestages=all"))
    feature.activateAllStages();
  else if (accept(item, "activestages="))
    feature.setActiveStages(leadingInteger(item));
  else if (accept(item, "clipstages="))
    feature.setActiveStages(kbs_saturate(int64_t(feature.stageCount()) - leadingInteger(item)));
  else if (accept(item, "specspan="))
    setAngle(feature, &qsf_PoseSpecs::pan, item);
  else if (accept(item, "specstilt="))
    setAngle(feature, &qsf_PoseSpecs::tilt, item);
  else if (accept(item, "specsroll="))
    setAngle(feature, &qsf_PoseSpecs::roll, item);
  else
    krt_fatal();
}

}  // namespace

krt_String qlf_compactInstruction(const krt_String& text) {
  krt_String compact = text;
  return compact.replaceAll(" ", "").replaceAll("\t", "");
}

void qlf_applyChannelInstruction(qlf_Feature& feature, const krt_String& text) {
  if (text.isEmpty()) return;
  const krt_String compact = qlf_compactInstruction(text);
  std::string_view rest = compact.c_str();
  // The loop relies on this: without a last semicolon, find gives npos, npos + 1 wraps to 0 and
  // the rest never shrinks.
  krt_require(rest.ends_with(';'));
  while (!rest.empty()) {
    const size_t end = rest.find(';');
    applyItem(feature, rest.substr(0, end));
    rest.remove_prefix(end + 1);
  }
}
