/*
 * Keeps a small XML document as a tree of elements that callers read and change by key. Load
 * builds the tree from the reader's events, with a stack of the elements that are still open, and
 * Save writes it out recursively. The typed getters rest on GetText, which shares its search with
 * SetText; only the latter can create what is missing.
 */
#include "core/packages/simple_xml.h"

#include "core/packages/metro_string.h"
#include "platform/formats/xml.h"
#include "platform/text.h"

namespace {

// The first of that name; null when there is none and none may be added.
template <class Item>
Item* Find(std::vector<Item>& items, std::string_view name, bool create) {
  for (Item& item : items) {
    if (item.name == name) return &item;
  }
  if (!create) return nullptr;
  // Growing the list may move its items, so pointers from earlier searches in it can't be kept.
  items.emplace_back();
  items.back().name = name;
  return &items.back();
}

// The key "a/b:c" means the attribute c of the element b in a, and "a/b" the text of b. Paths
// start below the root, whose own name isn't part of them.
std::string* FindValue(qvSimpleXmlElement& root, std::string_view key, bool create) {
  const std::size_t colon = std::min(key.find(':'), key.size());
  std::string_view path = key.substr(0, colon);
  qvSimpleXmlElement* element = &root;
  while (element && !path.empty()) {
    const std::string_view name = path.substr(0, path.find('/'));
    // The last name has no slash behind it; without the limit, more would be removed than is left.
    path.remove_prefix(std::min(name.size() + 1, path.size()));
    // Empty names are passed over, so "/a//b" means the same as "a/b".
    if (!name.empty()) element = Find(element->children, name, create);
  }
  // A key without a path stays at the root and finds nothing, even when creating is allowed.
  if (!element || element == &root) return nullptr;
  if (colon + 1 >= key.size()) return &element->value;
  auto* attribute = Find(element->attributes, key.substr(colon + 1), create);
  return attribute ? &attribute->value : nullptr;
}

// The text of an element stands between two line ends that are not part of it.
std::string_view WithoutLineEnds(std::string_view text) {
  constexpr std::string_view kLineEnds = "\r\n";
  if (!text.empty() && kLineEnds.find(text.front()) != text.npos) text.remove_prefix(1);
  if (!text.empty() && kLineEnds.find(text.back()) != text.npos) text.remove_suffix(1);
  return text;
}

void Write(std::string& out, const qvSimpleXmlElement& element, std::size_t depth) {
  out.append(depth, ' ').append("<").append(element.name);
  for (const auto& attribute : element.attributes) {
    out.append(" ").append(attribute.name).append("=\"");
    opc::MetroWriteEscaped(out, attribute.value);
    out += '"';
  }
  if (element.children.empty() && element.value.empty()) {
    out += "/>\n";
    return;
  }
  out += ">\n";
  // Blanks after the text would become part of it: what follows it isn't indented.
  const bool has_text = !element.value.empty();
  if (has_text) {
    // The line ends around the text are the ones that WithoutLineEnds takes off again on loading.
    opc::MetroWriteEscaped(out, element.value);
    out += '\n';
  }
  // After a text, only the first child starts at the margin; the next ones follow an element and
  // can be indented.
  bool indented = !has_text;
  for (const auto& child : element.children) {
    Write(out, child, indented ? depth + 1 : 0);
    indented = true;
  }
  out.append(indented ? depth : 0, ' ').append("</").append(element.name).append(">\n");
}

}  // namespace

std::optional<qvSimpleXmlElement> qvSimpleXmlElement::Load(std::span<const std::uint8_t> xml) {
  qvSimpleXmlElement document;  // the root is its child
  // Only the innermost element gets children, so those around it stay where they are.
  std::vector<qvSimpleXmlElement*> open = {&document};
  qvXmlReader reader(xml);
  while (true) {
    switch (reader.Next()) {
      case qvXmlReader::Node::Element: {
        qvSimpleXmlElement& element = open.back()->children.emplace_back();
        element.name = reader.Name();
        for (const qvXmlReader::Attribute& each : reader.Attributes()) {
          element.attributes.push_back({std::string(each.name), std::string(each.value)});
        }
        open.push_back(&element);
        break;
      }
      case qvXmlReader::Node::EndElement:
        open.pop_back();
        break;
      case qvXmlReader::Node::Text:
        open.back()->value = WithoutLineEnds(reader.Text());
        break;
      case qvXmlReader::Node::End:
        // Needs a root element to be there, so it counts on the reader to report an error for
        // input that has none.
        return std::move(document.children.front());
      case qvXmlReader::Node::Error:
        return std::nullopt;
    }
  }
}

std::string qvSimpleXmlElement::Save() const {
  std::string out;
  Write(out, *this, 0);
  return out;
}

const std::string* qvSimpleXmlElement::GetText(std::string_view key) const {
  return FindValue(const_cast<qvSimpleXmlElement&>(*this), key, false);  // creates nothing
}

std::optional<std::int32_t> qvSimpleXmlElement::GetInt(std::string_view key) const {
  const std::string* text = GetText(key);
  return text ? std::optional(ReadInteger(*text)) : std::nullopt;
}

std::optional<bool> qvSimpleXmlElement::GetBool(std::string_view key) const {
  const std::string* text = GetText(key);
  // Only a small "t" at the start means true: "True" and "1" both give false.
  return text ? std::optional(text->starts_with('t')) : std::nullopt;
}

bool qvSimpleXmlElement::SetText(std::string_view key, std::string_view text, bool create) {
  std::string* value = FindValue(*this, key, create);
  if (!value) return false;
  *value = text;
  return true;
}

// Looks at all direct children before it goes deeper, so a direct child wins over a nested one
// that stands earlier in the document. The element it is called on isn't compared.
qvSimpleXmlElement* qvSimpleXmlElement::FindElement(std::string_view wanted) {
  if (auto* const child = Find(children, wanted, false)) return child;
  for (qvSimpleXmlElement& child : children) {
    if (auto* const found = child.FindElement(wanted)) return found;
  }
  return nullptr;
}
