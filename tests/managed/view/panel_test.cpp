// The panel between host and engine, also when hosts do their worst.
#include <random>
#include <thread>

#include "tests/managed/view/shown_document.h"

namespace {

TEST(Panel, HearsItsDocumentsAndHasTheFirstTurnOfCommands) {
  struct Panel : IqvPanel {
    int FireBeforeDeleteHandler(Sender, EventArgs&) override { return 0; }
    // What is not zero counts as done and keeps the engine out, while 0 leaves the command to it.
    // So DeletePage succeeds though both pages stay, and InsertPage undoes the appended page,
    // which brings the count from 2 to 1. That undo passes through here as well and gets 0.
    int DoCommandTool(IqvCommandTool command) override {
      if (command == qvCommandToolInsertPage) return document.DoCommandTool(qvCommandToolUndo);
      return command == qvCommandToolDeletePage;
    }
    IqvDocument document{*this};
  } panel;
  IqvDocument& document = panel.document;
  document.InitBlank();
  EXPECT_TRUE(document.DoCommandTool(qvCommandToolAppendPage));
  EXPECT_TRUE(document.DoCommandTool(qvCommandToolDeletePage));
  EXPECT_EQ(document.PageCount(), 2);
  EXPECT_TRUE(document.DoCommandTool(qvCommandToolInsertPage));
  EXPECT_EQ(document.PageCount(), 1);
  EXPECT_FALSE(document.DoCommandTool(qvCommandToolInsertPage));
  EXPECT_FALSE(document.DoCommandTool(qvCommandToolZoomIn));

  // The handler before a deletion answers 0, which forbids it, so the command fails although a box
  // is selected.
  AddBox(document.GetPage(1), {0, 0, 100, 100}, 0).SetSelected(true);
  EXPECT_FALSE(document.DoCommandTool(qvCommandToolDelete));
}

TEST(Panel, ShowsThatItIsBusyWhileAPageIsRecognised) {
  struct : ShownDocument {
    using ShownDocument::ShownDocument;
    void ShowCursor(IqvCursor now) override { cursors.push_back(now); }
    std::vector<IqvCursor> cursors;
  } shown(MakePages(1));
  shown.Design();
  AddBox(shown.document.GetPage(1), {3000, 3000, 5000, 4000}, 0xFF);
  shown.Click({4000, 3500});
  const IqvCursor before = shown.cursors.back();
  shown.cursors.clear();
  EXPECT_TRUE(shown.document.OCRPageRange(1, 1));
  EXPECT_THAT(shown.cursors, ElementsAre(IqvCursor::Busy, before));
}

TEST(Panel, ThrowsWhatAHookThrewWhenTheEngineIsDone) {
  struct : ShownDocument {
    using ShownDocument::ShownDocument;
    int ShowMenu(const std::vector<IqvMenuItem>&, int, int) override {
      throw std::logic_error("no");
    }
  } shown(MakePages(1));
  shown.Design();
  EXPECT_THROW(shown.Mouse(MouseKind::RightDown, {300, 300}), std::logic_error);
  // The exception has passed through the engine; a click that still selects its object shows that
  // later input is handled as usual.
  shown.Click({1500, 1600});
  EXPECT_EQ(shown.document.GetSelectedObjectCount(), 1);
}

// Does anything at any time, and so do its handlers.
class Monkey : public ShownDocument {
 public:
  // The seed settles the random choices of events and handlers alike, so a run can be repeated.
  // The zoom is set in the body, when random_ and is_meddling_ exist, as it may call handlers that
  // use them.
  explicit Monkey(unsigned seed) : ShownDocument(OpenForm(), 260, 200), random_(seed) {
    document.SetZoomFactor(30);
  }

  void Act() {
    const IqvModifiers held{Below(6) == 0, Below(6) == 0};
    const int what = Below(100);
    if (what < 65) {
      using enum IqvMouseEvent::Kind;
      constexpr MouseKind kinds[] = {Move,     Move,   Move,           Move,   LeftDown,
                                     LeftDown, LeftUp, LeftUp,         LeftUp, RightDown,
                                     Wheel,    Leave,  LeftDoubleClick};
      // Half of the mouse events stay at the last place, so that presses and releases can meet
      // there. New places run from -20 to 319 and from -20 to 259, beyond each edge of the window
      // of 260 by 200.
      if (Below(2) == 0) pointer_ = {Below(340) - 20, Below(280) - 20};
      SendMouse({kinds[Below(std::ssize(kinds))], pointer_.x, pointer_.y, held, Below(500) - 250});
    } else if (what < 78) {
      constexpr int keys[] = {8,  9,  13, 27, 32, 33, 34,  35,  36,
                              37, 38, 39, 40, 45, 46, 'C', 'V', 'X'};
      const IqvKeyEvent key{IqvKey(keys[Below(std::ssize(keys))]), held};
      Below(3) == 0 ? SendKeyUp(key) : SendKeyDown(key);
    } else if (what < 83) {
      SendText(Below(4) == 0 ? "\r" : Below(2) == 0 ? "a " : "😀");
    } else if (what < 95) {
      DoAnyCommand();
    } else if (what < 96) {
      SendFind({IqvFindRequest::Kind(Below(3)), "a", "b"});
    } else if (what < 97) {
      SendGesture({IqvGestureEvent::Kind(Below(5)), pointer_.x, pointer_.y, Below(200) / 50.0});
    } else if (what < 98) {
      view->SetReportView(IqvReportViewType(Below(5)));
      // Handlers may have closed the document or the view during the line above, so this is asked
      // again before designing.
      if (Below(4) != 0 && !IsOver()) Design();
    } else {
      Paint();
    }
  }
  bool IsOver() const { return !document || !view; }

