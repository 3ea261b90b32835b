// The operators for fonts that stand in no systemdict: those of the procedure sets "CIDInit",
// "FontSetInit" and "BitmapFontInit", and those of internaldict.
#pragma once

class psInterpreter;

void psInstallFontProcedureSets(psInterpreter& ps);
