// The forms in which rich text leaves the program: text with tags, the records of documents, and
// lists of tags for those who write markup.
#include <algorithm>
#include <cstring>
#include <string>

#include "core/streams/stream.h"
#include "fonts/rich_text/rich_text.h"
#include "fonts/rich_text/rich_text_names.h"
#include "platform/text.h"

namespace {

// The kind decides whether a tag has a colon and a value behind its name, and how that value is
// written and read.
enum class ValueKind { None, Colour, Number, Name };

struct AttributeRow {
  std::string_view tag;
  ValueKind kind;
};
// The place of a row is the number of its TextAttribute: GetRow indexes by it, and ApplyTag turns
// the place of a found row back into an attribute. The rows must keep the order of the
// enumeration.
constexpr std::array<AttributeRow, kTextAttributes> attribute_rows{{
    {"b", ValueKind::None},
    {"u", ValueKind::None},
    {"i", ValueKind::None},
    {"fc", ValueKind::Colour},
    {"fs", ValueKind::Number},
    {"h", ValueKind::Name},
    {"s", ValueKind::None},
    {"hl", ValueKind::Colour},
}};

const AttributeRow& GetRow(TextAttribute attribute) {
  return attribute_rows[static_cast<std::size_t>(attribute)];
}

// A set attribute whose value is the default needs no tag.
bool NeedsTag(const TextFormat& format, TextAttribute attribute) {
  if (!format.Has(attribute)) return false;
  // Bold, underline, italic and strike-out have no value to compare, so being set is enough. A
  // size of 120000 is the default and gets no tag; ReadTagged starts from the same defaults, so it
  // comes back all the same.
  return GetRow(attribute).kind == ValueKind::None ||
         format.Get(attribute) != TextFormat().Get(attribute);
}

// The characters that make up tags stand in a text as control characters.
template <class C>
void AppendEscaped(std::basic_string<C>& to, std::basic_string_view<C> text) {
  for (const C character : text) {
    to += character == '<' ? C(2) : character == '>' ? C(3) : character == '\\' ? C(4) : character;
  }
}

template <class C>
void Unescape(std::basic_string<C>& text) {
  for (C& character : text) {
    // The index picks the sign: 2 gives "<", 3 gives ">" and 4 gives the backslash, the reverse of
    // AppendEscaped.
    if (character >= 2 && character <= 4) character = C("<>\\"[character - 2]);
  }
}

template <class C>
void AppendAscii(std::basic_string<C>& to, std::string_view text) {
  to.append(text.begin(), text.end());
}

// ---- Values as text ------------------------------------------------------------

std::string WriteColour(std::int32_t colour) {
  std::string digits;
  // Unsigned, so that the shift brings in zeros and the loop ends for negative values too: -1
  // becomes "ffffffff", which ReadColour turns back into -1. The digits come lowest first and are
  // reversed at the end; 0xFF gives "0000ff".
  auto left = static_cast<std::uint32_t>(colour);
  for (; left != 0 || digits.size() < 6; left >>= 4)
    digits += "0123456789abcdef"[left & 15];
  return {digits.rbegin(), digits.rend()};
}

template <class C>
std::int32_t ReadColour(std::basic_string_view<C> text) {
  // Reading ends at the first character that isn't a hexadecimal digit, so an empty text gives 0.
  // Of more than eight digits the last eight count, as the higher ones are shifted out.
  std::uint32_t colour = 0;
  for (const C character : text) {
    const int digit = HexDigitValue(character);
    if (digit < 0) break;
    colour = colour << 4 | static_cast<std::uint32_t>(digit);
  }
  return static_cast<std::int32_t>(colour);
}

// 8-bit forms carry names as UTF-8; older ones had them in Windows-1252.
void AppendName(std::string& to, std::u16string_view name) {
  AppendEscaped<char>(to, WideToUTF8(name));
}
void AppendName(std::u16string& to, std::u16string_view name) {
  AppendEscaped(to, name);
}
std::u16string ReadName(std::string_view text) {
  std::u16string name = UTF8ToWide(text);
  // One U+FFFD in the result is taken as the sign that the bytes weren't UTF-8. The whole name is
  // then read again as Windows-1252, not just the part that failed.
  return name.find(u'\xFFFD') == name.npos ? name : Windows1252ToWide(text);
}
std::u16string ReadName(std::u16string_view text) {
  return std::u16string(text);
}

template <class C>
std::int32_t ReadValue(ValueKind kind, std::basic_string_view<C> text) {
  switch (kind) {
    case ValueKind::None:
      break;
    case ValueKind::Colour:
      return ReadColour(text);
    case ValueKind::Number:
      return ReadInteger(text);
    case ValueKind::Name: {
      std::u16string name = ReadName(text);
      // The name was escaped when it was written, so its signs are restored before it is
      // registered; otherwise the same name would be registered in two spellings. An empty name is
      // -1, the default of the attribute.
      Unescape(name);
      return name.empty() ? -1 : qvRegisterFontName(name);
    }
  }
  return -1;
}

// ---- Tags ----------------------------------------------------------------------

template <class C>
void AppendOpeningTag(std::basic_string<C>& to, TextAttribute attribute, std::int32_t value) {
  const AttributeRow& row = GetRow(attribute);
  to += '<';
  AppendAscii(to, row.tag);
  if (row.kind != ValueKind::None) to += ':';
  if (row.kind == ValueKind::Colour) AppendAscii(to, WriteColour(value));
  if (row.kind == ValueKind::Number) AppendAscii(to, std::to_string(value));
  if (row.kind == ValueKind::Name) AppendName(to, qvGetRegisteredFontName(value));
  to += '>';
}

template <class C>
void AppendRun(std::basic_string<C>& to, const TextFormat& format, std::basic_string_view<C> text) {
  // Each run opens and closes all of its own tags, so nothing carries over to the next one.
  // Closing goes through the attributes backwards to keep the tags nested: a bold and underlined x
  // becomes <b><u>x</u></b>.
  for (int i = 0; i < kTextAttributes; ++i) {
    const auto attribute = static_cast<TextAttribute>(i);
    if (NeedsTag(format, attribute)) AppendOpeningTag(to, attribute, format.Get(attribute));
  }
  AppendEscaped(to, text);
  for (int i = kTextAttributes; i-- > 0;) {
    const auto attribute = static_cast<TextAttribute>(i);
    if (!NeedsTag(format, attribute)) continue;
    AppendAscii(to, "</");
    AppendAscii(to, GetRow(attribute).tag);
    to += '>';
  }
}

template <class C>
std::basic_string<C> BuildTagged(const FString& rich, std::basic_string_view<C> text,
                                 std::string_view prefix, bool with_tags) {
  std::basic_string<C> tagged;
  tagged.reserve(prefix.size() + text.size());
  AppendAscii(tagged, prefix);
  // Without tags nothing is escaped, and ParseFormattedText without tags restores nothing either,
  // so the two settings must agree.
  if (!with_tags) return tagged.append(text);
  // A text without runs is still escaped, because the reader with tags would take its "<" for the
  // start of one.
  if (rich.GetRunCount() == 0) AppendEscaped(tagged, text);
  for (int i = 0; i < rich.GetRunCount(); ++i) {
    const FormatInfo run = rich.GetRun(i);
    AppendRun(tagged, run.format, text.substr(run.first, run.last - run.first + 1));
  }
  return tagged;
}

// What stands between "<" and ">". Unknown tags change nothing.
template <class C>
void ApplyTag(TextFormat& format, std::basic_string_view<C> tag, bool old_sizes) {
  // The tag may be empty, as in "<>".
  const bool closes = !tag.empty() && tag[0] == '/';
  if (closes) tag.remove_prefix(1);
  const std::size_t colon = tag.find(C(':'));
  const std::basic_string_view<C> name = tag.substr(0, colon);
  const auto row = std::find_if(
      attribute_rows.begin(), attribute_rows.end(), [&](const AttributeRow& candidate) {
        // Both ends are compared, so that "f" doesn't pass for "fc". Element by element, it works
        // for wide tags against the 8-bit table as well.
        return std::equal(name.begin(), name.end(), candidate.tag.begin(), candidate.tag.end());
      });
  if (row == attribute_rows.end()) return;
  const auto index = row - attribute_rows.begin();
  const auto attribute = static_cast<TextAttribute>(index);
  if (closes) {
    // A closing tag goes back to the default, not to the value before the opening one, as no stack
    // is kept. After two nested colours, the first "</fc>" already ends both.
    format.Set(attribute, 0, false);
    // Links and highlights have -1 as their default, which means none, so their bit goes as well.
    // Colour and size stay set with their default values.
    if (format.Get(attribute) == -1) format.set &= ~(1u << index);
    return;
  }
  const auto text = colon == tag.npos ? std::basic_string_view<C>() : tag.substr(colon + 1);
  std::int32_t value = ReadValue(row->kind, text);
  // For example, 1200 becomes 120000, which is 12 points. Values from 10000 on are taken to be in
  // the present scale already.
  if (attribute == TextAttribute::Size && old_sizes && value > 0 && value < 10000) value *= 100;
  format.Set(attribute, value);
}

// Takes the tags out of a text and gives the runs between them.
template <class C>
std::basic_string<C> ReadTagged(std::basic_string_view<C> tagged, bool old_sizes,
                                std::vector<FormatInfo>& runs) {
  std::basic_string<C> text;
  text.reserve(tagged.size());
  TextFormat format;
  // A new format has just the colour set. Setting the size to its own value marks it as set too,
  // without changing it.
  format.Set(TextAttribute::Size, format.Get(TextAttribute::Size));
  while (!tagged.empty()) {
    std::size_t next = std::min(tagged.find(C('<')), tagged.size());
    // A tag is taken off and the loop goes on without adding a run, so tags that follow each other
    // leave no empty runs. Past this block next is above 0, so each round uses up some of the
    // text.
    if (next == 0) {
      const std::size_t end = tagged.find(C('>'));
      if (end != tagged.npos) {
        ApplyTag(format, tagged.substr(1, end - 1), old_sizes);
        tagged.remove_prefix(end + 1);
        continue;
      }
      next = tagged.size();  // no tag ends any more: the rest is text
    }
    const auto first = static_cast<std::int32_t>(text.size());
    text += tagged.substr(0, next);
    // The end is inclusive: "<b>ab</b>c" gives a bold run from 0 to 1 and a plain one from 2 to 2.
    runs.push_back({first, static_cast<std::int32_t>(text.size()) - 1, format});
    tagged.remove_prefix(next);
  }
  // This waits until all tags are out, or a restored "<" would be read as the start of one. It
  // replaces character by character, so the positions in the runs stay right.
  Unescape(text);
  return text;
}

// ---- Records -------------------------------------------------------------------

constexpr int current_version = 10;

// The units as they are: they may be codes of a font.
std::u16string ReadUnits(std::string_view bytes) {
  // An odd byte at the end is dropped: 7 bytes give 3 units. The bytes are copied, as they needn't
  // be aligned for char16_t.
  std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
  return text;
}

std::string_view SkipPrefix(std::string_view bytes, std::size_t length) {
  // Limited to the size, since substr throws when the start lies beyond the end; a text shorter
  // than its prefix becomes empty.
  return bytes.substr(std::min(length, bytes.size()));
}

template <class T>
bool ReadRecord(qvIOBasic& stream, T& record) {
  // A short read counts as a failure as well. The bytes go straight into the record, so T must
  // have the same layout in memory as in the stream.
  return stream.Read(&record, sizeof record) && stream.LastCount() == sizeof record;
}

// Grows as the data comes, so a wrong count takes no more memory than there is data.
template <class T>
bool ReadRecords(qvIOBasic& stream, std::uint64_t count, std::vector<T>& records) {
  while (records.size() < count) {
    const std::size_t old = records.size();
    // The list grows to 64 records and then doubles: a count of 200 is read in steps up to 64, 128
    // and 200. After a failure the list still has the size of the last step, so callers mustn't
    // use its contents.
    records.resize(std::min<std::uint64_t>(count, old + std::max<std::size_t>(old, 64)));
    const std::size_t bytes = (records.size() - old) * sizeof(T);
    if (!stream.Read(records.data() + old, bytes) || stream.LastCount() != bytes) return false;
  }
  return true;
}

// Versions before the current one wrote sizes in several scales.
std::int32_t ReadSize(std::int32_t stored, int version) {
  if (version >= current_version) return stored;
  // In 64 bits, as the factor of 100 may leave the range of 32. In version 7, 1200 becomes 120000
  // and stays so; in version 8, 12000000 is far above 100 points and is divided down to 120000.
  std::int64_t size = stored;
  if (version == 7) size *= 100;
  if (size / 10000 > 100) size /= 100;
  // Just the lower end needs a limit. Large positive sizes have been divided by 100 again and fit,
  // but negative ones skip that test.
  return static_cast<std::int32_t>(std::max<std::int64_t>(size, INT32_MIN));
}

}  // namespace

