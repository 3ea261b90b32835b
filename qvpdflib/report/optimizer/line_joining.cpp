/*
 * Joins pieces that stand side by side into one text. LineJoiner goes through them in their order:
 * a piece that no line has taken yet becomes a head, CollectLine gathers what follows it, and
 * MakeLine builds the result. It does so with JoinStyles for several looks, with qvJoinGlyphs for
 * glyphs of one look, and with JoinLayouts for texts that are laid out. These steps share the
 * members that describe the line so far, which are set anew for the next head. Pieces are moved
 * out on the way, so the old vector is of no use until the lines replace it.
 */
#include "report/optimizer/line_joining.h"

#include <algorithm>

#include "core/text/text_scan.h"
#include "core/values/layout_math.h"
#include "fonts/glyph_gaps.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "report/content/writing/glyph_cutting.h"
#include "report/optimizer/decorations.h"
#include "report/optimizer/styled_line.h"
#include "report/optimizer/word_colors.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text_glyphs.h"

namespace {

// The horizontal alignment of a joined line that has blanks between its words.
constexpr std::int16_t justified_line = 4;
using JoinedPieces = std::span<const qvTextPiece* const>;

// The order matters: CollectLine ends a line at any value from No on. OtherFont also makes both
// neighbours final.
enum class Joining { Tight, WithBlank, No, OtherFont };

// By the gap between the line so far, which ends at `right`, and the next piece.
Joining JoinTest(const qvTextPiece& head, std::int32_t right, const qvTextPiece& next,
                 const qvJoinOptions& options) {
  // Negative where the next piece begins before the end of the line so far.
  const std::int32_t gap = next.box.left - right;
  // qvMarkLooseLines has found that this is a stretched blank, so the limits below don't apply,
  // however wide it is.
  if (next.goes_on && gap > 0) return Joining::WithBlank;
  if (next.box.right < head.box.left || (options.apart_when_overlapping && gap < 0))
    return Joining::No;
  // An odd width is rounded up: a blank of 5 gives 3, one of 4 gives 2.
  const std::int32_t half_blank = (qvRounded(head.blank_width) + 1) / 2;
  const std::int32_t height = qvRounded(head.line_height);
  const int size = qvCompareWithTolerance(gap, half_blank, height, 10);
  if (size > 0 && options.apart_beyond_a_blank) return Joining::No;
  // For texts that are laid out, half a blank decides between tight and parted. The same
  // comparison with a larger tolerance tells whether the gap is too wide for a blank.
  if (!head.glyphs) {
    if (qvCompareWithTolerance(gap, half_blank, height, 45) > 0) return Joining::No;
    return size < 0 ? Joining::Tight : Joining::WithBlank;
  }
  // Glyphs are parted as everywhere else. What lies far back over them is no part of their words.
  const auto room = static_cast<float>(gap);
  if (qvIsWideGap(std::fabs(room), head.em, head.blank_width)) return Joining::No;
  return qvIsBlankGap(room, head.em) ? Joining::WithBlank : Joining::Tight;
}

// ---- Glyphs ----

// In the same font.
std::shared_ptr<const qvTextGlyphs> FindBlankGlyphs(const qvTextPiece& before,
                                                    const qvTextPiece& next) {
  // Its code is added to those of the joined text, which has a single font, so a blank from
  // another font is of no use.
  const std::optional<qvTextPiece> blank = qvFindBlankBetween(before, next);
  return blank && blank->glyphs && qvHaveSameFont(*blank, next) ? blank->glyphs : nullptr;
}

// It parts words however narrow it is.
bool HasBlankBetween(const qvTextPiece& before, const qvTextPiece& next) {
  // A piece that doesn't begin with the first glyph of its text has a blank in front of it.
  return before.HasBlankBehind() || next.first_glyph > 0 || qvFindBlankBetween(before, next);
}

// A single clipped piece is enough to keep the clip.
void DropClip(qvText& text, JoinedPieces pieces) {
  if (std::ranges::all_of(pieces, [](const qvTextPiece* piece) { return qvIsUnclipped(*piece); }))
    text.SetClip(nullptr);
}

// In the place of the head.
qvTextPiece Succeed(JoinedPieces pieces, qvRef<qvText> text) {
  // The box is measured anew from the joined text, while cell, border and decorations are those of
  // the head. The room shrinks to what the pieces have in common.
  const qvTextPiece& head = *pieces.front();
  qvTextPiece line = qvMeasureText(std::move(text), head.place);
  line.original = head.original;
  line.underline = head.underline;
  line.strike_out = head.strike_out;
  line.begins_column = head.begins_column;
  line.left_border = head.left_border;
  line.cell = head.cell;
  line.room = qvFindSharedRoom(pieces);
  return line;
}

qvTextPiece JoinStyles(JoinedPieces pieces, const qvStyledLine& styles) {
  const qvRef<qvText> text = styles.Make();
  const int blank = text->GetText()->FindCharW(u' ');
  // A first blank at the very end parts no words: in "ab " it is at 2 of 3 characters, so the
  // alignment stays as it is.
  if (blank >= 0 && blank + 1 < text->GetText()->GetLength()) {
    qvTextStyle style = text->GetTextStyle();
    style.horizontal_alignment = justified_line;
    text->SetTextStyle(style);
  }
  DropClip(*text, pieces);
  qvKeepColors(*text, pieces);
  qvTextPiece line = Succeed(pieces, text);
  line.underline = line.strike_out = 0;  // its words have them
  return line;
}

// ---- Texts that are laid out ----

// The words are spread over the box.
void FitJoinedText(qvText& text, qvTextStyle style) {
  // The text is measured without word spacing, or the old one would be missing from the room that
  // is left.
  style.word_spacing = 0;
  text.SetTextStyle(style);
  const std::int32_t room =
      text.GetIntegerRect().Width() + 1 - qvRounded(text.FormatText().GetTextWidth());
  const int blanks = qvCountSubstring(*text.GetText(), " ");
  // The spacing is in tenths of the box's unit. A box 200 wide with a text of 171 leaves 30, which
  // gives 100 for each of three blanks. A text wider than its box gets 0. The limit keeps the
  // product within 32 bits.
  style.word_spacing = blanks > 0 ? std::min(std::max(room, 0) / blanks, 1 << 26) * 10 : 0;
  text.SetTextStyle(style);
}

qvTextPiece JoinLayouts(JoinedPieces pieces, const std::vector<bool>& has_blank_before) {
  const qvTextPiece& head = *pieces.front();
  const qvRef<qvText> text = head.text->MakeCopy();
  qvTextStyle style = text->GetTextStyle();
  FString rich = *text->GetFormattedText();
  qvRect rect = text->GetIntegerRect().Normalized();
  std::int64_t spacing = style.character_spacing;
  for (std::size_t index = 1; index < pieces.size(); ++index) {
    qvText& next = *pieces[index]->text;
    if (has_blank_before[index]) {
      rich.AppendPlain(qvString::FromWide(u" "));
      style.horizontal_alignment = justified_line;
    }
    rich.AppendText(*next.GetFormattedText());
    const qvRect more = next.GetIntegerRect().Normalized();
    // The left side stays that of the head; the others grow to take in all pieces.
    rect = {rect.left, std::min(rect.top, more.top), std::max(rect.right, more.right),
            std::max(rect.bottom, more.bottom)};
    spacing += next.GetTextStyle().character_spacing;
  }
  // One text has one character spacing, so it gets the mean of the pieces: 0, 0 and 30 become 10.
  style.character_spacing = static_cast<std::int32_t>(spacing / std::ssize(pieces));
  // FitJoinedText counts the blanks and measures the text against its box, so tabs, text and box
  // have to be settled before it.
  rich.ReplaceChar(u'\t', u' ');
  text->SetLineLayout({.single_line = true});
  text->SetRichText(rich);
  text->SetBoundRect(rect);
  FitJoinedText(*text, style);
  DropClip(*text, pieces);
  return Succeed(pieces, text);
}

// Of a text that is laid out, and stays alone.
void MakeSingleLine(qvTextPiece& piece) {
  const bool has_tabs = piece.text->GetText()->FindCharW(u'\t') >= 0;
  const qvTextLayout layout = piece.text->GetTextLayout();
  // With nothing to change, the text isn't edited.
  if (layout.single_line && !has_tabs) return;
  qvText& text = piece.Edit();
  text.GetFormattedText()->ReplaceChar(u'\t', u' ');
  // Of the old layout, which was read before the edit, the indentation is kept.
  text.SetLineLayout({.single_line = true, .indentation = qvRounded(layout.indentation)});
}

// ---- A page ----

// Bullets come from all kinds of fonts.
bool IsMarker(const qvTextPiece& head, bool has_font_of_line) {
  if (qvIsListMarker(head)) return true;
  // In a font other than the line's, any single sign but an ASCII letter or digit will do. In the
  // same font, it might be a dash that belongs to the words.
  const FString text = has_font_of_line ? FString() : qvGetTrimmedText(head);
  const char16_t sign = text.GetAt(0);
  return text.GetLength() == 1 && !qvIsAsciiDigit(sign) && !qvIsAsciiLetter(sign);
}

bool IsOnLine(const qvTextPiece& piece, const qvTextPiece& line) {
  constexpr std::int32_t same_baseline = 10;
  return std::abs(piece.baseline - line.baseline) <= same_baseline;
}

// Further than kerning takes it: captions side by side may come that close.
bool BeginsBefore(const qvTextPiece& piece, std::int32_t right) {
  // With an em of 100, a piece that begins 20 before the end is too early, but not one that begins
  // 10 before it.
  return static_cast<float>(right - piece.box.left) > 0.15f * piece.em;
}

// Good for one call of Join. While it runs, `line_` and `level_` point into the pieces, so their
// vector mustn't grow or shrink.
class LineJoiner {
 public:
  LineJoiner(qvTextPieces& pieces, const qvJoinOptions& options)
      : pieces_(pieces), options_(options), is_taken_(pieces.size()), is_final_(pieces.size()) {}

