/*
 * Keeps a text together with its formats, advances and font codes while it is edited. Runs are
 * sorted by their first character, and each reaches to the beginning of the next; advances and
 * codes are either empty or have an entry for each character. Insertions and deletions split runs
 * at their borders, move those behind, join equal neighbours and dissolve ligatures that are cut.
 * The text itself changes last, because the helpers check positions against the length before the
 * edit.
 */
#include "fonts/rich_text/rich_text.h"

#include <algorithm>
#include <cmath>

#include "fonts/font.h"
#include "fonts/rich_text/text_rule.h"
#include "platform/text.h"

// ---- Formats -------------------------------------------------------------------

void TextFormat::Set(TextAttribute attribute, std::int32_t value, bool on) {
  const auto index = static_cast<std::size_t>(attribute);
  const bool has_value = attribute == TextAttribute::Colour || attribute == TextAttribute::Size ||
                         attribute == TextAttribute::Name || attribute == TextAttribute::Highlight;
  const std::uint32_t bit = 1u << index;
  // Attributes with a value fall back to the default when switched off, but their bit stays set.
  // For the others the bit itself is the switch, and the value is that of a rule or else just 1.
  if (has_value) {
    values[index] = on ? value : TextFormat().values[index];
    set |= bit;
  } else {
    values[index] = on && qvTextRule::IsRule(value) ? value : on;
    set = on ? set | bit : set & ~bit;
  }
}

void TextFormat::SetRise(float em) {
  const auto rise =
      static_cast<std::int16_t>(std::lround(std::clamp(em, -most_rise, most_rise) * rises_in_em));
  // The rise takes the upper 16 bits of the set, the attributes the lower ones. The step through
  // an unsigned type keeps the sign of a negative rise from spilling over: -1 is stored as 0xFFFF.
  set = (set & 0xFFFF) | static_cast<std::uint32_t>(static_cast<std::uint16_t>(rise)) << 16;
}

qvFontRecord TextFormat::GetFont() const {
  qvFontRecord font;
  font.size = Get(TextAttribute::Size);
  font.weight = Has(TextAttribute::Bold) ? 700 : 400;
  font.italic = Has(TextAttribute::Italic);
  font.underline = Has(TextAttribute::Underline);
  font.strike_out = Has(TextAttribute::StrikeOut);
  return font;
}

// ---- Making and reading --------------------------------------------------------

const FString::Runs& FString::DefaultRuns() {
  static const Runs runs = [] {
    Runs one;
    one.Set({Run()});
    return one;
  }();
  return runs;
}

void FString::SetTextWithRuns(qvString text, const TextFormat& format) {
  text_ = std::move(text);
  // Advances and codes belong to the characters that were replaced.
  advances_ = {};
  codes_ = {};
  if (text_.IsEmpty()) {
    runs_ = {};
  } else if (format == TextFormat()) {
    runs_ = DefaultRuns();
  } else {
    runs_.Set({Run{0, format}});
  }
}

FString FString::Mid(int start, int count) const {
  const int length = GetLength();
  start = std::clamp(start, 0, length);
  count = std::clamp(count, 0, length - start);
  // The whole text is returned as it is, with runs, advances and codes untouched.
  if (count == length) return *this;
  FString part;
  part.text_ = text_.Mid(start, count);
  if (count == 0) return part;
  const std::span<const Run> runs = runs_.View();
  if (runs.size() == 1) {
    part.runs_ = runs_;
  } else if (!runs.empty()) {
    // With runs at 0, 3 and 8, five skipped and four taken, the runs at 3 and 8 are copied. Less
    // the start, they begin at -2 and 3, and the first is raised to 0, as the first run has to
    // begin there.
    const auto from = static_cast<std::size_t>(FindRun(start));
    const auto to = static_cast<std::size_t>(FindRun(start + count - 1)) + 1;
    std::vector<Run> inside(runs.begin() + from, runs.begin() + to);
    for (Run& run : inside)
      run.first = std::max(run.first - start, 0);
    part.runs_.Set(std::move(inside));
  }
  part.advances_.SetPart(advances_, start, count);
  // The ligatures are dissolved in a copy, since this text keeps them whole. Both ends need it:
  // the part may begin or stop within one.
  FString whole;  // but for ligatures that are cut
  whole.codes_ = codes_;
  whole.DissolveLigatureAt(start);
  whole.DissolveLigatureAt(start + count);
  part.codes_.SetPart(whole.codes_, start, count);
  return part;
}

