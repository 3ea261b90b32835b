#include <charconv>
#include <cmath>
#include <iostream>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"

using namespace Varkel::Folvane;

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

std::string ListErrors(const IqvDocument& document) {
  std::string list;
  for (const std::string& line : DescribeErrors(document))
    list += (list.empty() ? ", \"errors\": [" : ", ") + Quote(line);
  return list.empty() ? list : list + ']';
}

std::string ListSignatures(const IqvDocument& document) {
  std::string list;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects()) {
    const IqvAttribute verification = field.Attribute("SignatureResult");
    const int result = verification ? verification.Value().ToInt() : 0;
    if (result == 0) continue;
    list += (list.empty() ? ", \"signatures\": [" : ", ") + ("{\"field\": " + Quote(field.Name())) +
            ", \"signer\": " + Quote(field.Attribute("SignerName").Value().ToString()) +
            ", \"result\": " + std::to_string(result) + '}';
  }
  return list.empty() ? list : list + ']';
}

}  // namespace

int ShowInfo(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const IqvDocument document = OpenDocument(arguments);

  std::string sizes;
  for (int page = 1; page <= document.PageCount(); ++page) {
    const auto size = document.GetPageSize(page);
    if (page > 1) sizes += ", ";
    sizes += '[' + Number(size.width) + ", " + Number(size.height) + ']';
  }
  const std::string signatures = ListSignatures(document);
  std::cout << "{\"version\": " << Quote(document.Version())
            << ", \"pages\": " << document.PageCount()
            << ", \"encrypted\": " << (document.Protected() ? "true" : "false")
            << ", \"title\": " << Quote(document.Title())
            << ", \"warnings\": " << document.WarningLevel() << ListErrors(document) << signatures
            << ", \"sizes\": [" << sizes << "]}\n";
  return FinishOutput(file);
}