  qvTextPieces Join() {
    qvTextPieces lines;
    for (std::size_t index = 0; index < pieces_.size(); ++index) {
      if (is_taken_[index]) continue;
      // The area limits where a line begins, not what it takes in. A piece outside is handed on
      // unchanged, unless a line from inside has taken it before.
      const bool is_head = !options_.area || pieces_[index].text->IntersectsRect(*options_.area);
      lines.push_back(is_head ? MakeLine(index) : std::move(pieces_[index]));
    }
    return lines;
  }

 private:
  // Cell and paint are compared with the last piece, font, colour and clip with the head. The gap
  // is judged by the piece that stands on the line, so that a small raised sign doesn't set the
  // measure. This may already add the piece to `styles_`, so the caller has to take it when the
  // result is Tight or WithBlank.
  Joining CompareTexts(const qvTextPiece& next) {
    if (!qvAreInOneCell(*line_.back(), next) || room_.Shared(next.room).IsEmpty())
      return Joining::No;
    const qvTextPiece& head = *line_.front();
    const Joining join = JoinTest(*level_, right_, next, options_);
    const bool has_same_font = qvHaveSameFont(head, next);
    // A marker stays a text of its own when a blank follows it. What stands tight behind it may be
    // joined.
    const bool is_marked =
        join == Joining::WithBlank && line_.size() == 1 && IsMarker(head, has_same_font);
    if (join == Joining::No || is_marked) return Joining::No;
    if (head.kind != next.kind || (!head.glyphs && !has_same_font)) return Joining::OtherFont;
    if (!qvHaveSamePaint(*line_.back(), next))
      return has_same_font ? Joining::No : Joining::OtherFont;
    // What is clipped keeps its clip, which all the others must have too.
    if (next.text->GetClip() != head.text->GetClip() && !qvIsUnclipped(next)) return Joining::No;
    const bool is_alike =
        has_same_font && head.GetColor() == next.GetColor() && IsOnLine(next, *level_);
    // Once there is a styled line, pieces that look like the head must go into it too, because
    // JoinStyles makes the text from it.
    if (!head.glyphs || (!styles_ && is_alike)) return join;
    // Raised signs are exempt, since an exponent and an index may stand above each other.
    if (IsOnLine(next, *level_) && BeginsBefore(next, right_)) return Joining::OtherFont;
    return AddStyle(next, join == Joining::WithBlank) ? join : Joining::OtherFont;
  }

