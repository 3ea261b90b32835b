/*
 * Prints what is known about a document as one JSON object on a single line. The helpers turn
 * values into finished JSON text, and ShowInfo only strings these pieces together. Lists travel as
 * vectors of finished elements, which ListMember makes into a whole member or into nothing.
 * Signatures and fields are gathered before the warning level is read, and nothing is printed
 * until both are ready.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iostream>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/fields.h"

using namespace Varkel::Folvane;

namespace {

// Makes a JSON string with its quotation marks. Bytes from 128 up pass unchanged, so the result is
// in whatever encoding the text had.
std::string Quote(std::string_view text) {
  std::string quoted = "\"";
  for (const char byte : text) {
    // Where char is signed, bytes from 128 up are negative and would pass for control characters
    // below without this cast.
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
  // to_chars takes the fewest digits that give the same double and ignores the locale, so the
  // decimal sign stays a point as JSON needs: 595.27559 becomes 595.276, and 612 stays 612.
  const auto end = std::to_chars(digits, digits + sizeof digits, std::round(value * 1000) / 1000);
  return {digits, end.ptr};
}

// As a member of the object; nothing for an empty list.
std::string ListMember(std::string_view name, const std::vector<std::string>& values) {
  // The values must be JSON already, since they are joined as they are; plain texts go through
  // QuoteAll first.
  std::string list;
  for (const std::string& value : values)
    list += (list.empty() ? "" : ", ") + value;
  // Brings its own comma in front, so it can follow another member directly but can't be the first
  // one of an object.
  return list.empty() ? list : ", " + Quote(name) + ": [" + list + "]";
}

// Works on its own copy, so the caller's list keeps its plain texts.
std::vector<std::string> QuoteAll(std::vector<std::string> texts) {
  std::ranges::transform(texts, texts.begin(), Quote);
  return texts;
}

struct Meaning {
  std::uint32_t bit;
  const char* text;
};

// What is wrong with a file. That its table is compressed is only the newer way to write one.
constexpr Meaning warnings[] = {
    {qvWarningKeyNotKept, "a key stands twice, or its value makes no sense"},
    {qvWarningNoResources, "a page lacks its list of fonts and pictures"},
    {qvWarningDesignDamaged, "tables and formulas of this program could not be read"},
    {qvWarningRepaired, "something had to be repaired or left out"},
    {qvWarningNotAtStart, "other bytes stand before the document"},
    {qvWarningBytesBehindEnd, "other bytes stand behind the document"},
};

std::uint32_t FindFaults(const IqvDocument& document) {
  // A level of qvWarningSevere and nothing else counts as no fault. Together with another bit it
  // stays in the number, though the table above has no text for it.
  const std::uint32_t level = document.WarningLevel() & ~qvWarningCompressedTable;
  return level == qvWarningSevere ? 0 : level;
}

// The order matters: ListSignatures writes only the first meaning that Explain finds.
constexpr Meaning signature_results[] = {
    {1, "nothing has changed since it was signed"},
    {2, "can't be checked"},
    {4, "the document has changed since it was signed"},
    {8, "of a kind that isn't checked here"},
};

// Gives the texts in the table's order and already quoted, so they go to ListMember without
// QuoteAll. Bits that the table doesn't know are dropped here and show only in the number printed
// beside the texts.
std::vector<std::string> Explain(std::uint32_t bits, std::span<const Meaning> meanings) {
  std::vector<std::string> texts;
  for (const auto& [bit, text] : meanings) {
    if (bits & bit) texts.push_back(Quote(text));
  }
  return texts;
}

std::vector<std::string> ListSignatures(const IqvDocument& document) {
  std::vector<std::string> list;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects()) {
    const IqvAttribute verification = field.Attribute("SignatureResult");
    const auto result = verification ? static_cast<std::uint32_t>(verification.Value().ToInt()) : 0;
    // A field without the attribute has 0 as well, so this leaves out whatever bears no result.
    if (result == 0) continue;
    const std::vector<std::string> meaning = Explain(result, signature_results);
    list.push_back("{\"field\": " + Quote(field.Name()) +
                   ", \"signer\": " + Quote(field.Attribute("SignerName").Value().ToString()) +
                   ", \"result\": " + std::to_string(result) +
                   (meaning.empty() ? "" : ", \"meaning\": " + meaning[0]) + '}');
  }
  return list;
}

// Choices and "readonly" appear only where a field has them; a reader must take a missing
// "readonly" for false.
std::vector<std::string> DescribeFieldsAsJson(const IqvDocument& document) {
  std::vector<std::string> list;
  for (const FormField& field : ListFields(document)) {
    list.push_back("{\"name\": " + Quote(field.name) + ", \"kind\": " + Quote(field.kind) +
                   ", \"value\": " + Quote(field.value) +
                   ListMember("choices", QuoteAll(field.choices)) +
                   (field.is_read_only ? ", \"readonly\": true" : "") + '}');
  }
  return list;
}

}  // namespace

int ShowInfo(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const IqvDocument document = OpenDocument(arguments);

  std::string sizes;
  // Pages count from 1, so the last one is PageCount itself.
  for (int page = 1; page <= document.PageCount(); ++page) {
    const auto size = document.GetPageSize(page);
    if (page > 1) sizes += ", ";
    sizes += '[' + Number(size.width) + ", " + Number(size.height) + ']';
  }
  // Looking at the signatures may tell of more.
  const std::string signatures = ListMember("signatures", ListSignatures(document));
  const std::string fields = ListMember("fields", DescribeFieldsAsJson(document));
  const std::uint32_t level = FindFaults(document);
  // The pieces made by ListMember stand without a comma between them, because each brings its own
  // or is empty.
  std::cout << "{\"version\": " << Quote(document.Version())
            << ", \"pages\": " << document.PageCount()
            << ", \"encrypted\": " << (document.Protected() ? "true" : "false")
            << ", \"title\": " << Quote(document.Title()) << ", \"warnings\": " << level
            << ListMember("warning_texts", Explain(level, warnings))
            << ListMember("errors", QuoteAll(DescribeErrors(document))) << signatures
            << ", \"sizes\": [" << sizes << ']' << fields << "}\n";
  FinishOutput(document, file);
  return 0;
}
