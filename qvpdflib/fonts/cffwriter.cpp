/*
 * Builds a CID-keyed CFF program in memory from glyph outlines. Each glyph becomes a charstring of
 * relative steps, and dictionaries tell where the tables stand. The head has to name places that
 * depend on its own length, so it is made twice: with zeros to measure it, then with the real
 * places. That works because integers take five bytes whatever their value. The parts must be
 * appended in the order in which their places were counted, with the charstrings last.
 */
#include "fonts/cffwriter.h"

#include <cmath>
#include <vector>

#include "fonts/sfnt.h"
#include "platform/fontface.h"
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

// Operands stand before their operator in CFF: add the values first, then call End with the key
// they belong to.
class Dictionary {
 public:
  // Offsets take the same room whatever they are, so that the places behind can be counted.
  void AddOffset(std::size_t value) {
    // 29 announces a number of four bytes: 391 becomes 29, 0, 0, 1, 135.
    bytes_.push_back(29);
    qvPut32(bytes_, static_cast<std::int64_t>(value));
  }
  // A negative value, as a bounding box may have, keeps its low 32 bits through the casts there
  // and back.
  void AddInteger(std::int64_t value) { AddOffset(static_cast<std::size_t>(value)); }
  // Decimal digits, two in a byte.
  void AddReal(double value) {
    std::string text;
    WriteNumber(text, value, NumberFormat::Fixed(10));
    bytes_.push_back(30);
    int half = -1;
    // Collects two nibbles for a byte. The text 0.001 gives 0, 10, 0, 0, 1 and the end mark 15,
    // which are the bytes 0A 00 1F. The text may hold digits, a point and a minus only; an
    // exponent has no nibble here.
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
    // With an odd number of nibbles a second end mark fills the last byte.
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

// An INDEX has a count, the size of an offset, one offset more than items, and then the data.
// Offsets count from the byte before the data, so they begin at 1: items of 3 and 2 bytes have 1,
// 4, 6. An empty one is its count alone.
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

// The drawing program of one glyph. Steps count from point to point, in whole units; rounding
// never adds up because each is taken from the rounded point before.
class CharString {
 public:
  explicit CharString(double slant) : slant_(slant) {}

  // Gives its bytes away and keeps the last point, so each glyph needs an object of its own.
  Bytes Make(std::int64_t width, const qvPath& outline) {
    // The width stands before the operands of the first command. It counts from the nominal width,
    // which is 0 as the private dictionary names none.
    AddNumber(width);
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
          // A line or curve before the first move isn't drawn, but its points are still counted,
          // or the verbs behind it would read the wrong ones.
          if (is_open) Step(points.first(1), 5);  // rlineto
          point += 1;
          break;
        case qvPath::Verb::CurveTo:
          if (is_open) Step(points.first(3), 8);  // rrcurveto
          point += 3;
          break;
        case qvPath::Verb::Close:
          // Nothing to write: the next move or the end closes a figure in this format.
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
      // With a slant of 0.2 the point (100, 500) moves to x = 200.
      const auto x = static_cast<std::int64_t>(std::lround(point.x + slant_ * point.y));
      const auto y = static_cast<std::int64_t>(std::lround(point.y));
      AddNumber(x - x_);
      AddNumber(y - y_);
      x_ = x;
      y_ = y;
    }
    bytes_.push_back(command);
  }
  void AddNumber(std::int64_t value) {
    if (value >= -107 && value <= 107) {
      bytes_.push_back(static_cast<std::uint8_t>(value + 139));
    } else if (value >= 108 && value <= 1131) {
      // Two bytes hold 108 to 1131: for 500 the rest is 392, which gives 248 and 136. The cast
      // keeps the low byte. Negative numbers go the same way from 251 on.
      bytes_.push_back(static_cast<std::uint8_t>(((value - 108) >> 8) + 247));
      bytes_.push_back(static_cast<std::uint8_t>(value - 108));
    } else if (value >= -1131 && value <= -108) {
      bytes_.push_back(static_cast<std::uint8_t>(((-value - 108) >> 8) + 251));
      bytes_.push_back(static_cast<std::uint8_t>(-value - 108));
    } else {
      // 28 announces 16 bits, so a step has to lie between -32768 and 32767.
      bytes_.push_back(28);
      qvPut16(bytes_, value);
    }
  }

  Bytes bytes_;
  double slant_;
  std::int64_t x_ = 0;
  std::int64_t y_ = 0;
};

// Which CID each glyph behind the first has, as runs.
Bytes MakeCharSet(const std::vector<std::uint32_t>& glyphs) {
  // Format 2 has runs of a first CID and the number that follow it. The first glyph isn't listed,
  // since the format makes it CID 0; the caller's set should begin with 0. Glyphs 0, 3, 4, 5, 9
  // give the runs (3, 2) and (9, 0).
  Bytes charset{2};
  for (std::size_t i = 1; i < glyphs.size();) {
    std::size_t end = i + 1;
    while (end < glyphs.size() && glyphs[end] == glyphs[end - 1] + 1)
      ++end;
    qvPut16(charset, glyphs[i]);
    qvPut16(charset, static_cast<std::int64_t>(end - i - 1));
    i = end;
  }
  return charset;
}

}  // namespace