  // The styled line is begun when the first piece with another look turns up, and then starts with
  // those collected so far. It becomes `styles_` after all of them were accepted. If one is
  // refused, the line so far is still built as plain glyphs.
  bool AddStyle(const qvTextPiece& next, bool has_gap) {
    qvStyledLine styles(options_.ligatures);
    for (std::size_t i = 0; !styles_ && i < line_.size(); ++i) {
      // `has_blank_before_` knows about gaps only, so blanks that exist as glyphs are looked up as
      // well.
      const bool has_blank =
          i > 0 && (has_blank_before_[i] || HasBlankBetween(*line_[i - 1], *line_[i]));
      if (!styles.Add(*line_[i], has_blank)) return false;
    }
    const bool has_blank = has_gap || HasBlankBetween(*line_.back(), next);
    if (styles_) return styles_->Add(next, has_blank);
    if (!styles.Add(next, has_blank)) return false;
    styles_.emplace(std::move(styles));
    return true;
  }

  // Also where an exponent stands above an index, so that it begins before the end of the line.
  bool IsRaisedInLine(const qvTextPiece& next) const {
    const auto gap = static_cast<float>(std::abs(next.box.left - right_));
    // The last condition has two cases: either the next piece is raised, or the line began with a
    // raised one, and the next is the first that stands on it.
    return next.glyphs && level_->glyphs && next.box.right > line_.back()->box.left &&
           !qvIsWideGap(gap, level_->em, level_->blank_width) &&
           (qvIsRaisedSign(next, *level_) || &qvFindLevel(*level_, next) == &next);
  }