 private:
  static IqvDocument OpenForm() {
    IqvDocument form = OpenExample("form");
    form.Append(OpenExample("letter"));
    return form;
  }
  // Gives 0 to limit - 1. The limit must be positive, as 0 would divide by zero, so a list to
  // choose from needs at least one entry.
  int Below(std::ptrdiff_t limit) { return static_cast<int>(random_() % limit); }

  void DoAnyCommand() {
    constexpr std::pair<int, int> ranges[] = {{53248, 53257}, {53264, 53272}, {53515, 53520},
                                              {53515, 53517}, {53537, 53548}, {53760, 53789},
                                              {53777, 53777}, {54015, 54021}, {54176, 54176}};
    // A range is drawn first, then a command within it, both ends included. A range of one is thus
    // picked as often as the one with thirty commands, 53760 to 53789.
    const auto [first, last] = ranges[Below(std::ssize(ranges))];
    const auto command = IqvCommandTool(first + Below(last - first + 1));
    document.UpdateCommandTool(command);
    Do(command);
  }

  int Meddle(const IqvObject& object = {}) {
    // What is done below can fire handlers again; the flag makes those return at once instead of
    // meddling without end.
    if (is_meddling_ || IsOver()) return 1;
    is_meddling_ = true;
    // Of the 3000 values 103 can do something: 40 delete the object at hand, 40 change the page,
    // 10 the state and 10 the zoom, and the last three stand for one act each.
    const int what = Below(3000);
    if (what < 40 && object.IsAlive()) object.Delete(Below(2) == 0);
    if (what >= 40 && what < 80) document.SetCurrentPageNumber(1 + Below(3));
    if (what >= 80 && what < 90) document.SetReportState(IqvReportState(Below(2)));
    if (what >= 90 && what < 100) document.SetZoomFactor(10 + Below(60));
    if (what == 100) down.reset();
    if (what == 101) view.reset();
    // The document moves into a local that ends with this statement, so it closes while the call
    // that led to the handler is still running.
    if (what == 102) IqvDocument closed = std::move(document);
    is_meddling_ = false;
    return Below(20) != 0;
  }

  int FireMouseDownHandler(Sender, IqvEventArgs& e) override { return Meddle(e.qvObject); }
  int FireMouseUpHandler(Sender, IqvEventArgs& e) override { return Meddle(e.qvObject); }
  int FireMouseMoveHandler(Sender, IqvEventArgs& e) override { return Meddle(e.qvObject); }
  int FireNewObjectHandler(Sender, IqvEventArgs& e) override { return Meddle(e.qvObject); }
  int FireActivateObjectHandler(Sender, IqvEventArgs& e) override { return Meddle(e.qvObject); }
  int FirePDFActionHandler(Sender, IqvEventArgsPDFAction& e) override { return Meddle(e.qvObject); }
  int FireContextSensitiveMenu2Handler(Sender, IqvEventArgs& e) override {
    return Meddle(e.qvObject);
  }
  int FireBeforeDeleteHandler(Sender, EventArgs&) override { return Meddle(); }
  int FireKeyDownHandler(Sender, IqvKeyboardEventArgs&) override { return Meddle(); }
  void FireObjectTextChangeHandler(Sender, IqvEventArgs& e) override { Meddle(e.qvObject); }
  void AdjustScrollBars() override { Meddle(); }
  void Refresh() override { Meddle(); }
  int ShowMenu(const std::vector<IqvMenuItem>& items, int, int) override {
    Meddle();
    return items[Below(std::ssize(items))].id;
  }
  void WriteClipboard(const IqvClipboardData& data) override { clipboard_ = data; }
  std::optional<std::string> ReadClipboard(const std::string& format) override {
    std::string bytes = clipboard_[format];
    // The count runs from -1 to 2, so half of the reads stay whole and the others get one or two
    // random bytes written over them. Empty data is left alone, as there is no place to choose in
    // it.
    for (int damages = Below(4) - 1; damages > 0 && !bytes.empty(); --damages)
      bytes[Below(std::ssize(bytes))] = static_cast<char>(random_());
    return bytes;
  }

  std::mt19937 random_;
  Pixel pointer_;
  IqvClipboardData clipboard_;
  bool is_meddling_ = false;
};

// Two threads, with documents of their own.
TEST(Panel, SurvivesRandomEvents) {
  const auto run = [](unsigned seed) {
    // One thread takes odd seeds and the other even ones, so they never share a seed. A monkey
    // ends after 2000 steps, or sooner when its document or view is gone, so 50,000 steps take at
    // least 25 of them.
    for (int left = 50'000; left > 0; seed += 2) {
      Monkey monkey(seed);
      for (int step = 0; step < 2000 && !monkey.IsOver(); ++step, --left)
        monkey.Act();
      // This is also reached when the document or the view is gone, and painting must survive that
      // too.
      monkey.Paint();
    }
  };
  const std::jthread other(run, 1);
  run(2);
}

}  // namespace
