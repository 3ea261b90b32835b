// The classes of this folder for the class table. Whoever sets the engine up calls it; a class
// that another folder added before under the same type name stays.
#pragma once

class qvPDFClassTable;

void qvAddDocumentClasses(qvPDFClassTable& classes);