// ---- Text with tags ------------------------------------------------------------

qvString FString::BuildFormattedText(bool with_tags) const {
  if (IsUnicode()) return qvString::FromWide(BuildTagged(*this, text_.Wide(), "u:", with_tags));
  return qvString::FromBytes(BuildTagged(*this, text_.Bytes(), "ans:", with_tags));
}

void FString::ParseFormattedText(const qvString& tagged, bool has_tags, bool old_sizes) {
  const auto parse = [&](auto text, auto make_string) {
    std::vector<FormatInfo> runs;
    Clear();
    // The text must stand before SetRuns is called, which measures the runs against its length.
    // Without tags the list of runs is empty, and the text has none.
    text_ = has_tags ? make_string(ReadTagged(text, old_sizes, runs)) : make_string(text);
    SetRuns(runs);
  };
  const auto from_wide = [](std::u16string_view text) { return qvString::FromWide(text); };
  const auto from_bytes = [](std::string_view text) { return qvString::FromBytes(text); };
  const qvString source = tagged;  // which may be the text of this one
  if (source.IsUnicode()) {
    parse(source.Wide().substr(std::min(2, source.GetLength())), from_wide);
  } else if (source.GetAt(0) == 'a') {
    // Either "a:" or "ans:" is skipped. Any other 8-bit string is taken below as the bytes of a
    // wide form, whose "u:" fills 4 bytes.
    parse(SkipPrefix(source.Bytes(), source.GetAt(1) == ':' ? 2 : 4), from_bytes);
  } else {
    const std::u16string text = ReadUnits(SkipPrefix(source.Bytes(), 4));
    parse(std::u16string_view(text), from_wide);
  }
}

