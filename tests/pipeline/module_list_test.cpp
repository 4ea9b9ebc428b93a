/*
 * Exercises modules that hold other modules or records: lists with their processing modes, the
 * wrapper around a single module, and the buffering channel. Small scripted modules write their
 * number into the record as a track id, so the id that comes out tells whose result was kept, and
 * a shared log tells which modules ran and in what order. Records enter through in() and leave
 * through out(). Further tests cover copying, ownership, shared items, commands and the current
 * and earlier text forms.
 */
#include "pipeline/module_list.h"

#include <gtest/gtest.h>

#include <limits>
#include <optional>

#include "graph/spatial_graph.h"
#include "image/image_info.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/messages.h"
#include "pipeline/copy_converter.h"
#include "pipeline/data_channel.h"
#include "pipeline/general_module.h"
#include "pipeline/status_converter.h"
#include "support/expect_fatal.h"
#include "support/stream_forms.h"
#include "tensor/rect.h"

namespace {

void putLandmark(kpi_CommonDCR& record, int32_t graphId, int32_t face) {
  auto& graph = record.make<kgp_SpatialGraph>(graphId);
  // The record may already hold a graph under this id, from the input or an earlier module.
  // Without clearing it, node(0) would still be the old landmark.
  graph.clear();
  graph.appendNode()->id = face;
}

// Says which items putFace() writes: none, all three, just the graph that modules work with, or
// just the facade graph and box.
enum Face { NO_FACE, WHOLE_FACE, FOR_MODULES, FOR_THE_APPLICATION };

void putFace(kpi_CommonDCR& record, int32_t face, Face kind) {
  if (kind == WHOLE_FACE || kind == FOR_MODULES) putLandmark(record, kpi_MAIN_SPATIAL_GRAPH, face);
  if (kind != WHOLE_FACE && kind != FOR_THE_APPLICATION) return;
  putLandmark(record, kpi_FACADE_GRAPH, face);
  // The left edge carries the face number, so that a test can tell whose box it is.
  record.make<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX).set(float(face), 0, 100, 100);
}

// Leaves its number in the record as the id of a track, and a confidence if it has found something.
struct Finder : kpi_Module {
  Finder(int32_t n, std::optional<float> c = {}, bool a = false)
      : number(n), confidence(c), approves(a) {
    // The tests mostly feed unapproved records, which a module that wants approval would let pass
    // without running.
    processApprovedOnly = false;
  }

  int32_t number;
  std::optional<float> confidence;
  bool approves;
  Face finds = NO_FACE;
  std::string command;
  // Shared by all instances, because a list runs its own copies of the finders and not the ones a
  // test set up.
  static inline std::vector<int32_t> runs;

  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<Finder>(*this); }
  void inProcess() override {
    runs.push_back(number);
    record_.make<kbs_IntObj>(kpi_TRACK_ID).value = number;
    // Without a confidence the item is not made at all, so the list has to tell "none" from a
    // value of 0.
    if (confidence) record_.make<kbs_FloatObj>(kpi_CONFIDENCE).value = *confidence;
    putFace(record_, number, finds);
    record_.setApproved(approves);
  }
  bool canExecute(const krt_String& c) const override { return c == command.c_str(); }
  std::intptr_t execute(const krt_String&, const void* argument) override {
    // Hands the argument back as the result, which shows that it came through the list unchanged.
    return reinterpret_cast<std::intptr_t>(argument);
  }
};

void fill(kpi_ModuleList& list, kpi_ListMode mode, const std::vector<Finder>& finders) {
  kbs_ObjectList modules;
  for (const Finder& finder : finders) modules.appendEmpty().object = krt_new<Finder>(finder);
  list.copy(modules);
  list.mode = mode;
  // Starts the log afresh, so that it holds just the runs of the list filled here.
  Finder::runs.clear();
}

constexpr auto inOrder = kpi_SEQUENTIAL_PROCESSING;
constexpr auto best = kpi_SELECT_HIGHEST_CONFIDENCE;
constexpr auto firstApproved = kpi_SELECT_FIRST_APPROVAL;
constexpr auto bestAgain = kpi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT;

