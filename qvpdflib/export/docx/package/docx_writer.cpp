/*
 * Builds the XML of one part by appending to a single string. Elements with a DocxElement value
 * are kept on a stack while they are open, so that they close in the right order; others are
 * written by name, and their caller must balance them. Root tags take their namespaces from a
 * table, according to the kind of part. Finished text can still be changed through Apply, and the
 * free functions at the end format colours, lengths and numbered names.
 */
#include "export/docx/package/docx_writer.h"

#include <algorithm>

#include "platform/text.h"
#include "platform/units.h"

namespace {

// In the order of DocxElement.
constexpr std::string_view kElementNames[] = {
    "",          "w:document", "w:body",        "w:sectPr",      "w:p",
    "w:pPr",     "w:r",        "w:rPr",         "w:t",           "w:pict",
    "w:drawing", "w:styles",   "w:style",       "w:fonts",       "w:font",
    "w:tabs",    "w:cols",     "w:txbxContent", "w:hyperlink",   "w:numbering",
    "w:num",     "w:numPr",    "w:lvl",         "w:abstractNum", "w:numPicBullet",
    "w:hdr",     "w:ftr",      "w:instrText",   "w:settings",    "w:compat"};
// Checks the number of names only, not their order. A new element has to be put at the same place
// in the enumeration and in the table, and Compatibility has to stay the last one.
static_assert(std::size(kElementNames) == static_cast<std::size_t>(DocxElement::Compatibility) + 1);

std::string_view NameOfElement(DocxElement element) {
  return kElementNames[static_cast<std::size_t>(element)];
}

// Joins the kinds into a mask, which works only while each kind is a bit of its own.
template <class... Kinds>
constexpr unsigned InParts(Kinds... kinds) {
  return (static_cast<unsigned>(kinds) | ...);
}

// An attribute of root tags and the kinds of part that carry it. Both texts are written as they
// stand, without escaping.
struct DocxNamespace {
  std::string_view attribute;
  std::string_view uri;
  unsigned parts;
};

using enum DocxPartKind;
// Rows may repeat an attribute, as with the plain xmlns, but never for the same kind: a tag with
// the same attribute twice is not well-formed. The prefixes in mc:Ignorable must be declared for
// the kinds that have that row. Attributes appear in the order of the rows.
constexpr DocxNamespace DocxNamespaceTable[] = {
    {"xmlns:w", "http://schemas.openxmlformats.org/wordprocessingml/2006/main",
     InParts(Story, ShapeStory, Styles, Settings, FontTable)},
    {"xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships",
     InParts(Story, ShapeStory, Styles, Settings, FontTable)},
    {"xmlns:wp", "http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing",
     InParts(Story, ShapeStory)},
    {"xmlns:m", "http://schemas.openxmlformats.org/officeDocument/2006/math",
     InParts(Story, Settings)},
    {"xmlns:wne", "http://schemas.microsoft.com/office/word/2006/wordml", InParts(Story)},
    {"xmlns:ve", "http://schemas.openxmlformats.org/markup-compatibility/2006", InParts(Story)},
    {"xmlns:v", "urn:schemas-microsoft-com:vml", InParts(Story, Settings)},
    {"xmlns:w10", "urn:schemas-microsoft-com:office:word", InParts(Story, Settings)},
    {"xmlns:o", "urn:schemas-microsoft-com:office:office", InParts(Story, Settings)},
    {"xmlns:cp", "http://schemas.openxmlformats.org/package/2006/metadata/core-properties",
     InParts(CoreProperties)},
    {"xmlns:dc", "http://purl.org/dc/elements/1.1/", InParts(CoreProperties)},
    {"xmlns:dcterms", "http://purl.org/dc/terms/", InParts(CoreProperties)},
    {"xmlns:dcmitype", "http://purl.org/dc/dcmitype/", InParts(CoreProperties)},
    {"xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance", InParts(CoreProperties)},
    {"xmlns", "http://schemas.openxmlformats.org/officeDocument/2006/extended-properties",
     InParts(ExtendedProperties)},
    {"xmlns:vt", "http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes",
     InParts(ExtendedProperties)},
    {"xmlns", "http://schemas.openxmlformats.org/package/2006/content-types",
     InParts(ContentTypes)},
    {"xmlns", "http://schemas.openxmlformats.org/package/2006/relationships",
     InParts(Relationships)},
    {"xmlns:sl", "http://schemas.openxmlformats.org/schemaLibrary/2006/main", InParts(Settings)},
    {"xmlns:wd", "urn:schemas-microsoft-com:office:word", InParts(Story, Settings)},
    {"xmlns:mc", "http://schemas.openxmlformats.org/markup-compatibility/2006",
     InParts(ShapeStory)},
    {"xmlns:w14", "http://schemas.microsoft.com/office/word/2010/wordml", InParts(ShapeStory)},
    {"xmlns:w15", "http://schemas.microsoft.com/office/word/2012/wordml", InParts(ShapeStory)},
    {"xmlns:wp14", "http://schemas.microsoft.com/office/word/2010/wordprocessingDrawing",
     InParts(ShapeStory)},
    {"xmlns:wps", "http://schemas.microsoft.com/office/word/2010/wordprocessingShape",
     InParts(ShapeStory)},
    {"mc:Ignorable", "w14 w15 wp14", InParts(ShapeStory)},
};

// Starts with the lowest byte, which holds the red, to get the usual order of red, green, blue:
// 0x336699 becomes "996633".
std::string ColorDigits(std::uint32_t color, HexCase letters) {
  std::string text;
  for (const int shift : {0, 8, 16})
    AppendHex(text, color >> shift, 2, letters);
  return text;
}

}  // namespace