std::int32_t FString::EncodeAttributeValue(TextAttribute attribute, const qvString& value) {
  const std::u16string text = value.ToWide();
  // For a link this goes through qvRegisterFontName, so asking for a value is not a mere lookup.
  return ReadValue(GetRow(attribute).kind, std::u16string_view(text));
}

// ---- Records of documents ------------------------------------------------------

std::size_t FString::Save(qvIOBasic& stream, qvStoredTextNames& names) const {
  // The record is the number of runs and the runs, the text with its byte count and prefix, then
  // the advances with their number and element size. Load reads in the same order. The codes of
  // SetCodes are not part of it.
  std::size_t written = stream.WriteUInt32(static_cast<std::uint32_t>(GetRunCount()), false);
  for (int i = 0; i < GetRunCount(); ++i) {
    FormatInfo run = GetRun(i);
    std::int32_t& name = run.format.values[static_cast<std::size_t>(TextAttribute::Name)];
    // The number of a name holds within the program, so the file gets the one that names assigns,
    // and Load translates back. The run is a copy; the text itself keeps its number.
    name = names.Store(name);
    written += stream.Write(&run, sizeof run);
  }

  // The length is given because the literal contains zeros, at which it would otherwise end.
  const std::string_view prefix = IsUnicode() ? std::string_view("u\0:\0", 4) : "a:";
  const auto length = static_cast<std::uint32_t>(text_.GetByteLength());
  if (length == 0) {
    written += stream.WriteUInt32(0, false);
  } else {
    // The count is in bytes and includes the prefix: three wide characters give 4 + 6 = 10, three
    // 8-bit ones 2 + 3 = 5.
    written += stream.WriteUInt32(static_cast<std::uint32_t>(prefix.size()) + length, false);
    written += stream.Write(prefix);
    written +=
        IsUnicode() ? stream.Write(text_.Wide().data(), length) : stream.Write(text_.Bytes());
  }

  const std::span<const float> advances = GetAdvances();
  constexpr std::uint8_t element_size = sizeof(float);
  written += stream.WriteUInt32(static_cast<std::uint32_t>(advances.size()), false);
  written += stream.Write(&element_size, 1);
  if (!advances.empty()) written += stream.Write(advances.data(), advances.size_bytes());
  return written;
}

