// The characters of a paragraph with their widths and heights, and text objects for parts of them.
#pragma once

#include <optional>

#include "export/flow/rtf_import/setting/area.h"
#include "fonts/rich_text/rich_text.h"
#include "report/text/object/text.h"

namespace rtf_import {

// Characters from the start up to the end.
struct Range {
  std::size_t start = 0;
  std::size_t end = 0;
};

// Around the baseline.
struct Heights {
  float above = 0;
  float below = 0;
};

class MeasuredText {
 public:
  // What stands for a picture.
  static constexpr char16_t object_sign = 0xFFFC;

  struct Span {
    Range range;
    CharacterFormat format;
    std::shared_ptr<const Picture> picture;
    Heights heights;  // before it is raised
    float rise = 0;
  };

  // Pictures are made to fit into the width and onto a page.
  MeasuredText(Setting& setting, const Paragraph& paragraph, std::int32_t width);

  const std::u16string& GetText() const { return text_; }
  float GetWidth(std::size_t index) const { return widths_[index]; }
  bool HasRightToLeft() const { return has_right_to_left_; }
  // Whether its lines begin at the right: as the file says, or else its first letter.
  bool IsFromRight() const { return is_from_right_; }
  // Those that the range touches; that of the paragraph's mark behind the last character.
  std::span<const Span> GetSpans(Range range) const;
  Heights GetHeights(Range range) const;
  // Whether one text object can show all of the range.
  bool IsUniform(Range range) const;
  static bool GoTogether(const Span& a, const Span& b);

  FString GetRichText(Range range) const;
  qvTextStyle GetStyle(Range range) const;
  // With its look and its characters, or others in place of those, but without a place.
  qvRef<qvText> MakeText(Range range, const qvTextStyle& style,
                         const std::optional<std::u16string>& shown = {}) const;

 private:
  void AddText(std::u16string_view text, const CharacterFormat& format);
  void AddPiece(std::u16string_view text, const CharacterFormat& format);
  void AddPicture(const Run& run, std::int32_t width);

  Setting& setting_;
  std::u16string text_;
  std::vector<float> widths_;
  std::vector<Span> spans_;
  bool has_right_to_left_ = false;
  bool is_from_right_ = false;
};

// Nothing but blanks and tabs, none of which can be seen.
bool IsBlank(const Paragraph& paragraph);

}  // namespace rtf_import
