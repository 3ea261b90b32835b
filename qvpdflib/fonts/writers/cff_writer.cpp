/*
 * Builds a CFF font program in memory: a head with the name, top dictionary and strings, then the
 * parts that the top dictionary points to. CharString turns outlines into drawing programs, and
 * Dictionary strings operands and operators together. The table value_rows decides which of the
 * caller's values are written and in what form. qvWriteCFF makes the head twice, first with zero
 * offsets to learn its length, then with the real ones, so that length may not depend on the
 * offsets. Strings are numbered in the order they are added, which the character set and the
 * dictionaries both count on.
 */
#include "fonts/writers/cff_writer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <set>
#include <utility>

#include "fonts/writers/sfnt.h"
#include "platform/text.h"

namespace {

// Operators of dictionaries; those above 255 begin with an escape byte.
enum Operator : int {
  FontBBox = 5,
  CharSet = 15,
  CharStrings = 17,
  Private = 18,
  DefaultWidthX = 20,
  FontMatrix = 0x0C07,
  ROS = 0x0C1E,
  CIDCount = 0x0C22,
  FDArray = 0x0C24,
  FDSelect = 0x0C25,
};

// Operands come first and the operator behind them: add the numbers of an entry, then call End
// once with its key.
class Dictionary {
 public:
  // Offsets take the same room whatever they are, so that the places behind can be counted.
  void AddOffset(std::size_t value) {
    // 29 announces four bytes, so 5 and 500000 both take five bytes in all.
    bytes_.push_back(29);
    qvPut32(bytes_, static_cast<std::int64_t>(value));
  }
  // Some readers take the long form for a number without a sign.
  void AddInteger(std::int64_t value) {
    if (value >= 0) return AddOffset(static_cast<std::size_t>(value));
    // 28 announces two bytes; a value below -32768 is cut to that.
    bytes_.push_back(28);
    qvPut16(bytes_, std::max<std::int64_t>(value, -32768));
  }
  // Decimal digits, two in a byte.
  void AddReal(double value) {
    // Every character of the text is one half byte. "0.25" gives 0, 10, 2, 5 and the end mark 15;
    // those are five halves, so a second 15 fills the last byte: 0A 25 FF.
    std::string text;
    WriteNumber(text, value, NumberFormat::Fixed(10));
    bytes_.push_back(30);
    int half = -1;
    const auto add = [&](int nibble) {
      if (half < 0) {
        half = nibble;
      } else {
        bytes_.push_back(static_cast<std::uint8_t>(half << 4 | nibble));
        half = -1;
      }
    };
    for (const char c : text)
      add(c == '.' ? 10 : c == '-' ? 14 : c - '0');
    add(15);
    if (half >= 0) add(15);
  }
  void AddNumber(double value) {
    // Whole numbers below 32768 in size go as integers, the rest as decimal text: -15 takes three
    // bytes, while 0.5 and 40000 become reals.
    value == std::trunc(value) && std::fabs(value) < 32768
        ? AddInteger(static_cast<std::int64_t>(value))
        : AddReal(value);
  }
  void End(int key) {
    // 0x0C07 goes out as 12 and 7, while 17 is a single byte.
    if (key > 255) bytes_.push_back(static_cast<std::uint8_t>(key >> 8));
    bytes_.push_back(static_cast<std::uint8_t>(key));
  }
  const Bytes& Get() const { return bytes_; }

 private:
  Bytes bytes_;
};

// Offsets count from the byte before the data, hence the 1 at the start, and there is one more
// than there are items, so that the last has an end. Items of 3 and 5 bytes give 1, 4 and 9. An
// empty list is just its count of zero, with neither offset size nor offsets.
void AppendIndex(Bytes& out, const std::vector<Bytes>& items) {
  qvPut16(out, static_cast<std::int64_t>(items.size()));
  if (items.empty()) return;
  out.push_back(4);  // bytes of an offset
  std::size_t offset = 1;
  qvPut32(out, static_cast<std::int64_t>(offset));
  for (const Bytes& item : items) {
    offset += item.size();
    qvPut32(out, static_cast<std::int64_t>(offset));
  }
  for (const Bytes& item : items)
    out.insert(out.end(), item.begin(), item.end());
}

Bytes TextBytes(std::string_view text) {
  return {text.begin(), text.end()};
}

// The drawing program of one glyph. Steps count from point to point, in 65536ths of a unit;
// rounding never adds up because each is taken from the rounded point before.
class CharString {
 public:
  CharString(double stretch, const qvCFFFont& font)
      : stretch_(stretch), slant_(font.slant), keeps_fractions_(font.keeps_fractions) {}

