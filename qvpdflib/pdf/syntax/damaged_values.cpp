/*
 * Compares a value with what the row of its key asks for and passes mismatches to the source's
 * ReportOnce. WantedBy folds the many key types into a few groups, Reach resolves a reference and
 * reports one that leads nowhere, and then either FindIllegalElement goes through an array or
 * qvReportDamage judges a single value. The two functions after it do the same for values without
 * a row.
 */
#include "pdf/syntax/damaged_values.h"

#include "pdf/syntax/reading/source.h"
#include "platform/text.h"

namespace {

constexpr int unreachable_code = -2;
constexpr int illegal_token_code = -4;
constexpr int no_object_code = -8;

constexpr std::string_view illegal_decimal = "Found illegal token while reading array of decimals";
constexpr std::string_view illegal_integer = "Found illegal token while reading array of integers";

bool IsBooleanValue(const qvVariant& value) {
  return value.GetTag() == qvVariant::Tag::Boolean;
}

// With which the value begins in its file.
std::string TokenOf(const qvVariant& value) {
  if (value.GetArray()) return "[";
  if (value.GetDictionary()) return "<<";
  if (IsBooleanValue(value)) return value.ToBoolean() ? "true" : "false";
  constexpr std::size_t longest = 64;
  // A long text is cut to its first 64 bytes, so that a report does not carry all of it.
  std::string token(value.Bytes().substr(0, longest));
  if (value.IsNumber()) WriteNumber(token, value.ToDouble());
  return token;
}

// What a row asks for, as far as its reports differ.
enum class Wanted {
  Anything,
  Number,
  Text,
  Integers,
  Decimals,
  Array,
  Dictionary,
  Object,
  Objects
};

Wanted WantedBy(const DictionaryEntries& key) {
  using enum KeyType;
  switch (key.type) {
    case Byte:
    case Short:
    case Integer:
    case Real:
    // Booleans share the group of the numbers, so true under an integer key is not reported, nor
    // is 1 under a boolean one.
    case Boolean:
      return Wanted::Number;
    case Name:
    case NameOrText:
    case Text:
    case Bytes:
    case Block:
    case String:
    case Date:
      return Wanted::Text;
    case Integers:
      return Wanted::Integers;
    case Reals:
      return Wanted::Decimals;
    case Values:
      // Only rows marked for numbers have their elements checked; for the others, a reference that
      // leads nowhere is all that gets reported.
      return key.options.numbers ? Wanted::Decimals : Wanted::Array;
    case Names:
      return Wanted::Array;
    case Dictionary:
      return Wanted::Dictionary;
    case Object:
      return Wanted::Object;
    case Objects:
      return Wanted::Objects;
    default:
      return Wanted::Anything;
  }
}

std::string_view DescribeUnreachable(Wanted wanted) {
  if (wanted == Wanted::Number) return "Error reading integer value (Object size)";
  if (wanted == Wanted::Text) return "Unable to read a direct or indirect string";
  if (wanted == Wanted::Dictionary) return "Unable to read a direct or indirect dictionary";
  return "Unable to read a direct or indirect array";
}

const qvVariant& Reach(qvPDFSource& source, const qvVariant& value, Wanted wanted,
                       qvVariant& room) {
  const qvVariant& found = source.Resolve(value, room);
  // An empty result alone may be a plain null, so LeadsNowhere has to confirm the damage. The
  // report carries the number of the object that the reference names, not of the one that holds
  // it.
  if (found.IsEmpty() && source.LeadsNowhere(value))
    source.ReportOnce(value.GetNumber(), "", "", unreachable_code, DescribeUnreachable(wanted));
  return found;
}

// Only the first one is reported.
void FindIllegalElement(qvPDFSource& source, std::uint32_t number, const qvVariant& value,
                        std::string_view message) {
  const auto report = [&](const qvVariant& item) {
    // References among the elements are not followed, and nulls pass.
    if (item.IsNumber() || item.IsEmpty() || item.IsReference()) return false;
    source.ReportOnce(number, "", TokenOf(item), illegal_token_code, message);
    return true;
  };
  // One value without brackets is judged like an element: a lone number passes, a lone text is
  // reported.
  if (!value.GetArray()) return void(report(value));
  for (const qvVariant& item : *value.GetArray()) {
    if (report(item)) return;
  }
}

}  // namespace

void qvReportDamage(qvPDFSource& source, std::uint32_t number, std::string_view type_name,
                    const DictionaryEntries& key, const qvVariant& value) {
  const auto report = [&](std::string_view message) {
    source.ReportOnce(number, type_name, key.name, illegal_token_code, message);
  };
  const Wanted wanted = WantedBy(key);
  // Links aren't followed for this; numbers stand among the kids of a structure.
  if (wanted == Wanted::Object && (value.IsNumber() || IsBooleanValue(value)))
    report("Invalid token while reading object");
  if (wanted == Wanted::Objects && IsBooleanValue(value))
    report("Invalid token while reading objects array");
  if (wanted == Wanted::Anything || wanted == Wanted::Object || wanted == Wanted::Objects) return;

  qvVariant room;
  const qvVariant& found = Reach(source, value, wanted, room);
  // The two groups differ only in the message: 1.5 among integers passes, as it is a number.
  if (wanted == Wanted::Integers) FindIllegalElement(source, number, found, illegal_integer);
  if (wanted == Wanted::Decimals) FindIllegalElement(source, number, found, illegal_decimal);
  if ((wanted == Wanted::Number && (found.IsString() || found.IsName())) ||
      (wanted == Wanted::Text && (found.IsNumber() || IsBooleanValue(found)))) {
    // The token itself is the message: true under a key for text is reported as "true". Arrays,
    // dictionaries and nulls do not get here.
    report(TokenOf(found));
  }
}

void qvReportDamagedNumbers(qvPDFSource& source, std::uint32_t number, const qvVariant& value) {
  qvVariant room;
  // Reach has to come first, because FindIllegalElement lets a reference pass unseen.
  FindIllegalElement(source, number, Reach(source, value, Wanted::Decimals, room), illegal_decimal);
}

void qvReportDamagedResource(qvPDFSource& source, const qvVariant& value) {
  const bool is_token = value.IsNumber() || value.IsString() || IsBooleanValue(value);
  if (!is_token && !value.IsImpossibleReference()) return;
  // The number is 0 because the caller does not say which object holds the value.
  source.ReportOnce(0, "Resources", TokenOf(value), no_object_code,
                    "Invalid object ID detected while reading resources");
}
