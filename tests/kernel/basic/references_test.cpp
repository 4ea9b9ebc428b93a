/*
 * Checks how object references are read from text, binary data and files, and how they lead on to
 * further files. The fixture lays out a small model on disk for each test and points KPL_PATH at
 * it. A kbs_ObjectRef loads what it names while being read, whereas a kbs_ObjectFRef keeps the
 * name and loads on first access, so the tests watch link.object and the written text to tell
 * loaded from unloaded. Broken, circular or too deeply nested references must end in a fatal
 * error.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "kernel/basic/object_list.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"
#include "support/test_files.h"

namespace {

std::string text(const kbs_Object& object) {
  kbs_String text;
  object.writeToString(text);
  return text.c_str();
}

kbs_ObjectRef parse(const std::string& text) {
  ksm_MemInStream in(text.data(), text.size(), ksm_TEXT);
  kbs_ObjectRef ref;
  ref.read(in);
  return ref;
}

// A model cut into files: some beside the one that names them, some along "KPL_PATH".
class References : public testing::Test {
 protected:
  void SetUp() override {
    // The first directory named in KPL_PATH is not created here, so the search has to pass over it
    // and go on to the second.
    std::filesystem::create_directories(folder + "/model/part");
    std::filesystem::create_directories(folder + "/path/shared");
    ::setenv("KPL_PATH", (folder + "/nowhere;" + folder + "/path").c_str(), 1);
    // Names starting with a dot are looked up beside the file that holds them, others along
    // KPL_PATH. In part/list the name ./leaf therefore means model/part/leaf, not a file beside
    // main.
    put("model/main", "kbs_ObjectArr size = 3\n\"./part/list\"\n\"shared/five\"\nNULL\n");
    put("model/part/list",
        "kbs_ObjectList \"./leaf\" kbs_ObjectFRef to \"shared/five\" end_of_list");
    put("model/part/leaf", "kbs_StringObj \"leaf\"");
    put("path/shared/five", "kbs_IntObj 5");
  }
  void TearDown() override {
    ::unsetenv("KPL_PATH");
    std::filesystem::remove_all(folder);
  }
  void put(const std::string& name, const std::string& bytes) {
    writeFile(folder + "/" + name, bytes);
  }
  kbs_ObjectRef load(const std::string& name) {
    kbs_ObjectRef ref;
    ref.readFromFile((folder + "/" + name).c_str());
    return ref;
  }
  kbs_ObjectFList fileList(const std::string& name) {
    kbs_ObjectFList list;
    list.readFromFile((folder + "/" + name).c_str());
    return list;
  }

  // The process id keeps test processes that run at the same time out of each other's files.
  const std::string folder = testing::TempDir() + "references_" + std::to_string(::getpid());
};

TEST_F(References, LeadFromFileToFile) {
  const kbs_ObjectRef model = load("model/main");
  EXPECT_EQ(text(*model.object),
            "kbs_ObjectArr size = 3\n"
            "kbs_ObjectRef to kbs_ObjectList \n"
            "kbs_ObjectRef to kbs_StringObj \"leaf\"\n"
            "kbs_ObjectRef to kbs_IntObj 5 \nend_of_list\n\n"
            "kbs_ObjectRef to kbs_IntObj 5 \n"
            "kbs_ObjectRef to NULL \n");
}

TEST_F(References, ToLocalFilesNeedNoDirectoryInTheName) {
  // A decoy: the leaf beside the outer file must win over this one on the path. The file far
  // exists only on the path, so it shows the fallback.
  put("path/leaf", "kbs_StringObj \"another\"");
  put("path/far", "kbs_StringObj \"far\"");
  const auto here = std::filesystem::current_path();
  for (const std::string name : {"leaf", "far"}) {
    const std::string quoted = "\"./" + name + "\"";
    put("model/part/outer", quoted);
    put("model/part/files", "kbs_ObjectFList " + quoted + " kbs_ObjectFRef to " + quoted);
    std::filesystem::current_path(folder + "/model/part");
    kbs_ObjectRef loaded;
    loaded.readFromFile("outer");
    kbs_ObjectFList onDemand;
    onDemand.readFromFile("files");
    // The directory is changed back before the elements are first used, so the list must remember
    // where its names were meant to start.
    std::filesystem::current_path(here);
    EXPECT_EQ(loaded.as<kbs_StringObj>().value, name.c_str());
    for (int32_t i = 0; i < 2; ++i)
      EXPECT_EQ(onDemand.elementAs<kbs_StringObj>(i).value, name.c_str());
  }
  // Here the outer file is named with a directory, so ./far is looked up only beside it and no
  // longer found along the path.
  put("model/part/outer", "\"./far\"");
  EXPECT_FATAL(load("model/part/outer"));
}

TEST_F(References, OfFilesLoadOnDemand) {
  // The second file does not exist, yet the list can be read, as nothing is opened until an
  // element is used. Backslashes are written back as slashes.
  put("model/files",
      "kbs_ObjectFList \"./part\\leaf\" kbs_ObjectFRef to \"shared/gone\" end_of_list");
  kbs_ObjectFList files = fileList("model/files");
  const std::string form =
      "kbs_ObjectFList \nkbs_ObjectFRef to \"./part/leaf\"\nkbs_ObjectFRef to \"shared/gone\""
      "\nend_of_list\n";
  EXPECT_EQ(text(files), form);
  EXPECT_EQ(files.elementAs<kbs_StringObj>(0).value, "leaf");
  // While an element is tied to a file, the list writes the name and not the content, so this
  // change does not reach the text. Unloading then drops the change together with the object.
  files.elementAs<kbs_StringObj>(0).value = "changed";
  EXPECT_EQ(text(files), form);
  files.unloadAll(true);
  // elementPtr loads the object for the caller but does not keep it in the list, as the next check
  // shows.
  EXPECT_EQ(kbs_as<kbs_StringObj>(*files.elementPtr(0)).value, "leaf");
  EXPECT_FALSE(files[0].link.object);
  EXPECT_FATAL(files.element(1));
  // An empty file counts as NULL for a reference that loads on demand; a kbs_ObjectRef to one is
  // fatal, as tested further down.
  put("path/shared/gone", "");
  EXPECT_EQ(files.element(1), nullptr);
  // Resolving swaps the names for the objects, so the text now holds the content itself.
  files.resolveRefs();
  EXPECT_EQ(text(files),
            "kbs_ObjectFList \nkbs_ObjectFRef to kbs_StringObj \"leaf\"\nkbs_ObjectFRef to NULL "
            "\nend_of_list\n");
}

TEST_F(References, LoadAnyNumberOfFilesOneAfterTheOther) {
  constexpr int count = 150;
  for (int i = 0; i < count; ++i)
    put("model/" + std::to_string(i),
        "kbs_ObjectFList \"./" + std::to_string(i + 1) + "\" end_of_list");
  put("model/" + std::to_string(count), "kbs_ObjectFList end_of_list");
  const kbs_ObjectFList first = fileList("model/0");
  int loaded = 0;
  // Each list owns the next one, so the pointer stays good as long as first lives. The walk ends
  // at the empty list in file 150, after 150 steps.
  for (const kbs_ObjectFList* files = &first; files->size() > 0; ++loaded)
    files = &files->elementAs<kbs_ObjectFList>(0);
  EXPECT_EQ(loaded, count);
}

TEST_F(References, AreReachedThroughOtherContainers) {
  kbs_ObjectArr outer;
  outer.appendEmpty() = parse("kbs_ObjectFList kbs_ObjectFRef to \"shared/five\" end_of_list");
  kbs_ObjectFList& files = outer.elementAs<kbs_ObjectFList>(0);
  EXPECT_EQ(files.elementAs<kbs_IntObj>(0).value, 5);
  // Unloading and resolving have to pass through the outer array into the list inside it.
  outer.unloadAll(true);
  EXPECT_FALSE(files[0].link.object);
  kbs_ObjectFRef copy;
  outer.resolveRefs();
  EXPECT_EQ(text(files), "kbs_ObjectFList \nkbs_ObjectFRef to kbs_IntObj 5 \nend_of_list\n");
  copy = files[0];
  // Copying a resolved reference clones its object instead of sharing it.
  EXPECT_NE(copy.get(), files.element(0));
}

TEST_F(References, PlainListsOfFileNames) {
  // A plain list has one file name per line and no class name. The second line is a full path with
  // backslashes.
  put("names.lst", "shared/five\n" + folder + "\\model\\part\\leaf\n");
  const kbs_ObjectFList files = fileList("names.lst");
  ASSERT_EQ(files.size(), 2);
  EXPECT_FALSE(files[0].link.object);
  // The same file read as a kbs_ObjectList loads every object at once.
  kbs_ObjectList objects;
  objects.readFromFile((folder + "/names.lst").c_str());
  EXPECT_EQ(text(objects),
            "kbs_ObjectList \nkbs_ObjectRef to kbs_IntObj 5 \nkbs_ObjectRef to kbs_StringObj "
            "\"leaf\"\nend_of_list\n");
  kbs_ObjectFRef reference;
  reference.link.setFileName((folder + "/names.lst").c_str());
  EXPECT_EQ(reference.as<kbs_ObjectFList>().size(), 2);
}

TEST_F(References, ThatCannotBeFollowed) {
  put("model/self", "\"./self\"");
  put("self.lst", folder + "/self.lst\n");
  put("model/empty", "");
  EXPECT_FATAL(load("model/self"));
  EXPECT_FATAL(load("model/empty"));
  EXPECT_FATAL(load("model/missing"));
  // Reading a list that names itself is fine, since it loads on demand. Following every reference,
  // by resolving or by a deep copy, would never end and has to be stopped.
  EXPECT_FATAL(fileList("self.lst").resolveRefs());
  EXPECT_FATAL(kbs_ObjectFList().deepCopy(fileList("self.lst")));
}

TEST(ObjectRef, ReadsEveryForm) {
  for (const char* form : {"NULL", "kbs_ObjectRef to NULL", "kbs_ObjectFRef to NULL"})
    EXPECT_FALSE(parse(form)) << form;
  for (const char* form :
       {"kbs_IntObj 5", "# c\nkbs_ObjectRef to kbs_IntObj 5", "kbs_ObjectFRef to kbs_IntObj 5",
        "kbs_ObjectRef to kbs_ObjectFRef to kbs_IntObj 5"})
    EXPECT_EQ(parse(form).as<kbs_IntObj>().value, 5) << form;
  // A kbs_ObjectRef directly inside another is refused, although one around a kbs_ObjectFRef is
  // accepted above.
  for (const char* form : {"", "kbs_Nothing 5", "kbs_ObjectRef kbs_IntObj 5", "kbs_Test 1.00",
                           "kbs_ObjectRef to kbs_ObjectRef to NULL", "kbs_ObjectRef to \"x\""})
    EXPECT_FATAL(parse(form)) << form;
}

TEST(ObjectRef, BinaryForms) {
  const auto read = [](const std::string& bytes) {
    // Lengths are passed explicitly throughout, because the data contains zero bytes that would
    // end a C string early.
    ksm_MemInStream in(bytes.data(), bytes.size(), ksm_BINARY);
    kbs_ObjectRef ref;
    ref.read(in);
    // The reader must consume exactly the bytes of the form, or whatever follows in a stream would
    // be misread.
    EXPECT_TRUE(in.eof());
    return ref;
  };
  EXPECT_FALSE(read({"\0\3\x17\0\0\0\0", 7}));
  EXPECT_FALSE(read({"\0\3\x18\0\0\0\0", 7}));
  const std::string five("\0\3\x1a\0\0\0\5\0\0\0", 10);
  EXPECT_EQ(read(five).as<kbs_IntObj>().value, 5);
  EXPECT_EQ(read(std::string("\0\3\x17\0\0\0\1", 7) + five).as<kbs_IntObj>().value, 5);
  EXPECT_EQ(read(std::string("\0\3\x18\0\0\0\1\0", 8) + five).as<kbs_IntObj>().value, 5);
  // The header of old files: family, unused, module, class.
  EXPECT_EQ(read(std::string("\1\0\0\7\0\0\0\x1a\0\5\0\0\0", 13)).as<kbs_IntObj>().value, 5);
  EXPECT_EQ(read(std::string("\1\0\0\7\0\0\0\x17\0\1", 10) + five).as<kbs_IntObj>().value, 5);
}

TEST(ObjectRef, NestingHasALimit) {
  // Builds arrays of one element inside each other, with NULL innermost.
  const auto nested = [](int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i) text += "kbs_ObjectArr size = 1 ";
    return text + "NULL";
  };
  EXPECT_TRUE(parse(nested(2900)));
  // The reader has to stop with an error at such a depth rather than use up the stack.
  EXPECT_FATAL(parse(nested(100000)));
}

}  // namespace
