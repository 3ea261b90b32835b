// Reads XML node after node from bytes in memory, without building a tree. Such documents
// come from strangers: a DOCTYPE is an error, so nobody can declare entities and nothing
// outside the bytes is ever opened, and so are nesting beyond the limit, more than 4,096
// attributes in one element, and a single tag of more than 10 MB.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class qvXmlReader {
 public:
  // An element written as a single tag gives an EndElement too. Comments, processing
  // instructions and text of white space only are skipped.
  enum class Node { Element, EndElement, Text, End, Error };

  // The namespace of a name: its address, and the prefix that stands for it. Both may be empty.
  struct Space {
    std::string_view address;
    std::string_view prefix;
  };
  // Names without their namespace prefix, values with all references resolved.
  struct Attribute {
    std::string_view name;
    std::string_view value;
    Space space = {};
  };

  // UTF-8, or UTF-16 with its mark. The bytes must outlive the reader.
  explicit qvXmlReader(std::span<const std::uint8_t> bytes, int nesting = 256);
  ~qvXmlReader();
  qvXmlReader(const qvXmlReader&) = delete;
  qvXmlReader& operator=(const qvXmlReader&) = delete;

  // What the reader gives about a node is valid until the next call. Nothing follows End and
  // Error.
  Node Next();

  // Of an Element or EndElement, without its namespace prefix.
  std::string_view Name() const { return name_; }
  Space NameSpace() const { return space_; }
  // Of an Element, in the order of the document.
  std::span<const Attribute> Attributes() const { return attributes_; }
  std::optional<std::string_view> GetAttribute(std::string_view name) const;
  // Of a Text node: all text up to the next tag.
  std::string_view Text() const { return text_; }
  // After Error: what is wrong, and in which line.
  const std::string& ErrorText() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
  std::string_view name_;
  Space space_;
  std::string_view text_;
  std::vector<Attribute> attributes_;
};

// The character that HTML calls by this name, as "uuml".
std::optional<std::uint32_t> qvFindHtmlSign(const std::string& name);