  // Ends after three pieces in a row that are no candidates, or at the first candidate that can't
  // be joined. What would fit further on is left to later heads.
  void CollectLine(std::size_t first) {
    constexpr int most_misses = 3, most_beneath = 100;
    int misses = 0, beneath = 0;
    for (std::size_t index = first + 1; index < pieces_.size() && misses < most_misses; ++index) {
      // The first 99 pieces without shared room are passed over and don't count as misses. From
      // the hundredth on they are treated like the others, which bounds the search.
      const qvTextPiece& next = pieces_[index];
      // What lies beneath something here, and this above it, is no part of the line.
      if (room_.Shared(next.room).IsEmpty() && ++beneath < most_beneath) continue;
      const bool is_candidate =
          next.IsLine() && !is_taken_[index] && (IsOnLine(next, *level_) || IsRaisedInLine(next));
      misses = is_candidate ? 0 : misses + 1;
      // What can't be joined, like a fraction, is part of the line, which must not be joined around
      // it.
      const bool is_near =
          static_cast<float>(std::abs(next.baseline - level_->baseline)) < 0.7f * level_->em;
      if (!is_candidate && !is_taken_[index] && is_near && qvTouches(*line_.back(), next)) {
        // The mark on the other piece lasts until it heads a line or is taken by one.
        is_final_[first] = is_final_[index] = true;
        return;
      }
      if (!is_candidate) continue;
      const Joining join = CompareTexts(next);
      if (join == Joining::OtherFont) is_final_[first] = is_final_[index] = true;
      // The piece isn't taken, so it can still begin a line of its own.
      if (join >= Joining::No) return;
      line_.push_back(&next);
      level_ = &qvFindLevel(*level_, next);
      has_blank_before_.push_back(join == Joining::WithBlank);
      // A raised sign may end before the piece in front of it, so the end mustn't go back.
      right_ = std::max(right_, next.box.right);
      // The next piece has to share room with all of these, not just with the last.
      room_ = room_.Shared(next.room);
      is_taken_[index] = true;
      // It was marked by an earlier line that ended in front of it, and hands this on.
      if (is_final_[index]) is_final_[first] = true;
    }
  }

  qvTextPiece MakeLine(std::size_t first) {
    qvTextPiece& head = pieces_[first];
    // Nothing of the previous line may be left, above all no `styles_`, which would decide how
    // this one is built.
    line_ = {&head};
    level_ = &head;
    has_blank_before_ = {false};
    right_ = head.box.right;
    room_ = head.room;
    styles_.reset();
    if (head.IsLine()) CollectLine(first);

    // A piece that stays alone is moved on as it is. `styles_` is asked before the glyphs, since
    // the head of a styled line has glyphs too.
    qvTextPiece line = line_.size() == 1 ? std::move(head)
                       : styles_         ? JoinStyles(line_, *styles_)
                       : head.glyphs     ? qvJoinGlyphs(line_)
                                         : JoinLayouts(line_, has_blank_before_);
    // A laid-out text that isn't known as a line still counts as one if formatting gives a single
    // line.
    const bool is_line =
        line.IsLine() || (!line.glyphs && line.text->FormatText().GetLines().size() == 1);
    if (!line.glyphs && is_line) MakeSingleLine(line);
    qvApplyDecorations(line);
    // Line allows further joining: qvRejoinLooseLines, for one, accepts no parts that are Final.
    line.text->SetOptimized(is_line && !is_final_[first] ? qvText::Optimized::Line
                                                         : qvText::Optimized::Final);
    return line;
  }

