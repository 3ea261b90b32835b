#include "report/tables/conversion/close_columns.h"

#include <algorithm>

#include "fonts/glyph_gaps.h"
#include "platform/text.h"

namespace {

using Line = std::vector<qvTextPiece*>;  // from left to right

std::vector<Line> FindLines(qvTextPieces& pieces) {
  std::vector<qvTextPiece*> all;
  for (qvTextPiece& piece : pieces) {
    if (piece.kind == qvTextPiece::Kind::Glyphs) all.push_back(&piece);
  }
  std::ranges::sort(all, {}, [](const qvTextPiece* piece) {
    return std::tuple(piece->baseline, piece->box.left, piece->place);
  });
  std::vector<Line> lines;
  for (qvTextPiece* const piece : all) {
    constexpr std::int32_t rounding = 2;
    if (lines.empty() || piece->baseline - lines.back().front()->baseline > rounding)
      lines.emplace_back();
    lines.back().push_back(piece);
  }
  return lines;
}

bool IsNumber(const qvTextPiece& piece) {
  return qvIsPlainNumber(piece.text->GetText()->ToWide());
}

// Like "III." or a sign: it belongs to the words behind it.
bool IsMarker(const qvTextPiece& piece) {
  constexpr int longest = 5;
  const qvString& text = *piece.text->GetText();
  const char16_t last = text.GetAt(text.GetLength() - 1);
  return (text.GetLength() == 1 && !qvIsAsciiDigit(last)) ||
         (text.GetLength() <= longest && (last == u'.' || last == u')'));
}

// Wider than the blanks of a line that isn't stretched.
bool HasGapBefore(const qvTextPiece& piece, const qvTextPiece* before) {
  return !before || static_cast<float>(piece.box.left - before->box.right) > 0.4f * piece.em;
}

class CloseColumns {
 public:
  explicit CloseColumns(qvTextPieces& pieces) : lines_(FindLines(pieces)) {}

  void Mark() {
    for (std::size_t line = 0; line < lines_.size(); ++line) {
      for (std::size_t at = 1; at < lines_[line].size(); ++at) {
        qvTextPiece& piece = *lines_[line][at];
        const qvTextPiece& before = *lines_[line][at - 1];
        const auto gap = static_cast<float>(piece.box.left - before.box.right);
        if (!HasGapBefore(piece, &before) || qvIsWideGap(gap, piece.em, piece.blank_width) ||
            IsMarker(before)) {
          continue;
        }
        constexpr int needed = 3;
        const bool are_numbers = IsNumber(piece) && IsNumber(before);
        if (CountInLine(line, piece, are_numbers, -1) + CountInLine(line, piece, are_numbers, 1) >=
            needed) {
          piece.begins_column = true;
        }
      }
    }
  }

 private:
  // How many lines have such a text there, one after the other.
  int CountInLine(std::size_t line, const qvTextPiece& piece, bool at_right, int direction) const {
    constexpr int most_looks = 8;
    int count = 0;
    for (int looks = 0; looks < most_looks; ++looks) {
      line += static_cast<std::size_t>(direction);
      if (line >= lines_.size()) break;
      switch (Compare(lines_[line], piece, at_right)) {
        case Place::InLine:
          ++count;
          break;
        case Place::Free:
          break;
        case Place::Taken:
          return count;
      }
    }
    return count;
  }

  enum class Place { Free, Taken, InLine };
  static Place Compare(const Line& line, const qvTextPiece& piece, bool at_right) {
    constexpr std::int32_t near = 6;
    const auto first = std::ranges::lower_bound(
        line, piece.box.left - near, {}, [](const qvTextPiece* other) { return other->box.right; });
    if (first == line.end() || (*first)->box.left > piece.box.right) return Place::Free;
    const auto is_in_line = [&](const qvTextPiece& other) {
      return std::abs(other.box.left - piece.box.left) <= near ||
             (at_right && std::abs(other.box.right - piece.box.right) <= near);
    };
    const qvTextPiece* before = first == line.begin() ? nullptr : *std::prev(first);
    for (auto at = first; at != line.end() && (*at)->box.left <= piece.box.right; ++at) {
      if (is_in_line(**at) && HasGapBefore(**at, before)) return Place::InLine;
      before = *at;
    }
    return Place::Taken;
  }

  std::vector<Line> lines_;
};

}  // namespace

bool qvIsPlainNumber(std::u16string_view text) {
  return std::ranges::all_of(text, [](char16_t character) {
    return qvIsAsciiDigit(character) || character == u',' || character == u'.' || character == u'-';
  });
}

void qvMarkCloseColumns(qvTextPieces& pieces) {
  CloseColumns(pieces).Mark();
}