bool FString::Load(qvIOBasic& stream, int version, const qvStoredTextNames& names) {
  Clear();
  std::uint32_t count = 0;
  std::vector<FormatInfo> runs;
  std::string bytes;
  // Failing here or at the text leaves this object empty. Later failures keep the text and its
  // runs.
  if (!ReadRecord(stream, count) || !ReadRecords(stream, count, runs)) return false;
  if (!stream.ReadCountedStringA(bytes)) return false;
  text_ = bytes.starts_with("a:") ? qvString::FromBytes(SkipPrefix(bytes, 2))
                                  : qvString::FromWide(ReadUnits(SkipPrefix(bytes, 4)));
  for (FormatInfo& run : runs) {
    auto& values = run.format.values;
    std::int32_t& size = values[static_cast<std::size_t>(TextAttribute::Size)];
    std::int32_t& name = values[static_cast<std::size_t>(TextAttribute::Name)];
    size = ReadSize(size, version);
    name = names.GetRegistered(name);
  }
  SetRuns(runs);
  if (version < 9) return true;

  std::uint8_t element_size = 0;
  if (!ReadRecord(stream, count) || !ReadRecord(stream, element_size)) return false;
  if (element_size != sizeof(float)) {
    // Skipped, so that whoever goes on reads the next record.
    std::vector<std::uint8_t> unknown;
    // The product is taken in 64 bits, as a 32-bit one could wrap and leave the stream at the
    // wrong place. Ten elements of 8 bytes skip 80 bytes.
    ReadRecords(stream, std::uint64_t{count} * element_size, unknown);
    return false;
  }
  std::vector<float> advances;
  if (!ReadRecords(stream, count, advances)) return false;
  CopyFloatArrayFrom(advances);
  return true;
}

