/*
 * Turns bytes into the bitmap of a PDF417 symbol, one pixel for a module and one line for a row.
 * The text is split into segments, each compacted into codewords in the writing that suits it,
 * with the count of codewords in front. From that count come the error level and the grid, then
 * padding and correction codewords fill the grid exactly, and the painter relies on that when it
 * takes one codeword for each cell. Callers with codewords of their own enter at the second step,
 * where count and range are checked before anything is painted.
 */
#include "imaging/barcode/pdf417.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "imaging/barcode/pdf417_patterns.h"
#include "platform/text.h"

namespace {

using Codewords = std::vector<std::uint16_t>;

constexpr std::size_t kMostCharacters = 5420;
constexpr int kMostCodewords = 928;     // of a whole symbol
constexpr std::size_t kMostData = 926;  // the lowest error level needs two
constexpr int kMostColumns = 30;
constexpr int kMostRows = 90;
constexpr int kHighestLevel = 8;

constexpr std::uint16_t kTextLatch = 900;
constexpr std::uint16_t kByteLatch = 901;
constexpr std::uint16_t kNumericLatch = 902;
constexpr std::uint16_t kByteShift = 913;
constexpr std::uint16_t kWholeGroupsLatch = 924;  // bytes in groups of six, none left over

// ---- Which writing serves which part of the text ----

enum class Writing { Text, Numeric, Byte };

// A half-open range of the text. Segments follow each other without gaps, which lets neighbours be
// merged by moving an end.
struct Segment {
  Writing writing;
  std::size_t start;
  std::size_t end;

  std::size_t Length() const { return end - start; }
};

bool IsText(std::uint8_t c) {
  return (c >= 32 && c <= 126) || c == '\t' || c == '\n' || c == '\r';
}

// The length of the run of digits that begins at `start`, 0 when there is none there.
std::size_t DigitsFrom(std::span<const std::uint8_t> text, std::size_t start) {
  return std::find_if_not(text.begin() + start, text.end(), qvIsAsciiDigit) - text.begin() - start;
}

// Adds a segment or joins it to the one before when both have the same writing.
void AddSegment(std::vector<Segment>& segments, Segment next) {
  // Leaving the byte writing for a few letters costs more than it saves.
  constexpr std::size_t kWorthTheSwitch = 6;
  const std::size_t count = segments.size();
  if (next.writing == Writing::Byte && count >= 2 && segments[count - 1].writing == Writing::Text &&
      segments[count - 1].Length() < kWorthTheSwitch &&
      segments[count - 2].writing == Writing::Byte) {
    // The dropped letters are not lost: the byte segment before them is extended over them to the
    // new end. Bytes 0-4, text 4-7 and bytes 7-9 become bytes 0-9.
    segments.pop_back();
  }
  if (!segments.empty() && segments.back().writing == next.writing) {
    segments.back().end = next.end;
  } else {
    segments.push_back(next);
  }
}

// Goes through the text by whole runs of digits and otherwise by single characters, and leaves it
// to AddSegment to join them.
std::vector<Segment> SplitIntoSegments(std::span<const std::uint8_t> text) {
  constexpr std::size_t kWorthNumeric = 13;
  constexpr std::size_t kWorthNumericAlone = 8;
  std::vector<Segment> segments;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t digits = DigitsFrom(text, at);
    const std::size_t end = at + std::max<std::size_t>(digits, 1);
    Writing writing = Writing::Text;
    // Shorter runs stay text, as digits belong to the mixed alphabet. Twelve digits among letters
    // are text, thirteen are numeric, and eight are enough when there is nothing else.
    if (digits >= kWorthNumeric || (digits >= kWorthNumericAlone && digits == text.size())) {
      writing = Writing::Numeric;
    } else if (!IsText(text[at])) {
      // A single byte among letters is shifted to, without leaving the text.
      const bool alone =
          (at == 0 || IsText(text[at - 1])) && (end == text.size() || IsText(text[end]));
      if (!alone) writing = Writing::Byte;
    }
    AddSegment(segments, {writing, at, end});
    at = end;
  }
  return segments;
}

// ---- Text: two values below 30 in a codeword, from four alphabets ----

enum Alphabet { Alpha, Lower, Mixed, Punctuation };

