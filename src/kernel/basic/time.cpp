/*
 * Converts between seconds since 1970 and local time as text of fixed columns. Text streams go
 * through toString and parse, which must agree on every column, so a change to one needs the same
 * change in the other. Binary streams carry the double itself and keep its full precision, while
 * text keeps whole milliseconds.
 */
#include "kernel/basic/time.h"

#include <sys/time.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <iterator>

#include "kernel/runtime/convert.h"
#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

namespace {
constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                  "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
}

kbs_Time::kbs_Time() {
  timeval now;
  ::gettimeofday(&now, nullptr);
  seconds = double(now.tv_sec) + double(now.tv_usec) / 1e6;
}

krt_String kbs_Time::toString() const {
  const uint32_t whole = uint32_t(krt_toInt64(seconds));
  const double fraction = seconds - std::trunc(seconds);
  const uint32_t milliseconds = uint32_t(krt_toInt32(fraction * 1000.0)) % 1000;
  const time_t time = time_t(whole);
  tm local;
  char date[32];
  ::tzset();
  if (!::localtime_r(&time, &local) || !::asctime_r(&local, date))
    return krt_String().format("time expression '%i seconds' cannot be converted to a date",
                               int(whole));
  // asctime_r gives "Wed Jan  6 12:00:00 1999" and a line end: 19 characters up to the seconds,
  // the year from 20 on. The inserted ".250 +0h" moves the year to column 28, where parse looks
  // for it.
  return krt_String().format("%.19s.%03u +%1ih %s", date, milliseconds, local.tm_isdst, date + 20);
}

void kbs_Time::parse(const char* text) {
  const krt_String date = text;
  const auto number = [&](int32_t start, int32_t count) {
    return std::atoi(date.mid(start, count).c_str());
  };
  const krt_String month = date.mid(4, 3);
  const auto found = std::find_if(std::begin(months), std::end(months),
                                  [&](const char* name) { return month == name; });
  // An unknown month is fatal; otherwise its place in the table is tm_mon, which counts from 0.
  krt_require(found != std::end(months));
  const krt_String summer = date.mid(24, 3);
  krt_require(summer == "+1h" || summer == "+0h");
  tm local{};
  local.tm_mon = int(found - months);
  local.tm_mday = number(8, 2);
  local.tm_hour = number(11, 2);
  local.tm_min = number(14, 2);
  local.tm_sec = number(17, 2);
  // The flag tells mktime which of the two is meant when an hour occurs twice at the end of summer
  // time.
  local.tm_isdst = summer == "+1h";
  local.tm_year = number(28, 4) - 1900;
  // mktime works in whole seconds of local time, so the milliseconds are added afterwards. The
  // name of the weekday is never looked at.
  seconds = double(std::mktime(&local)) + number(20, 3) / 1000.0;
}

ksm_OutStream& kbs_Time::write(ksm_OutStream& out) const {
  if (out.isText())
    out.writeText(toString().c_str());
  else
    out.writeDouble(seconds);
  return out;
}

ksm_InStream& kbs_Time::read(ksm_InStream& in) {
  if (!in.isText()) {
    in.readDouble(seconds);
    return in;
  }
  krt_String line;
  in.skipBlanks();
  line.readLine(in);
  parse(line.c_str());
  return in;
}

const kbs_ClassId& kbs_Time::classId() const {
  // Looked up once, on the first call; the class must be registered by then, since an unknown name
  // is fatal.
  static const kbs_ClassId& registered = kbs_classByName("kbs_Time");
  return registered;
}
