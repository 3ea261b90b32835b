// The document's private data in a file: the settings of its design, and for each page that has
// any what pages/page_design.h keeps. Files are saved with it when "FileSaveOption" asks for the
// design, and it is read back unless "IgnoreDesignInformationOnOpen" says no.
#pragma once

#include <cstddef>
#include <string_view>

class qvReportDoc;

// The pages of the file stand in the document from `first_page` on; behind others they bring no
// settings.
void qvReadDesign(qvReportDoc& document, std::string_view bytes, std::size_t first_page);
