// The text of one XML part while it is written. It knows which elements are open, so that
// writers can hand an open paragraph or run to each other, and which relationships the part uses.
// Values and texts are escaped here; there are no line breaks and no indentation.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "core/packages/metro_string.h"

// The elements of WordprocessingML that hold others.
enum class DocxElement : std::uint8_t {
  None,
  Document,
  Body,
  SectionProperties,
  Paragraph,
  ParagraphProperties,
  Run,
  RunProperties,
  Text,
  Picture,
  Drawing,
  Styles,
  Style,
  Fonts,
  Font,
  Tabs,
  Columns,
  TextBoxContent,
  Hyperlink,
  Numbering,
  Number,
  NumberProperties,
  Level,
  AbstractNumber,
  PictureBullet,
  Header,
  Footer,
  Instruction,
  Settings,
  Compatibility,
};

// Says which namespaces the root of a part declares.
enum class DocxPartKind : std::uint16_t {
  CoreProperties = 1,
  ExtendedProperties = 2,
  Story = 4,  // the document, headers, footers, numbering
  Styles = 8,
  ContentTypes = 16,
  Relationships = 32,
  Settings = 64,
  FontTable = 128,
  ShapeStory = 256,  // a story with shapes in DrawingML, which older readers pass over
};

// A name with its prefix, and a value. One without a value is left out.
struct DocxAttribute {
  DocxAttribute(std::string_view name, std::string_view value) : name(name), value(value) {}
  DocxAttribute(std::string_view name, std::int64_t value)
      : name(name), value(std::to_string(value)) {}
  DocxAttribute(std::string_view name, std::optional<int> value)
      : name(name), value(value ? std::to_string(*value) : "") {}
  DocxAttribute(std::string_view name, int value) : DocxAttribute(name, std::int64_t{value}) {}

  std::string_view name;
  std::string value;
};
using DocxAttributes = std::initializer_list<DocxAttribute>;

struct DocxRelationship {
  std::string id;
  std::string type;  // the last segment, for the types of office documents: "image"
  std::string target;
  bool is_external = false;
};

class zwDocxWriter {
 public:
  // ---- The part ----
  void WriteDeclaration();
  void OpenRoot(DocxElement root, DocxPartKind kind);
  // For roots of other vocabularies; WriteEndTag ends them.
  void WriteRootTag(std::string_view name, DocxPartKind kind);

  // ---- Elements that are remembered as open ----
  // Nothing happens when the innermost element is one of that kind already.
  void OpenElement(DocxElement element, DocxAttributes attributes = {});
  // Only when it is the innermost one; answers whether it was.
  bool CloseElement(DocxElement element);
  DocxElement Top() const { return open_.empty() ? DocxElement::None : open_.back(); }
  std::size_t Depth() const { return open_.size(); }

  // ---- Others; names have their prefix ----
  void WriteStartTag(std::string_view name, DocxAttributes attributes = {});
  void WriteEndTag(std::string_view name);
  void WriteEmptyElement(std::string_view name, DocxAttributes attributes = {});
  // <name w:val="value"/>; nothing for an empty value.
  void WriteValue(std::string_view name, std::string_view value);
  void WriteValue(std::string_view name, std::int64_t value);
  // <name>text</name>; nothing for an empty text.
  void WriteTextElement(std::string_view name, std::string_view text,
                        DocxAttributes attributes = {});

  // ---- Text ----
  void WriteText(std::string_view utf8) { opc::MetroWriteEscaped(text_, utf8); }
  void WriteText(std::u16string_view text);  // whole characters
  void WriteComment(std::string_view utf8);
  void WriteMarkup(std::string_view markup) { text_ += markup; }

  // ---- Relationships ----
  // Whoever writes an id says so; the package stores the list beside the part.
  void UseRelationship(const DocxRelationship& relationship);
  std::span<const DocxRelationship> GetRelationships() const { return relationships_; }

  // ---- What was written ----
  const opc::MetroString& GetText() const { return text_; }
  opc::MetroString TakeText() { return std::move(text_); }
  std::size_t Position() const { return text_.size(); }
  struct Edit {
    std::size_t position = 0;
    std::size_t removed = 0;
    std::string inserted = {};
  };
  // All in one pass; the positions are those before the call.
  void Apply(std::vector<Edit> edits);

 private:
  void WriteTag(std::string_view name, DocxAttributes attributes, std::string_view end);

  opc::MetroString text_;
  std::vector<DocxElement> open_;
  std::vector<DocxRelationship> relationships_;
  std::unordered_set<std::string> relationship_ids_;
};

// RRGGBB of a COLORREF, whose opacity doesn't count: in capitals for runs, in small letters for
// shapes.
std::string zwDocxRunColor(std::uint32_t color);
std::string zwDocxColorToHex(std::uint32_t color);
std::string zwDocxDecimals(double value, int decimals);
// "12.50pt"
std::string zwDocxPoints(double twips);
// The prefix and the number in so many digits: "_Toc00000003".
std::string zwDocxNumberedName(std::string_view prefix, int number, std::size_t digits = 1);
