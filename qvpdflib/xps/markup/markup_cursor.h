// Walks the elements of a part from parent to child. Of alternatives it shows the fallback, as if
// that stood there alone. Where the markup breaks off, all open elements end.
#pragma once

#include <functional>

#include "core/filters/coder.h"
#include "core/packages/pack_uri.h"
#include "platform/formats/xml.h"
#include "xps/model/values.h"

namespace xps {

// Takes what is wrong with a package without ending the reading.
using Complaints = std::function<void(const MetroString& text)>;

// The part that a reference in that one names, in its one spelling. Throws MetroException for an
// empty one.
opc::PartName ResolvePartName(const opc::PartName& holder, std::string_view reference);

class MarkupCursor {
 public:
  // The bytes must outlive the cursor.
  explicit MarkupCursor(ByteView markup) : xml_(markup) {}

  // Of the element that was reached last; the root has 1.
  int Depth() const { return depth_; }
  // To the next child of the open element of that depth, past whatever is left of the child before.
  // False at that element's end.
  bool NextChild(int depth);
  // Calls the action with the name of each child of the element that was just reached.
  void ForEachChild(const auto& action) {
    for (const int depth = depth_; !is_broken_ && NextChild(depth);)
      action(Name());
  }

  // These hold until the cursor moves.
  std::string_view Name() const { return xml_.Name(); }
  std::span<const qvXmlReader::Attribute> Attributes() const { return xml_.Attributes(); }
  std::optional<std::string_view> Find(std::string_view attribute) const {
    return xml_.GetAttribute(attribute);
  }
  std::string_view Get(std::string_view attribute) const { return Find(attribute).value_or(""); }

  // As if the markup broke off here.
  void GiveUp();
  bool IsBroken() const { return is_broken_; }
  void ReportBreak(const opc::PartName& part, const Complaints& complain) const;

 private:
  qvXmlReader xml_;
  int depth_ = 0;
  bool is_broken_ = false;
};

}  // namespace xps
