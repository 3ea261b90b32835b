/*
 * Carries the spacing and the glyph codes of a line over to its changed version. TextMatcher gives
 * each changed unit its origin, and the later steps rely on these origins ascending.
 * GetKeptSpacing copies the advances that still hold, and then ColumnKeeper sets the blanks of
 * wide gaps so that the next column begins where it did. Advances are in em on top of the font's
 * own widths, but places are in twips from the start of the line, so going from one to the other
 * takes the em at that unit.
 */
#include "report/text/object/kept_places.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/text/written_number.h"
#include "fonts/glyph_gaps.h"
#include "fonts/spaced_letters.h"

namespace {

// Finds out which units of a changed text are those of the former one.
class TextMatcher {
 public:
  TextMatcher(std::u16string_view former, std::u16string_view changed)
      : former_(former), changed_(changed), origins_(changed.size(), qvNewUnit) {
    const std::size_t shorter = std::min(former.size(), changed.size());
    const auto ends_alike = [&](std::size_t count) {
      return former[former.size() - 1 - count] == changed[changed.size() - 1 - count];
    };
    std::size_t head = 0, tail = 0;
    while (head < shorter && former[head] == changed[head])
      ++head;
    // Head and tail together don't exceed the shorter text, or a unit would be paired twice. From
    // "aa" to "aaa" the head takes both, nothing is left for the tail, and the last a is new.
    while (head + tail < shorter && ends_alike(tail))
      ++tail;
    Pair(0, 0, head);
    Pair(former.size() - tail, changed.size() - tail, tail);
    Match({head, former.size() - tail}, {head, changed.size() - tail});
    GiveGapsToWhatFollows();
  }

  qvTextOrigins TakeOrigins() { return std::move(origins_); }

 private:
  struct Stretch {
    std::size_t start;
    std::size_t end;
  };

  void Pair(std::size_t former, std::size_t changed, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i)
      origins_[changed + i] = former + i;
  }

  // The longest common piece, and then the same on both sides of it.
  void Match(Stretch a, Stretch b) {
    // The search compares each unit of one stretch with each of the other. Where the rest of the
    // budget, which all calls share, doesn't cover that, the units of the stretch stay new: less
    // is kept, but the origins are still valid.
    const std::size_t work = (a.end - a.start) * (b.end - b.start);
    if (work == 0 || work > work_left_) return;
    work_left_ -= work;
    std::size_t longest = 0, a_end = 0, b_end = 0;
    std::vector<std::size_t> lengths(b.end - b.start + 1);
    for (std::size_t i = a.start; i < a.end; ++i) {
      // lengths[j] tells how long the common piece is that ends at this pair. One row is enough
      // because j runs down, so that lengths[j - 1] still belongs to the unit before i. For
      // "xabcy" and "zabcw" it grows to 1, 2 and 3, which leaves longest at 3 and both ends at 4.
      for (std::size_t j = b.end - b.start; j > 0; --j) {
        lengths[j] = former_[i] == changed_[b.start + j - 1] ? lengths[j - 1] + 1 : 0;
        if (lengths[j] <= longest) continue;
        longest = lengths[j];
        a_end = i + 1;
        b_end = b.start + j;
      }
    }
    constexpr std::size_t beyond_chance = 3;
    if (longest < beyond_chance) return PairBlanks(a, b);
    Pair(a_end - longest, b_end - longest, longest);
    // What is left of the piece is only compared with what is left of it in the other text, and
    // likewise on the right. That keeps the origins ascending.
    Match({a.start, a_end - longest}, {b.start, b_end - longest});
    Match({a_end, a.end}, {b_end, b.end});
  }

  // As many other words take the places of the former ones.
  void PairBlanks(Stretch a, Stretch b) {
    const auto count = [](std::u16string_view text, Stretch stretch) {
      return std::ranges::count(text.substr(stretch.start, stretch.end - stretch.start), u' ');
    };
    // Blanks are paired in their order, the first with the first, so there must be as many on both
    // sides. Equal counts also keep j inside its stretch while i runs through the other.
    if (count(former_, a) != count(changed_, b)) return;
    for (std::size_t i = former_.find(u' ', a.start), j = changed_.find(u' ', b.start); i < a.end;
         i = former_.find(u' ', i + 1), j = changed_.find(u' ', j + 1)) {
      Pair(i, j, 1);
    }
  }

  // Of two blanks that may be the former one, it is that before the same word.
  void GiveGapsToWhatFollows() {
    // Goes from the end to the start, with next as the lowest origin to the right. From "a b" to
    // "a x b", the head gave the former blank to the one after a. Here the one before b takes it,
    // and the first, whose origin is no longer below next, becomes new.
    std::size_t next = former_.size();  // origins ascend
    for (std::size_t i = changed_.size(); i-- > 0;) {
      const bool is_joined = i + 1 < changed_.size() && origins_[i + 1] == next && next > 0;
      if (is_joined && changed_[i] == u' ' && former_[next - 1] == u' ') origins_[i] = next - 1;
      if (origins_[i] >= next) origins_[i] = qvNewUnit;
      next = std::min(next, origins_[i]);
    }
  }