  qvTextPieces& pieces_;
  const qvJoinOptions& options_;
  std::vector<bool> is_taken_;  // by a line
  std::vector<bool> is_final_;  // its neighbour has another font

  // The line so far.
  std::vector<const qvTextPiece*> line_;
  const qvTextPiece* level_ = nullptr;  // of these, stands on the line
  // One entry for each piece of `line_`; false for the head.
  std::vector<bool> has_blank_before_;
  std::int32_t right_ = 0;
  qvPaintingRoom room_;
  std::optional<qvStyledLine> styles_;  // where it has more than one look
};

}  // namespace

bool qvCanJoinGlyphs(const qvTextPiece& a, const qvTextPiece& b) {
  return a.kind == qvTextPiece::Kind::Glyphs && b.kind == a.kind && qvHaveSameFont(a, b) &&
         a.GetColor() == b.GetColor() && qvHaveSamePaint(a, b);
}

qvTextPiece qvJoinGlyphs(std::span<const qvTextPiece* const> pieces) {
  const qvTextPiece& head = *pieces.front();
  // Codes and places grow together, one entry for each glyph, and words refer to glyphs by their
  // number.
  std::vector<IqvLineFont::Code> codes;
  std::vector<qvPointF> places;
  qvGlyphWords words;
  const auto append = [&](const qvTextPiece& piece, std::size_t first, std::size_t count) {
    const qvContentText all = piece.glyphs->AsShown();
    // The words are numbered from the start of the slice, so they are shifted by the glyphs that
    // are there already. With five of these, glyph 2 becomes 7. That is why the codes are added
    // after the words.
    for (auto& [glyph, text] : piece.glyphs->GetWords(first, count))
      words.emplace_back(codes.size() + glyph, std::move(text));
    std::ranges::copy(all.codes.subspan(first, count), std::back_inserter(codes));
    std::ranges::copy(all.places.subspan(first, count), std::back_inserter(places));
  };
  const qvTextPiece* before = nullptr;
  for (const qvTextPiece* const piece : pieces) {
    // One of the blanks between them stays: it parts words however narrow it is.
    if (before && before->HasBlankBehind()) {
      append(*before, before->first_glyph + before->glyph_count, 1);
    } else if (before && piece->first_glyph > 0) {
      append(*piece, piece->first_glyph - 1, 1);
    } else if (const auto blank = before ? FindBlankGlyphs(*before, *piece) : nullptr) {
      codes.push_back(blank->AsShown().codes[0]);
      places.push_back(blank->AsShown().places[0]);
    }
    append(*piece, piece->first_glyph, piece->glyph_count);
    before = piece;
  }
  // By the last one, readers of a tagged file part the words of this line from those of the next.
  qvPointF line_end = before->GetLetters().end;
  if (before->HasBlankBehind()) {
    const qvContentText all = before->glyphs->AsShown();
    const std::size_t blank = before->first_glyph + before->glyph_count;
    append(*before, blank, 1);
    // The line ends where the glyph after the blank would stand. With `first_glyph` 2 and three
    // glyphs, the blank is number 5 and the end is place 6, or the end of the whole text if there
    // is no such place.
    line_end = blank + 1 < all.places.size() ? all.places[blank + 1] : all.end;
  }
  const qvContentText first = head.GetLetters();
  const qvRef<qvText> text = head.text->MakeWithGlyphs(
      {first.font, codes, places, line_end, first.em_to_page}, std::move(words));
  if (text->GetText()->FindCharW(u' ') >= 0)
    text->SetTextStyle({.font = {}, .font_name = {}, .horizontal_alignment = justified_line});
  DropClip(*text, pieces);
  return Succeed(pieces, text);
}

void qvJoinLines(qvTextPieces& pieces, const qvJoinOptions& options) {
  pieces = LineJoiner(pieces, options).Join();
}
