// util.crackURL: the parts of scheme://user:password@host:port/path?query#fragment.
#include <algorithm>
#include <charconv>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/form_functions/patterns.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/util/util_object.h"

namespace {

[[noreturn]] void ThrowMalformedURL(JSLocalRoots& roots) {
  JSThrowTypeError("Error in JS: The URL is missing, or it is not well-formed", roots);
}

// Takes what stands from that place on off the text, and answers it without its first character.
std::string_view CutOff(std::string_view& text, std::size_t place) {
  if (place == text.npos) return {};
  return std::exchange(text, text.substr(0, place)).substr(place + 1);
}

bool ReadWhole(std::string_view text, auto& number, int base) {
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number, base);
  return read.ec == std::errc() && read.ptr == end;
}

JSString* DecodePart(std::string_view part, std::size_t longest, JSLocalRoots& roots) {
  if (part.size() > longest) ThrowMalformedURL(roots);
  std::string text;
  for (std::size_t i = 0; i < part.size(); ++i) {
    auto byte = static_cast<std::uint8_t>(part[i]);
    if (byte == '%') {
      if (i + 2 >= part.size() || !ReadWhole(part.substr(i + 1, 2), byte, 16))
        ThrowMalformedURL(roots);
      i += 2;
    }
    text += static_cast<char>(byte);
  }
  return JSStringFromBytes(text, roots);
}

}  // namespace

JSValue UtilCrackURL(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  constexpr std::size_t longest_scheme = 32, longest_host = 256, longest_name = 128,
                        longest_path = 2048;
  std::string_view rest = JSToText(arguments[0], roots);
  const std::string_view scheme = rest.substr(0, rest.find("://"));
  if (scheme.size() == rest.size() || scheme.size() > longest_scheme || !AFIsLetter(rest[0]))
    ThrowMalformedURL(roots);
  rest.remove_prefix(scheme.size() + 3);

  const std::string_view fragment = CutOff(rest, rest.find('#'));
  const std::string_view query = CutOff(rest, rest.find('?'));
  const std::string_view path = rest.substr(std::min(rest.find('/'), rest.size()));
  rest.remove_suffix(path.size());
  std::string_view host = rest.substr(rest.rfind('@') + 1);
  std::string_view user = rest.substr(0, rest.size() - std::min(host.size() + 1, rest.size()));
  const std::string_view password = CutOff(user, user.find(':'));
  const std::string_view digits = CutOff(host, host.find(':', host.rfind(']') + 1));
  std::uint16_t port = scheme == "http" ? 80 : scheme == "https" ? 443 : 0;
  if (!digits.empty() && !ReadWhole(digits, port, 10)) ThrowMalformedURL(roots);

  JSObject* const parts =
      JSNewObject({{"scheme", roots.NewString(scheme)},
                   {"host", DecodePart(host, longest_host, roots)},
                   {"port", port},
                   {"user", DecodePart(user, longest_name, roots)},
                   {"password", DecodePart(password, longest_name, roots)},
                   {"path", DecodePart(path, longest_path, roots)},
                   {"querry", DecodePart(query, longest_path, roots)},
                   {"fragment", DecodePart(fragment, longest_path - query.size(), roots)},
                   {"urlnType", 1}},
                  roots);
  if (scheme != "http" && scheme != "https" && scheme != "file") {
    JSThrowTypeError(
        "Error: Supported schemes are file, http, and https. Scheme is:" + std::string(scheme),
        roots);
  }
  return parts;
}
