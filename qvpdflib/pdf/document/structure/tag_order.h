// The tags of pages that were moved. The structure has them where the pages once were, so a screen
// reader would go through the document in its old order.
#pragma once

#include <cstddef>
#include <span>

class qvPDFAlternates;
class qvPDFDocument;

// Puts chapters, and what they hold, in the order of the pages that a save has chosen, until the
// alternates are gone. A chapter into which pages of others have come is parted there. What didn't
// follow the pages of its file, such as the articles of a magazine, stays as it is.
void qvOrderTags(qvPDFDocument& document, std::span<const std::size_t> pages,
                 qvPDFAlternates& alternates);
