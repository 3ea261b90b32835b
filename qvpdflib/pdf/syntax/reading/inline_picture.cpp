/*
 * Finds where the data of an inline picture ends, using the keys before it. The keys are read into
 * a dictionary, from which Picture either computes the size of plain samples or has the encoded
 * data measured by its first filter. Both results are checked against the data, and 0 tells the
 * caller to search for the end by other means. The check for a swallowed picture reads keys with
 * the same function, which stops at ImageData and so never starts another measurement.
 */
#include "pdf/syntax/reading/inline_picture.h"

#include <algorithm>
#include <cmath>

#include "core/filters/encoded_length.h"
#include "pdf/syntax/reading/value_reader.h"
#include "pdf/syntax/streams/decode_params.h"

qvDictionary qvReadPictureKeys(qvPDFLexer& lexer) {
  const Limits limits;
  qvPDFValueReader reader(limits);
  qvDictionary keys;
  const auto is_over = [&] {
    return lexer.GetToken() == PDFToken::ImageData || lexer.GetToken() == PDFToken::End;
  };
  for (lexer.NextToken(); !is_over(); lexer.NextToken()) {
    // Stray tokens between the pairs are passed over, so one bad value doesn't cost the keys after
    // it.
    if (lexer.GetToken() != PDFToken::Name) continue;
    // A copy, because the lexer's text is valid only until its next call.
    const std::string name(lexer.GetText());
    const PDFToken token = lexer.NextToken();
    qvVariant value;
    // A key right before the end has no value and is left out.
    if (is_over()) break;
    // By itself, a number could begin a reference for the reader.
    if (token == PDFToken::Integer || token == PDFToken::Real) {
      keys.Set(name, lexer.GetNumber());
    } else if (reader.Read(lexer, value)) {
      keys.Set(name, std::move(value));
    }
  }
  return keys;
}

namespace {

class Picture {
 public:
  explicit Picture(const qvDictionary& keys) : keys_(keys) {}

  std::size_t Measure(ByteView data) const {
    // With several filters, the first is the one whose encoding the bytes at hand are in. An empty
    // array counts as no filter.
    const qvVariant filter = FirstOf(Get("Filter", "F"));
    if (filter.IsEmpty()) return MeasureSamples(data);
    const int id = filter.IsName() ? qvFilterIdFromName(filter.Bytes()) : -1;
    if (id < 0) return 0;
    qvPDFDecodeParams parameters;
    const qvVariant own = FirstOf(Get("DecodeParms", "DP"));
    if (own.GetDictionary()) parameters.ReadValue(own, nullptr);
    const auto length = qvMeasureEncoded(data, FilterId(id), parameters.GetParameters(FilterId(id)),
                                         Get("Height", "H").ToInteger(), MostEncodedBytes());
    // Data that lacks its end would go on into the next picture.
    return length && !HoldsPicture(data.first(*length)) ? *length : 0;
  }

 private:
  const qvVariant& Get(std::string_view name, std::string_view short_name) const {
    const qvVariant& value = keys_[name];
    return value.IsEmpty() ? keys_[short_name] : value;
  }

  static qvVariant FirstOf(const qvVariant& value) {
    const CVariantArray* const values = value.GetArray();
    if (!values) return value;
    return values->IsEmpty() ? qvVariant() : qvVariant((*values)[0]);
  }

  // Each row is filled up to a whole byte: 10 pixels of 1 bit take 2 bytes, not 1.25. Doubles keep
  // huge sizes in damaged keys from overflowing an integer.
  double BytesWith(int components) const {
    const bool is_stencil = Get("ImageMask", "IM").ToBoolean();
    const int bits = is_stencil ? 1 : Get("BitsPerComponent", "BPC").ToInteger(8);
    const double row = double(Get("Width", "W").ToInteger()) * bits * components;
    return std::ceil(row / 8) * Get("Height", "H").ToInteger();
  }

  // 0 where only those know who have the resources.
  int CountComponents() const {
    if (Get("ImageMask", "IM").ToBoolean()) return 1;
    constexpr std::pair<std::string_view, int> spaces[] = {
        {"DeviceGray", 1}, {"G", 1},   {"Indexed", 1},    {"I", 1},
        {"DeviceRGB", 3},  {"RGB", 3}, {"DeviceCMYK", 4}, {"CMYK", 4}};
    // In an array the family's name comes first, so an Indexed space counts one component whatever
    // its base is.
    const qvVariant space = FirstOf(Get("ColorSpace", "CS"));
    for (const auto& [name, components] : spaces) {
      if (space.IsName(name)) return components;
    }
    return 0;
  }

  // Plain samples tell nothing by themselves, but the picture's end must follow. Where it doesn't
  // follow those that the colour space has, the keys are wrong.
  std::size_t MeasureSamples(ByteView data) const {
    constexpr int most_components = 32;
    const auto measure = [&](int components) -> std::size_t {
      const double length = BytesWith(components);
      // Drops sizes of zero, as from an unknown colour space, negative ones, and those beyond the
      // data, before the cast.
      if (!(length > 0 && length <= static_cast<double>(data.size()))) return 0;
      qvPDFLexer behind(data.subspan(static_cast<std::size_t>(length)));
      behind.NextToken();
      return behind.IsKeyword("EI") ? static_cast<std::size_t>(length) : 0;
    };
    std::size_t length = measure(CountComponents());
    // Tries the smallest count first: for 10 by 10 pixels of 8 bits, EI is looked for behind 100,
    // 200, 300 bytes and so on.
    for (int components = 1; length == 0 && components <= most_components; ++components)
      length = measure(components);
    return length;
  }

  // By the first of several filters; what the others make of the samples is hardly ever longer.
  std::uint64_t MostEncodedBytes() const {
    constexpr double room = 4096, largest = 1 << 30;
    // 100 by 100 pixels of 8 bits allow 2 * 40000 + 4096 = 84096 bytes. The lower bound also
    // catches negative sizes.
    return static_cast<std::uint64_t>(std::clamp(2 * BytesWith(4) + room, room, largest));
  }

  static bool HoldsPicture(ByteView data) {
    constexpr std::size_t longest_keys = 1024;
    const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
    for (std::size_t at = text.find("BI"); at != text.npos; at = text.find("BI", at + 1)) {
      // The letters BI are common in binary data, so white space must come before them, and below
      // also ID and a width must follow.
      if (at == 0 || !qvPDFLexer::IsWhiteSpace(data[at - 1])) continue;
      qvPDFLexer lexer(text.substr(at + 2, longest_keys));
      const qvDictionary keys = qvReadPictureKeys(lexer);
      if (lexer.GetToken() == PDFToken::ImageData && (keys.Find("W") || keys.Find("Width")))
        return true;
    }
    return false;
  }

  // Only a reference: the dictionary must outlive the Picture. In qvMeasurePicture the temporary
  // lasts until Measure has returned.
  const qvDictionary& keys_;
};

}  // namespace

std::size_t qvMeasurePicture(std::string_view keys, ByteView data) {
  qvPDFLexer lexer(keys);
  return Picture(qvReadPictureKeys(lexer)).Measure(data);
}