// Values by alphabet and character, -1 where the alphabet lacks it.
constexpr auto kTextValues = [] {
  constexpr std::string_view alphabets[] = {
      "ABCDEFGHIJKLMNOPQRSTUVWXYZ ", "abcdefghijklmnopqrstuvwxyz ", "0123456789&\r\t,:#-.$/+%*=^",
      ";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'"};
  std::array<std::array<std::int8_t, 256>, 4> values{};
  for (int alphabet = Alpha; alphabet <= Punctuation; ++alphabet) {
    values[alphabet].fill(-1);
    for (std::size_t i = 0; i < alphabets[alphabet].size(); ++i) {
      values[alphabet][static_cast<unsigned char>(alphabets[alphabet][i])] =
          static_cast<std::int8_t>(i);
    }
  }
  // The list ends at 24 with "^". The blank is set apart because 25 is taken by the latch to the
  // punctuation.
  values[Mixed][' '] = 26;
  return values;
}();

// Collects values in pairs, keeping track of the alphabet that a reader would be in. Each segment
// needs a new object, since the alphabet starts at Alpha again. "Ab1" gives 0, 27, 1, 28, 1 and
// the padding 29, and so the codewords 27, 58 and 59.
class TextCompactor {
 public:
  explicit TextCompactor(std::span<const std::uint8_t> text) : text_(text) {}

  void AppendTo(Codewords& codewords) {
    for (at_ = 0; at_ < text_.size(); ++at_) {
      if (IsText(text_[at_])) {
        AddCharacter();
      } else {
        AddByte();
      }
    }
    Pad();
    for (std::size_t i = 0; i < values_.size(); i += 2) {
      // A byte shift is only ever at an even index, because AddByte pads first, and it can't be
      // mistaken for a text value, as those are below 30. It and its byte are codewords of their
      // own.
      if (values_[i] == kByteShift) {
        codewords.insert(codewords.end(), {values_[i], values_[i + 1]});
      } else {
        codewords.push_back(static_cast<std::uint16_t>(values_[i] * 30 + values_[i + 1]));
      }
    }
  }

 private:
  bool Has(Alphabet alphabet, std::size_t at) const {
    return at < text_.size() && kTextValues[alphabet][text_[at]] >= 0;
  }

  bool NextTwoHave(Alphabet alphabet) const {
    return Has(alphabet, at_ + 1) && Has(alphabet, at_ + 2);
  }

  void Latch(Alphabet alphabet, std::initializer_list<std::uint16_t> values) {
    values_.insert(values_.end(), values);
    alphabet_ = alphabet;
  }

  // The alphabet is taken from the answer and not from `alphabet_`, which a shift leaves as it
  // was.
  void AddCharacter() {
    const Alphabet written = Has(alphabet_, at_) ? alphabet_ : ChangeAlphabet();
    values_.push_back(static_cast<std::uint16_t>(kTextValues[written][text_[at_]]));
  }

  // Latches or, for a single character, shifts; answers the alphabet of the current character.
  Alphabet ChangeAlphabet() {
    // From the punctuation the only way out is to Alpha, so the cases below need to deal with just
    // the three other alphabets.
    if (alphabet_ == Punctuation) {
      Latch(Alpha, {29});
      if (Has(Alpha, at_)) return Alpha;
    }
    if (Has(Lower, at_)) {
      Latch(Lower, {27});
      return Lower;
    }
    if (Has(Alpha, at_)) {
      if (alphabet_ == Mixed) {
        // The value 28 leads from Mixed to Alpha but from Lower to Mixed, which is why Lower needs
        // it twice. For fewer than three capitals in a row a shift by 27 is used for each.
        Latch(Alpha, {28});
      } else if (NextTwoHave(Alpha)) {
        Latch(Alpha, {28, 28});
      } else {
        values_.push_back(27);
      }
      return Alpha;
    }
    if (Has(Mixed, at_)) {
      Latch(Mixed, {28});
      return Mixed;
    }
    // What is left can only be punctuation: the four alphabets together hold every character that
    // IsText accepts.
    if (!NextTwoHave(Punctuation)) {
      values_.push_back(29);
    } else {
      if (alphabet_ != Mixed) Latch(Mixed, {28});
      Latch(Punctuation, {25});
    }
    return Punctuation;
  }

  void AddByte() {
    Pad();
    values_.insert(values_.end(), {kByteShift, text_[at_]});
  }

