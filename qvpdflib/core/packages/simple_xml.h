// A small XML document in memory, for settings and the like. Names and values are UTF-8, without
// namespaces. Values are reached by keys: a path of element names below this element and, after
// a colon, an attribute ("Standard:PageWidth", "a/b").
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct qvSimpleXmlElement {
  struct Attribute {
    std::string name;
    std::string value;
  };

  std::string name;
  std::string value;
  std::vector<Attribute> attributes;
  std::vector<qvSimpleXmlElement> children;

  // The root of a document; nothing when that is not well-formed.
  static std::optional<qvSimpleXmlElement> Load(std::span<const std::uint8_t> xml);
  // The document with this as its root; Load gives the same values back.
  std::string Save() const;

  // The value at a key; null or nothing when it isn't there. A flag is set when its text begins
  // with "t", and a text that is no number counts as 0.
  const std::string* GetText(std::string_view key) const;
  std::optional<std::int32_t> GetInt(std::string_view key) const;
  std::optional<bool> GetBool(std::string_view key) const;
  // Changes the value at a key. Where something is missing, it is created, or false the answer.
  bool SetText(std::string_view key, std::string_view text, bool create);
  // Creates the value at a key; false, and nothing changes, when there is one.
  bool AddText(std::string_view key, std::string_view text) {
    return !GetText(key) && SetText(key, text, true);
  }

  // The first element of that name at any depth below this one; the nearer children come first.
  // Null when there is none.
  qvSimpleXmlElement* FindElement(std::string_view wanted);
};
