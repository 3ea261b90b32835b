// The object with which scripts describe a print job, and what the engine takes from it.
#pragma once

#include <cstdint>
#include <string>

#include "core/text/string.h"
#include "javascript/engine/values/object.h"

class qvReportDoc;

struct JSPrintSettings {
  bool bUI = true;
  // Pages count from 1; 0 stands for the first, and for the last.
  std::int32_t nStart = 0;
  std::int32_t nEnd = 0;
  bool bSilent = false;
  bool bShrinkToFit = false;
  bool bPrintAsImage = false;
  bool bReverse = false;
  bool bAnnotations = true;
  std::int32_t duplex = 1;  // as "DuplexPrinting": one side
  qvString printerName = {};
  qvString fileName = {};
  std::int32_t copies = 1;
};

// "PrintParams": each property holds its own name.
JSObject* JSCreatePrintParamsObject(JSLocalRoots& roots);
// What getPrintParams answers: the document's settings, and the usual ones of the rest.
JSObject* JSCreatePrintParams(qvReportDoc& document, JSLocalRoots& roots);

// Values of the wrong type are passed over.
void JSReadPrintParams(JSObject& params, JSPrintSettings& settings, JSLocalRoots& roots);
// From an object like {bUI: false, nStart: 2}. False when it has none of these names.
bool JSReadNamedPrintArguments(JSObject& named, JSPrintSettings& settings, JSLocalRoots& roots);
