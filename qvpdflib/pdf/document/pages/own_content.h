// Resources that have a content of their own, as pages do: forms, cells of patterns, the masks of
// states and Type 3 fonts. For those who look through everything that a page may run.
#pragma once

#include <optional>

#include "core/filters/coder.h"

class qvPDFPage;
class qvPDFResource;

// The resource whose own resources count when this one is used; null for those without a content.
qvPDFResource* qvFindContentOwner(qvPDFResource* resource);
// Of a font all its glyphs. Nothing when a stream can't be decoded.
std::optional<Bytes> qvReadOwnContent(qvPDFResource& owner);
// All that calls the resources of a page: a content, and the appearances that have none of their
// own.
Bytes qvJoinCallers(qvPDFPage& page, Bytes content);
