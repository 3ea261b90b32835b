// The classes of this folder for the class table. Whoever sets the engine up calls it.
#pragma once

class qvPDFClassTable;

void qvAddFontClasses(qvPDFClassTable& classes);