  // Good for one call, as it gives its bytes away at the end. The width stands before the first
  // operator, where readers take the surplus number for it. The private dictionary names no
  // nominal width to add, so the number is the width itself.
  Bytes Make(double width, const qvPath& outline, const std::vector<qvCFFHints>& hints) {
    AddNumber(Round(width));
    // Stems are given for the outline as it is. After a stretch or a slant they would no longer
    // lie on its edges.
    if (stretch_ == 1 && slant_ == 0) DeclareStems(hints);
    std::size_t point = 0, next_mask = 0;
    bool is_open = false;
    for (std::size_t i = 0; i < outline.Verbs().size(); ++i) {
      // A mask has to stand before the verb from which its stems hold. Several may be due at one
      // verb; those beyond the last verb are not written.
      for (; next_mask < masks_.size() && masks_[next_mask].first <= i; ++next_mask)
        AddMask(masks_[next_mask].second);
      const qvPath::Verb verb = outline.Verbs()[i];
      const auto points = outline.Points().subspan(point);
      switch (verb) {
        case qvPath::Verb::MoveTo:
          MoveTo(points[0]);
          is_open = true;
          point += 1;
          break;
        case qvPath::Verb::LineTo:
          // Without a starting point there is nothing to draw from, so the verb is skipped. Its
          // points are still counted, or later verbs would read the wrong ones.
          if (is_open) Step(points.first(1), 5);  // rlineto
          point += 1;
          break;
        case qvPath::Verb::CurveTo:
          if (is_open) Step(points.first(3), 8);  // rrcurveto
          point += 3;
          break;
        // Readers close an outline themselves at the next move or at the end, so nothing is
        // written.
        case qvPath::Verb::Close:
          break;
      }
    }
    bytes_.push_back(14);  // endchar
    return std::move(bytes_);
  }

 private:
  using Stems = std::vector<qvCFFHints::Stem>;

  // In ascending order. Those that hold at the same time may not overlap.
  static Stems WithoutOverlaps(Stems stems) {
    // The lower side of a stem, whichever way its width goes: an edge at 700 with width -20 begins
    // at 680.
    const auto low = [](const auto& stem) { return stem.edge + std::min(stem.width, 0.0); };
    std::ranges::stable_sort(stems, {}, low);
    Stems kept;
    for (const qvCFFHints::Stem& stem : stems) {
      // The lowest stem wins. Of 0 to 50, 40 to 90 and 50 to 80 the second is dropped, as it
      // begins below 50; the third may touch the first.
      if (kept.empty() || low(stem) >= kept.back().edge + std::max(kept.back().width, 0.0))
        kept.push_back(stem);
    }
    return kept;
  }