  // 29 means nothing before the end or a byte, but leaves the punctuation.
  void Pad() {
    if (values_.size() % 2 == 0) return;
    values_.push_back(29);
    if (alphabet_ == Punctuation) alphabet_ = Alpha;
  }

  std::span<const std::uint8_t> text_;
  std::size_t at_ = 0;
  Alphabet alphabet_ = Alpha;
  std::vector<std::uint16_t> values_;
};

// ---- Bytes and digits: long numbers to the base of 900 ----

void AppendBytes(std::span<const std::uint8_t> bytes, Codewords& codewords) {
  constexpr std::size_t kGroup = 6;
  constexpr std::size_t kGroupCodewords = 5;
  for (; bytes.size() >= kGroup; bytes = bytes.subspan(kGroup)) {
    std::uint64_t number = 0;
    for (const std::uint8_t byte : bytes.first(kGroup))
      number = number << 8 | byte;
    codewords.resize(codewords.size() + kGroupCodewords);
    // Division yields the lowest digit first, so the group is filled from its end.
    for (std::size_t i = 1; i <= kGroupCodewords; ++i) {
      codewords[codewords.size() - i] = static_cast<std::uint16_t>(number % 900);
      number /= 900;
    }
  }
  codewords.insert(codewords.end(), bytes.begin(), bytes.end());
}

void AppendDigits(std::span<const std::uint8_t> digits, Codewords& codewords) {
  constexpr std::size_t kGroup = 44;
  while (!digits.empty()) {
    const std::span<const std::uint8_t> group = digits.first(std::min(kGroup, digits.size()));
    digits = digits.subspan(group.size());
    // The leading 1 keeps the group's zeros.
    Codewords number(group.size() / 3 + 1);
    number.back() = 1;
    for (const std::uint8_t digit : group) {
      unsigned carry = digit - '0';
      // Multiplies the long number by ten and adds the digit, from the lowest place up. "12345678"
      // is written as 112345678, which gives 138, 628, 478.
      for (std::size_t i = number.size(); i-- > 0;) {
        carry += number[i] * 10u;
        number[i] = static_cast<std::uint16_t>(carry % 900);
        carry /= 900;
      }
    }
    codewords.insert(codewords.end(), number.begin(), number.end());
  }
}

// The first codeword is the count. More than kMostData are too many for a symbol.
Codewords Compact(std::span<const std::uint8_t> text) {
  Codewords codewords(1);
  for (const Segment& segment : SplitIntoSegments(text)) {
    const std::span<const std::uint8_t> part = text.subspan(segment.start, segment.Length());
    if (segment.writing == Writing::Byte) {
      // The latch tells a reader whether the last bytes are packed: six bytes take 924 and five
      // codewords, eight take 901 and five codewords and two single bytes.
      codewords.push_back(part.size() % 6 == 0 ? kWholeGroupsLatch : kByteLatch);
      AppendBytes(part, codewords);
    } else if (segment.writing == Writing::Numeric) {
      codewords.push_back(kNumericLatch);
      AppendDigits(part, codewords);
    } else {
      // A symbol begins with text.
      if (segment.start > 0) codewords.push_back(kTextLatch);
      TextCompactor(part).AppendTo(codewords);
    }
  }
  // The count includes itself, so empty text gives the single codeword 1.
  codewords[0] = static_cast<std::uint16_t>(codewords.size());
  return codewords;
}

// ---- Error correction ----

constexpr int CorrectionCodewords(int level) {
  return 2 << level;
}

// The highest level whose codewords fit. It answers 0 even when fewer than two are free, so
// callers have to leave room for two.
int MaxErrorLevel(int free_codewords) {
  int level = kHighestLevel;
  while (level > 0 && CorrectionCodewords(level) > free_codewords)
    --level;
  return level;
}

int SuitableErrorLevel(int data_count) {
  if (data_count < 41) return 2;
  if (data_count < 161) return 3;
  if (data_count < 321) return 4;
  return 5;
}

