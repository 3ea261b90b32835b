// What users can do on a page that is locked, and hosts too.
#include <functional>

#include "tests/managed/view/shown_document.h"

namespace {

class PageEditor : public ShownDocument {
 public:
  explicit PageEditor(bool is_locked) : ShownDocument(MakePages(2)), page(document.GetPage(1)) {
    Design();
    for (const int left : {1000, 4000})
      boxes.push_back(AddBox(page, {left, 3000, left + 2000, 5000}, 0xFF));
    // The second box becomes an annotation, so changes to page content and to annotations are both
    // tried.
    boxes.back().SetAnnotation(true);
    AddText(page, "word", {1000, 1000, 5000, 2000});
    // Set last, so that the boxes and the word are in place before the lock. The unlocked editor
    // takes the same step, which keeps the two runs alike.
    page.Attribute("Locked").SetValue(is_locked);
  }
  void WriteClipboard(const IqvClipboardData& data) override { clipboard = data; }
  std::optional<std::string> ReadClipboard(const std::string& format) override {
    return clipboard[format];
  }
  void SelectBoxes() {
    Click({2000, 4000});
    Click({5000, 4000}, {.control = true});
  }
  // As a file has it, and how far one can go back.
  std::string State() {
    // qpdf writes the file in a plain form with a fixed ID, and lines with dates are dropped, as
    // they could differ between two saves of the same document. The count of undo levels follows,
    // so a step that is recorded without changing the file is noticed too.
    return SavedFile(document).Ask("qpdf --qdf --static-id {} - | grep -av Date | md5sum") +
           std::to_string(document.UndoLevels());
  }

  IqvPage page;
  std::vector<IqvObject> boxes;
  IqvClipboardData clipboard;
};

struct Way {
  const char* name;
  std::function<void(PageEditor&)> change;
};

class LockedPage : public testing::TestWithParam<Way> {};

// Each way also runs on an unlocked page, where the state must change. Without that, a click that
// misses its target would pass for a page that is well locked.
TEST_P(LockedPage, StaysAsItIs) {
  for (const bool is_locked : {true, false}) {
    PageEditor editor(is_locked);
    const std::string before = editor.State();
    GetParam().change(editor);
    editor.document.ActivateObject({});
    EXPECT_EQ(editor.State() == before, is_locked);
  }
}

// What the status offers and what the command does must agree, locked or not. The tool is captured
// by value because the returned function outlives this call.
constexpr auto command = [](IqvCommandTool tool) {
  return [=](PageEditor& editor) {
    editor.SelectBoxes();
    const bool is_enabled = Has(editor.document.UpdateCommandTool(tool),
                                IqvCommandToolStatus::qvCommandToolStatusEnabled);
    EXPECT_EQ(editor.Do(tool), is_enabled);
  };
};

INSTANTIATE_TEST_SUITE_P(
    View, LockedPage,
    testing::Values(
        Way{"Drag",
            [](PageEditor& e) {
              e.Drag({2000, 4000}, {2500, 6000});
            }},
        Way{"Resize",
            [](PageEditor& e) {
              // The click selects the box, and 3000, 5000 is its lower right corner, where the
              // drag takes hold.
              e.Click({2000, 4000}), e.Drag({3000, 5000}, {3500, 6000});
            }},
        Way{"Arrow", [](PageEditor& e) { e.SelectBoxes(), e.Press(IqvKey::Right); }},
        Way{"DeleteKey", [](PageEditor& e) { e.SelectBoxes(), e.Press(IqvKey::Delete); }},
        Way{"Type",
            [](PageEditor& e) {
              e.DoubleClick({1300, 1100}), e.SendText("x");
            }},
        Way{"Draw",
            [](PageEditor& e) {
              e.Do(qvCommandToolFrame), e.Drag({600, 6000}, {900, 8000});
            }},
        Way{"DrawWithAToolOfAnotherPage",
            [](PageEditor& e) {
              // The second page is not locked, so the frame tool can be chosen there. Still in
              // hand on the first page, it must draw nothing when that one is locked.
              e.document.SetCurrentPageNumber(2);
              ASSERT_TRUE(e.Do(qvCommandToolFrame));
              e.document.SetCurrentPageNumber(1);
              e.Drag({600, 6000}, {900, 8000});
            }},
        Way{"Paste",
            [](PageEditor& e) { command(qvCommandToolCopy)(e), e.Do(qvCommandToolPaste); }},
        Way{"Replace",
            [](PageEditor& e) {
              e.SendFind({IqvFindRequest::Kind::ReplaceAll, "word", "other"});
            }},
        Way{"Attribute",
            [](PageEditor& e) {
              e.SelectBoxes();
              e.document.SetAttributeForMultipleSelection("BackColor", 0);
            }},
        Way{"Turn",
            [](PageEditor& e) {
              e.SendGesture({IqvGestureEvent::Kind::Rotate, 100, 100, 1});
            }},
        Way{"Cut", command(qvCommandToolCut)}, Way{"Delete", command(qvCommandToolDelete)},
        Way{"ToBack", command(qvCommandToolBringBackward)},
        Way{"Align", command(qvCommandToolAlignLeftEdges)},
        Way{"DeletePage", command(qvCommandToolDeletePage)}),
    [](const auto& info) { return info.param.name; });

TEST(LockedPages, AreUnlockedInTheListOfAttributesAndOpenToHosts) {
  PageEditor editor(true);
  EXPECT_TRUE(editor.boxes[0].IsOnLockedPage() && editor.page.IsOnLockedPage());
  EXPECT_FALSE(editor.document.GetPage(2).IsOnLockedPage());
  // The lock holds back what users do: calls by a host still move a box, turn the page, add an
  // object and lift the lock itself.
  EXPECT_TRUE(editor.boxes[0].SetCoordinates({0, 0, 500, 500}));
  EXPECT_TRUE(editor.page.Rotate(IqvRotatePageOption::qvRotatePageRight));
  EXPECT_TRUE(editor.page.CreateObject(qvObjectTypeLine));
  EXPECT_TRUE(editor.page.Attribute("Locked").SetValue(false));
  EXPECT_TRUE(editor.Do(qvCommandToolFrame));
}

}  // namespace
