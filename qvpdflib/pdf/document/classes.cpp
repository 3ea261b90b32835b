#include "pdf/document/classes.h"

#include "pdf/document/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/coredocument.h"
#include "pdf/document/corepage.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption.h"
#include "pdf/document/hyperlink.h"
#include "pdf/document/keyjoin.h"
#include "pdf/document/page.h"
#include "pdf/syntax/classtable.h"

void qvAddDocumentClasses(qvPDFClassTable&) {}