  // All stand at the beginning. Where they change, masks say which of them hold.
  void DeclareStems(const std::vector<qvCFFHints>& hints) {
    // Type 2 programs can stack 48 numbers. 23 stems of two numbers and the width make 47; one
    // stem more would make 49.
    constexpr std::size_t most_in_a_row = 23;
    std::set<qvCFFHints::Stem> all[2];
    std::vector<std::pair<std::size_t, std::array<Stems, 2>>> sets;
    // Without a mask, all declared stems hold from the start. If the first hints begin later, this
    // empty set at verb 0 switches them off until then.
    if (!hints.empty() && hints[0].verb > 0) sets.emplace_back();
    for (const qvCFFHints& one : hints) {
      sets.push_back({one.verb, {WithoutOverlaps(one.level), WithoutOverlaps(one.upright)}});
      // Equal stems fall together here, so one that holds in several places is declared once.
      for (const int way : {0, 1})
        all[way].insert(sets.back().second[way].begin(), sets.back().second[way].end());
    }
    // With nothing to declare, or too much for one command, the glyph goes without hints rather
    // than with some of them.
    if (all[0].size() + all[1].size() == 0 ||
        std::max(all[0].size(), all[1].size()) > most_in_a_row)
      return;
    // A single set begins at verb 0 and holds throughout, so it needs no masks and the plain
    // commands do.
    const bool change = sets.size() > 1;
    AddStems(all[0], change ? 18 : 1);  // hstemhm, hstem
    AddStems(all[1], change ? 23 : 3);  // vstemhm, vstem
    for (const auto& [verb, stems] : sets) {
      if (!change) break;
      // One bit for each declared stem, level ones first, from the highest bit down and in the
      // order of AddStems. Readers work out the length from the number of stems: 10 take 2 bytes,
      // and the last of them is 0x40 in the second byte.
      Bytes mask((all[0].size() + all[1].size() + 7) / 8);
      std::size_t bit = 0;
      for (const int way : {0, 1}) {
        for (const qvCFFHints::Stem& stem : all[way]) {
          if (std::ranges::find(stems[way], stem) != stems[way].end())
            mask[bit / 8] |= 0x80 >> bit % 8;
          ++bit;
        }
      }
      masks_.emplace_back(verb, std::move(mask));
    }
  }
  void AddStems(const std::set<qvCFFHints::Stem>& stems, std::uint8_t command) {
    std::int64_t before = 0;
    for (const qvCFFHints::Stem& stem : stems) {
      // Each edge counts from the end of the stem before: 0 with width 20, then 100 with width 30,
      // gives 0, 20, 80, 30. Stems from different sets may overlap, and then the step is negative.
      const std::int64_t edge = Round(stem.edge), width = Round(stem.width);
      AddNumber(edge - before);
      AddNumber(width);
      before = edge + width;
    }
    if (!stems.empty()) bytes_.push_back(command);
  }
  void AddMask(const Bytes& mask) {
    bytes_.push_back(19);  // hintmask
    bytes_.insert(bytes_.end(), mask.begin(), mask.end());
  }

  void MoveTo(qvPointF to) { Step({&to, 1}, 21); }
  void Step(std::span<const qvPointF> points, std::uint8_t command) {
    for (const qvPointF& point : points) {
      // The slant is added after the stretch, so the lean stays the same however wide the glyph
      // becomes. x_ and y_ keep the rounded point from which the next step counts.
      const auto x = Round(point.x * stretch_ + slant_ * point.y);
      const auto y = Round(point.y);
      AddNumber(x - x_);
      AddNumber(y - y_);
      x_ = x;
      y_ = y;
    }
    bytes_.push_back(command);
  }
  std::int64_t Round(double value) const {
    constexpr double largest = 32767;  // that a program can say; files say anything
    // The result has 16 bits behind the point. 10.3 becomes 10 * 65536, or, where fractions are
    // kept, 2637 * 256, which is about 10.3008.
    value = std::clamp(value, -largest, largest);
    return keeps_fractions_ ? std::llround(value * 256) * 256 : std::llround(value) * 65536;
  }
  void AddNumber(std::int64_t fixed) {
    // The short forms take one byte up to 107 and two up to 1131, on either side of zero. 500 less
    // 108 is 392, which gives 247 + 1 = 248 and the low byte 136; -500 gives 252 and 136.
    const std::int64_t value = fixed / 65536;
    if (fixed % 65536 != 0) {
      // 255 announces a number with 16 bits before the point and 16 behind it: 2.5 is 0x00028000.
      bytes_.push_back(255);
      qvPut32(bytes_, fixed);
    } else if (value >= -107 && value <= 107) {
      bytes_.push_back(static_cast<std::uint8_t>(value + 139));
    } else if (value >= 108 && value <= 1131) {
      bytes_.push_back(static_cast<std::uint8_t>(((value - 108) >> 8) + 247));
      bytes_.push_back(static_cast<std::uint8_t>(value - 108));
    } else if (value >= -1131 && value <= -108) {
      bytes_.push_back(static_cast<std::uint8_t>(((-value - 108) >> 8) + 251));
      bytes_.push_back(static_cast<std::uint8_t>(-value - 108));
    } else {
      bytes_.push_back(28);
      qvPut16(bytes_, value);
    }
  }

