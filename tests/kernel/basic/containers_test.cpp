/*
 * Exercises the object containers and the string and name lists: who owns an element after
 * copying, sharing, shrinking or storing, and what survives writing and reading. Object identity
 * is checked by comparing element pointers, and content through the stored values. Sets are
 * addressed by id and the other object containers by position, and the same small helpers serve
 * both.
 */
#include <gtest/gtest.h>

#include "kernel/basic/int_arr.h"
#include "kernel/basic/int_assoc.h"
#include "kernel/basic/object_list.h"
#include "kernel/basic/object_set.h"
#include "kernel/basic/random.h"
#include "kernel/basic/string_list.h"
#include "kernel/basic/value_objs.h"
#include "kernel/runtime/mem_in_stream.h"
#include "kernel/runtime/mem_out_stream.h"
#include "support/expect_fatal.h"

namespace {

template <class Container>
Container numbers(std::initializer_list<int> values) {
  Container container;
  for (const int value : values) container.appendEmpty().setClone(kbs_IntObj(value));
  return container;
}

// The number is a position in arrays and lists but an id in a kbs_ObjectSet.
int at(const kbs_ObjectCollection& container, int32_t i) {
  return container.elementAs<kbs_IntObj>(i).value;
}

TEST(ObjectArr, GrowsWithoutCopyingObjects) {
  kbs_ObjectArr array = numbers<kbs_ObjectArr>({1});
  // Callers may hold on to element pointers: growing the array can move its references but not the
  // objects behind them.
  const kbs_Object* first = array.element(0);
  for (int i = 0; i < 100; ++i) array.appendEmpty();
  EXPECT_EQ(array.element(0), first);
}

TEST(ObjectArr, ShortenedForAWhileKeepsItsObjects) {
  kbs_ObjectArr array = numbers<kbs_ObjectArr>({1, 2, 3});
  // Shrinking only hides the elements past the end, so growing back by setSize finds them again.
  // appendEmpty has to clear the slot it reuses, or the old 2 would reappear.
  array.setSize(1);
  array.setSize(3);
  EXPECT_EQ(at(array, 2), 3);
  array.setSize(1);
  EXPECT_FALSE(array.appendEmpty());
}

TEST(Containers, CloneOrShare) {
  const kbs_ObjectArr array = numbers<kbs_ObjectArr>({1, 2, 3});
  kbs_ObjectList clones, shares;
  clones.assign(array, kbs_CLONE);
  shares.assign(array, kbs_SHARE);
  EXPECT_NE(clones.element(1), array.element(1));
  EXPECT_EQ(shares.element(1), array.element(1));
  EXPECT_TRUE(clones == shares);
  kbs_IntArr indices;
  indices.append(2).append(0);
  kbs_ObjectArr selected;
  selected.select(array, indices, kbs_SHARE);
  EXPECT_EQ(selected.element(0), array.element(2));
  // The selection is its own source here. The indices are first cut down to their second entry, 0,
  // so it keeps its own element 0, which is 3.
  selected.select(selected, indices.subArray(indices, 1, 1), kbs_CLONE);
  EXPECT_EQ(at(selected, 0), 3);
  // Index 9 lies outside the single remaining element.
  EXPECT_FATAL(selected.select(selected, array.size() > 0 ? kbs_IntArr(1).append(9) : indices, 0));
}

TEST(Containers, EmptyElementsAreAKindOfNothing) {
  kbs_ObjectArr array = numbers<kbs_ObjectArr>({1, 2});
  array[0].clear();
  // Empty elements do not count, even for the base class that every object belongs to.
  EXPECT_EQ(array.countOfKind(kbs_Object::descriptor()), 1);
  // The second argument tells how many matches to skip: the first kbs_IntObj is at 1, and asking
  // for another returns the size, 2, meaning none.
  EXPECT_EQ(array.indexOfKind(kbs_IntObj::descriptor(), 0), 1);
  EXPECT_EQ(array.indexOfKind(kbs_IntObj::descriptor(), 1), 2);
  kbs_ObjectArr copy;
  copy.deepCopy(array);
  EXPECT_TRUE(copy == array);
  array.resolveRefs();
  array.unloadAll(true);
  array.setElement(0, kbs_IntObj(7));
  EXPECT_EQ(at(array, 0), 7);
  EXPECT_FALSE(copy == array);
  // Storing an object of the same class writes into the existing one, so whoever shares it sees
  // the new value.
  const kbs_Object* held = array.element(0);  // others may share it
  array.setElement(0, kbs_IntObj(8));
  EXPECT_EQ(array.element(0), held);
}

TEST(Containers, EqualityLooksAsFarAsTheFirstReaches) {
  const auto longer = numbers<kbs_ObjectList>({1, 2});
  const auto shorter = numbers<kbs_ObjectList>({1});
  // The comparison runs over the left operand's elements, so it is not symmetric: {1} equals {1,
  // 2}, but not the other way round.
  EXPECT_TRUE(shorter == longer);
  EXPECT_FALSE(longer == shorter);
}

TEST(ObjectSet, StoresIntoWhatIsThere) {
  kbs_ObjectSet set;
  const kbs_Object* five = set.set(5, kbs_IntObj(1));
  // The same class is stored into the existing object. A different class, as with kbs_FloatObj
  // below, needs a new object, and the old address no longer applies.
  EXPECT_EQ(set.set(5, kbs_IntObj(2)), five);
  EXPECT_EQ(at(set, 5), 2);
  EXPECT_NE(set.set(5, kbs_FloatObj(2)), five);
  kbs_ObjectSet shared;
  // Assignment shares the elements, whereas copy clones them.
  shared = set;
  EXPECT_EQ(shared.element(5), set.element(5));
  kbs_ObjectSet copied;
  copied.copy(set);
  EXPECT_NE(copied.element(5), set.element(5));
  set.remove(5);
  // Removing an id that is not there does nothing, while asking for its element is fatal. The
  // sharing set keeps its element, so inserting id 5 there again is fatal as well.
  set.remove(5);
  EXPECT_EQ(set.size(), 0);
  EXPECT_FATAL(set.element(5));
  EXPECT_FATAL(shared.insertNew(5));
  // A walk by position reaches the elements whatever their ids.
  kbs_ObjectArr walked;
  walked.assign(shared, kbs_SHARE);
  shared.unloadAll(true);
  EXPECT_EQ(walked.element(0), shared.element(5));
}

TEST(ObjectSet, KeepsItsIdsInEveryFormAndCopy) {
  kbs_ObjectSet set;
  // A sparse and a negative id, added out of order, show that ids are stored and not derived from
  // positions.
  for (const int32_t id : {70, -3}) set.set(id, kbs_IntObj(id));
  kbs_ObjectSet copied;
  copied.deepCopy(set);
  EXPECT_TRUE(copied == static_cast<const kbs_Object&>(set));
  for (const int32_t mode : {ksm_BINARY, ksm_BINARY_4, ksm_BINARY_5}) {  // two of older files
    ksm_MemOutStream out(mode);
    set.write(out);
    ksm_MemInStream in(out.data(), uint64_t(out.size()), mode);
    kbs_ObjectSet back;
    back.read(in);
    EXPECT_TRUE(back == static_cast<const kbs_Object&>(set)) << mode;
  }
}

TEST(ObjectSet, ReadsIdsInAnyOrderButNoneTwice) {
  kbs_ObjectSet set;
  set.readFromString(
      "kbs_ObjectSet id = 7 kbs_IntObj 1 id = -2 NULL id = 5 kbs_IntObj 3 end_of_list");
  // Ids come out sorted whatever order they were read in, and an id with NULL still counts. That
  // is why the repeated 7 below is fatal even without objects.
  const int32_t ids[] = {-2, 5, 7};
  EXPECT_TRUE(std::equal(set.ids().begin(), set.ids().end(), ids, ids + 3));
  EXPECT_EQ(at(set, 7), 1);
  EXPECT_EQ(at(set, 5), 3);
  EXPECT_FATAL(set.readFromString("kbs_ObjectSet id = 7 NULL id = 5 NULL id = 7 NULL end_of_list"));
}

TEST(StringList, BothTextFormsAndLines) {
  kbs_StringListObj list;
  list.readFromString("kbs_StringListObj size = 2 \"a\" \"b\"");
  EXPECT_EQ(list.list.size(), 2);
  // Appends a copy and then the list itself, so the size goes from 2 to 4 to 8; the second append
  // must not chase its own growing end.
  list.list.append(kbs_StringList(list.list));
  list.list.append(list.list);
  EXPECT_EQ(list.list.size(), 8);
  EXPECT_EQ(list.list.indexOf("b"), 1);
  // A string that is not found gives the list's size.
  EXPECT_EQ(list.list.indexOf("c"), 8);
  kbs_StringList longer = list.list;
  longer.append("c");
  EXPECT_FALSE(list.list == longer);
}

TEST(IntAssoc, SortsByNameAndById) {
  kbs_IntAssoc names;
  // Covers odd spacing, a Windows line end, and a comment after the equals sign, which moves the
  // name to the next line. The blank after d belongs to the name, so looking up the name without
  // it fails.
  names.readFromString("kbs_IntAssoc numberOfAssocs = 3\n 3 = c d \r\n 1 = a\n 2 = # x\n b\n");
  kbs_String text;
  names.writeToString(text);
  EXPECT_STREQ(text.c_str(), "kbs_IntAssoc \n1 \t= \ta\n2 \t= \tb\n3 \t= \tc d \nend_of_list\n");
  int32_t id = 0;
  EXPECT_TRUE(names.find("c d ", id));
  EXPECT_EQ(id, 3);
  EXPECT_FALSE(names.find("c", id));
  names.add("A", 9);
  names.add("a", 0);
  // idOrder lists name positions by rising id. By name the ids now stand as 9, 0, 1, 2, 3: capital
  // A comes first, and the later a goes ahead of the earlier one. Id 0 is thus at position 1 and
  // id 9 at position 0.
  const int32_t order[] = {1, 2, 3, 4, 0};
  EXPECT_TRUE(std::equal(names.idOrder().begin(), names.idOrder().end(), order, order + 5));
}

// Also among equal names and equal ids, whose order decides what is found.
TEST(IntAssoc, ReadsEntriesAsIfTheyWereAdded) {
  for (uint32_t round = 0, random = 1; round < 50; ++round) {
    kbs_IntAssoc added, read;
    std::string text = "kbs_IntAssoc ";
    for (uint32_t i = 0; i < round; ++i) {
      random = kbs_nextRandom(random);
      // Names and ids each come from just eight values, taken from different bits, so from nine
      // entries on duplicates are certain.
      const std::string name = std::to_string(random / 64 % 8);
      const int32_t id = int32_t(random / 4096 % 8);
      added.add(name.c_str(), id);
      text += std::to_string(id) + " = " + name + "\n";
    }
    read.readFromString((text + "end_of_list").c_str());
    kbs_String expected, found;
    added.writeToString(expected);
    read.writeToString(found);
    EXPECT_STREQ(found.c_str(), expected.c_str());
    // The text shows the order among equal names, and this comparison the order among equal ids.
    EXPECT_TRUE(read.idOrder() == added.idOrder());
  }
}

}  // namespace
