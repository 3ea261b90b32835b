// A document in a panel without a screen, with bars and rulers around its view, and a user who
// works on it. Places are twips of a page unless they are called pixels.
#pragma once

#include <optional>

#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

using enum IqvCommandTool;
using enum IqvReportViewType;
using MouseKind = IqvMouseEvent::Kind;

struct Spot {
  int x = 0;
  int y = 0;
  int page = 1;
};
struct Pixel {
  int x = 0;
  int y = 0;
};

class ShownDocument : public IqvPanel {
 public:
  static constexpr int ruler_depth = 20, bar_depth = 16;

  // At a zoom of 100, where a pixel is 20 twips.
  explicit ShownDocument(IqvDocument opened, int width = 800, int height = 600);
  ~ShownDocument() override;

  // ---- The user ----
  Pixel At(Spot spot) const;  // in the panel
  void Mouse(MouseKind kind, Pixel pixel, IqvModifiers held = {});
  void Click(Spot spot, IqvModifiers held = {});
  void DoubleClick(Spot spot);
  void Drag(Spot from, Spot to, IqvModifiers held = {});
  void Wheel(int notches, IqvModifiers held = {});
  void Press(IqvKey key, IqvModifiers held = {}, int repeats = 1);
  bool Do(IqvCommandTool command) { return document.DoCommandTool(command); }
  void Design() { document.SetReportState(IqvReportState::qvReportStateDesign); }

  // ---- What is seen: only what Paint has announced gets here ----
  const std::vector<std::uint32_t>& Screen();
  int ColorAt(Pixel pixel);  // an IqvColor
  // How many pixels are other than after a paint of everything.
  int CountStalePixels();

  // ---- The host ----
  int ScrollWindow(int x, int y) override { return view ? view->Scroll(x, y) : 0; }
  void ShowCursor(IqvCursor now) override { cursor = now; }
  void ShowToolTip(const std::string& text) override { tool_tip = text; }
  void Beep() override { ++beeps; }
  void ShowMessage(const std::string& text, const std::string&) override { message = text; }
  int ShowMenu(const std::vector<IqvMenuItem>& items, int x, int y) override;

  IqvCursor cursor = IqvCursor::Arrow;
  std::string tool_tip, message;
  int beeps = 0;
  std::vector<std::string> menu;  // the last one; "(disabled)", "*checked", "-"
  std::string choice;             // from the next one

  IqvDocument document;
  std::optional<IqvReportView> view;
  std::optional<IqvScrollBar> across, down;
  std::optional<IqvRulerBar> top_ruler, left_ruler, corner;

 private:
  std::vector<std::uint32_t> screen_;
};

// Of the given objects, numbered from 1; the first is the catalog.
inline IqvDocument OpenObjects(const std::vector<std::string>& objects) {
  return OpenBytes(MakePDF(objects));
}