FString FString::GetWordAt(int start, std::u16string_view delimiters) const {
  return Mid(start, text_.GetToken(start, delimiters).GetLength());
}

// ---- Runs ----------------------------------------------------------------------

FormatInfo FString::GetRun(int index) const {
  const std::span<const Run> runs = runs_.View();
  // A negative index becomes a huge one here, so one comparison catches both ends.
  const auto at = static_cast<std::size_t>(index);
  if (at >= runs.size()) throw qvResultException(E_INVALIDARG);
  const int end = at + 1 < runs.size() ? runs[at + 1].first : GetLength();
  // The last position is inclusive.
  return {runs[at].first, end - 1, runs[at].format};
}

int FString::FindRun(int position) const {
  const std::span<const Run> runs = runs_.View();
  if (position < 0 || position >= GetLength()) return -1;
  // This finds the first run that begins behind the position; the one before it holds the
  // position. With runs at 0, 3 and 8, position 3 gives run 1.
  const auto next = std::upper_bound(runs.begin(), runs.end(), position,
                                     [](int place, const Run& run) { return place < run.first; });
  return static_cast<int>(next - runs.begin()) - 1;
}

const TextFormat& FString::GetFormatAt(int position) const {
  const int run = FindRun(position);
  // Outside the text, and thus for every position of an empty one, the default format answers.
  return run < 0 ? DefaultRuns().View()[0].format : runs_.View()[run].format;
}

// The format for text that is inserted, or that takes the place of `replaced` characters. Raised
// runs, such as an exponent, are avoided where possible, so that typing goes on at the usual
// height.
const TextFormat& FString::GetFormatForNew(int first, int replaced) const {
  const std::span<const Run> runs = runs_.View();
  if (runs.size() < 2) return GetFormatAt(0);
  const int last = GetLength() - 1;
  const auto run_at = [&](int position) {
    return runs.begin() + FindRun(std::clamp(position, 0, last));
  };
  const auto is_level = [](const Run& run) { return !run.format.IsRaised(); };
  if (replaced > 0) {
    const auto end = run_at(first + replaced - 1) + 1;
    // The first run in the replaced range that isn't raised gives the format, or else the first
    // one there.
    const auto found = std::find_if(run_at(first), end, is_level);
    return (found != end ? found : run_at(first))->format;
  }
  const auto before = run_at(first - 1);
  // Right before a raised character, the one in front decides, raised or not. So text between two
  // raised characters is raised, and text between x and its exponent looks like x.
  if (first > 0 && first <= last && !is_level(*run_at(first))) return before->format;
  // The search goes backwards from the run in front, that one included. Behind x and its exponent,
  // new text gets the format of x.
  const auto level = std::find_if(std::make_reverse_iterator(before + 1), runs.rend(), is_level);
  if (level != runs.rend()) return level->format;
  const auto behind = std::find_if(before, runs.end(), is_level);
  return (behind != runs.end() ? behind : before)->format;
}

std::int32_t FString::GetAttributeValueAt(TextAttribute attribute, int position) const {
  const int run = FindRun(position);
  return run < 0 ? 0 : runs_.View()[run].format.Get(attribute);
}

template <class Question>
bool FString::AllRuns(int first, int last, Question question) const {
  const std::span<const Run> runs = runs_.View();
  // An empty text has no attribute, but an empty range within a text agrees to every question.
  if (runs.empty()) return false;
  first = std::max(first, 0);
  last = std::min(last, GetLength() - 1);
  if (first > last) return true;
  return std::all_of(runs.begin() + FindRun(first), runs.begin() + FindRun(last) + 1,
                     [&](const Run& run) { return question(run.format); });
}

bool FString::HasAttributeInRange(TextAttribute attribute, int first, int last) const {
  return AllRuns(first, last, [=](const TextFormat& format) { return format.Has(attribute); });
}

bool FString::IsAttributeUniform(TextAttribute attribute, int first, int last) const {
  // The value at the beginning is the measure for the whole range. Clamped like in AllRuns, so
  // that both look at the same first character.
  const std::int32_t value = GetAttributeValueAt(attribute, std::max(first, 0));
  return AllRuns(first, last, [=](const TextFormat& format) {
    return format.Has(attribute) && format.Get(attribute) == value;
  });
}

bool FString::UsesAttribute(TextAttribute attribute) const {
  const std::span<const Run> runs = runs_.View();
  return std::any_of(runs.begin(), runs.end(), [=](const Run& run) {
    // A value of -1 doesn't count as use, even with the bit set.
    return run.format.Has(attribute) && run.format.Get(attribute) != -1;
  });
}