TEST(ModuleList, KeepsTheResultThatItsModeAsksFor) {
  const float lowest = std::numeric_limits<float>::lowest();
  // Selecting by highest confidence runs all finders and lets a later equal one win; a missing
  // confidence counts as 0 and so beats -0.5. Selecting the first approval stops there, so finder
  // 3 does not run, and keeps result 1 if none is approved. The memory efficient mode prefers the
  // earlier of equal ones and runs the winner a second time, hence the extra entry in the runs, as
  // in {1, 2, 2}.
  const struct {
    const char* what;
    kpi_ListMode mode;
    std::vector<Finder> finders;
    int32_t winner;
    std::vector<int32_t> runs;
  } cases[] = {
      {"all in a row", inOrder, {{1, 0.9f}, {2, 0.1f}}, 2, {1, 2}},
      {"best", best, {{1, 0.5f}, {2, 0.9f}, {3, 0.7f}}, 2, {1, 2, 3}},
      {"later of equal ones", best, {{1, 0.5f}, {2, 0.5f}}, 2, {1, 2}},
      {"lowest of all", best, {{1, lowest}}, 1, {1}},
      {"nothing found is 0", best, {{1, -0.5f}, {2}}, 2, {1, 2}},
      {"nothing found after a face", best, {{1, 0.5f, true}, {2}}, 1, {1, 2}},
      {"first approved", firstApproved, {{1, 0.9f}, {2, 0.1f, true}, {3, 1, true}}, 2, {1, 2}},
      {"none approved", firstApproved, {{1, 0.9f}, {2, 0.1f}}, 1, {1, 2}},
      {"earlier of equal ones, run again", bestAgain, {{1, 0.5f}, {2, 0.5f}}, 1, {1, 2, 1}},
      {"best, run again", bestAgain, {{1, 0.5f}, {2, 0.9f}}, 2, {1, 2, 2}},
      {"nothing found at all", bestAgain, {{1}, {2}}, 1, {1, 2, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    kpi_ModuleList list;
    fill(list, c.mode, c.finders);
    kpi_CommonDCR record;
    record.make<kbs_IntObj>(kpi_AGE).value = 30;
    const kpi_CommonDCR result = list.in(record).out();
    EXPECT_EQ(result.trackId(), c.winner);
    // An item of the input that no module touches must reach the result in all modes.
    EXPECT_EQ(result.item<kbs_IntObj>(kpi_AGE).value, 30);
    EXPECT_EQ(Finder::runs, c.runs);
    // Selected results come in items of their own.
    EXPECT_EQ(record.items().contains(kpi_TRACK_ID), c.mode == inOrder || c.mode == bestAgain);
  }
}

TEST(ModuleList, DoesNotCreditAResultWithTheConfidenceOfAWorseOne) {
  kpi_ModuleList list;
  // Finder 2 wins since its missing confidence counts as 0, more than -0.5. The -0.5 that finder 1
  // left behind must not show up in the result.
  fill(list, best, {{1, -0.5f}, {2}});
  const kpi_CommonDCR result = list.in(kpi_CommonDCR()).out();
  EXPECT_EQ(result.trackId(), 2);
  EXPECT_FALSE(result.hasConfidence());
}

// The application sees the face that the modules go by, or none.
TEST(ModuleList, ShowsTheFaceOfTheResultThatItKeeps) {
  // "known" is the number in the graph for modules and "seen" the one in the facade items, with 0
  // for an absent item. The second finder is kept in both modes, as it has the higher confidence
  // and the only approval. The face of the first one reaches the result if the input had none, but
  // a face 7 from the input stays. Facade items must never belong to another face than the main
  // graph: in the last case 1 would be wrong beside 7, so none is shown.
  const struct {
    const char* what;
    Face before, first, second;
    int32_t known, seen;
  } cases[] = {
      {"two finders", NO_FACE, WHOLE_FACE, WHOLE_FACE, 2, 2},
      {"a later module goes on with the face", NO_FACE, WHOLE_FACE, NO_FACE, 1, 1},
      {"a later module knows nothing of the face", NO_FACE, FOR_THE_APPLICATION, NO_FACE, 0, 0},
      {"no finder", WHOLE_FACE, NO_FACE, NO_FACE, 7, 7},
      {"a finder whose result is not kept", WHOLE_FACE, WHOLE_FACE, NO_FACE, 7, 7},
      {"the same with a copied record", FOR_MODULES, WHOLE_FACE, NO_FACE, 7, 0},
  };
  for (const auto& c : cases) {
    for (const kpi_ListMode mode : {best, firstApproved}) {
      SCOPED_TRACE(c.what);
      Finder first(1, 0.5f), second(2, 0.9f, true);
      first.finds = c.first;
      second.finds = c.second;
      kpi_ModuleList list;
      fill(list, mode, {first, second});
      kpi_CommonDCR record;
      putFace(record, 7, c.before);
      const kpi_CommonDCR result = list.in(record).out();
      const auto landmark = [&](int32_t id) {
        const auto* graph = result.find<kgp_SpatialGraph>(id);
        // Face numbers start at 1, so 0 is free to mean that there is no graph.
        return graph ? graph->node(0).id : 0;
      };
      const auto* box = result.find<kts_FloatRect>(kpi_FACADE_BOUNDING_BOX);
      EXPECT_EQ(landmark(kpi_MAIN_SPATIAL_GRAPH), c.known);
      EXPECT_EQ(landmark(kpi_FACADE_GRAPH), c.seen);
      EXPECT_EQ(box ? box->vecMin.x : 0, float(c.seen));
    }
  }
}

TEST(ModuleList, LetsUnapprovedRecordsPassModulesThatWantApproval) {
  kpi_ModuleList list;
  for (const bool approves : {false, true}) {
    Finder second(2);
    // If the first finder does not approve the record, this one is skipped and the track id stays
    // 1.
    second.processApprovedOnly = true;
    fill(list, inOrder, {{1, 0.5f, approves}, second});
    EXPECT_EQ(list.in(kpi_CommonDCR()).out().trackId(), approves ? 2 : 1);
  }
  kpi_ModuleList cautious;
  cautious.insert(0, kpi_StatusCnv::descriptor());
  EXPECT_FALSE(cautious.in(kpi_CommonDCR()).out().approved());

  // So do the copies that this mode runs.
  cautious.processApprovedOnly = false;
  cautious.mode = bestAgain;
  auto& approving = kbs_as<kpi_StatusCnv>(cautious.module(0));
  approving.processApprovedOnly = true;
  // Would flip the approval on if the module ran. A result that stays unapproved proves that it
  // was skipped.
  approving.statusXor = kbs_APPROVED;
  EXPECT_FALSE(cautious.in(kpi_CommonDCR()).out().approved());
  // An empty list adds nothing to an empty record.
  EXPECT_EQ(kpi_ModuleList().in(kpi_CommonDCR()).out().items().size(), 0);
}

// Where records come from, or where they end.
struct End : kpi_Module {
  explicit End(int32_t kindA) : kind(kindA) { processApprovedOnly = false; }

  int32_t kind;
  static inline int32_t received = 0, resets = 0;

  krt_TmplPtr<kbs_Object> clone() const override { return krt_new<End>(*this); }
  int32_t moduleKind() const override { return kind; }
  void inProcess() override { received = record_.trackId(); }
  void outProcess() override { record_.make<kbs_IntObj>(kpi_AGE).value = 30; }
  void reset() override { ++resets; }
};

TEST(ModuleList, BeginsWithASourceOrEndsInASink) {
  kbs_ObjectList modules;
  modules.appendEmpty().object = krt_new<End>(kpi_DATA_SOURCE);
  modules.appendEmpty().object = krt_new<Finder>(2);
  kpi_ModuleList source;
  source.copy(modules);
  // There is no in() before this, since the source at the head makes the record. It still passes
  // through the finder, which adds track id 2.
  const kpi_CommonDCR result = source.out();
  EXPECT_EQ(result.item<kbs_IntObj>(kpi_AGE).value, 30);
  EXPECT_EQ(result.trackId(), 2);
  source.reset();
  EXPECT_EQ(End::resets, 1);

  modules.clear();
  modules.appendEmpty().object = krt_new<Finder>(3);
  modules.appendEmpty().object = krt_new<End>(kpi_DATA_SINK);
  kpi_ModuleList sink;
  sink.copy(modules);
  // The record put in is unapproved, and the list would otherwise not pass it on to its modules.
  sink.processApprovedOnly = false;
  // The list takes its kind from the sink that it ends in.
  EXPECT_EQ(sink.moduleKind(), kpi_DATA_SINK);
  sink.in(kpi_CommonDCR());
  EXPECT_EQ(End::received, 3);
}

TEST(ModuleList, HandsACommandToTheModuleThatKnowsIt) {
  kpi_ModuleList list;
  Finder a(1), b(2), c(3);
  a.command = "twice";
  b.command = "once";
  c.command = "twice";
  fill(list, inOrder, {a, b, c});
  EXPECT_TRUE(list.canExecute("once"));
  EXPECT_FALSE(list.canExecute("never"));
  EXPECT_EQ(list.execute("once", &list), reinterpret_cast<std::intptr_t>(&list));
  // Two modules know this command, so the list cannot tell which is meant and ends fatally, just
  // as for a command that none knows.
  EXPECT_FATAL(list.execute("twice", nullptr));
  EXPECT_FATAL(list.execute("never", nullptr));
}

void offer(kpi_ModuleList& list, const char* name, int32_t value) {
  auto item = krt_new<kpi_SharedItem>();
  item->name = name;
  item->sharedRef.object = krt_new<kbs_IntObj>(value);
  list.sharedItemManager.items.appendEmpty().object = item;
}

// A lookup starts at the nearest list and goes outward. "table" gives 3, the first of the two in
// the inner list, and hides the 1 of the outer one; "other" is found one level up. The outer list
// does not look into the inner one.
TEST(ModuleList, OffersSharedItemsToNestedModules) {
  kpi_ModuleList outer;
  auto& inner = static_cast<kpi_ModuleList&>(*outer.insert(0, kpi_ModuleList::descriptor()));
  const kpi_Module* module = inner.insert(0, kpi_StatusCnv::descriptor());
  offer(outer, "table", 1);
  offer(outer, "other", 2);
  offer(inner, "table", 3);
  offer(inner, "table", 4);
  const auto found = [](const kpi_Module* m, const char* name) {
    const krt_TmplPtr<kbs_Object> object = m->findSharedItem(name);
    return object ? static_cast<const kbs_IntObj&>(*object).value : 0;
  };
  EXPECT_EQ(found(module, "table"), 3);
  EXPECT_EQ(found(module, "other"), 2);
  EXPECT_EQ(found(module, "none"), 0);
  EXPECT_EQ(found(&outer, "table"), 1);

  // The copy has shared items of its own, so the 9 does not reach the original. Its nested module
  // must find the 9, which requires its owners to lead to the copy and not to the original.
  kpi_ModuleList copy = outer;
  static_cast<kbs_IntObj&>(*copy.findSharedItem("other")).value = 9;
  EXPECT_EQ(found(module, "other"), 2);
  EXPECT_EQ(found(&static_cast<kpi_ModuleList&>(copy.module(0)).module(0), "other"), 9);
}

TEST(ModuleList, CanBeAssignedFromWhatItHolds) {
  kpi_ModuleList list;
  auto& inner = static_cast<kpi_ModuleList&>(*list.insert(0, kpi_ModuleList::descriptor()));
  inner.insert(0, kpi_StatusCnv::descriptor());
  inner.insert(1, kpi_CopyCnv::descriptor());
  inner.mode = best;
  // Source and target are the same here, and below the source is a module that the target owns.
  // Replacing the contents must not destroy the source before it has been taken over.
  list.copy(list);
  EXPECT_EQ(list.size(), 1);
  list.copy(list.module(0));
  ASSERT_EQ(list.size(), 2);
  EXPECT_EQ(list.module(1).classId().id, kpi_CopyCnv::descriptor().id);
  // Modules taken from the inner list must name their new list as owner, since lookups such as
  // that of shared items go through it.
  EXPECT_EQ(list.module(1).owner, &list);
  EXPECT_EQ(list.mode, best);

  kpi_GeneralModule general;
  general.copy(list);
  general.copy(general);
  // The wrapper is given the very module that it holds, which must survive being replaced.
  general.copy(*general.wrapped);
  ASSERT_TRUE(general.wrapped);
  EXPECT_EQ(static_cast<kpi_ModuleList&>(*general.wrapped).size(), 2);
  EXPECT_FATAL(list.copy(kbs_IntObj()));
}

// Comparisons are exact, so spaces and empty lines count. The one module keeps all status bits and
// flips the top one, which is the approval: an unapproved record comes out approved. Reading works
// for a list as well as for the wrapper.
const char* const modelText =
    "kpi_ModuleList \n"
    "kpi_Module version =    2.01 \n"
    "module id =             7\n"
    "process approved only = false\n"
    "kpi_ModuleList version = 2.01\n"
    "module list mode = kpi_SELECT_FIRST_APPROVAL\n"
    "\n"
    "################################################################################\n"
    "#                                                                              #\n"
    "#         ( 0 )   Module kpi_StatusCnv                                         #\n"
    "#                                                                              #\n"
    "################################################################################\n"
    "kpi_StatusCnv \n"
    "kpi_Module version =    2.01 \n"
    "module id =             0\n"
    "process approved only = false\n"
    "kpi_StatusCnv version = 2.00 \n"
    "#new status = ( (old status) & (status and) ) ^ (status xor)\n"
    "status AND = 0XFFFFFFFF\n"
    "status XOR = 0X80000000\n"
    "#### END OF kpi_StatusCnv ####\n"
    "\n"
    "\n"
    "end_of_list\n"
    "shared item manager = kpi_SharedItemManager kpi_SharedItemManager version = 1.00\n"
    "shared item list = kbs_ObjectList \n"
    "kbs_ObjectRef to kpi_SharedItem kpi_SharedItem version = 1.00\n"
    "name = \"table\"\n"
    "maintenance name = \"\"\n"
    "shared ref = kbs_ObjectRef to kbs_IntObj 1 \n"
    "\n"
    "end_of_list\n"
    "\n"
    "\n"
    "#### END OF kpi_ModuleList ####\n";

TEST(ModuleList, HasATextFormForPeople) {
  kpi_ModuleList list;
  expectForm(modelText, list);
  EXPECT_EQ(list.module(0).owner, &list);
  EXPECT_TRUE(list.in(kpi_CommonDCR()).out().approved());
}

TEST(ModuleList, ReadsEarlierAndIndirectForms) {
  const std::string status =
      "kpi_StatusCnv kpi_StatusCnv version = 2.00 status AND = 0 status XOR = 1 ";
  kpi_ModuleList list;
  // A plain object list is accepted too. The integer in it is no module and is dropped, which
  // leaves two; mode and approval flag then have the values checked below. Both modules compute
  // (old & 0) ^ 1, so the status word ends as 1.
  readFrom("kbs_ObjectList " + status + "kbs_IntObj 5 " + status + " end_of_list", list);
  EXPECT_EQ(list.size(), 2);
  EXPECT_EQ(list.mode, kpi_SEQUENTIAL_PROCESSING);
  EXPECT_FALSE(list.processApprovedOnly);
  EXPECT_EQ(list.in(kpi_CommonDCR()).out().statusWord().word, 1u);

  kpi_ModuleList via;
  readFrom(std::string("kpi_ModuleList via ") + modelText, via);
  EXPECT_EQ(via.moduleId, 7);
  EXPECT_EQ(via.size(), 1);

  // This form has no kpi_Module part and spells the mode differently.
  const std::string head =
      "kpi_ModuleList kpi_ModuleList version = 2.00 module list mode = SequentialProcessing ";
  readFrom(head + status + "end_of_list", list);  // without shared items
  // Reading replaces the two modules from before and does not add to them.
  EXPECT_EQ(list.size(), 1);
  EXPECT_EQ(list.moduleId, 0);
  // The input ends without its end mark, or holds an entry that is no module. Unlike in the plain
  // object list above, such an entry is fatal here.
  for (const char* bad : {"", "kbs_IntObj 5 end_of_list", "NULL end_of_list"})
    EXPECT_FATAL(readFrom(head + bad, list)) << bad;
  EXPECT_FATAL(readFrom("kpi_ModuleList via NULL", list));
}

// Outside the test because the handler below captures nothing and could not reach a local
// variable.
std::string lastWarning;

TEST(Module, TurnsTheMasksOfEarlierModelsIntoAFlag) {
  // An input mask of 0 turns the flag off, the other two turn it on. 0x80000001 does so silently,
  // while 0x80000002 and an output mask other than 0 cannot be expressed by the flag and give a
  // warning.
  const struct {
    const char* input;
    const char* output;
    bool processApprovedOnly;
    const char* warning;
  } cases[] = {{"0x80000001", "0", true, ""},
               {"0", "0", false, ""},
               {"0x80000002", "0", true, "inprocess mask '80000002'"},
               {"0", "4", false, "outprocess mask '4'"}};
  krt_warningHandler = [](const char* text) { lastWarning = text; };
  for (const auto& c : cases) {
    lastWarning.clear();
    kpi_CopyCnv module;
    readFrom(
        std::string("kpi_CopyCnv kpi_Module version = 2.00 module id = 3\ninput process mask = ") +
            c.input + "\noutput process mask = " + c.output +
            "\nkpi_CopyCnv version = 2.00 end_of_list",
        module);
    EXPECT_EQ(module.moduleId, 3);
    EXPECT_EQ(module.processApprovedOnly, c.processApprovedOnly);
    // An empty expected text means that no warning may come. The search below would accept any
    // warning then, as an empty string is found in every text.
    EXPECT_EQ(lastWarning.empty(), !*c.warning);
    EXPECT_NE(lastWarning.find(c.warning), std::string::npos) << lastWarning;
  }
  // Later tests must not write to this variable through the handler.
  krt_warningHandler = nullptr;
}

// With nothing wrapped, the module knows no command and writes an empty text. After copy() or
// reading it answers for the wrapped module, and its written form is that module's own, without a
// trace of the wrapper.
TEST(GeneralModule, ActsAsTheModuleItWraps) {
  kpi_GeneralModule general;
  EXPECT_FALSE(general.canExecute("once"));
  EXPECT_FATAL(general.execute("once", nullptr));
  EXPECT_EQ(written(general), "");

  Finder finder(5, 0.5f, true);
  finder.command = "once";
  general.copy(finder);
  EXPECT_TRUE(general.canExecute("once"));
  const kpi_CommonDCR result = general.in(kpi_CommonDCR()).out();
  EXPECT_EQ(result.trackId(), 5);
  EXPECT_TRUE(result.approved());
  // The approved result has left with out(), so nothing is waiting any more.
  EXPECT_FALSE(general.approved());

  readFrom(modelText, general);
  EXPECT_EQ(written(general), modelText);
  EXPECT_FATAL(readFrom("kbs_IntObj 5 ", general));
}

TEST(DataChannel, HandsRecordsBackInOrder) {
  kpi_DataChannel channel;
  // The initial capacity is 0, which makes the channel empty and full at the same time. The first
  // record put in is therefore dropped.
  EXPECT_TRUE(channel.isEmpty() && channel.isFull() && !channel.approved());
  const auto put = [&](int32_t id, bool approved = true) {
    kpi_CommonDCR record;
    record.make<kbs_IntObj>(kpi_TRACK_ID).value = id;
    record.setApproved(approved);
    channel.in(record);
    return record;
  };
  put(1);
  EXPECT_TRUE(channel.isEmpty());
  channel.setMaxBufferSize(2);
  put(1);
  // Unapproved records are not buffered. With 1 and 2 the channel is full, so 3 is dropped and the
  // older records stay.
  put(9, false);
  put(2);
  put(3);
  EXPECT_EQ(channel.bufferSize(), 2);

  kpi_DataChannel copy = channel;
  copy.copy(copy);
  for (const int32_t mode : {ksm_TEXT, ksm_BINARY}) {
    const std::string form = written(copy, mode);
    readFrom(form, copy, mode);
    EXPECT_EQ(written(copy, mode), form);
  }
  // The copy went through both forms and must give the same records as the original. Once the
  // channel is drained, out() returns an unapproved record and does not fail.
  for (kpi_DataChannel* c : {&channel, &copy}) {
    EXPECT_EQ(c->out().trackId(), 1);
    const kpi_CommonDCR second = c->out();
    EXPECT_TRUE(second.approved());
    EXPECT_EQ(second.trackId(), 2);
    EXPECT_FALSE(c->approved());
    EXPECT_FALSE(c->out().approved());
  }

  channel.suppressCopy = true;
  kpi_CommonDCR shared = put(4);
  // With copying suppressed, the buffered record shares its items with the caller's, so a change
  // made after in() still shows in out().
  shared.make<kbs_IntObj>(kpi_TRACK_ID).value = 5;
  EXPECT_EQ(channel.out().trackId(), 5);
}

}  // namespace
