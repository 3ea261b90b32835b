// What stands in the markup of a page. An element is filled by whoever makes it, a reader or the
// device, and is shared and unchanged from then on. Members have the names of their attributes.
#pragma once

#include <memory>

#include "xps/model/markup_writer.h"

namespace xps {

class PageElement {
 public:
  PageElement() = default;
  PageElement(const PageElement&) = default;
  PageElement(PageElement&&) = default;
  PageElement& operator=(const PageElement&) = default;
  PageElement& operator=(PageElement&&) = default;
  virtual ~PageElement() = default;

  virtual void XMLWrite(MarkupWriter& out) const = 0;
  // For pages that are written as XAML.
  virtual void XAMLWrite(MarkupWriter& out) const { XMLWrite(out); }

  MetroString Key;  // by which a dictionary of resources knows it
};

using ElementRef = std::shared_ptr<const PageElement>;

}  // namespace xps