  Bytes bytes_;
  double stretch_;
  double slant_;
  bool keeps_fractions_;
  std::int64_t x_ = 0;
  std::int64_t y_ = 0;
  std::vector<std::pair<std::size_t, Bytes>> masks_;  // by the verbs before which they stand
};

constexpr std::int64_t own_strings = 391;  // below are the names that every reader knows

// Which CID or name each glyph behind the first has.
Bytes MakeCharSet(std::span<const qvCFFGlyph> glyphs, qvCFFFont::Keys keys) {
  if (keys == qvCFFFont::Keys::Names) {
    // Format 0, one string number for each glyph. Glyph 1 gets 391 and glyph 2 gets 392, so
    // MakeStrings has to put the names first and in the same order.
    Bytes charset{0};
    for (std::size_t i = 1; i < glyphs.size(); ++i) {
      qvPut16(charset, own_strings + static_cast<std::int64_t>(i) - 1);
    }
    return charset;
  }
  Bytes charset{2};  // runs of numbers
  for (std::size_t i = 1; i < glyphs.size();) {
    std::size_t end = i + 1;
    // A run is its first CID and how many follow: 5, 6, 7, 20 become (5, 2) and (20, 0).
    while (end < glyphs.size() && glyphs[end].cid == glyphs[end - 1].cid + 1)
      ++end;
    qvPut16(charset, glyphs[i].cid);
    qvPut16(charset, static_cast<std::int64_t>(end - i - 1));
    i = end;
  }
  return charset;
}

std::vector<Bytes> MakeStrings(std::span<const qvCFFGlyph> glyphs, qvCFFFont::Keys keys) {
  // These become strings 391 and 392, the numbers that MakeTop writes for them.
  if (keys == qvCFFFont::Keys::CIDs) return {TextBytes("Adobe"), TextBytes("Identity")};
  std::vector<Bytes> strings;
  // The first glyph has a fixed name in this format and gets no string. There must be at least
  // that one glyph.
  for (const qvCFFGlyph& glyph : glyphs.subspan(1))
    strings.push_back(TextBytes(glyph.name));
  return strings;
}

// ---- What a program says beside its glyphs

// How a value stands in a dictionary. Those in ascending order count from one to the next.
enum class ValueForm { Text, Name, Number, Edges, Widths };

struct ValueRow {
  qvCFFValues::Key key;
  int operator_code;
  ValueForm form;
  // Not-a-number equals nothing, so a row without a usual value has its number written whenever it
  // is in range. Number rows alone look at this; the 0 in rows of Edges and Widths just fills the
  // place before the next field.
  double usual = std::numeric_limits<double>::quiet_NaN();  // needn't be said
  std::size_t most = 1;
};
constexpr ValueRow value_rows[] = {
    {{"version", false, true}, 0, ValueForm::Text},
    {{"Notice", false, true}, 1, ValueForm::Text},
    {{"FullName", false, true}, 2, ValueForm::Text},
    {{"FamilyName", false, true}, 3, ValueForm::Name},
    {{"Weight", false, true}, 4, ValueForm::Text},
    {{"Copyright", false, true}, 0x0C00, ValueForm::Text},
    {{"isFixedPitch", false, false}, 0x0C01, ValueForm::Number, 0},
    {{"ItalicAngle", false, false}, 0x0C02, ValueForm::Number, 0},
    {{"UnderlinePosition", false, false}, 0x0C03, ValueForm::Number, -100},
    {{"UnderlineThickness", false, false}, 0x0C04, ValueForm::Number, 50},
    {{"BlueValues", true, false}, 6, ValueForm::Edges, 0, 14},
    {{"OtherBlues", true, false}, 7, ValueForm::Edges, 0, 10},
    {{"FamilyBlues", true, false}, 8, ValueForm::Edges, 0, 14},
    {{"FamilyOtherBlues", true, false}, 9, ValueForm::Edges, 0, 10},
    {{"StdHW", true, false}, 10, ValueForm::Number},
    {{"StdVW", true, false}, 11, ValueForm::Number},
    {{"BlueScale", true, false}, 0x0C09, ValueForm::Number, 0.039625},
    {{"BlueShift", true, false}, 0x0C0A, ValueForm::Number, 7},
    {{"BlueFuzz", true, false}, 0x0C0B, ValueForm::Number, 1},
    {{"StemSnapH", true, false}, 0x0C0C, ValueForm::Widths, 0, 12},
    {{"StemSnapV", true, false}, 0x0C0D, ValueForm::Widths, 0, 12},
    {{"ForceBold", true, false}, 0x0C0E, ValueForm::Number, 0},
    {{"LanguageGroup", true, false}, 0x0C11, ValueForm::Number, 0},
    {{"ExpansionFactor", true, false}, 0x0C12, ValueForm::Number, 0.06},
};

bool IsAllowed(const ValueRow& row, const std::vector<double>& numbers) {
  constexpr double largest = 32000;
  // A list that breaks a limit is dropped whole, not shortened. The comparison also fails for a
  // value that is not a number.
  if (numbers.empty() || numbers.size() > row.most ||
      !std::ranges::all_of(numbers, [](double one) { return std::fabs(one) <= largest; }))
    return false;
  if (row.form == ValueForm::Number) return numbers[0] != row.usual;
  // Edges come in pairs, so -15 0 700 715 passes and a list of three does not. Widths must begin
  // above zero.
  return std::ranges::is_sorted(numbers) &&
         (row.form == ValueForm::Edges ? numbers.size() % 2 == 0 : numbers[0] > 0);
}

// Readers take it for a name.
std::string CleanName(std::string_view text) {
  constexpr std::size_t longest = 63;
  std::string name;
  for (const char c : text) {
    // Blanks, control characters, delimiters and whatever isn't ASCII go: "Foo Bar (1)" becomes
    // "FooBar1". Nothing may be left, and then AddValues skips the entry.
    if (c > ' ' && c <= '~' && std::string_view("[](){}<>/%").find(c) == std::string_view::npos)
      name += c;
  }
  return name.substr(0, longest);
}

// Its texts become more of the program's strings.
void AddValues(Dictionary& dictionary, const qvCFFValues& values, bool are_private,
               std::vector<Bytes>& strings) {
  for (const ValueRow& row : value_rows) {
    if (row.key.is_private != are_private) continue;
    if (const auto text = values.texts.find(row.key.name); text != values.texts.end()) {
      const std::string clean =
          row.form == ValueForm::Name ? CleanName(text->second) : text->second;
      if (clean.empty()) continue;
      // The number is taken before the text is added, so it names the place that the text is about
      // to get: with two strings present, 393.
      dictionary.AddInteger(own_strings + std::ssize(strings));
      dictionary.End(row.operator_code);
      strings.push_back(TextBytes(clean));
    }
    const auto numbers = values.numbers.find(row.key.name);
    if (numbers == values.numbers.end() || !IsAllowed(row, numbers->second)) continue;
    double before = 0;
    // "before" trails one number behind: -15 0 700 715 is written as -15 15 700 15. A single
    // number stays as it is.
    for (const double number : numbers->second)
      dictionary.AddNumber(number - std::exchange(before, number));
    dictionary.End(row.operator_code);
  }
}

// Where the parts behind the top dictionary stand.
struct Places {
  // Counted from the start of the file. In the first pass of qvWriteCFF they are still zero.
  std::size_t charset = 0;
  std::size_t select = 0;
  std::size_t details = 0;  // the private values of the first part
  std::size_t fonts = 0;
  std::size_t strings = 0;
};

// Appends the texts of the font's info to "strings", so the index of strings can be written only
// after this call.
Bytes MakeTop(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs, const Places& places,
              std::size_t details_length, std::vector<Bytes>& strings) {
  const bool has_cids = font.keys == qvCFFFont::Keys::CIDs;
  Dictionary top;
  // The format wants this entry before all others. It holds the two strings of MakeStrings by
  // number, then the supplement 0.
  if (has_cids) {
    for (const std::int64_t value : {own_strings, own_strings + 1, std::int64_t{0}}) {
      top.AddInteger(value);
    }
    top.End(ROS);
  }
  AddValues(top, font.info, false, strings);
  const double unit = 1.0 / font.units_per_em;
  for (const double value : {unit, 0.0, 0.0, unit, 0.0, 0.0})
    top.AddReal(value);
  top.End(FontMatrix);
  for (const int value : {font.box.left, font.box.top, font.box.right, font.box.bottom}) {
    top.AddInteger(value);
  }
  top.End(FontBBox);
  top.AddOffset(places.charset);
  top.End(CharSet);
  top.AddOffset(places.strings);
  top.End(CharStrings);
  if (has_cids) {
    // One above the highest CID, which is the last one because the glyphs come in ascending order.
    top.AddInteger(glyphs.back().cid + 1);
    top.End(CIDCount);
    top.AddOffset(places.select);
    top.End(FDSelect);
    top.AddOffset(places.fonts);
    top.End(FDArray);
  } else {
    // The length goes before the place; readers take the two operands in this order.
    top.AddOffset(details_length);
    top.AddOffset(places.details);
    top.End(Private);
  }
  return top.Get();
}

// Which part each glyph belongs to.
Bytes MakeSelection(std::span<const qvCFFGlyph> glyphs) {
  // A run begins where the part changes: parts 0, 0, 1, 1, 1 give (0, 0) and (2, 1), and the
  // number of glyphs, 5, closes the last run. A part has one byte here.
  Bytes runs;
  std::int64_t count = 0;
  for (std::size_t i = 0; i < glyphs.size(); ++i) {
    if (i > 0 && glyphs[i].part == glyphs[i - 1].part) continue;
    qvPut16(runs, static_cast<std::int64_t>(i));
    runs.push_back(static_cast<std::uint8_t>(glyphs[i].part));
    ++count;
  }
  Bytes selection{3};
  qvPut16(selection, count);
  selection.insert(selection.end(), runs.begin(), runs.end());
  qvPut16(selection, static_cast<std::int64_t>(glyphs.size()));
  return selection;
}

// The default width is written even when there are no values, so the dictionary is at least six
// bytes long.
Bytes MakeDetails(const qvCFFValues& values) {
  Dictionary details;
  std::vector<Bytes> no_strings;
  AddValues(details, values, true, no_strings);
  details.AddInteger(0);
  details.End(DefaultWidthX);
  return details.Get();
}

}  // namespace

