// The rows that this folder adds to the class table.
#pragma once

#include "pdf/syntax/objects/class_table.h"

// Call it before the documents' own classes are added: those bring plain stand-ins for what is
// missing.
void qvAddColorClasses(qvPDFClassTable& classes);
