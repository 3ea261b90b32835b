// Reading the small XML parts of a package, of which only elements and attributes count.
#pragma once

#include <cstdint>
#include <span>

#include "core/packages/metro_string.h"
#include "platform/formats/xml.h"

namespace opc {

// Calls the action with the reader at each element. Throws MetroException when the part is not
// well-formed, or made to harm.
template <class Action>
void ForEachElement(std::span<const std::uint8_t> xml, std::string_view part, Action action) {
  qvXmlReader reader(xml);
  for (auto node = reader.Next(); node != qvXmlReader::Node::End; node = reader.Next()) {
    if (node == qvXmlReader::Node::Error) {
      throw MetroException(MetroString(part) + ": " + reader.ErrorText(), ErrorType::ParserError);
    }
    if (node == qvXmlReader::Node::Element) action(reader);
  }
}

}  // namespace opc