void zwDocxWriter::WriteDeclaration() {
  text_ += R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";
}

// Puts the root on the stack, so that CloseElement can end it. After WriteRootTag alone, the
// caller has to write the end tag.
void zwDocxWriter::OpenRoot(DocxElement root, DocxPartKind kind) {
  WriteRootTag(NameOfElement(root), kind);
  open_.push_back(root);
}

void zwDocxWriter::WriteRootTag(std::string_view name, DocxPartKind kind) {
  text_.append("<").append(name);
  for (const DocxNamespace& row : DocxNamespaceTable) {
    if (row.parts & InParts(kind))
      text_.append(" ").append(row.attribute).append("=\"").append(row.uri).append("\"");
  }
  text_ += '>';
}

void zwDocxWriter::OpenElement(DocxElement element, DocxAttributes attributes) {
  // Opening the element that is already innermost does nothing, so callers needn't check first. It
  // also means that an element can't stand directly within one of its own kind, that the
  // attributes of the second call are dropped, and that one CloseElement ends both.
  if (Top() == element) return;
  WriteTag(NameOfElement(element), attributes, ">");
  open_.push_back(element);
}

bool zwDocxWriter::CloseElement(DocxElement element) {
  // Closes the innermost element only. For any other it writes nothing and returns false, so inner
  // elements have to be closed first.
  if (open_.empty() || open_.back() != element) return false;
  open_.pop_back();
  WriteEndTag(NameOfElement(element));
  return true;
}

void zwDocxWriter::WriteTag(std::string_view name, DocxAttributes attributes,
                            std::string_view end) {
  text_.append("<").append(name);
  for (const DocxAttribute& attribute : attributes) {
    // An empty value leaves the whole attribute out, so callers can pass one that may be missing
    // without a test.
    if (attribute.value.empty()) continue;
    text_.append(" ").append(attribute.name).append("=\"");
    WriteText(attribute.value);
    text_ += '"';
  }
  text_ += end;
}

void zwDocxWriter::WriteStartTag(std::string_view name, DocxAttributes attributes) {
  WriteTag(name, attributes, ">");
}

void zwDocxWriter::WriteEndTag(std::string_view name) {
  opc::MetroWriteEndTag(text_, name);
}

void zwDocxWriter::WriteEmptyElement(std::string_view name, DocxAttributes attributes) {
  WriteTag(name, attributes, "/>");
}

