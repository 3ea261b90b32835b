/*
 * Turns numbers, names, strings and whole values into PDF text and puts it on the stream. The
 * Append functions only add to a string; methods such as WriteValue fill that string first and
 * hand it over in one Write. AppendValue and AppendKeys call each other for nested dictionaries.
 * With a target set, references get its numbers, it may leave out keys, and strings are encrypted
 * by object number and a running count, so the order of writing matters.
 */
#include "pdf/syntax/stream_wrapper.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"
#include "platform/text.h"

namespace {

void AppendInteger(std::string& out, std::int64_t value) {
  char buffer[24];
  out.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

// A number as its file wrote it.
void AppendDecimal(std::string& out, std::int64_t digits, int decimals) {
  // Sets the point `decimals` places from the right and fills up with zeros: 1250 with 2 decimals
  // becomes "12.50", -5 becomes "-0.05". `decimals` must not be negative, because it turns into an
  // unsigned count.
  char buffer[24];
  const char* end = std::to_chars(buffer, buffer + sizeof buffer, digits).ptr;
  std::string_view text(buffer, static_cast<std::size_t>(end - buffer));
  if (text[0] == '-') {
    out += '-';
    text.remove_prefix(1);
  }
  const auto places = static_cast<std::size_t>(decimals);
  if (text.size() > places) {
    out += text.substr(0, text.size() - places);
    text.remove_prefix(text.size() - places);
  } else {
    out += '0';
  }
  out += '.';
  out.append(places - text.size(), '0');
  out += text;
}

// The shortest text that reads back as the same number, never with an exponent. Other readers drop
// an object that has an integer of more than 64 bits, so there a point says that it is none.
template <class T>
void AppendExact(std::string& out, T value) {
  // Put as a negation so that NaN, for which both comparisons are false, becomes 0 as well. The
  // bound keeps large numbers well within the buffer; only tiny ones can overflow it.
  if (!(value > -1e30 && value < 1e30)) value = 0;
  std::array<char, 64> buffer;
  const auto result =
      std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::fixed);
  constexpr T too_large = 0x1p63;
  if (result.ec == std::errc())
    out.append(buffer.data(), result.ptr).append(std::abs(value) < too_large ? "" : ".0");
  else  // so small that it has dozens of zeros
    out += '0';
}

void AppendName(std::string& out, std::string_view name) {
  out += '/';
  for (const char c : name) {
    const auto byte = static_cast<std::uint8_t>(c);
    // "A B" becomes "/A#20B". '#' itself has to be escaped, or a reader would take it for the
    // beginning of an escape.
    if (byte <= 32 || byte == '#' || qvPDFLexer::IsDelimiter(byte)) {
      out += '#';
      AppendHex(out, static_cast<std::uint8_t>(c), 2);
    } else {
      out += c;
    }
  }
}

void AppendHexString(std::string& out, std::string_view bytes) {
  out += '<';
  for (const char c : bytes)
    AppendHex(out, static_cast<std::uint8_t>(c), 2);
  out += '>';
}

// How much longer each byte of a literal string becomes.
constexpr auto bytes_of_escape = [] {
  std::array<std::uint8_t, 256> bytes{};
  for (std::size_t control = 0; control < 32; ++control)
    bytes[control] = 3;
  for (const char c : {'(', ')', '\\'})
    bytes[static_cast<std::size_t>(c)] = 1;
  return bytes;
}();

// Literal, unless its escapes would make it longer than the hexadecimal form.
void AppendString(std::string& out, std::string_view bytes) {
  std::size_t escapes = 0;
  for (const char c : bytes)
    escapes += bytes_of_escape[static_cast<std::uint8_t>(c)];
  // For n bytes the hexadecimal form takes 2n + 2 characters, the literal one n + escapes + 2.
  // Three control bytes count 9 escapes: 14 characters literally, 8 in hexadecimal.
  if (escapes > bytes.size()) return AppendHexString(out, bytes);
  out.reserve(out.size() + bytes.size() + escapes + 2);
  out += '(';
  while (!bytes.empty()) {
    const auto special = std::find_if(bytes.begin(), bytes.end(), [](char c) {
      return bytes_of_escape[static_cast<std::uint8_t>(c)] != 0;
    });
    out.append(bytes.begin(), special);
    if (special == bytes.end()) break;
    out += '\\';
    const auto byte = static_cast<std::uint8_t>(*special);
    // Two octal digits are enough below 32. The leading 0 makes them three, so that a digit that
    // follows in the text isn't read as part of the escape: byte 13 becomes "\015".
    if (byte < 32) {
      out += '0';
      out += static_cast<char>('0' + (byte >> 3));
      out += static_cast<char>('0' + (byte & 7));
    } else {
      out += *special;
    }
    bytes.remove_prefix(static_cast<std::size_t>(special - bytes.begin()) + 1);
  }
  out += ')';
}

}  // namespace

