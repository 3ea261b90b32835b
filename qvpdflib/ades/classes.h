// The classes of signatures, for the table by which objects of files are made.
#pragma once

class qvPDFClassTable;

void qvAddSignatureClasses(qvPDFClassTable& classes);
