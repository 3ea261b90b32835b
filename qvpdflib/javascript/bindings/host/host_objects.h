// "app" and "console", through which scripts reach the host and its user, and the objects that only
// hold constants.
#pragma once

#include "javascript/engine/values/function.h"

JSObject* JSCreateAppObject(JSLocalRoots& roots);
JSObject* JSCreateConsoleObject(JSLocalRoots& roots);
JSValue JSConsolePrintLn(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);

// "color", "font", "border", "display" and "zoomtype".
void JSPutConstantObjects(JSObject& document, JSLocalRoots& roots);