int FString::FindRunWithAttribute(int position, TextAttribute attribute) const {
  const int count = GetRunCount();
  // The search begins with the run that holds the position, which may start before it.
  for (int run = FindRun(position); run >= 0 && run < count; ++run) {
    if (runs_.View()[run].format.Has(attribute)) return run;
  }
  return -1;
}

std::vector<FString::Run>& FString::EditRuns() {
  // A text without runs gets the default one first, so that callers have a run to split and
  // change.
  if (runs_.IsEmpty()) runs_ = DefaultRuns();
  return runs_.Edit();
}

// The index of the run that begins at a position, which is made where there is none.
std::size_t FString::SplitRun(std::vector<Run>& runs, int position) const {
  // The end of the text needs no run; the size then serves callers as an exclusive end.
  if (position >= GetLength()) return runs.size();
  // FindRun reads runs_, so the vector passed in must be the one that runs_ holds.
  const auto run = static_cast<std::size_t>(FindRun(position));
  if (runs[run].first == position) return run;
  runs.insert(runs.begin() + run + 1, Run{position, runs[run].format});
  return run + 1;
}

// Each run from first to last (exclusive) goes into the one before it if they look the same.
void FString::JoinRuns(std::vector<Run>& runs, std::size_t first, std::size_t last) {
  // One run earlier, since a run is compared with its neighbour in front. The first run has none,
  // so 0 and 1 both begin at run 0.
  const auto from = runs.begin() + std::max<std::size_t>(first, 1) - 1;
  const auto to = runs.begin() + std::min(last, runs.size());
  if (from >= to) return;
  runs.erase(std::unique(from, to, [](const Run& a, const Run& b) { return a.format == b.format; }),
             to);
}

int FString::SetAttribute(int first, int last, TextAttribute attribute, std::int32_t value,
                          bool on) {
  if (first < 0 || last < first || last >= GetLength()) return -1;
  std::vector<Run>& runs = EditRuns();
  const std::size_t from = SplitRun(runs, first);
  // Split after the beginning: an insertion moves the indices behind it, so `from` remains right.
  const std::size_t to = SplitRun(runs, last + 1);
  for (std::size_t run = from; run < to; ++run)
    runs[run].format.Set(attribute, value, on);
  // One more than the changed runs, so that the run behind them can join, too.
  JoinRuns(runs, from, to + 1);
  return 0;
}

void FString::ApplyFont(const qvFontRecord& font, std::int32_t colour) {
  if (IsEmpty()) return;
  std::vector<Run>& runs = EditRuns();
  for (Run& run : runs) {
    run.format.Set(TextAttribute::Size, font.size);
    run.format.Set(TextAttribute::Colour, colour);
    // Styles are just added: a font that isn't italic leaves italic runs as they are.
    if (font.italic) run.format.Set(TextAttribute::Italic, 1);
    if (font.underline) run.format.Set(TextAttribute::Underline, 1);
    if (font.weight == 700) run.format.Set(TextAttribute::Bold, 1);
    if (font.strike_out) run.format.Set(TextAttribute::StrikeOut, 1);
  }
  JoinRuns(runs, 0, runs.size());
}

void FString::SetSize(std::int32_t size) {
  if (IsEmpty()) return;
  // Read before the loop changes the sizes, as it is the measure for raised signs.
  const std::int32_t usual = GetFormatForNew(0, GetLength()).Get(TextAttribute::Size);
  std::vector<Run>& runs = EditRuns();
  for (Run& run : runs) {
    const std::int32_t own = run.format.Get(TextAttribute::Size);
    const bool is_sign = run.format.IsRaised() && usual > 0;
    // Raised signs keep their proportion: a sign of 8 in a text of 12 becomes 16 when the size is
    // set to 24.
    run.format.Set(TextAttribute::Size, is_sign ? MulDiv(size, own, usual) : size);
  }
  JoinRuns(runs, 0, runs.size());
}

void FString::RenumberFaces(std::span<const std::size_t> faces) {
  if (IsEmpty()) return;
  std::vector<Run>& runs = EditRuns();
  for (Run& run : runs) {
    const std::size_t face = run.format.GetFace();
    // The list is indexed by the old number and holds the new one. Numbers beyond it become 0.
    run.format.SetFace(face < faces.size() ? faces[face] : 0);
  }
  JoinRuns(runs, 0, runs.size());
}

