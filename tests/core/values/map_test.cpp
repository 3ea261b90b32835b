/*
 * Checks a map with text keys: when a byte text and a wide text are the same key, in which order
 * entries are visited, and whether long runs of changes leave the right content.
 */
#include "core/values/map.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

qvString Key(std::string_view text) {
  return qvString::FromBytes(text);
}

TEST(Map, TheWidthOfAKeyMattersUnlessToldOtherwise) {
  for (const KeyWidth width : {KeyWidth::Matters, KeyWidth::Ignored}) {
    qvStringMap<int> map(width);
    map.SetAt(Key("ab\xE9"), 1);
    map.SetAt(qvString::FromWide(u"xyz"), 2);
    const bool one_key = width == KeyWidth::Ignored;
    // With the width ignored, the byte E9 has to match the wide character é, so comparing plain
    // letters alone would not do.
    EXPECT_EQ(map.Lookup(qvString::FromWide(u"abé")) != nullptr, one_key);
    EXPECT_EQ(map.Lookup("xyz") != nullptr, one_key);
    EXPECT_EQ(*map.Lookup("ab\xE9"), 1);
    EXPECT_EQ(*map.Lookup(u"xyz"), 2);
  }
}

TEST(Map, KeysAreVisitedAsTheyCameOrSorted) {
  qvMapStringToString map;
  for (const char* name : {"b", "a", "B", "ab"})
    map.SetAt(Key(name), Key(name));
  // Setting a known key again replaces its value but keeps its place, so "again" is visited
  // second.
  map.SetAt(Key("a"), Key("again"));
  std::string visited;
  for (const auto& [key, value] : map) {
    visited += value.ToUTF8() + " ";
    // Removing the entry just visited must not end the loop or skip "B", which follows it.
    if (key.IsEqualA("a")) map.RemoveKey(key);
  }
  EXPECT_EQ(visited, "b again B ab ");
  std::string sorted;
  for (const qvString& key : map.GetSortedKeys())
    sorted += key.ToUTF8() + " ";
  EXPECT_EQ(sorted, "B ab b ");
}

// Whatever is done to it, the map holds the same as the standard library's.
TEST(Map, AgreesWithAnOrdinaryMapThroughManyChanges) {
  // The fixed seed makes a failure come back in the next run.
  std::mt19937 random(3);
  qvStringMap<int> map;
  std::map<std::string, int> expected;
  for (int step = 0; step < 30000; ++step) {
    // First 2000 names make the map large; later just 12 names make it replace and remove the same
    // entries over and over.
    const std::string name = "Im" + std::to_string(random() % (step < 15000 ? 2000 : 12));
    if (random() % 3 == 0) {
      EXPECT_EQ(map.RemoveKey(name), expected.erase(name) == 1);
    } else {
      map.SetAt(Key(name), step);
      expected[name] = step;
    }
    if (step == 20000) {
      map.RemoveAll();
      expected.clear();
    }
  }
  // With equal counts, finding each expected name also proves that the map holds no others.
  ASSERT_EQ(map.GetCount(), expected.size());
  for (const auto& [name, value] : expected)
    EXPECT_EQ(*map.Lookup(name), value);
}

}  // namespace
