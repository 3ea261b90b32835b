/*
 * Builds the scripts' util object and holds its shorter methods; the longer ones are only listed
 * in its table. JSCreateUtilObject makes a plain object and puts the table's methods on it, and
 * scripts then call them with arguments that each method converts for itself. UtilReadInteger
 * isn't in the table: it serves code that reads numbers from texts.
 */
#include "javascript/bindings/util/util_object.h"

#include "core/text/date_pattern.h"
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/engine/library/date.h"
#include "platform/text.h"

namespace {

JSValue UtilPrintd(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const JSDate* const date = JSCast<JSDate>(arguments[1]);
  if (!date) JSThrowTypeError("util.printd called without a Date object", roots);
  const std::string_view pattern = JSToText(arguments[0], roots);
  if (!date->IsValid()) return roots.NewString("");
  // GetMonth() counts from 0, as scripts do, but the pattern wants months from 1: January goes
  // from 0 to 1.
  return roots.NewString(
      qvWriteDate(pattern, {date->GetYear(), date->GetMonth() + 1, date->GetDayOfMonth(),
                            date->GetHours(), date->GetMinutes(), date->GetSeconds()}));
}

JSValue UtilPrintx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (arguments.Count() != 2)
    JSThrowTypeError("util.printX requires exactly 2 args: cFormat and cSource", roots);
  const std::u32string mask = JSToCharacters(JSToText(arguments[0], roots));
  const std::u32string source = JSToCharacters(JSToText(arguments[1], roots));
  return JSStringFromCharacters(UtilFillMask(mask, source), roots);
}

JSValue AnswerEmptyText(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  return roots.NewString("");
}

constexpr JSMethod util_methods[] = {
    {"printd", 2, UtilPrintd},
    {"printf", 2, UtilPrintf},
    {"printx", 2, UtilPrintx},
    {"scand", 2, UtilScand},
    {"crackURL", 2, UtilCrackURL},

    // Scripts have neither streams nor rich text.
    {"iconStreamFromIcon", 2, JSAnswerNull},
    {"streamFromString", 2, JSAnswerNull},
    {"stringFromStream", 2, AnswerEmptyText},
    {"spansToXML", 2, AnswerEmptyText},
    {"xmlToSpans", 2, JSAnswerNull},
};

}  // namespace

JSObject* JSCreateUtilObject(JSLocalRoots& roots) {
  JSObject* const util = roots.NewObject();
  JSPutMethods(util, util_methods, 0, roots);
  return util;
}

int UtilReadInteger(std::string_view text, JSLocalRoots& roots) {
  if (const std::optional<std::int32_t> number = JSReadLeadingInt(text)) return *number;
  // Read again only to choose the message: "abc" uses no characters and is invalid, while
  // 99999999999 is a number but doesn't fit 32 bits.
  std::size_t used = 0;
  ReadInteger(text, &used);
  throw JSThrow{
      JSCreateError(used == 0 ? "invalid stoi argument" : "stoi argument out of range", roots)};
}