void FString::CompactRuns() {
  if (GetRunCount() < 2) return;
  std::vector<Run>& runs = runs_.Edit();
  JoinRuns(runs, 0, runs.size());
}

// ---- Editing -------------------------------------------------------------------

int FString::InsertText(int position, const qvString& text) {
  return Insert(position, FString(text, GetFormatForNew(position)));
}

int FString::Insert(int position, const FString& text) {
  if (text.IsEmpty()) return GetLength();
  if (IsEmpty()) {
    *this = text;
    if (runs_.IsEmpty()) runs_ = DefaultRuns();
    return GetLength();
  }
  const FString inserted = text;  // which may be this one
  position = std::clamp(position, 0, GetLength());
  // This has to come before the text grows, as runs are split by the old length.
  InsertRuns(position, inserted.runs_.View(), inserted.GetLength());
  // An insertion between the characters of a ligature leaves no place for its one glyph.
  DissolveLigatureAt(position);
  advances_.Insert(position, GetLength(), inserted.advances_, inserted.GetLength());
  codes_.Insert(position, GetLength(), inserted.codes_, inserted.GetLength());
  return text_.Insert(position, inserted.text_);
}

// Makes room for so many characters, with runs of their own or in that of the character before.
void FString::InsertRuns(int position, std::span<const Run> inserted, int count) {
  if (runs_.IsEmpty()) runs_ = DefaultRuns();
  // Compared with the character in front. If both look the same, its run just grows, and a text of
  // a single run needs no change at all.
  const bool has_own_format =
      inserted.size() > 1 ||
      (inserted.size() == 1 && inserted[0].format != GetFormatAt(std::max(position - 1, 0)));
  if (!has_own_format && GetRunCount() == 1) return;

  std::vector<Run>& runs = runs_.Edit();
  // With runs at 0 and 3, two characters of the first format put in at 3 belong to run 0, and run
  // 1 moves to 5.
  const std::size_t at = has_own_format
                             ? SplitRun(runs, position)
                             : static_cast<std::size_t>(FindRun(std::max(position - 1, 0))) + 1;
  for (std::size_t run = at; run < runs.size(); ++run)
    runs[run].first += count;
  if (!has_own_format) return;
  runs.insert(runs.begin() + at, inserted.begin(), inserted.end());
  const std::size_t end = at + inserted.size();
  for (std::size_t run = at; run < end; ++run)
    runs[run].first += position;
  // Only the seams, and the later one first: joining moves what follows.
  JoinRuns(runs, end, end + 1);
  JoinRuns(runs, at, at + 1);
}

void FString::DeleteRange(int first, int count) {
  const int length = GetLength();
  first = std::clamp(first, 0, length);
  count = std::clamp(count, 0, length - first);
  if (count == 0) return;
  // The method goes on from here, since the text itself is still to be deleted.
  if (count == length) {
    runs_ = {};
    advances_ = {};
    codes_ = {};
  }
  if (GetRunCount() > 1) {
    std::vector<Run>& runs = runs_.Edit();
    const std::size_t from = SplitRun(runs, first);
    const std::size_t to = SplitRun(runs, first + count);
    runs.erase(runs.begin() + from, runs.begin() + to);
    for (std::size_t run = from; run < runs.size(); ++run)
      runs[run].first -= count;
    // After the erasure there is one seam, between the runs in front of the gap and behind it.
    JoinRuns(runs, from, from + 1);
  }
  DissolveLigatureAt(first);
  DissolveLigatureAt(first + count);
  advances_.Erase(first, count);
  codes_.Erase(first, count);
  text_.Delete(first, count);
}

void FString::SetCharAt(int index, char16_t character) {
  if (index < 0 || index >= GetLength()) return;
  // A character above 255 doesn't fit into a byte, so it takes the wide way even if the text is
  // narrow.
  if (IsUnicode() || character > 255) {
    text_.SetAtW(index, character);
  } else {
    text_.SetAtA(index, static_cast<char>(character));
  }
  // The advance was that of the former character.
  if (!advances_.IsEmpty()) advances_.Edit()[static_cast<std::size_t>(index)] = 0;
  DropCodeAt(index);
}

int FString::Replace(int start, const qvString& old_text, const qvString& new_text,
                     bool case_sensitive) {
  if (old_text.IsEmpty()) return -1;
  const int found = text_.Find(old_text, start, case_sensitive);
  if (found < 0) return -1;
  // Inserted first, so that a text that is replaced whole keeps its format.
  const int count = old_text.GetLength();
  const int inserted = new_text.GetLength();
  InsertText(found, new_text);
  // The new text stands in front of the old one, which now begins behind it.
  DeleteRange(found + inserted, count);
  return found;
}

