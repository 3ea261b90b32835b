// The current page as hosts ask for it: by a zoom, on a surface of theirs or as a picture.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/base.h"
#include "platform/geometry.h"

class qvCanvas;
class qvPDFObject;
class qvReportDoc;

// A prepared surface shows twips * zoom / 2000 pixels, the document's own zoom for one below 0;
// otherwise its matrix counts as it is.
HRESULT qvDrawCurrentPage(qvReportDoc& document, qvCanvas& canvas, bool prepare, int zoom = -1);
// At the document's zoom times the scale; the pixel that is scrolled to lies in the corner.
HRESULT qvDrawCurrentPageRT(qvReportDoc& document, qvCanvas& canvas, float scale, qvPoint scroll);
// The page as a PNG file.
HRESULT qvGetCurrentPageAsImage(qvReportDoc& document, std::vector<std::uint8_t>& png, int zoom);
// Of that page, or the current one for no_page. With an object, only that one, on nothing. Null
// when there is no such page, or the picture would be too large.
std::unique_ptr<qvCanvas> qvRenderAreaToBitmap(qvReportDoc& document, const qvRectF& area,
                                               std::int32_t page, qvPDFObject* object, int zoom);
