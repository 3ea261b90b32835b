// The errors of the document's own objects. They are plain Errors that only their "name" tells
// apart.
#pragma once

#include "javascript/engine/values/error.h"

enum class JSPdfErrorKind {
  InvalidGet,
  InvalidSet,
  DeadObject,
  MissingArgError,
  RangeError,
  GeneralError,
};

JSError* JSCreatePdfError(JSPdfErrorKind kind, JSLocalRoots& roots);

[[noreturn]] inline void JSThrowPdfError(JSPdfErrorKind kind, JSLocalRoots& roots) {
  throw JSThrow{JSCreatePdfError(kind, roots)};
}

[[noreturn]] inline void JSThrowTypeError(std::string_view message, JSLocalRoots& roots) {
  JSThrowError(JSErrorKind::TypeError, message, roots);
}