int FString::ReplaceChar(char16_t old_character, char16_t new_character) {
  // Codes go first, while the old characters can still be found in the text.
  for (int at = 0; at < GetLength() && !codes_.IsEmpty(); ++at)
    if (GetAt(at) == old_character) DropCodeAt(at);
  if (IsUnicode()) return text_.ReplaceCharW(old_character, new_character);
  if (old_character > 255) return 0;
  if (new_character <= 255) {
    return text_.ReplaceCharA(static_cast<char>(old_character), static_cast<char>(new_character));
  }
  // Without a hit the text stays narrow.
  if (text_.FindCharA(static_cast<char>(old_character)) < 0) return 0;
  // Widening changes the number of some characters: 0x80 becomes U+20AC, and that is what has to
  // be looked for then.
  const char16_t widened = Windows1252ToWide(static_cast<char>(old_character));
  text_ = qvString::FromWide(text_.ToWide());
  return text_.ReplaceCharW(widened, new_character);
}

int FString::TrimLeadingBlanks() {
  int count = 0;
  // The length isn't checked: the loop relies on GetAt giving no blank outside the text.
  while (GetAt(count) == ' ')
    ++count;
  DeleteRange(0, count);
  return count;
}

int FString::TrimTrailingBlanks() {
  int count = 0;
  while (GetAt(GetLength() - 1 - count) == ' ')
    ++count;
  DeleteRange(GetLength() - count, count);
  return count;
}

bool FString::DecodeWithFont(const qvPDFFont& font) {
  if (font.TakesText()) return false;
  // Run by run: a code may stand for several characters, and several bytes for one.
  std::u16string decoded;
  std::vector<Run> runs;
  for (int i = 0; i < std::max(GetRunCount(), 1); ++i) {
    // A text without runs is decoded as one piece.
    const FormatInfo run = GetRunCount() ? GetRun(i) : FormatInfo{0, GetLength() - 1, {}};
    const std::size_t first = decoded.size();
    decoded += font.DecodeStringW(text_.Mid(run.first, run.last - run.first + 1));
    // A run that decodes to nothing is dropped, or two runs would begin at the same place.
    if (decoded.size() > first) runs.push_back({static_cast<int>(first), run.format});
  }
  // Advances belong to codes. They stay as long as each code is one character.
  if (decoded.size() != static_cast<std::size_t>(GetLength())) advances_ = {};
  codes_ = {};
  // A single run begins at 0 whatever its length, so it can stay.
  if (GetRunCount() > 1) runs_.Set(std::move(runs));
  if (decoded.empty()) runs_ = {};
  text_ = qvString::FromWide(decoded);
  return true;
}

void FString::CopyFloatArrayFrom(std::span<const float> advances) {
  std::vector<float> copy(advances.begin(), advances.end());
  // Missing advances are filled with 0 and surplus ones cut, which keeps one for each character.
  // An empty list stays empty and means that none are known.
  if (!copy.empty()) copy.resize(static_cast<std::size_t>(GetLength()));
  advances_.Set(std::move(copy));
}

void FString::SetCodes(std::vector<std::u16string> codes) {
  if (!codes.empty()) codes.resize(static_cast<std::size_t>(GetLength()));
  codes_.Set(std::move(codes));
}

void FString::DropCodeAt(int index) {
  if (codes_.IsEmpty()) return;
  // A ligature may reach the character from the front or go on behind it, so both of its borders
  // are tried before its own code is cleared.
  DissolveLigatureAt(index);
  DissolveLigatureAt(index + 1);
  codes_.Edit()[static_cast<std::size_t>(index)].clear();
}

// Where the position lies between two of its characters.
void FString::DissolveLigatureAt(int position) {
  const auto is_further = [&](std::size_t at) {
    return at < codes_.View().size() && IsShownByFormer(codes_.View()[at]);
  };
  std::size_t first = static_cast<std::size_t>(position);
  if (!is_further(first)) return;
  // Back to the character that holds the code of the whole ligature. With "ffi" at 4 to 6,
  // position 5 leads to 4, and all three codes are cleared; position 4 lies in front of it and
  // changes nothing.
  while (first > 0 && is_further(first))
    --first;
  std::vector<std::u16string>& codes = codes_.Edit();
  codes[first].clear();
  while (is_further(++first))
    codes[first].clear();
}
