/*
 * Reads and writes the table of content types. Reading fills one map by extension and one by part
 * name, and Lookup asks the names first. Writing begins with a fixed list of extensions, then
 * AddPart adds an entry for each part that the list doesn't settle, and Finish closes the text.
 */
#include "core/packages/content_types.h"

#include "core/packages/package_xml.h"

namespace opc {

namespace {

struct KnownDefault {
  std::string_view extension;
  ContentType type;
};

// Both the written defaults and the test in IsKnownDefault come from this list, so a part without
// an entry of its own can rely on its line here. An extension may stand here only once, as the
// first match decides.
constexpr KnownDefault kKnownDefaults[] = {
    {"fdseq", ContentType::FixedDocumentSequence},
    {"fdoc", ContentType::FixedDocument},
    {"fpage", ContentType::FixedPage},
    {"rels", ContentType::Relationships},
    {"xml", ContentType::PrintTicket},
    {"otf", ContentType::OpenType},
    {"odttf", ContentType::ObfuscatedOpenType},
    {"txt", ContentType::PlainText},
    {"jpeg", ContentType::Jpeg},
    {"tiff", ContentType::Tiff},
    {"png", ContentType::Png},
    {"struct", ContentType::DocumentStructure},
};

bool IsKnownDefault(std::string_view extension, ContentType type) {
  for (const KnownDefault& known : kKnownDefaults) {
    if (known.extension == extension) return known.type == type;
  }
  return false;
}

}  // namespace

ContentTypeLookup::ContentTypeLookup(std::span<const std::uint8_t> xml) {
  ForEachElement(xml, "[Content_Types].xml", [this](const qvXmlReader& element) {
    const std::optional<ContentType> type =
        kContentTypes.FindByName(element.GetAttribute("ContentType").value_or(""));
    if (element.Name() == "Default") {
      // A type unknown here is kept as an empty value, and a later entry for the same extension
      // replaces an earlier one. Names are folded here and in Lookup alike, or they wouldn't meet.
      defaults_[FoldPartName(element.GetAttribute("Extension").value_or(""))] = type;
    } else if (element.Name() == "Override" && type) {
      overrides_[FoldPartName(element.GetAttribute("PartName").value_or(""))] = *type;
    }
  });
}

std::optional<ContentType> ContentTypeLookup::Lookup(const PartName& name) const {
  const auto by_name = overrides_.find(FoldPartName(name.GetValue()));
  if (by_name != overrides_.end()) return by_name->second;
  const auto by_extension = defaults_.find(FoldPartName(name.GetExtension()));
  return by_extension == defaults_.end() ? std::nullopt : by_extension->second;
}

ContentTypeStream::ContentTypeStream()
    : text_(
          "<?xml version=\"1.0\" encoding=\"utf-8\"?>\r\n"
          "\t<Types xmlns = "
          "\"http://schemas.openxmlformats.org/package/2006/content-types\">\r\n") {
  for (const KnownDefault& known : kKnownDefaults) {
    WriteEntry("Default Extension", known.extension, known.type);
  }
}

void ContentTypeStream::AddPart(const PartName& name, ContentType type) {
  if (IsKnownDefault(name.GetExtension(), type)) return;
  // A second part of the same name adds no entry; the first type stays.
  if (!written_.insert(name.GetValue()).second) return;
  WriteEntry("Override PartName", name.GetValue(), type);
}

void ContentTypeStream::WriteEntry(std::string_view element, std::string_view value,
                                   ContentType type) {
  text_.append("\t\t<").append(element).append("=\"");
  MetroWriteEscaped(text_, value);
  text_.append("\" ContentType=\"").append(kContentTypes.NameOf(type)).append("\" />\r\n");
}

MetroString ContentTypeStream::Finish() {
  text_ += "\t</Types>\r\n";
  // The text is moved out, so the stream is used up after this.
  return std::move(text_);
}

}  // namespace opc