  std::u16string_view former_;
  std::u16string_view changed_;
  qvTextOrigins origins_;
  std::size_t work_left_ = 4'000'000;  // lines are far shorter
};

std::vector<float> PlacesOfUnits(const FString& text, const qvTextFont& font,
                                 const qvTextLayout& layout) {
  const qvFormatText laid_out(text, font, layout);
  // There is one place more than there are units, so places[i + 1] is valid for each unit i, and
  // the last one is the width of the whole text.
  std::vector<float> places{0};
  for (std::size_t i = 0; i < static_cast<std::size_t>(text.GetLength()); ++i)
    places.push_back(places.back() + laid_out.GetCharWidth(i));
  return places;
}

float GetBlankWidth(const FString& text, const qvTextFont& font, const qvTextLayout& layout) {
  // A fresh blank in the format of the first character, so that no stretching of the line gets
  // into its width.
  const FString blank(qvString::FromWide(u" "), text.GetFormatAt(0));
  return PlacesOfUnits(blank, font, layout).back();
}

bool HasSameFace(const TextFormat& a, const TextFormat& b) {
  return a.Has(TextAttribute::Bold) == b.Has(TextAttribute::Bold) &&
         a.Has(TextAttribute::Italic) == b.Has(TextAttribute::Italic);
}

// Kerning is a matter of two neighbours; a blank is as wide before any word.
std::vector<float> GetKeptSpacing(const FString& former, const FString& changed,
                                  const qvTextOrigins& origins, const std::vector<bool>& is_wide) {
  const std::span<const float> had = former.GetAdvances();
  std::vector<float> advances(origins.size());
  for (std::size_t i = 0; i < origins.size(); ++i) {
    const std::size_t origin = origins[i];
    // The first test also sorts out new units, whose origin is the highest number there is, and a
    // former text without advances. Blanks of wide gaps stay at 0, because ColumnKeeper expects
    // them so.
    if (origin >= had.size() || (!is_wide.empty() && is_wide[origin])) continue;
    // From "AV" to "AT", the A goes back to 0, as its advance was meant for the V. The last unit
    // has no neighbour either.
    const bool has_neighbour = i + 1 < origins.size() && origins[i + 1] == origin + 1 &&
                               HasSameFace(former.GetFormatAt(static_cast<int>(origin)),
                                           changed.GetFormatAt(static_cast<int>(i)));
    if (has_neighbour || changed.GetPlainText().GetAt(static_cast<int>(i)) == u' ')
      advances[i] = had[origin];
  }
  return advances;
}

// A host that changes some words hands over plain text. Ligatures stay whole, or go.
void KeepCodes(const FString& former, FString& changed, const qvTextOrigins& origins) {
  const std::span<const std::u16string> had = former.GetCodes();
  if (had.empty() || !changed.GetCodes().empty()) return;
  const auto is_further = [&](std::size_t at) {
    return at < had.size() && FString::IsShownByFormer(had[at]);
  };
  std::vector<std::u16string> codes(origins.size());
  for (std::size_t first = 0, end = 0; first < origins.size(); first = end) {
    const std::size_t origin = origins[first];
    end = first + 1;
    if (origin >= had.size() || is_further(origin)) continue;
    // Counts the units that one code shows. It is taken over only when all of them still follow
    // each other: from "fin" to "fan", where fi was one glyph, the f finds 1 unit of 2 and its
    // code stays empty.
    std::size_t count = 1;
    while (is_further(origin + count))
      ++count;
    while (end < origins.size() && end - first < count && origins[end] == origin + end - first)
      ++end;
    if (end - first == count) std::copy_n(&had[origin], count, &codes[first]);
  }
  changed.SetCodes(std::move(codes));
}

}  // namespace

qvTextOrigins qvFindOrigins(std::u16string_view former, std::u16string_view changed) {
  return TextMatcher(former, changed).TakeOrigins();
}

namespace {

// Goes through a line once from left to right and gives each wide gap the width that brings its
// end back to the former place. Change::Look is for a line with the same units as before: there
// numbers keep their right edge, and letters may move closer where a gap gets too narrow.
class ColumnKeeper {
 public:
  enum class Change { Words, Look };