// ---- The stream --------------------------------------------------------------------

StreamWrapper::StreamWrapper() : StreamWrapper(std::make_shared<qvBasicStream>()) {}

// The base class is set up before the member, so *stream is used while the parameter still holds
// the stream; the move comes after.
StreamWrapper::StreamWrapper(std::shared_ptr<qvIOBasic> stream)
    : qvPDFLexer(*stream), stream_(std::move(stream)) {}

qvIOBasic& StreamWrapper::GetStream() {
  Sync();
  return *stream_;
}

const std::shared_ptr<qvIOBasic>& StreamWrapper::ShareStream() {
  Sync();
  return stream_;
}

void StreamWrapper::Rewind(StreamAccess access) {
  GetStream().SetPos(0);
  stream_->SetAccesRights(access);
}

// ---- Words -------------------------------------------------------------------------

std::size_t StreamWrapper::Write(std::string_view bytes) {
  return GetStream().Write(bytes);
}

std::size_t StreamWrapper::WriteInt(std::int64_t value) {
  std::string text;
  AppendInteger(text, value);
  return Write(text);
}

std::size_t StreamWrapper::WriteReal(double value) {
  std::string text;
  WriteNumber(text, value);
  return Write(text);
}

std::size_t StreamWrapper::WriteName(std::string_view name) {
  std::string text;
  AppendName(text, name);
  return Write(text);
}

std::size_t StreamWrapper::WriteEncryptedString(std::string_view bytes) {
  std::string text;
  AppendEncrypted(text, bytes);
  return Write(text);
}

std::size_t StreamWrapper::WriteText(const qvString& text) {
  return WriteEncryptedString(text.GetBytes());
}

// ---- Values ------------------------------------------------------------------------

void StreamWrapper::AppendEncrypted(std::string& out, std::string_view bytes) {
  IqvPDFCipher* const cipher = target_ && object_number_ ? target_->GetCipher() : nullptr;
  if (!cipher || bytes.empty()) return AppendString(out, bytes);
  // The count begins at 1, because part 0 means the stream itself. Only strings that are really
  // encrypted are counted, and each pass of a save must write them in the same order to get the
  // same parts.
  AppendHexString(
      out, cipher->EncryptString(bytes, {.number = object_number_, .part = ++strings_written_}));
}

void StreamWrapper::AppendReference(std::string& out, std::uint32_t number) {
  if (number == 0) {
    out += "null";
    return;
  }
  AppendInteger(out, number);
  out += " 0 R";
}

void StreamWrapper::AppendKeys(std::string& out, const qvDictionary& dictionary,
                               qvPDFSource* source, std::string_view behind) {
  // The value of a signature is never encrypted.
  const bool is_signature = dictionary.Find("ByteRange") != nullptr;
  for (const auto& [name, value] : dictionary) {
    if (target_ && target_->LeavesOut(name, value, source)) continue;
    AppendName(out, name);
    out += ' ';
    const qvPDFTarget::KeyScope scope(target_, name);
    // Bypasses AppendEncrypted, so this string takes no number in the count either.
    if (is_signature && name == "Contents" && value.GetTag() == qvVariant::Tag::ByteString)
      AppendHexString(out, value.Bytes());
    else
      AppendValue(out, value, source);
    out += behind;
  }
}

