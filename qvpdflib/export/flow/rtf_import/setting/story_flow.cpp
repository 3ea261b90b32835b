// Pours a story into an area, as far as it fits there.
#include "export/flow/rtf_import/setting/flow.h"

namespace rtf_import {

// An unfinished block stays in block_, so the next call goes on within it. next_ moves past a
// Break before that is answered, or the next area would meet the same break again.
Poured StoryFlow::Pour(Area& area) {
  while (block_ || next_ < story_.size()) {
    if (!block_) {
      setting_.allowance.Take(sizeof(Block));
      const Block& block = story_[next_++];
      if (const Break* const kind = std::get_if<Break>(&block))
        return *kind == Break::Page ? Poured::PageBreak : Poured::ColumnBreak;
      const Paragraph* const paragraph = std::get_if<Paragraph>(&block);
      block_ = paragraph ? MakeParagraphFlow(setting_, *paragraph)
                         : MakeTableFlow(setting_, *std::get<std::shared_ptr<Table>>(block));
    }
    // A paragraph that asked for a new page stays here too and is offered that page.
    if (const Poured poured = block_->Pour(area); poured != Poured::All) return poured;
    block_.reset();
  }
  return Poured::All;
}

}  // namespace rtf_import
