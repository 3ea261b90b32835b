#include "javascript/bindings/pdf_errors.h"

JSError* JSCreatePdfError(JSPdfErrorKind kind, JSLocalRoots& roots) {
  constexpr std::pair<std::string_view, std::string_view> texts[] = {
      {"InvalidGet", "Get not possible, invalid or unknown"},
      {"InvalidSet", "Set not possible, invalid or unknown"},
      {"DeadObject", "Object is dead"},
      {"MissingArgError", "Missing required argument"},
      {"RangeError", "Invalid argument value"},
      {"GeneralError", "Operation failed"},
  };
  const auto& [name, message] = texts[static_cast<std::size_t>(kind)];
  JSError* const error = JSCreateError(message, roots);
  error->Put("name", roots.NewString(name), roots);
  return error;
}