Bytes qvWriteCFF(const qvFontFace& face, const std::set<std::uint32_t>& wanted,
                 const qvCFFOptions& options) {
  std::vector<std::uint32_t> glyphs(wanted.begin(), wanted.end());
  if (options.fill_gaps) {
    // The set must not be empty, here or for the CID count below. Glyphs 0 and 5 give six entries.
    glyphs.resize(*wanted.rbegin() + 1);
    for (std::uint32_t i = 0; i < glyphs.size(); ++i)
      glyphs[i] = i;
  }
  std::vector<Bytes> charstrings;
  const qvPath blank;
  for (const std::uint32_t glyph : glyphs) {
    const qvPathRef outline = wanted.contains(glyph) ? face.Outline(glyph) : nullptr;
    const std::int64_t width = outline ? std::lround(face.Advance(glyph)) : 0;
    charstrings.push_back(CharString(options.slant).Make(width, outline ? *outline : blank));
  }

  // What stands before the top dictionary's targets has a fixed length.
  const auto make_top = [&](std::size_t charset, std::size_t select, std::size_t strings,
                            std::size_t fonts) {
    Dictionary top;
    // A CID-keyed font must begin its top dictionary with ROS. The numbers up to 390 are the
    // format's standard strings, so 391 and 392 are "Adobe" and "Identity" from the string index
    // below.
    top.AddInteger(391);  // the first two strings of our own
    top.AddInteger(392);
    top.AddInteger(0);
    top.End(ROS);
    // Outlines stay in the units of the face; the matrix brings them to one em.
    const double unit = 1.0 / face.UnitsPerEm();
    for (const double value : {unit, 0.0, 0.0, unit, 0.0, 0.0})
      top.AddReal(value);
    top.End(FontMatrix);
    const qvRect box = face.BoundingBox();
    for (const int value : {box.left, box.top, box.right, box.bottom})
      top.AddInteger(value);
    top.End(FontBBox);
    top.AddInteger(glyphs.back() + 1);
    top.End(CIDCount);
    top.AddOffset(charset);
    top.End(CharSet);
    top.AddOffset(select);
    top.End(FDSelect);
    top.AddOffset(strings);
    top.End(CharStrings);
    top.AddOffset(fonts);
    top.End(FDArray);
    return top.Get();
  };
  const auto make_head = [&](const Bytes& top) {
    Bytes head{1, 0, 4, 4};
    AppendIndex(head, {TextBytes(options.name)});
    AppendIndex(head, {top});
    AppendIndex(head, {TextBytes("Adobe"), TextBytes("Identity")});
    AppendIndex(head, {});  // subroutines
    return head;
  };

  const std::size_t charset_at = make_head(make_top(0, 0, 0, 0)).size();
  const Bytes charset = MakeCharSet(glyphs);
  // All glyphs belong to the one font dictionary.
  Bytes select{3};
  // Format 3 with one range: it begins at glyph 0 and leads to dictionary 0. The number of glyphs
  // behind it marks its end.
  for (const std::int64_t value : {std::int64_t{1}, std::int64_t{0}})
    qvPut16(select, value);
  select.push_back(0);
  qvPut16(select, static_cast<std::int64_t>(glyphs.size()));
  const std::size_t select_at = charset_at + charset.size();
  const std::size_t private_at = select_at + select.size();
  Dictionary details;
  details.AddInteger(0);
  details.End(DefaultWidthX);
  Dictionary font;
  // Private takes the size first, then the place.
  font.AddOffset(details.Get().size());
  font.AddOffset(private_at);
  font.End(Private);
  Bytes fonts;
  AppendIndex(fonts, {font.Get()});
  const std::size_t fonts_at = private_at + details.Get().size();
  const std::size_t strings_at = fonts_at + fonts.size();

  Bytes file = make_head(make_top(charset_at, select_at, strings_at, fonts_at));
  for (const ByteView part :
       {ByteView(charset), ByteView(select), ByteView(details.Get()), ByteView(fonts)}) {
    file.insert(file.end(), part.begin(), part.end());
  }
  AppendIndex(file, charstrings);
  return file;
}
