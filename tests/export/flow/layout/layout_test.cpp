/*
 * Checks how placed texts are grouped into sections, columns and lines, by rendering the result to
 * a short string. The fixture puts texts into a layout manager and processes them; Outline then
 * walks the finished layout and adds a sign or a text at each callback, so a wrong grouping shows
 * as a wrong string. A layout has to be processed, or have its section started by hand, before it
 * is rendered.
 */
#include <gtest/gtest.h>

#include "core/streams/stream.h"
#include "export/flow/layout/vector_panel.h"
#include "fonts/rich_text/rich_text.h"
#include "report/text/object/text.h"
#include "tests/report/test_document.h"

namespace {

// A section in (), a column in [], a line in <>, a floating text after ~.
class Outline : public qvLayoutRenderer {
 public:
  using qvLayoutRenderer::qvLayoutRenderer;
  std::string text;

 private:
  void StartSection(const SectionLayout&) override { text += '('; }
  void EndSection(const SectionLayout&) override { text += ')'; }
  void StartColumn(const ColumnLayout&) override { text += '['; }
  void EndColumn(const ColumnLayout&) override { text += ']'; }
  void StartLine(const LineLayout&) override { text += '<'; }
  void EndLine(const LineLayout&) override { text += '>'; }
  void WritePosition(const qvLayoutElement&, const qvRect&) override { text += '~'; }
  void WriteParagraph(qvText& object) override { text += object.GetText()->ToUTF8(); }
  // The tab goes before the text as a number, and a text that continues the one before it has
  // none: "<1000ab>" is one tab with two texts behind it.
  void WriteTabbedText(qvText& object, std::int32_t tab) override {
    if (tab != LineLayout::continues) text += std::to_string(tab);
    WriteParagraph(object);
  }
};

// Small letters are single lines, capitals paragraphs.
struct PlacedText {
  char name;
  qvRect rect;
};

class FlowLayout : public testing::Test {
 protected:
  // The margins of 1000 are taken off each tab, so a text at 2000 shows as 1000.
  qvLayoutManager Analyse(const std::vector<PlacedText>& texts) {
    qvLayoutManager layout({0, 0, 10000, 10000}, {1000, 1000, 1000, 1000});
    for (const PlacedText& placed : texts) {
      const auto text = qvMakeRef<qvText>(document_.get());
      text->SetLineLayout({.single_line = placed.name >= 'a'});
      // The name is a single char without a terminator, so its length is given.
      text->SetRichText(FString(qvString::FromBytes({&placed.name, 1})));
      text->SetBoundRect(placed.rect);
      layout.AddElement(text);
    }
    layout.Process();
    return layout;
  }

  qvRef<qvReportDoc> document_ = MakeTestDocument();
};

TEST_F(FlowLayout, FindsLinesColumnsAndSections) {
  const PlacedText a{'a', {2000, 2000, 3000, 2199}};
  const PlacedText left{'A', {1000, 2000, 4000, 3000}}, right{'B', {5000, 2000, 8000, 3000}};
  // The limits are tried from both sides. Beside a, whose top is 2000, a top of 2080 still shares
  // the line and 2081 floats, while 2210 lies below it and begins a line. Behind a's right edge of
  // 3000, a gap of 31 continues the text and 32 gives a tab of 3032 - 1000 = 2032; an overlap of
  // 32 is accepted and one of 33 floats.
  const std::pair<std::vector<PlacedText>, std::string> cases[] = {
      {{a, {'b', {4000, 2080, 5000, 2279}}}, "([<1000a3000b>])"},
      {{a, {'b', {4000, 2210, 5000, 2409}}}, "([<1000a><3000b>])"},
      {{a, {'b', {3031, 2000, 4000, 2199}}}, "([<1000ab>])"},
      {{a, {'b', {3032, 2000, 4000, 2199}}}, "([<1000a2032b>])"},
      {{a, {'b', {2968, 2000, 4000, 2199}}}, "([<1000ab>])"},
      {{a, {'b', {2967, 2000, 4000, 2199}}}, "(~b[<1000a>])"},
      // What is drawn later but stands before keeps its own tab.
      {{{'b', {4000, 2000, 5000, 2199}}, a}, "([<1000a3000b>])"},
      {{{'b', {2000, 2190, 3000, 2389}}, a}, "([<1000a><1000b>])"},
      // Above the page's edge too.
      {{{'c', {2000, -400, 3000, -201}}, {'b', {2000, -190, 3000, 9}}}, "([<1000c><1000b>])"},
      // A line between two others is refused as a whole, and stays one.
      {{a, {'b', {4000, 2081, 5000, 2280}}}, "(~<4000b>[<1000a>])"},
      {{a, {'b', {4000, 2081, 5000, 2280}}, {'c', {6000, 2081, 7000, 2280}}},
       "(~<4000b6000c>[<1000a>])"},
      {{left, right}, "([A][B])"},
      {{left, {'B', {3500, 2000, 8000, 3000}}}, "(~B[A])"},
      {{left, {'B', {1000, 4000, 4000, 5000}}}, "([AB])"},
      {{left, right, {'C', {1000, 4000, 8000, 5000}}}, "([A][B])([C])"},
  };
  for (const auto& [texts, expected] : cases) {
    const qvLayoutManager layout = Analyse(texts);
    Outline outline(layout);
    outline.Render();
    EXPECT_EQ(outline.text, expected);
  }
}

TEST_F(FlowLayout, DrawingsAreWrittenObjectByObject) {
  auto panel = std::make_unique<VectorPanel>(qvRect{5000, 5000, 8000, 8000});
  for (const char* const name : {"A", "B"}) {
    const auto text = qvMakeRef<qvText>(document_.get());
    text->SetRichText(FString(qvString::FromBytes(name)));
    panel->AddObject(text);
  }
  qvLayoutManager layout({0, 0, 10000, 10000}, {1000, 1000, 1000, 1000});
  // Nothing is processed here, so the section is opened by hand before the panel goes in. The
  // result has one ~ for the panel and one for each text in it.
  layout.StartFlowSection({1000, 1000, 9000, 9000});
  layout.AddFloatingElement(qvLayoutElement(std::move(panel)));
  Outline outline(layout);
  outline.Render();
  EXPECT_EQ(outline.text, "(~~A~B)");
}

TEST_F(FlowLayout, TraceTellsDistancesAndWidths) {
  const qvLayoutManager layout =
      Analyse({{'A', {2000, 2000, 4000, 3000}}, {'B', {2000, 3000, 4000, 4000}}});
  qvBasicStream stream;
  qvLayoutRenderer(layout, &stream).Render();
  const std::string trace(stream.Data().begin(), stream.Data().end());
  // The width counts both edges: 9000 - 1000 + 1 = 8001.
  for (const char* const part : {"ncols 1 ", "width 8001 nElements 2 ", "space before 1 "})
    EXPECT_NE(trace.find(part), trace.npos) << part;
}

}  // namespace
