/*
 * Drives modules through qmx_GeneralModule, which gets its module from a file, from text or binary
 * in memory, or from an object put straight into its reference. Records go in with the stream
 * operator and come back from out(), while commands pass through canExecute and execute. A wrapper
 * that holds no module fails on use, so the tests first fill it and then run it.
 */
#include <gtest/gtest.h>
#include <idrel/face.h>

#include <string>

#include "kernel/basic/object_ref.h"
#include "pipeline/module_list.h"
#include "pipeline/status_converter.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "support/temporary_file.h"

namespace {

// Turns approval round.
const std::string turnText =
    "kpi_StatusCnv kpi_StatusCnv version = 2.00 status AND = 0XFFFFFFFF status XOR = 0X80000000";

void readText(qmx_GeneralModule& module, const std::string& text) {
  module.read(text.data(), unsigned(text.size()));
}

TEST(GeneralModule, RunsWhatTheModelFileHolds) {
  const TemporaryFile model("turn.txt", turnText);
  ::setenv("KPL_PATH", testing::TempDir().c_str(), 1);
  qmx_GeneralModule module;
  // The bare file name is found through KPL_PATH, which is set just for this read.
  module.read(model.nameInFolder().c_str());
  ::unsetenv("KPL_PATH");

  qmx_DCR record;
  record.putUserData("abc", 3);
  record.approved(false);
  // The XOR mask flips the top status bit, so the unapproved record comes out approved; the record
  // that went in keeps its status.
  const qmx_DCR result = (record >> module).out();
  EXPECT_TRUE(result.approved());
  EXPECT_EQ(result.userDataSize(), 3u);
  EXPECT_FALSE(record.approved());
  EXPECT_FALSE(module.module().approved());
}

// A module list is read in binary, too, and copies of it go their own ways.
TEST(GeneralModule, IsIndependentOfItsCopies) {
  kpi_ModuleList list;
  list.insert(0, kpi_StatusCnv::descriptor());
  const std::string binary = written(list, ksm_BINARY);
  qmx_GeneralModule module;
  readText(module, binary);
  qmx_GeneralModule copy = module;
  copy.module().moduleId = 5;
  EXPECT_EQ(module.module().moduleId, 0);
  module = copy;
  // Self-assignment has to keep the module and its id of 5.
  module = static_cast<const qmx_GeneralModule&>(module);
  EXPECT_EQ(module.module().moduleId, 5);
  EXPECT_NE(&module.module(), &copy.module());
  module = qmx_GeneralModule();
  EXPECT_FATAL(module.module());
}

struct Answering : kpi_Module {
  bool canExecute(const krt_String& command) const override { return command == "address"; }
  // The argument comes back as a number, which shows that it arrives unchanged; other commands go
  // to the base class, which ends fatally.
  std::intptr_t execute(const krt_String& command, const void* argument) override {
    return canExecute(command) ? std::intptr_t(argument) : kpi_Module::execute(command, argument);
  }
};

TEST(GeneralModule, PassesCommandsOn) {
  qmx_GeneralModule module;
  module.objectRef().object = krt_new<Answering>();
  EXPECT_TRUE(module.canExecute("address"));
  EXPECT_FALSE(module.canExecute("other"));
  EXPECT_FALSE(module.canExecute(nullptr));
  EXPECT_EQ(module.execute("address", &module), std::intptr_t(&module));
  EXPECT_FATAL(module.execute("other", nullptr));
}

TEST(GeneralModule, RefusesWhatIsNoModule) {
  qmx_GeneralModule module;
  EXPECT_FATAL(module.in(qmx_DCR()));
  EXPECT_FATAL(module.out());
  EXPECT_FATAL(module.canExecute("set range"));
  EXPECT_FATAL(readText(module, "NULL"));
  EXPECT_FATAL(readText(module, "kbs_IntObj 5"));
  // The first 60 characters stop at "0XFF", inside the AND mask, so the XOR mask is missing too.
  EXPECT_FATAL(readText(module, turnText.substr(0, 60)));
  EXPECT_FATAL(module.read("/nowhere/module.txt"));
  EXPECT_FATAL(module.read(nullptr, 5));
}

}  // namespace