// Takes runs as files have them: gaps belong to the run before, empty and misplaced runs go.
void FString::SetRuns(std::span<const FormatInfo> stored) {
  std::vector<Run> runs;
  runs.reserve(stored.size());
  for (const FormatInfo& run : stored) {
    // Starts must rise strictly, as the runs are stored by their start alone. Runs 2 to 4 and 7 to
    // 9 in a text of 10 become starts 0 and 7, so 5 and 6 go to the first. Where runs overlap, the
    // later one cuts the earlier short.
    const bool follows = runs.empty() || run.first > runs.back().first;
    if (run.last < run.first || run.first >= GetLength() || !follows) continue;
    runs.push_back({runs.empty() ? 0 : run.first, run.format});
  }
  // The comparison includes the bits in set, not just the values. A match takes the shared list
  // instead of one of its own.
  if (runs.size() == 1 && runs[0].format == TextFormat()) {
    runs_ = DefaultRuns();
  } else {
    runs_.Set(std::move(runs));
  }
}

// ---- Lists of tags -------------------------------------------------------------

namespace {

// Goes through the runs with a stack of open tags. When a run's turn comes, whatever is still open
// holds for it with the same value, because CloseTags has removed the rest. Collect moves the
// result out, so a collector serves once.
class TagCollector {
 public:
  TagCollector(const FString& text, bool include_defaults, bool join)
      : text_(text), include_defaults_(include_defaults), join_(join) {}

