// The headers of a section. Letterheads stand there, so the section's first page gets the one that
// it would show; those of other pages are left out.
#pragma once

#include <map>

#include "export/flow/rtf_import/content.h"

namespace rtf_import {

class PageHeaders {
 public:
  enum class Kind : std::uint8_t { First, Right, All, Left };

  void Set(Kind kind, Story story) { stories_[kind] = std::move(story); }

  // At the section's end; the next one begins without any. What the page before has isn't repeated.
  Story TakeShown(const SectionFormat& format, bool starts_page);
  // Whether words of other pages were left out so far.
  bool HaveOthers() const { return have_others_; }

 private:
  std::map<Kind, Story> stories_;  // in the order in which a first page chooses
  std::u16string last_words_;
  bool have_others_ = false;
};

}  // namespace rtf_import