std::span<const qvCFFValues::Key> qvCFFValues::Keys() {
  // Taken from the same table that AddValues goes through, so the names told to callers and the
  // names written can't drift apart. The array is static, which keeps the returned span good.
  static constexpr auto keys = [] {
    std::array<Key, std::size(value_rows)> all{};
    std::ranges::transform(value_rows, all.begin(), &ValueRow::key);
    return all;
  }();
  return keys;
}

// Needs at least one glyph. Each glyph's part must be an index into font.parts, or 0 where that is
// empty.
Bytes qvWriteCFF(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs) {
  std::vector<Bytes> charstrings;
  const qvPath blank;
  for (const qvCFFGlyph& glyph : glyphs) {
    charstrings.push_back(
        CharString(glyph.stretch, font)
            .Make(glyph.width, glyph.outline ? *glyph.outline : blank, glyph.hints));
  }

  std::vector<Bytes> details;
  for (const qvCFFValues& part : font.parts)
    details.push_back(MakeDetails(part));
  // Glyphs belong to part 0 unless told otherwise, so one part has to exist even without values.
  if (details.empty()) details.push_back(MakeDetails({}));
  const auto make_head = [&](const Places& places) {
    // Version 1.0, a head of 4 bytes, and offsets of 4 bytes.
    Bytes head{1, 0, 4, 4};
    AppendIndex(head, {TextBytes(font.name)});
    // Made afresh in each pass: MakeTop appends to it, and a list shared by both passes would hold
    // those texts twice and change the length.
    std::vector<Bytes> strings = MakeStrings(glyphs, font.keys);
    AppendIndex(head, {MakeTop(font, glyphs, places, details[0].size(), strings)});
    AppendIndex(head, strings);
    AppendIndex(head, {});  // subroutines
    return head;
  };

  // Offsets always take the same room, so the length of the head is known before they are.
  Places places;
  places.charset = make_head(places).size();
  Bytes parts = MakeCharSet(glyphs, font.keys);
  if (font.keys == qvCFFFont::Keys::CIDs) {
    // From here on, places.charset plus the size of "parts" is where the next piece will begin in
    // the file, so each place is noted before its piece is appended.
    places.select = places.charset + parts.size();
    std::ranges::copy(MakeSelection(glyphs), std::back_inserter(parts));
  }
  places.details = places.charset + parts.size();
  std::vector<Bytes> dictionaries;
  for (const Bytes& one : details) {
    // In a program that goes by numbers, each part has a small dictionary that leads to its
    // private values. With names, the top dictionary does that and these are left out.
    Dictionary dictionary;
    dictionary.AddOffset(one.size());
    dictionary.AddOffset(places.charset + parts.size());
    dictionary.End(Private);
    dictionaries.push_back(dictionary.Get());
    parts.insert(parts.end(), one.begin(), one.end());
  }
  if (font.keys == qvCFFFont::Keys::CIDs) {
    places.fonts = places.charset + parts.size();
    AppendIndex(parts, dictionaries);
  }
  places.strings = places.charset + parts.size();
  AppendIndex(parts, charstrings);

  Bytes file = make_head(places);
  file.insert(file.end(), parts.begin(), parts.end());
  return file;
}
