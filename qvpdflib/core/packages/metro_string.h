// Text of packages: the names of their parts and the XML in them. It is UTF-8 from end to end,
// so nothing is converted between the XML reader, the writers and the zip container; only the
// document's own texts (qvString) are, when they are written.
//
// XML is written by appending to a MetroString, which is then the content of a part.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

class qvString;

namespace opc {

using MetroString = std::string;

enum class ErrorType {
  EmptyPointer,
  FileNotFound,
  GenericError,
  IllegalArguments,
  ParserError,
  PartNotFound,
  ReadError,
  UnsupportedOperation,
  WriteError,
};

// What everything that reads or writes packages throws, by value.
class MetroException : public std::runtime_error {
 public:
  MetroException(const MetroString& message, ErrorType kind)
      : std::runtime_error(message), kind_(kind) {}
  ErrorType Kind() const { return kind_; }

 private:
  ErrorType kind_;
};

// ---- Cutting -------------------------------------------------------------------

// Without the white space at both ends.
std::string_view Trim(std::string_view text);
// The pieces between separators, empty ones included. A text with blanks is cut at its first
// separator and from there on at blanks: "1,2 3,4" gives "1", "2" and "3,4".
std::vector<std::string_view> Split(std::string_view text, char separator);

// ---- Writing XML ---------------------------------------------------------------

inline void MetroWriteStartTag(MetroString& out, std::string_view name) {
  out.append("<").append(name).append(">");
}
inline void MetroWriteEndTag(MetroString& out, std::string_view name) {
  out.append("</").append(name).append(">");
}
// Text for any place in XML: what has a meaning there becomes a reference, line ends and tabs
// too (attributes would lose them), and characters that XML can't hold are left out.
void MetroWriteEscaped(MetroString& out, std::string_view text);
void MetroWriteEscaped(MetroString& out, const qvString& text);

}  // namespace opc
