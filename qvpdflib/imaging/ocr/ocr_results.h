// What a recognition found, to be walked element by element. Results are complete in themselves:
// they stay as they are whatever their engine does next. Places are pixels of the picture.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/geometry.h"

class COCR;

enum class OCRLevel { Block = 0, Paragraph = 1, Line = 2, Word = 3, Symbol = 4 };

// Today's engine knows only the size, which is that of the line.
struct OCRFont {
  std::string name;
  bool bold = false;
  bool italic = false;
  bool underlined = false;
  bool monospace = false;
  bool serif = false;
  bool small_caps = false;
  int size = 0;  // points
  int id = 0;
};

struct OCRElement {
  std::u16string text;  // without line ends
  qvRect box;
  qvRect enclosing_box;  // that of the level above
  // Of its first word.
  OCRFont font;
  qvPoint baseline_start;
  qvPoint baseline_end;
  float confidence = 0;  // percent
};

class COCRResults {
 public:
  // Of the last recognition, at all levels.
  explicit COCRResults(const COCR& engine);

  // The older form has only one level, Line, and its elements are words; those within a line begin
  // with a blank.
  static COCRResults BuildLegacyResults(const COCR& engine);
  OCRLevel GetWordLevel() const { return is_legacy_ ? OCRLevel::Line : OCRLevel::Word; }

  // To the first element; false when there is none.
  bool Begin();
  bool IsEnd() const { return position_ >= symbols_.size(); }
  // What is left of the element at that level, and on to the next one. Nothing at the end, and for
  // a level that isn't there.
  std::optional<OCRElement> GetElement(OCRLevel level);

 private:
  struct Symbol {
    std::u16string text;
    OCRLevel begins;              // the largest element that it is the first of
    std::array<qvRect, 5> boxes;  // its own and those around it, by level
    OCRFont font;
    qvPoint baseline_start;
    qvPoint baseline_end;
    float confidence;
  };
  std::vector<Symbol> symbols_;
  std::size_t position_ = static_cast<std::size_t>(-1);
  bool is_legacy_ = false;
};

// False for the lone "~" with which an engine says that it could read nothing.
bool qvOCRLegacyResultAccepted(COCRResults& results);
