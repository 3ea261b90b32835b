// Content that is poured into one area after the other, and remembers how far it has come. It
// refers to the content, which outlives it.
#pragma once

#include "export/flow/rtf_import/setting/area.h"

namespace rtf_import {

// Why pouring has ended.
enum class Poured { All, AreaIsFull, ColumnBreak, PageBreak };

class Flow {
 public:
  virtual ~Flow() = default;
  virtual Poured Pour(Area& area) = 0;
};

std::unique_ptr<Flow> MakeParagraphFlow(Setting& setting, const Paragraph& paragraph);
std::unique_ptr<Flow> MakeTableFlow(Setting& setting, const Table& table);

class StoryFlow final : public Flow {
 public:
  StoryFlow(Setting& setting, const Story& story) : setting_(setting), story_(story) {}

  Poured Pour(Area& area) override;

 private:
  Setting& setting_;
  const Story& story_;
  std::size_t next_ = 0;
  std::unique_ptr<Flow> block_;  // the one before the next, until it is poured
};

}  // namespace rtf_import
