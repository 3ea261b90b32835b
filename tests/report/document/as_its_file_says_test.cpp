/*
 * Plays the part of an undo manager and checks when a document may claim to be as it was opened or
 * as it was saved. Levels keeps the number of undo levels and tells the class under test about
 * every added level, change and replay, in the order it expects: changes inside a scope, and a
 * replay's new count after its scope has ended. The tests then walk back and forth through the
 * levels and compare both claims.
 */
#include "report/document/as_its_file_says.h"

#include <gtest/gtest.h>

namespace {

using File = qvAsItsFileSays;

// What an undo manager does with it.
struct Levels {
  File file;
  std::size_t count = 0;

  void Do(int changes = 1) {
    // The level and its changes are told within one scope, which is what makes the level answer
    // for them. A change told after the scope has ended belongs to no level.
    const File::Change change(&file);
    file.LevelAdded(++count);
    Change(changes);
  }
  void Change(int times = 1) {
    while (times-- > 0)
      file.Changed();
  }
  void Replay(int by) {
    {
      File::Change replay(&file);
      // Said before the changes of a replay, which are not new edits. The count in Replayed then
      // tells where the file stands.
      replay.LeaveFile();
      Change(3);
    }
    file.Replayed(count += by);
  }
  void Undo() { Replay(-1); }
  void Redo() { Replay(1); }
};

TEST(AsItsFileSays, IsTrueAgainWhenAllIsUndone) {
  Levels levels;
  EXPECT_TRUE(levels.file.IsAsOpened() && levels.file.IsAsSaved());
  levels.Do(2);
  levels.Do();
  levels.Undo();
  EXPECT_FALSE(levels.file.IsAsOpened() || levels.file.IsAsSaved());
  levels.Undo();
  EXPECT_TRUE(levels.file.IsAsOpened() && levels.file.IsAsSaved());
}

TEST(AsItsFileSays, KnowsTheSavedFileFromTheOpenedOne) {
  Levels levels;
  levels.Do();
  // Saved at level 1 and opened at level 0, so each undo or redo makes one claim true and the
  // other false.
  levels.file.Saved();
  EXPECT_TRUE(levels.file.IsAsSaved() && !levels.file.IsAsOpened());
  levels.Undo();
  EXPECT_TRUE(levels.file.IsAsOpened() && !levels.file.IsAsSaved());
  levels.Redo();
  EXPECT_TRUE(levels.file.IsAsSaved() && !levels.file.IsAsOpened());
  // What was saved can't be reached any more, though there will be as many levels.
  levels.Undo();
  levels.Do();
  EXPECT_FALSE(levels.file.IsAsSaved());
  levels.Undo();
  EXPECT_TRUE(levels.file.IsAsOpened() && !levels.file.IsAsSaved());
}

TEST(AsItsFileSays, IsNeverTrueAgainAfterWhatNoLevelTells) {
  const auto stays_changed = [](const auto& act) {
    Levels levels;
    act(levels);
    // Goes back to level 0, where the file would be as opened if the levels had told everything.
    while (levels.count > 0)
      levels.Undo();
    return !levels.file.IsAsOpened();
  };
  EXPECT_TRUE(stays_changed([](Levels& levels) {
    levels.Do();
    levels.Change();
  }));
  EXPECT_TRUE(stays_changed([](Levels& levels) {
    const File::Change outer(&levels.file);
    levels.file.LevelAdded(++levels.count);
    // A host's turn opens inside the outer change, so the level added before it doesn't cover what
    // the host does.
    const File::HostTurn turn(&levels.file);
    levels.Change();
  }));
  EXPECT_TRUE(stays_changed([](Levels& levels) {
    const File::Change outer(&levels.file);
    {
      File::Change inner(&levels.file);
      // The inner change asks for a level, but one is added only after it has ended, which is too
      // late.
      inner.NeedLevel();
      levels.Change();
    }
    levels.file.LevelAdded(++levels.count);
  }));
  EXPECT_TRUE(stays_changed([](Levels& levels) {
    levels.Do();
    // The count is 0 already, so nothing is undone; forgetting the levels must not look like
    // having undone them.
    levels.file.LevelsForgotten(levels.count = 0);
  }));
}

TEST(AsItsFileSays, HoldsWhileNobodyAskedForAChange) {
  Levels levels;
  {
    const File::Unasked unasked(levels.file);
    levels.Change();
    EXPECT_FALSE(levels.file.IsAsOpened());
  }
  EXPECT_TRUE(levels.file.IsAsOpened() && levels.file.IsAsSaved());
  levels.Do();
  levels.Undo();
  EXPECT_TRUE(levels.file.IsAsOpened());
}

TEST(AsItsFileSays, CountsLevelsThatBecameOne) {
  Levels levels;
  levels.Do();
  levels.Do();
  // Two levels became one, so a single undo has to lead back to the opened file.
  levels.file.LevelsJoined(levels.count = 1);
  levels.file.Saved();
  levels.Undo();
  EXPECT_TRUE(levels.file.IsAsOpened() && !levels.file.IsAsSaved());
  levels.Redo();
  EXPECT_TRUE(levels.file.IsAsSaved());
}

}  // namespace
