// The two texts by which a document finds trays and media on a printer:
//   "FormToBinMap"  (Office) 0 7 9 4 (Labels) 1 256     for each printer: paper and tray, by number
//   "MediaMap"      (stationery-letterhead) (First)     the printer's name, and the document's
#pragma once

#include <map>
#include <string>
#include <string_view>

// The tray of each paper, for one printer.
class qvTrayAssignment {
 public:
  static constexpr int any_paper = 0;

  // Reading ends at the first word that doesn't belong there.
  qvTrayAssignment(std::string_view text, std::string printer);

  // That for the paper itself, or else that for any; 0 when there is none.
  int FindTray(int paper) const;
  // The entries of other printers as they were, then this one's.
  std::string Write() const;

  std::map<int, int> trays;

 private:
  std::string printer_;
  std::string others_;
};

// From the printer's names to the document's.
using qvMediaMap = std::map<std::string, std::string>;
qvMediaMap ParseMediaMap(std::string_view text);

// As a literal string of PDF.
std::string qvInParentheses(std::string_view text);
