#include "fonts/writers/cff_writer.h"

#include <algorithm>
#include <cmath>
#include <vector>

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

class Dictionary {
 public:
  // Offsets take the same room whatever they are, so that the places behind can be counted.
  void AddOffset(std::size_t value) {
    bytes_.push_back(29);
    qvPut32(bytes_, static_cast<std::int64_t>(value));
  }
  // Some readers take the long form for a number without a sign.
  void AddInteger(std::int64_t value) {
    if (value >= 0) return AddOffset(static_cast<std::size_t>(value));
    bytes_.push_back(28);
    qvPut16(bytes_, std::max<std::int64_t>(value, -32768));
  }
  // Decimal digits, two in a byte.
  void AddReal(double value) {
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
  void End(Operator key) {
    if (key > 255) bytes_.push_back(static_cast<std::uint8_t>(key >> 8));
    bytes_.push_back(static_cast<std::uint8_t>(key));
  }
  const Bytes& Get() const { return bytes_; }

 private:
  Bytes bytes_;
};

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

  Bytes Make(double width, const qvPath& outline) {
    AddNumber(Round(width));
    std::size_t point = 0;
    bool is_open = false;
    for (const qvPath::Verb verb : outline.Verbs()) {
      const auto points = outline.Points().subspan(point);
      switch (verb) {
        case qvPath::Verb::MoveTo:
          MoveTo(points[0]);
          is_open = true;
          point += 1;
          break;
        case qvPath::Verb::LineTo:
          if (is_open) Step(points.first(1), 5);  // rlineto
          point += 1;
          break;
        case qvPath::Verb::CurveTo:
          if (is_open) Step(points.first(3), 8);  // rrcurveto
          point += 3;
          break;
        case qvPath::Verb::Close:
          break;
      }
    }
    bytes_.push_back(14);  // endchar
    return std::move(bytes_);
  }

 private:
  void MoveTo(qvPointF to) { Step({&to, 1}, 21); }
  void Step(std::span<const qvPointF> points, std::uint8_t command) {
    for (const qvPointF& point : points) {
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
    value = std::clamp(value, -largest, largest);
    return keeps_fractions_ ? std::llround(value * 256) * 256 : std::llround(value) * 65536;
  }
  void AddNumber(std::int64_t fixed) {
    const std::int64_t value = fixed / 65536;
    if (fixed % 65536 != 0) {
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
};

constexpr std::int64_t own_strings = 391;  // below are the names that every reader knows

// Which CID or name each glyph behind the first has.
Bytes MakeCharSet(std::span<const qvCFFGlyph> glyphs, qvCFFFont::Keys keys) {
  if (keys == qvCFFFont::Keys::Names) {
    Bytes charset{0};
    for (std::size_t i = 1; i < glyphs.size(); ++i) {
      qvPut16(charset, own_strings + static_cast<std::int64_t>(i) - 1);
    }
    return charset;
  }
  Bytes charset{2};  // runs of numbers
  for (std::size_t i = 1; i < glyphs.size();) {
    std::size_t end = i + 1;
    while (end < glyphs.size() && glyphs[end].cid == glyphs[end - 1].cid + 1)
      ++end;
    qvPut16(charset, glyphs[i].cid);
    qvPut16(charset, static_cast<std::int64_t>(end - i - 1));
    i = end;
  }
  return charset;
}

std::vector<Bytes> MakeStrings(std::span<const qvCFFGlyph> glyphs, qvCFFFont::Keys keys) {
  if (keys == qvCFFFont::Keys::CIDs) return {TextBytes("Adobe"), TextBytes("Identity")};
  std::vector<Bytes> strings;
  for (const qvCFFGlyph& glyph : glyphs.subspan(1))
    strings.push_back(TextBytes(glyph.name));
  return strings;
}

// Where the parts behind the top dictionary stand.
struct Places {
  std::size_t charset = 0;
  std::size_t select = 0;
  std::size_t details = 0;
  std::size_t fonts = 0;
  std::size_t strings = 0;
};

Bytes MakeTop(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs, const Places& places,
              std::size_t details_length) {
  const bool has_cids = font.keys == qvCFFFont::Keys::CIDs;
  Dictionary top;
  if (has_cids) {
    for (const std::int64_t value : {own_strings, own_strings + 1, std::int64_t{0}}) {
      top.AddInteger(value);
    }
    top.End(ROS);
  }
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
    top.AddInteger(glyphs.back().cid + 1);
    top.End(CIDCount);
    top.AddOffset(places.select);
    top.End(FDSelect);
    top.AddOffset(places.fonts);
    top.End(FDArray);
  } else {
    top.AddOffset(details_length);
    top.AddOffset(places.details);
    top.End(Private);
  }
  return top.Get();
}

}  // namespace

Bytes qvWriteCFF(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs) {
  std::vector<Bytes> charstrings;
  const qvPath blank;
  for (const qvCFFGlyph& glyph : glyphs) {
    charstrings.push_back(
        CharString(glyph.stretch, font).Make(glyph.width, glyph.outline ? *glyph.outline : blank));
  }

  Dictionary details;
  details.AddInteger(0);
  details.End(DefaultWidthX);
  const std::size_t details_length = details.Get().size();
  const auto make_head = [&](const Places& places) {
    Bytes head{1, 0, 4, 4};
    AppendIndex(head, {TextBytes(font.name)});
    AppendIndex(head, {MakeTop(font, glyphs, places, details_length)});
    AppendIndex(head, MakeStrings(glyphs, font.keys));
    AppendIndex(head, {});  // subroutines
    return head;
  };

  // Offsets always take the same room, so the length of the head is known before they are.
  Places places;
  places.charset = make_head(places).size();
  Bytes parts = MakeCharSet(glyphs, font.keys);
  if (font.keys == qvCFFFont::Keys::CIDs) {
    // All glyphs belong to the one font dictionary.
    places.select = places.charset + parts.size();
    parts.push_back(3);
    qvPut16(parts, 1);
    qvPut16(parts, 0);
    parts.push_back(0);
    qvPut16(parts, static_cast<std::int64_t>(glyphs.size()));
  }
  places.details = places.charset + parts.size();
  parts.insert(parts.end(), details.Get().begin(), details.Get().end());
  if (font.keys == qvCFFFont::Keys::CIDs) {
    places.fonts = places.charset + parts.size();
    Dictionary dictionary;
    dictionary.AddOffset(details_length);
    dictionary.AddOffset(places.details);
    dictionary.End(Private);
    AppendIndex(parts, {dictionary.Get()});
  }
  places.strings = places.charset + parts.size();
  AppendIndex(parts, charstrings);

  Bytes file = make_head(places);
  file.insert(file.end(), parts.begin(), parts.end());
  return file;
}
