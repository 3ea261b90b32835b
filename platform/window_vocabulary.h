// The plain data that passes between the engine's windows and the toolkit of a host: what the user
// does, and what only a toolkit can show. Hosts get this header, so it includes only the standard
// library. Places are pixels from the top left corner of the panel, texts are UTF-8.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Varkel::Folvane {

// ---- What the user does ------------------------------------------------------------------

struct IqvModifiers {
  bool shift = false;
  bool control = false;
};

struct IqvMouseEvent {
  // The second press of a double click comes as LeftDoubleClick, in place of LeftDown.
  enum class Kind { Move, LeftDown, LeftUp, LeftDoubleClick, RightDown, RightUp, Wheel, Leave };
  static constexpr int notch = 120;

  Kind kind = Kind::Move;
  int x = 0;
  int y = 0;
  IqvModifiers held = {};
  int wheel = 0;  // in parts of a notch; above 0 away from the user
};

// Letters and digits have the codes of their capitals: IqvKey('C').
enum class IqvKey : int {
  None = 0,
  Backspace = 8,
  Tab = 9,
  Enter = 13,
  Shift = 16,
  Control = 17,
  Escape = 27,
  Space = 32,
  PageUp = 33,
  PageDown = 34,
  End = 35,
  Home = 36,
  Left = 37,
  Up = 38,
  Right = 39,
  Down = 40,
  Insert = 45,
  Delete = 46,
  Zero = 48,
  PadZero = 96,
  PadPlus = 107,
  PadMinus = 109,
  Plus = 187,
  Minus = 189,
};

struct IqvKeyEvent {
  IqvKey key = IqvKey::None;
  IqvModifiers held = {};
  int details = 0;  // the host's own; its handlers of KeyDown and KeyUp get them back
};

struct IqvGestureEvent {
  enum class Kind { Begin, End, Zoom, Pan, Rotate };

  Kind kind = Kind::Begin;
  int x = 0;
  int y = 0;
  // Of a zoom the distance between the fingers; of a rotation the angle since its beginning, in
  // radians against the clock.
  double value = 0;
};

// The extra buttons of mice and keyboards.
enum class IqvAppCommand { Backward, Forward };

// What is done to a scroll bar.
enum class IqvScrollCode {
  LineUp,
  LineDown,
  PageUp,
  PageDown,
  ThumbPosition,
  ThumbTrack,
  Top,
  Bottom,
  EndScroll,
};

// A button of the dialog that ShowFindDialog has opened.
struct IqvFindRequest {
  enum class Kind { FindNext, Replace, ReplaceAll };

  Kind kind = Kind::FindNext;
  std::string text = {};
  std::string replacement = {};
  bool match_case = false;
};

// ---- What a toolkit shows ----------------------------------------------------------------

enum class IqvCursor {
  Arrow,
  Busy,
  Text,
  Cross,
  Finger,
  Hand,
  ZoomIn,
  ZoomOut,
  Tool,  // the document's ActiveTool says which
  Move,
  SizeFalling,  // from the top left to the bottom right
  SizeRising,
  SizeAcross,
  SizeDown,
};

struct IqvMenuItem {
  int id = 0;             // 0: a separator
  std::string text = {};  // "&" marks the letter that chooses it, "&&" is that sign itself
  bool enabled = true;
  bool checked = false;
};

struct IqvFontChoice {
  std::string face;
  double points = 0;
  int weight = 400;
  bool italic = false;
  bool strike_out = false;
};

struct IqvFileChoice {
  std::string title;
  std::string folder;
  std::string filter;  // "Pictures (*.png *.jpg)"
  std::string path;
};

struct IqvPrintChoice {
  enum class Trays { AsInDocument = 0, Automatic = 1, Manual = 2 };

  std::vector<std::string> printers;
  std::string printer;
  std::string file;                   // when there is one, the job goes there
  int least_page = 1, most_page = 1;  // between which may be chosen
  int first_page = 1, last_page = 1;
  int copies = 1;
  bool collate = false;
  std::optional<bool> fit_to_paper;  // neither: in one direction, and it stays so
  bool as_image = false;
  Trays trays = Trays::AsInDocument;
  int rows = 1, columns = 1;  // of pages on a sheet
  // For two buttons, while the dialog is open: they lead to SetUpPrinter and to ChooseTrays. The
  // second one is of use with manual trays.
  std::function<void(const std::string&printer)> set_up_printer, assign_trays;
  // Once the user has chosen: the pages that are larger than the printer's paper, which would have
  // only a part of them.
  std::function<std::vector<int>(const IqvPrintChoice& choice)> list_cut_pages;
};

struct IqvPrinterChoice {
  std::string printer;
  std::vector<std::string> papers, trays, media_types;
  bool has_two_sides = false;

  std::string paper, tray, media_type;  // empty: the printer chooses
  bool landscape = false;
  int sides = 0;  // as "DuplexPrinting" counts
};

struct IqvTrayChoice {
  struct Item {
    int number = 0;  // 0: any other paper, no tray
    std::string name;
  };
  std::string printer;
  std::vector<Item> papers, trays;
  std::map<int, int> tray_of_paper;
};

// The same thing in several formats, by their names.
using IqvClipboardData = std::map<std::string, std::string>;
inline constexpr const char* IqvClipboardText = "text/plain";
inline constexpr const char* IqvClipboardPicture = "image/*";  // a BMP, GIF, JPEG, PNG or TIFF file

// A host answers those that it has something for. All others count as cancelled, and the clipboard
// then is one that the panels of the process share.
class __attribute__((visibility("default"))) IqvWindowHooks {
 public:
  virtual ~IqvWindowHooks() = default;

  // Pixels are out of date. The engine is in the middle of its work: paint later.
  virtual void RequestPaint() {}
  virtual void ShowCursor(IqvCursor /*cursor*/) {}
  // For where the mouse is now; an empty text takes the tip away.
  virtual void ShowToolTip(const std::string& /*text*/) {}
  virtual void Beep() {}

  // Answers the id of the item that was chosen, or 0.
  virtual int ShowMenu(const std::vector<IqvMenuItem>& /*items*/, int /*x*/, int /*y*/) {
    return 0;
  }
  virtual void ShowMessage(const std::string& /*text*/, const std::string& /*caption*/) {}
  // These begin with what they are given, and change it when they answer true.
  virtual bool ChooseFont(IqvFontChoice& /*font*/) { return false; }
  virtual bool ChooseFile(IqvFileChoice& /*file*/) { return false; }
  virtual bool ChoosePrint(IqvPrintChoice& /*print*/) { return false; }
  virtual bool SetUpPrinter(IqvPrinterChoice& /*printer*/) { return false; }
  virtual bool ChooseTrays(IqvTrayChoice& /*trays*/) { return false; }
  // It stays open, and hands each IqvFindRequest to the panel. False when there is none.
  virtual bool ShowFindDialog(bool /*with_replace*/) { return false; }

  virtual void WriteClipboard(const IqvClipboardData& /*data*/) {}
  // Empty when the clipboard holds nothing in that format.
  virtual std::optional<std::string> ReadClipboard(const std::string& /*format*/) {
    return std::nullopt;
  }
};

}  // namespace Varkel::Folvane
