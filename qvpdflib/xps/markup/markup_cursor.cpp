/*
 * Steps through the XML of a part while counting the open elements, and brings references to part
 * names into one form.
 */
#include "xps/markup/markup_cursor.h"

#include <filesystem>

namespace xps {

opc::PartName ResolvePartName(const opc::PartName& holder, std::string_view reference) {
  opc::PartName name = holder.Resolve(opc::PackURI(MetroString(opc::Trim(reference))));
  // Only a name with a segment that begins with a dot needs this: "/a/../b" becomes "/b".
  if (name.GetValue().find("/.") == MetroString::npos) return name;
  return opc::PartName(std::filesystem::path(name.GetValue()).lexically_normal().generic_string());
}

bool MarkupCursor::NextChild(int depth) {
  using Node = qvXmlReader::Node;
  while (depth_ >= depth) {
    const Node node = xml_.Next();
    if (node == Node::End || node == Node::Error) {
      is_broken_ = node == Node::Error;
      // This lies below every depth a caller can hold, so all the nested loops end.
      depth_ = -1;
    } else if (node != Node::Text && Name() != "AlternateContent" && Name() != "Fallback") {
      depth_ += node == Node::Element ? 1 : -1;
      // The wrappers skipped above add no depth, so what a Fallback holds appears as the parent's
      // own child. A Choice does add depth but is never shown, and so its content is passed over.
      if (node == Node::Element && depth_ == depth + 1 && Name() != "Choice") return true;
    }
  }
  return false;
}

void MarkupCursor::GiveUp() {
  is_broken_ = true;
  depth_ = -1;
}

void MarkupCursor::ReportBreak(const opc::PartName& part, const Complaints& complain) const {
  if (!is_broken_) return;
  const std::string reason = xml_.ErrorText();
  complain(part.GetValue() + ": " +
           (reason.empty() ? "too much markup for a file of this size" : reason));
}

}  // namespace xps
