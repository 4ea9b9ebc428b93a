// The text of each maker and of the relators that have had several versions, line by line.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "gabor/gabor_param.h"
#include "kernel/basic/object_ref.h"
#include "support/stream_forms.h"

namespace {

// One line of a model text with the span of versions that write it: it is in the text of version v
// when since <= v <= until. What follows the label is value if the text that was read had the
// line, and byDefault if it did not.
struct Line {
  int since;          // the version that brought it
  std::string label;  // with the blanks that are written
  std::string value;
  // Wherever a form gives a default it differs from value, so a field that is lost on reading
  // cannot pass for one that was read.
  std::string byDefault = "";  // for lines that older versions lack
  // The last version that writes the line. The default lies above every version in the table, so a
  // line stays unless it is given an end.
  int until = 999;
};

// The text of one class. The lines stand in the order in which they are written, not in the order
// of their versions: in qqc_Converter the line of 102 comes before those of 101.
struct Form {
  std::string head;
  int version;
  std::vector<Line> lines;

  // Builds the text that version shown writes for an object read from a text of version given.
  // With both equal it is the input of the test, and with shown at the newest version the expected
  // output. For qfr_Converter with given 104 and shown 109, cue bits is 4 as read, while cue
  // format id overlay, which came with 105, gets its default 0.
  std::string text(int given, int shown) const {
    // Version 100 gives 1.00 and 109 gives 1.09. The fixed 0 limits this to 109, as 110 would give
    // 1.010.
    std::string text = head + "1.0" + std::to_string(shown % 100) + "\n";
    for (const Line& line : lines)
      if (line.since <= shown && shown <= line.until)
        text += line.label + (line.since <= given ? line.value : line.byDefault) + "\n";
    return text;
  }
};

// The blank at the end is part of the written form, here and in ref, and texts are compared
// exactly.
const std::string none = "kbs_ObjectRef to NULL ";

// The numbers differ within each form, so two references that were swapped on reading or writing
// would show.
std::string ref(int number) {
  return "kbs_ObjectRef to kbs_IntObj " + std::to_string(number) + " ";
}

// A module writes the lines of its base class first, so the maker's own version follows on a line
// by itself. The relators have only their name as head, and their version stands beside it.
std::string moduleHead(const std::string& name) {
  return name +
         " \nkpi_Module version =    2.01 \nmodule id =             0\nprocess approved only = "
         "true\n";
}

// For a new field, raise the version of its form and insert a line at the place where it is
// written, with the new number as since and the value that older texts lead to as byDefault. The
// two lines with an end, in qfr_FusedRelator and qfr_GroupRelator, never use their default,
// because the newest text no longer has them.
std::vector<Form> forms() {
  return {
      {moduleHead("qqc_Converter"),
       102,
       {{100, "lm ref =                     ", ref(1)},
        {100, "feature vector creator ref = ", ref(2)},
        {100, "qtz ref =                    ", ref(3)},
        {100, "cue format id =              ", "4"},
        {100, "norm relator ref =           ", ref(5)},
        {102, "set confidence =             ", "true", "false"},
        {101, "pre cue mode =               ", "2", "0"},
        {101, "pre cue creator =            ", ref(6), none}}},
      {moduleHead("qfr_AdvancedConverter"),
       103,
       {{100, "lm ref =                 ", ref(1)},
        {100, "feature vector creator = ", ref(2)},
        {100, "cue mapper ref =         ", ref(3)},
        {100, "out dim =                ", "4"},
        {100, "cue bits =               ", "5"},
        {100, "cue format id =          ", "6"},
        {100, "fermi center =           ", "0.7"},
        {100, "fermi factor =           ", "8"},
        {101, "set confidence =         ", "true", "false"},
        {103, "normalize vec =          ", "false", "true"},
        {103, "create object cue =      ", "true", "false"},
        {102, "create conf cue =        ", "true", "false"}}},
      {moduleHead("qfr_Converter"),
       109,
       {{108, "lm ref =            ", ref(1), none},
        {100, "ref graph =         ", ref(2)},
        {100, "scale factor =      ", "0.5"},
        {100, "work width =        ", "64"},
        {100, "hist equalization = ", "false"},
        {100, "gabor param =       ", written(kgc_GaborParam())},
        {101, "create abs float cue = ", "true", "false"},
        {101, "create cpl float cue = ", "true", "false"},
        {102, "sub space dim = ", "3", "-1"},
        {104, "cue bits = ", "4", "32"},
        {105, "cue format id overlay = ", "5", "0"},
        {103, "cue mapper ref = ", ref(6), none},
        {106, "center graph = ", "true", "false"},
        {107, "image projector ref = ", ref(7), none},
        {109, "ipj sub dim = ", "8", "-1"}}},
      {moduleHead("qfh_BitImgConverter"),
       102,
       {{100, "lm ref =        ", ref(1)},
        {100, "ref graph =     ", ref(2)},
        {100, "eye distance =  ", "3.5"},
        {100, "warp image =    ", "true"},
        {100, "warp graph =    ", "false"},
        {100, "ulc id =        ", "4"},
        {100, "llc id =        ", "5"},
        {100, "filter radius = ", "6"},
        {100, "store graph = ", "false"},
        {101, "min eye distance = ", "7", "-1"},
        {102, "min confidence = ", "0.8", "-1"}}},
      {moduleHead("qfh_Converter"),
       108,
       {{100, "lm ref =          ", ref(1)},
        {100, "ref graph =       ", ref(2)},
        {100, "eye distance =    ", "3.5"},
        {100, "patch width =     ", "16"},
        {100, "patch bit =       ", "4"},
        {101, "warp image =      ", "false", "true"},
        {100, "f min =           ", ref(5)},
        {100, "f max =           ", ref(6)},
        {102, "uni map =         ", ref(7), none},
        {100, "vector map arr =  ", ref(8)},
        {100, "eer =             ", ref(9)},
        {100, "thr =             ", ref(10)},
        {105, "region analyzer = ", ref(11), none},
        {104, "sub dim =         ", "12", "-1"},
        {107, "cue vectors =     ", "13", "-1"},
        {103, "zero avg =        ", "true", "false"},
        {103, "normalize =       ", "false", "true"},
        {100, "cue bits =        ", "14"},
        {100, "cue format id =   ", "15"},
        {104, "fermi center =    ", "0.16", "0.5"},
        {104, "fermi factor =    ", "17", "4"},
        {106, "min eye distance = ", "18", "-1"},
        {108, "min confidence =         ", "0.19", "-1"},
        {108, "create bit vec arr cue = ", "true", "false"}}},
      {"qfr_FusedRelator ",
       103,
       {{100, "relator arr = ", "kbs_ObjectArr size = 0\n"},
        {100, "weight arr = ", "kbs_FloatArr size = 1 ( 2 )"},
        {101, "scl map = ", ref(1), none},
        {102, "sim thr = 1 max sim thr = 1 fuse thr = 1 create clusters pairs cap = 1 ",
         "assign clusters pairs cap = 1 compare clusters pairs cap = 1 compare clusters norm = "
         "qfr_SIM_NORM_AVG compare to cluster norm = qfr_SIM_NORM_RMS",
         "", 102}}},
      {"qfr_GroupRelator ",
       101,
       {{100, "sim type = ", "qfr_GS_RMC"},
        {100, "sub dim = ", "3", "", 100},
        {101, "neg sim handling = ", "true", "false"},
        {100, "sub relator = ", ref(1)}}},
      {"qfh_BitImgRigid32Relator ",
       101,
       {{100, "xb =    ", "1"},
        {100, "yb =    ", "2"},
        {100, "cols = ", "3"},
        {100, "rows = ", "4"},
        {100, "max dev = ", "5"},
        {101, "symmetric = ", "true", "false"}}},
      {"qfh_TwinRelator ",
       100,
       {{100, "rel 1 ref =  ", ref(1)},
        {100, "rel 2 ref =  ", ref(2)},
        {100, "ls 1 bound = ", "3"},
        {100, "us 1 bound = ", "4"},
        {100, "ls 2 bound = ", "5"},
        {100, "us 2 bound = ", "6"},
        {100, "ls 1 thr =   ", "7"},
        {100, "us 1 thr =   ", "8"},
        {100, "min sim =    ", "9"},
        {100, "lth sim =    ", "10"},
        {100, "uth sim =    ", "11"},
        {100, "max sim =    ", "12"},
        {100, "wgt 1 = ", "13"},
        {100, "wgt 2 = ", "14"}}},
  };
}

// Reads each form in every version from 100 up and expects it back in the newest one. The last
// pass is a plain round trip, and the only one for qfh_TwinRelator.
TEST(ModelForms, OlderVersionsLeaveTheNewerFieldsAtTheirDefaults) {
  for (const Form& form : forms()) {
    for (int version = 100; version <= form.version; ++version) {
      // Empty on each pass, so the class can come only from the name at the head of the text, and
      // no field is left over from the version before.
      kbs_ObjectRef object;
      readFrom(form.text(version, version), object);
      EXPECT_EQ(written(*object.object), form.text(version, form.version));
    }
  }
}

}  // namespace
