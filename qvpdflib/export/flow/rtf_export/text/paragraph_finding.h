// Pages know lines only. Those that are running text become paragraphs here, so that they flow on
// when somebody writes in them; headings, lists and the cells of tables stay lines.
#pragma once

#include "export/flow/rtf_export/text/page_text_dc.h"

// What was laid out as a paragraph stays as it is.
void qvFindParagraphs(qvPageText& text);
