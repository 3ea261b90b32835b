#include "apps/folvane/info.h"

#include <charconv>
#include <cmath>
#include <iostream>

#include "apps/folvane/arguments.h"
#include "managed/document.h"

namespace {

std::string Quote(std::string_view text) {
  std::string quoted = "\"";
  for (const char byte : text) {
    const auto code = static_cast<unsigned char>(byte);
    if (byte == '"' || byte == '\\') {
      quoted += '\\';
      quoted += byte;
    } else if (code < 32) {
      constexpr char digits[] = "0123456789abcdef";
      quoted += "\\u00";
      quoted += digits[code >> 4];
      quoted += digits[code & 15];
    } else {
      quoted += byte;
    }
  }
  return quoted + '"';
}

// Thousandths of a point are more than anybody sees.
std::string Number(double value) {
  char digits[64];
  const auto end = std::to_chars(digits, digits + sizeof digits, std::round(value * 1000) / 1000);
  return {digits, end.ptr};
}

}  // namespace

int ShowInfo(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file, arguments.Option("--password")))
    return Fail(file, document.OpenErrorText());

  std::string sizes;
  for (int page = 1; page <= document.PageCount(); ++page) {
    const auto size = document.GetPageSize(page);
    if (page > 1) sizes += ", ";
    sizes += '[' + Number(size.width) + ", " + Number(size.height) + ']';
  }
  std::cout << "{\"version\": " << Quote(document.Version())
            << ", \"pages\": " << document.PageCount()
            << ", \"encrypted\": " << (document.Protected() ? "true" : "false")
            << ", \"title\": " << Quote(document.Title())
            << ", \"warnings\": " << document.WarningLevel() << ", \"sizes\": [" << sizes << "]}\n";
  std::cout.flush();
  return std::cout ? 0 : Fail(file, "the output can't be written");
}