  // The text has no advances for the blanks of wide gaps yet.
  ColumnKeeper(Change change, FString& text, const qvTextOrigins& origins,
               const qvLineColumns& former, const qvTextFont& font, const qvTextLayout& layout)
      : change_(change),
        text_(text),
        words_(text.GetPlainText().ToWide()),
        origins_(origins),
        former_(former),
        font_(font),
        layout_(layout),
        key_size_(qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size),
        advances_(text.GetAdvances().begin(), text.GetAdvances().end()),
        blank_width_(GetBlankWidth(text, font, layout)) {
    advances_.resize(origins.size());
  }

  // The blanks of each wide gap share the room that is left for them.
  void Run() {
    const std::vector<float> places = PlacesOfUnits(text_, font_, layout_);
    const std::size_t length = origins_.size();
    // How far the gaps so far have moved what follows, compared with places, which is laid out
    // once and not again.
    float shift = 0;
    std::size_t cell = 0;  // the words before the gap
    for (std::size_t first = 0, end = 0; first < length; first = std::max(end, first + 1)) {
      for (end = first; end < length && IsInWideGap(end);)
        ++end;
      if (end == first) continue;
      const float width = places[end] - places[first];
      // The gap has to end where it ended before. Say that was at 3000 twips, the new words end at
      // 1400 and two blanks take 160: wanted is 1600, so with an em of 240 each blank gets 1440 /
      // 2 / 240 = 3 em. Then shift grows by 1440, and the next word begins at 3000 again.
      float wanted = former_.places[origins_[end - 1] + 1] - places[first] - shift;
      if (change_ == Change::Look) {
        // A number that got 40 twips wider begins 40 earlier, so that it ends where it did. If the
        // gap is then narrower than a blank, the words before it give what they can; they end
        // earlier by that much, and the gap gains it.
        wanted -= GetGrowthOfNumber(end, places);
        const float less = TightenLetters(cell, first, blank_width_ - wanted);
        shift -= less;
        wanted += less;
      }
      // Where the words still reach too far, a single blank stays and the column moves to the
      // right. As shift includes that, the next gap can make up for it, and later columns are back
      // in their places.
      wanted = std::max(wanted, blank_width_);
      cell = end;
      const float em = GetEm(first);
      constexpr float nothing = 0.01f;  // twips
      if (!(em > 0) || std::fabs(wanted - width) < nothing) continue;
      for (std::size_t i = first; i < end; ++i)
        advances_[i] = (wanted - width) / static_cast<float>(end - first) / em;
      shift += wanted - width;
    }
    // A line that needs no spacing gets no advances at all instead of a row of zeros.
    if (std::ranges::all_of(advances_, [](float advance) { return advance == 0; }))
      advances_.clear();
    text_.CopyFloatArrayFrom(advances_);
  }

 private:
  bool IsInWideGap(std::size_t index) const {
    return origins_[index] != qvNewUnit && former_.is_wide[origins_[index]];
  }

  float GetEm(std::size_t index) const {
    return qvGetEmAlong(text_, index, key_size_, font_) * layout_.horizontal_scale / 100;
  }

  // Numbers of a column end below each other.
  float GetGrowthOfNumber(std::size_t start, std::span<const float> places) const {
    // One pair of indices serves both the new and the former places. That holds only for
    // Change::Look, where unit i is the same in both.
    const std::size_t end = std::min(words_.find(u' ', start), words_.size());
    if (!qvIsNumberInTable(std::u16string_view(words_).substr(start, end - start))) return 0;
    return places[end] - places[start] - (former_.places[end] - former_.places[start]);
  }

  // Answers how much narrower the words are then.
  float TightenLetters(std::size_t start, std::size_t end, float excess) {
    float room = 0;
    for (std::size_t i = start; i < end; ++i)
      room += qvMostTightening * GetEm(i);
    if (excess <= 0 || !(room > 0)) return 0;
    // All units give the same share in em. With 30 twips too many and room for 60, it is half of
    // the most they may give; with 90 too many they give all, and 30 remain for the caller to deal
    // with.
    const float part = std::min(excess / room, 1.0f);
    for (std::size_t i = start; i < end; ++i)
      advances_[i] -= part * qvMostTightening;
    return part * room;
  }

  Change change_;
  FString& text_;
  std::u16string words_;
  const qvTextOrigins& origins_;
  const qvLineColumns& former_;
  const qvTextFont& font_;
  const qvTextLayout& layout_;
  std::int32_t key_size_;
  std::vector<float> advances_;
  float blank_width_;
};

}  // namespace

qvLineColumns qvFindColumns(const FString& line, const qvTextFont& font,
                            const qvTextLayout& layout) {
  const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
  const float em = qvGetEmAlong(line, 0, size, font) * layout.horizontal_scale / 100;
  const float apparent = font.own ? font.own->GetApparentEm() : 1;
  qvLineColumns columns{PlacesOfUnits(line, font, layout), {}};
  columns.is_wide = qvFindWideGaps(line.GetPlainText().ToWide(), columns.places, em * apparent,
                                   GetBlankWidth(line, font, layout));
  return columns;
}