void zwDocxWriter::WriteValue(std::string_view name, std::string_view value) {
  // An empty text writes no element at all, unlike the overload for numbers, which writes 0 like
  // any other value.
  if (!value.empty()) WriteEmptyElement(name, {{"w:val", value}});
}

void zwDocxWriter::WriteValue(std::string_view name, std::int64_t value) {
  WriteEmptyElement(name, {{"w:val", value}});
}

void zwDocxWriter::WriteTextElement(std::string_view name, std::string_view text,
                                    DocxAttributes attributes) {
  // Without text there is no element either, even if attributes were given.
  if (text.empty()) return;
  WriteStartTag(name, attributes);
  WriteText(text);
  WriteEndTag(name);
}

void zwDocxWriter::WriteText(std::u16string_view text) {
  WriteText(WideToUTF8(text));
}

void zwDocxWriter::WriteComment(std::string_view utf8) {
  text_ += "<!--";
  // Two hyphens would end the comment, and references mean nothing in it.
  char last = '-';
  for (const char c : utf8) {
    // The cast matters: where char is signed, the bytes of UTF-8 letters beyond ASCII are negative
    // and would be dropped as control characters. Line breaks are dropped too.
    if (static_cast<unsigned char>(c) < ' ' && c != '\t') continue;
    // "a--b" becomes "a- -b". As last starts out as a hyphen, one at the very beginning also gets
    // a blank before it, and so does the end mark after a text that ends in one.
    if (c == '-' && last == '-') text_ += ' ';
    text_ += last = c;
  }
  text_ += last == '-' ? " -->" : "-->";
}

void zwDocxWriter::UseRelationship(const DocxRelationship& relationship) {
  // The first relationship with an id is kept, in the order of first use; later ones with the same
  // id are ignored.
  if (relationship_ids_.insert(relationship.id).second) relationships_.push_back(relationship);
}

// Positions count in the text as it was before any of the edits, so callers needn't allow for the
// others. In "abcdef", replacing 2 characters at 1 by "X" and inserting "Y" at 4 gives "aXdYef".
// No edit may reach beyond the end of the text, and positions noted earlier no longer hold
// afterwards.
void zwDocxWriter::Apply(std::vector<Edit> edits) {
  if (edits.empty()) return;
  // Stable, so that insertions at the same position stay in the order in which they were given.
  std::ranges::stable_sort(edits, {}, &Edit::position);
  opc::MetroString edited;
  edited.reserve(text_.size());
  std::size_t copied = 0;
  for (const Edit& edit : edits) {
    if (edit.position > copied) edited.append(text_, copied, edit.position - copied);
    edited += edit.inserted;
    // Never goes back: an edit that begins within a stretch already removed still inserts its
    // text, but brings nothing of that stretch back.
    copied = std::max(copied, edit.position + edit.removed);
  }
  text_ = std::move(edited.append(text_, copied));
}

std::string zwDocxRunColor(std::uint32_t color) {
  return ColorDigits(color, HexCase::Upper);
}

std::string zwDocxColorToHex(std::uint32_t color) {
  return ColorDigits(color, HexCase::Lower);
}

std::string zwDocxDecimals(double value, int decimals) {
  std::string text;
  WriteNumber(text, value, NumberFormat::Fixed(decimals));
  return text;
}

std::string zwDocxPoints(double twips) {
  // A twip is a twentieth of a point, 0.05, so two decimals are exact for whole twips: 250 are
  // 12.5 points.
  return zwDocxDecimals(qvTwipsToPoints(twips), 2) + "pt";
}

std::string zwDocxNumberedName(std::string_view prefix, int number, std::size_t digits) {
  const std::string text = std::to_string(number);
  // Longer numbers are kept whole: with 3 digits, 7 gives "007" and 1234 stays "1234". Without the
  // minimum, the unsigned difference would wrap round to a huge count of zeros. The number must
  // not be negative, as the zeros would go before its sign.
  return std::string(prefix).append(digits - std::min(digits, text.size()), '0').append(text);
}