// The product of all (x - 3^i) for i from 1 to `count`, modulo 929; the lowest power first and
// without the highest, which is 1.
Codewords GeneratorCoefficients(int count) {
  constexpr unsigned kPrime = kPdf417Codewords;
  Codewords product{1};
  unsigned root = 1;
  for (int i = 0; i < count; ++i) {
    root = root * 3 % kPrime;
    product.push_back(1);
    // Multiplies by (x - root) in place. Going down from the highest power keeps `product[power -
    // 1]` unchanged until it has been used. For a count of 2 the result is 27, 917, from x^2 - 12x
    // + 27.
    for (std::size_t power = product.size() - 1; power-- > 0;) {
      const unsigned lower = power > 0 ? product[power - 1] : 0;
      product[power] =
          static_cast<std::uint16_t>((lower + (kPrime - root) * product[power]) % kPrime);
    }
  }
  product.pop_back();
  return product;
}

// Divides the codewords, as a polynomial with the highest power first, by the generator and
// appends the negated remainder, which makes the whole divisible by it. At level 0 a single
// codeword 1 would get 917 and 27.
void AppendErrorCorrection(int level, Codewords& codewords) {
  constexpr unsigned kPrime = kPdf417Codewords;
  const std::size_t count = CorrectionCodewords(level);
  const Codewords coefficients = GeneratorCoefficients(static_cast<int>(count));
  Codewords remainder(count + 1);  // the last stays 0
  for (const std::uint16_t codeword : codewords) {
    const unsigned factor = kPrime - (codeword + remainder[0]) % kPrime;
    for (std::size_t i = 0; i < count; ++i) {
      // Shifts the remainder by one place while subtracting; the extra element at the end supplies
      // the 0 that moves in.
      remainder[i] = static_cast<std::uint16_t>(
          (remainder[i + 1] + factor * coefficients[count - 1 - i]) % kPrime);
    }
  }
  for (std::size_t i = 0; i < count; ++i) {
    codewords.push_back(static_cast<std::uint16_t>((kPrime - remainder[i]) % kPrime));
  }
}

// ---- The grid ----

struct Grid {
  int columns;
  int rows;

  int Total() const { return columns * rows; }
};

int RoundedUp(int total, int part) {
  return (total + part - 1) / part;
}

// Keeps the columns if it can and widens the grid only when more than 90 rows would be needed: 200
// codewords in one column become 3 columns of 90 rows.
Grid WithColumns(int columns, int needed) {
  const int rows = std::max(RoundedUp(needed, columns), 3);
  if (rows <= kMostRows) return {columns, rows};
  return {RoundedUp(needed, kMostRows), kMostRows};
}

// The counterpart for fixed rows: 200 codewords in 3 rows would take 67 columns, so they become 30
// columns of 7 rows.
Grid WithRows(int rows, int needed) {
  const int columns = RoundedUp(needed, rows);
  if (columns <= kMostColumns) return {columns, rows};
  return {kMostColumns, RoundedUp(needed, kMostColumns)};
}

int ColumnsForAspect(double aspect, double row_height, int needed) {
  aspect = std::clamp(aspect, 0.001, 1000.0);
  // From height = aspect * width, with 17 modules a column and 69 for the borders.
  const double borders = 73 * aspect - 4;
  // The positive root c of 17 * aspect * c^2 + borders * c = needed * row_height, as the rows are
  // needed / c. Aspect 0.5, row height 3 and 100 codewords give 4.33, so 4 columns.
  const double columns =
      (std::sqrt(68 * aspect * needed * row_height + borders * borders) - borders) / (34 * aspect);
  return static_cast<int>(std::clamp(columns + 0.5, 1.0, double{kMostColumns}));
}

Grid ChooseGrid(const qvBarcodePDF417& barcode, int needed) {
  using Barcode = qvBarcodePDF417;
  Grid grid{std::clamp(barcode.columns, 1, kMostColumns), std::clamp(barcode.rows, 3, kMostRows)};
  const bool fixed_rectangle = barcode.options & Barcode::FixedRectangle;
  // A fixed rectangle is kept only if it has room. Otherwise its rows may grow, or its columns
  // when the rows are fixed too.
  if (!fixed_rectangle || grid.Total() < needed) {
    if (barcode.options & Barcode::FixedRows) {
      grid = WithRows(grid.rows, needed);
    } else if (barcode.options & (Barcode::FixedColumns | Barcode::FixedRectangle)) {
      grid = WithColumns(grid.columns, needed);
    } else {
      grid =
          WithColumns(ColumnsForAspect(barcode.aspect_ratio, barcode.row_height, needed), needed);
    }
  }
  // Rounding up can pass the limit even when the codewords themselves don't: 928 in 30 columns
  // take 31 rows, which makes 930. Both replacements hold exactly 928, so whatever was needed
  // still fits.
  if (grid.Total() <= kMostCodewords) return grid;
  // The two grids that use every codeword that a symbol can have.
  return grid.columns < 22 ? Grid{16, 58} : Grid{29, 32};
}