void qvKeepPlaces(const FString& former, FString& changed, const qvTextFont& font,
                  const qvTextLayout& layout, const qvTextOrigins* origins) {
  if (former.IsEmpty() || changed.IsEmpty()) return;
  // Origins that are handed in need one entry for each unit of the changed text, since the spacing
  // and the columns are counted by them.
  const qvTextOrigins own =
      origins ? *origins
              : qvFindOrigins(former.GetPlainText().ToWide(), changed.GetPlainText().ToWide());
  const qvLineColumns columns = qvFindColumns(former, font, layout);
  KeepCodes(former, changed, own);
  changed.CopyFloatArrayFrom(GetKeptSpacing(former, changed, own, columns.is_wide));
  // This starts from the advances that the text has by now, so the kept spacing must be in it
  // before.
  ColumnKeeper(ColumnKeeper::Change::Words, changed, own, columns, font, layout).Run();
}

void qvKeepColumns(const qvLineColumns& former, FString& line, const qvTextFont& font,
                   const qvTextLayout& layout) {
  const auto length = static_cast<std::size_t>(line.GetLength());
  if (!former.HasAny() || former.is_wide.size() != length) return;
  qvTextOrigins same(length);
  std::iota(same.begin(), same.end(), std::size_t{0});
  std::vector<float> advances(line.GetAdvances().begin(), line.GetAdvances().end());
  // ColumnKeeper sets the advances of these blanks and doesn't add to them. If the old ones were
  // still in the widths it measures, the gaps would come out wrong.
  for (std::size_t i = 0; i < advances.size(); ++i)
    if (former.is_wide[i]) advances[i] = 0;
  line.CopyFloatArrayFrom(advances);
  ColumnKeeper(ColumnKeeper::Change::Look, line, same, former, font, layout).Run();
}

void qvKeepStepsBack(std::span<const float> former_places, FString& line, const qvTextFont& font,
                     const qvTextLayout& layout) {
  const auto length = static_cast<std::size_t>(line.GetLength());
  // Places that only ascend have no step back, and then the line stays as it is.
  if (former_places.size() != length + 1 || std::ranges::is_sorted(former_places)) return;
  const std::int32_t size = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord()).size;
  std::vector<float> places = PlacesOfUnits(line, font, layout), advances(length);
  float shift = 0;
  for (std::size_t i = 0; i < length; ++i) {
    const float em = qvGetEmAlong(line, i, size, font) * layout.horizontal_scale / 100;
    const float next = former_places[i + 1];
    places[i + 1] += shift;
    // Only a step back of at least half an em counts, so ordinary kerning is left alone.
    if (!(em > 0) || former_places[i] - next < em / 2) continue;
    const auto first = std::ranges::min_element(
        former_places.first(i + 1), {}, [&](float place) { return std::fabs(place - next); });
    // The step leads to the same spot of the word as before, measured from the nearest former
    // place. With former places 0, 100, 10 and new widths of 120, the third unit would begin at
    // 240. The nearest to 10 is 0, so wanted is 10 and the step is -230, which shift passes on to
    // the units behind it.
    const float wanted =
        places[static_cast<std::size_t>(first - former_places.begin())] + next - *first;
    const float step = wanted - places[i + 1];
    advances[i] = step / em;
    places[i + 1] = wanted;
    shift += step;
  }
  line.CopyFloatArrayFrom(advances);
}

void qvKeepSpacing(const FString& former, FString& changed) {
  if ((former.GetAdvances().empty() && former.GetCodes().empty()) || changed.IsEmpty()) return;
  const qvTextOrigins origins =
      qvFindOrigins(former.GetPlainText().ToWide(), changed.GetPlainText().ToWide());
  KeepCodes(former, changed, origins);
  // Without a list of wide gaps, their blanks keep their advances like other blanks.
  changed.CopyFloatArrayFrom(GetKeptSpacing(former, changed, origins, {}));
}

std::vector<bool> qvFindWideGaps(std::u16string_view text, std::span<const float> places, float em,
                                 float blank_width) {
  std::vector<bool> is_wide(text.size());
  for (std::size_t first = text.find(u' '); first != text.npos;) {
    // Blanks at the end of the text reach up to the last place, which is why there must be one
    // more place than units.
    const std::size_t end = std::min(text.find_first_not_of(u' ', first), text.size());
    // A run of blanks is measured as a whole, and each of them gets the answer: two blanks from
    // 100 to 200 count as one gap of 100.
    for (const bool wide = qvIsWideGap(places[end] - places[first], em, blank_width); first < end;)
      is_wide[first++] = wide;
    first = text.find(u' ', end);
  }
  return is_wide;
}
