// The readers of the small parts: the lists of documents and pages, and the structure. Markup that
// breaks off gives what came before, and a complaint; a number out of its range throws
// MetroException.
#pragma once

#include <limits>

#include "xps/markup/markup_cursor.h"
#include "xps/model/parts.h"

namespace xps {

struct MarkupSource {
  const PartName& name;
  ByteView bytes;
  const Complaints& complain;
  std::int64_t* allowance = nullptr;  // of weight, which the pages of a package share
  std::uint64_t most_weight = std::numeric_limits<std::uint64_t>::max();  // of this part
};

std::vector<PartName> ReadFixedDocumentSequenceMarkup(const MarkupSource& source);
std::vector<PageContent> ReadFixedDocumentMarkup(const MarkupSource& source);
DocumentStructure ReadDocStructureMarkup(const MarkupSource& source);
StoryFragments ReadStoryFragmentsMarkup(const MarkupSource& source);

}  // namespace xps