// ---- Painting ----

class RowPainter {
 public:
  explicit RowPainter(std::uint8_t* row) : row_(row) {}
  // The last bits are padding.
  ~RowPainter() {
    if (held_ > 0) *row_ = static_cast<std::uint8_t>(bits_ << (8 - held_));
  }

  void Put(std::uint32_t modules, int count) {
    // Bits already written stay above the held ones and are cut off by the cast. Fewer than 8 are
    // held between calls, so 18 more fit easily.
    bits_ = bits_ << count | modules;
    for (held_ += count; held_ >= 8; held_ -= 8) {
      *row_++ = static_cast<std::uint8_t>(bits_ >> (held_ - 8));
    }
  }

 private:
  std::uint8_t* row_;
  std::uint64_t bits_ = 0;
  int held_ = 0;
};

void Paint(const Grid& grid, int level, const Codewords& codewords, vgl_bitmap& symbol) {
  constexpr std::uint32_t kStart = 0x1FEA8;
  constexpr std::uint32_t kStop = 0x3FA29;
  // Start, left end and right end take 17 modules each and the stop 18, together 69.
  symbol.width = 17 * grid.columns + 69;
  symbol.height = grid.rows;
  symbol.bits.assign(symbol.Stride() * grid.rows, 0);
  // Every row says one of these at its left end and another at its right end.
  const int facts[] = {(grid.rows - 1) / 3, 3 * level + (grid.rows - 1) % 3, grid.columns - 1};
  auto codeword = codewords.begin();
  for (int row = 0; row < grid.rows; ++row) {
    const int cluster = row % 3;
    const int group = row / 3 * 30;
    RowPainter painter(symbol.Row(row));
    const auto put = [&](int value) {
      painter.Put(0x10000u | kPdf417Patterns[cluster][value], 17);
    };
    painter.Put(kStart, 17);
    put(group + facts[cluster]);
    for (int column = 0; column < grid.columns; ++column)
      put(*codeword++);
    // The right end is one fact behind the left, so three rows in sequence tell each fact twice.
    put(group + facts[(cluster + 2) % 3]);
    painter.Put(kStop, 18);
  }
}

}  // namespace

qvBarcodePDF417::Result qvBarcodePDF417::Encode(std::span<const std::uint8_t> text,
                                                vgl_bitmap& symbol) const {
  if (text.size() > kMostCharacters) return Result::TextTooBig;
  const Codewords codewords = Compact(text);
  if (codewords.size() > kMostData) return Result::TextTooBig;
  return EncodeCodewords(codewords, symbol);
}

qvBarcodePDF417::Result qvBarcodePDF417::EncodeCodewords(std::span<const std::uint16_t> data,
                                                         vgl_bitmap& symbol) const {
  // The first codeword must equal the count, and all must be below the modulus, as they are also
  // indexes into the pattern table.
  if (data.empty() || data.size() > kMostData || data[0] != data.size() ||
      std::ranges::max(data) >= kPdf417Codewords) {
    return Result::InvalidParameters;
  }
  const int count = static_cast<int>(data.size());
  int level = options & UseErrorLevel ? error_level : SuitableErrorLevel(count);
  // A level asked for is lowered when data and correction would exceed a symbol. At least two
  // codewords are free here, so level 0 always fits.
  level = std::clamp(level, 0, MaxErrorLevel(kMostCodewords - count));
  const Grid grid = ChooseGrid(*this, count + CorrectionCodewords(level));

  // What the grid leaves free strengthens the correction; the rest is padding.
  level = MaxErrorLevel(grid.Total() - count);
  Codewords codewords(data.begin(), data.end());
  codewords.resize(grid.Total() - CorrectionCodewords(level), kTextLatch);
  // The count covers the padding but not the correction. It has to be set before the correction is
  // computed, which protects it too.
  codewords[0] = static_cast<std::uint16_t>(codewords.size());
  AppendErrorCorrection(level, codewords);

  Paint(grid, level, codewords, symbol);
  return Result::Ok;
}