  std::vector<FormatTag> Collect() {
    for (int run = 0; run < text_.GetRunCount(); ++run) {
      OpenTags(run);
      CloseTags(run);
    }
    return std::move(tags_);
  }

 private:
  bool HasTag(const TextFormat& format, TextAttribute attribute) const {
    return include_defaults_ ? format.Has(attribute) : NeedsTag(format, attribute);
  }

  bool GoesOn(const FormatTag& tag, int run) const {
    // Without joining nothing goes on, so each run closes all its tags. The same answer behind the
    // last run closes whatever is left.
    if (!join_ || run >= text_.GetRunCount()) return false;
    const TextFormat format = text_.GetRun(run).format;
    return HasTag(format, tag.attribute) && format.Get(tag.attribute) == tag.value;
  }

  bool IsOpen(TextAttribute attribute) const {
    return std::any_of(open_.begin(), open_.end(),
                       [=](const FormatTag& tag) { return tag.attribute == attribute; });
  }

  void OpenTags(int index) {
    const FormatInfo run = text_.GetRun(index);
    std::vector<std::pair<int, FormatTag>> openings;  // with the run that no longer has it
    for (int number = 0; number < kTextAttributes; ++number) {
      const auto attribute = static_cast<TextAttribute>(number);
      if (IsOpen(attribute) || !HasTag(run.format, attribute)) continue;
      const FormatTag tag{attribute, run.format.Get(attribute), true, run.first, run.last};
      // Looks ahead to the first run without this tag. If run 0 is bold and italic and run 1 just
      // bold, bold ends at 2 and italic at 1, so bold is opened first.
      int end = index + 1;
      while (GoesOn(tag, end))
        ++end;
      openings.emplace_back(end, tag);
    }
    // What lasts longest stands outside, so that it needn't be closed for the others.
    std::stable_sort(openings.begin(), openings.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    for (const auto& [end, tag] : openings) {
      tags_.push_back(tag);
      open_.push_back(tag);
    }
  }

  // What the next run doesn't have, and all that stands inside of it.
  void CloseTags(int index) {
    const std::int32_t last = text_.GetRun(index).last;
    // Finds the outermost tag that ends here; those inside it must close too, even if they go on.
    // With bold, bold and italic, then italic, the second run closes italic and bold, and OpenTags
    // opens italic again for the third.
    const auto first_closed = std::find_if(
        open_.begin(), open_.end(), [&](const FormatTag& tag) { return !GoesOn(tag, index + 1); });
    for (auto tag = open_.end(); tag != first_closed;) {
      --tag;
      tags_.push_back({tag->attribute, tag->value, false, -1, last});
    }
    open_.erase(first_closed, open_.end());
  }

  const FString& text_;
  const bool include_defaults_;
  const bool join_;
  std::vector<FormatTag> tags_;
  std::vector<FormatTag> open_;  // the innermost last
};

}  // namespace

std::vector<FormatTag> FString::CollectRunSegments(bool include_defaults, bool join) const {
  // With a bold run followed by a bold red one, joining gives four tags, as bold stays open around
  // the colour; without it there are six.
  return TagCollector(*this, include_defaults, join).Collect();
}