void StreamWrapper::AppendValue(std::string& out, const qvVariant& value, qvPDFSource* source) {
  using Tag = qvVariant::Tag;
  switch (value.GetTag()) {
    case Tag::Integer:
      AppendInteger(out, value.ToInteger64());
      break;
    case Tag::Float: {
      std::int64_t digits = 0;
      int decimals = 0;
      // Where the decimal form is known, it is kept. Otherwise the number is converted as a float,
      // since 0.1f widened to double would come out as 0.10000000149011612.
      if (value.GetDecimal(digits, decimals))
        AppendDecimal(out, digits, decimals);
      else
        AppendExact(out, static_cast<float>(value.ToDouble()));
      break;
    }
    case Tag::Double:
      AppendExact(out, value.ToDouble());
      break;
    case Tag::Boolean:
      out += value.ToBoolean() ? "true" : "false";
      break;
    case Tag::Name:
      AppendName(out, value.Bytes());
      break;
    case Tag::ByteString:
      AppendEncrypted(out, value.Bytes());
      break;
    case Tag::WideText:
    case Tag::WideName:
      AppendEncrypted(out, value.Text().GetBytes());
      break;
    case Tag::Array: {
      // What goes before the next item: the bracket for the first, then blanks. If it is still the
      // bracket after the loop, the array was empty and nothing was opened.
      char before = '[';
      for (const qvVariant& item : *value.GetArray()) {
        out += before;
        before = ' ';
        AppendValue(out, item, source);
      }
      out += before == '[' ? "[]" : "]";
      break;
    }
    case Tag::Dictionary:
      out += "<<";
      AppendKeys(out, *value.GetDictionary(), source, "");
      out += ">>";
      break;
    case Tag::Reference:
      // The number counts in the source's file, so it has to be translated for the file being
      // written. Without a target or a source it goes out unchanged.
      if (target_ && source)
        AppendReference(out, target_->GetNumber(*source, value.GetNumber()));
      else
        AppendReference(out, value.GetNumber());
      break;
    case Tag::Object:
      AppendReference(out, target_ ? target_->GetNumber(*value.GetObject())
                                   : value.GetObject()->GetObjectNumber());
      break;
    case Tag::Empty:
      out += "null";
  }
}

void StreamWrapper::WriteValue(const qvVariant& value, qvPDFSource* source) {
  std::string text;
  AppendValue(text, value, source);
  Write(text);
}

void StreamWrapper::WriteKey(std::string_view name, const qvVariant& value, qvPDFSource* source) {
  if (value.IsEmpty() || (target_ && target_->LeavesOut(name, value, source))) return;
  std::string text;
  AppendName(text, name);
  text += ' ';
  const qvPDFTarget::KeyScope scope(target_, name);
  AppendValue(text, value, source);
  text += '\n';
  Write(text);
}

// The line end goes only behind the keys of this dictionary; those inside it are written without,
// as in "/A <</B 1/C 2>>".
void StreamWrapper::WriteKeys(const qvDictionary& dictionary, qvPDFSource* source) {
  std::string text;
  AppendKeys(text, dictionary, source, "\n");
  Write(text);
}

void StreamWrapper::WriteReference(qvPDFObjBase& object) {
  std::string text;
  AppendReference(text, target_ ? target_->GetNumber(object) : object.GetObjectNumber());
  Write(text);
}

bool StreamWrapper::WriteObjectValue(const qvVariant& value, qvPDFSource* source, bool in_place) {
  constexpr int most_nesting = 256;  // links set by a program may lead in a circle
  if (auto* object = dynamic_cast<qvPDFCoreObject*>(value.GetObject())) {
    qvPDFCoreObject& written = object->GetAlternate();
    // A stream can't stand inside another object in PDF, so it gets a reference even when
    // `in_place` is set.
    if ((in_place || written.StandsInPlace()) && !written.IsStream()) {
      if (nesting_ == most_nesting) return false;
      // Shared by all calls on this wrapper, so it must go down after a failure too, or later
      // objects would reach the limit too early.
      ++nesting_;
      const bool done = written.WriteContent(*this);
      --nesting_;
      return done;
    }
  }
  WriteValue(value, source);
  return !Failed();
}
