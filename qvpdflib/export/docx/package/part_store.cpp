/*
 * Puts the parts of a DOCX package into a zip and keeps the lists that tie them together. Styles,
 * headers and the like go through WritePart, pictures and font programs through AddMedia and
 * AddFont, which return the relationship for the part that shows them. WritePart records what it
 * stores, and Close turns that record into relationships and content types before it stores the
 * document itself. So Close comes last, and once.
 */
#include "export/docx/package/part_store.h"

namespace {

constexpr std::string_view kOfficeRelationships =
    "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";
constexpr std::string_view kOfficeTypes = "application/vnd.openxmlformats-";
constexpr std::string_view kDocumentFolder = "word/";

struct PartRow {
  std::string_view name;  // without number and extension
  std::string_view content_type;
  std::string_view id;
  std::string_view relationship;
  bool belongs_to_document;  // else to the package
};

// In the order of DocxPart.
constexpr PartRow kPartRows[] = {
    {"word/document", "officedocument.wordprocessingml.document.main+xml", "rId1", "officeDocument",
     false},
    {"docProps/core", "package.core-properties+xml", "rId2",
     "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties",
     false},
    {"docProps/app", "officedocument.extended-properties+xml", "rId3", "extended-properties",
     false},
    {"word/styles", "officedocument.wordprocessingml.styles+xml", "rId4", "styles", true},
    {"word/fontTable", "officedocument.wordprocessingml.fontTable+xml", "rId5", "fontTable", true},
    {"word/header", "officedocument.wordprocessingml.header+xml", "rHeaderId", "header", true},
    {"word/footer", "officedocument.wordprocessingml.footer+xml", "rFooterId", "footer", true},
    {"word/settings", "officedocument.wordprocessingml.settings+xml", "rId12", "settings", true},
    {"word/numbering", "officedocument.wordprocessingml.numbering+xml", "rId14", "numbering", true},
};

// Pictures and fonts get their content type from here alone, so an extension given to AddMedia
// needs a row.
constexpr std::pair<std::string_view, std::string_view> kTypesOfExtensions[] = {
    {"rels", "application/vnd.openxmlformats-package.relationships+xml"},
    {"xml", "application/xml"},
    {"png", "image/png"},
    {"jpeg", "image/jpeg"},
    {"tiff", "image/tiff"},
    {"odttf", "application/vnd.openxmlformats-officedocument.obfuscatedFont"},
};

const PartRow& RowOfPart(DocxPart part) {
  return kPartRows[static_cast<std::size_t>(part)];
}

// 0 is for parts that exist once: "word/styles" stays as it is, while "word/header" with 2 becomes
// "word/header2".
std::string WithNumber(std::string_view text, int number) {
  return number == 0 ? std::string(text) : zwDocxNumberedName(text, number);
}

std::string NameOfPart(DocxPart part, int number) {
  return WithNumber(RowOfPart(part).name, number) + ".xml";
}

// "word/document.xml" gives "/word/_rels/document.xml.rels", with a leading slash.
std::string NameOfRelationships(const std::string& part_name) {
  return opc::PartName("/" + part_name).GetRelationshipsPartName().GetValue();
}

}  // namespace

// Close builds its ids with this too, so an id written into the document, such as "rHeaderId2",
// finds its part.
std::string DocxPartStore::RelationshipId(DocxPart part, int number) {
  return WithNumber(RowOfPart(part).id, number);
}

void DocxPartStore::Store(const std::string& name, std::span<const std::uint8_t> bytes) {
  // Close tells what failed.
  zip_.WritePart(opc::PartName(name), opc::MetroData(nullptr, bytes));
}

void DocxPartStore::Store(const std::string& name, const zwDocxWriter& text) {
  // An open element would make the XML malformed, so this throws before any of the part is stored.
  if (text.Depth() != 0)
    throw opc::MetroException("An element is left open in " + name, opc::ErrorType::GenericError);
  const opc::MetroString& bytes = text.GetText();
  Store(name, {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
}

void DocxPartStore::WritePart(DocxPart part, zwDocxWriter text, int number) {
  const std::string name = NameOfPart(part, number);
  Store("/" + name, text);
  // A part missing from this record would get neither a relationship nor a content type of its
  // own. Part and number make the name, so each pair may be written only once.
  written_.push_back({part, number});
  if (!text.GetRelationships().empty())
    WriteRelationships(NameOfRelationships(name), text.GetRelationships());
}

DocxRelationship DocxPartStore::AddMedia(std::span<const std::uint8_t> bytes,
                                         std::string_view extension) {
  // Targets count from the folder "word/": a first PNG is stored as "/word/media/image1.png" with
  // the id "rIdImage1". One count for the whole package keeps the ids distinct in whichever part
  // uses them.
  const std::string target =
      WithNumber("media/image", ++media_count_).append(".").append(extension);
  Store("/word/" + target, bytes);
  return {WithNumber("rIdImage", media_count_), "image", target};
}

DocxRelationship DocxPartStore::AddFont(std::span<const std::uint8_t> obfuscated_program) {
  const std::string target = WithNumber("fonts/font", ++font_count_) + ".odttf";
  Store("/word/" + target, obfuscated_program);
  return {WithNumber("rFontId", font_count_), "font", target};
}

void DocxPartStore::WriteRelationships(const std::string& name,
                                       std::span<const DocxRelationship> relationships) {
  zwDocxWriter out;
  out.WriteDeclaration();
  out.WriteRootTag("Relationships", DocxPartKind::Relationships);
  for (const DocxRelationship& relationship : relationships) {
    // Core properties have a type outside the common prefix, so theirs is given whole.
    const bool is_whole = relationship.type.starts_with("http:");
    out.WriteEmptyElement(
        "Relationship",
        {{"Id", relationship.id},
         {"Type", std::string(is_whole ? "" : kOfficeRelationships) + relationship.type},
         {"Target", relationship.target},
         {"TargetMode", relationship.is_external ? "External" : ""}});
  }
  out.WriteEndTag("Relationships");
  Store(name, out);
}

void DocxPartStore::WriteContentTypes() {
  zwDocxWriter out;
  out.WriteDeclaration();
  out.WriteRootTag("Types", DocxPartKind::ContentTypes);
  for (const auto& [extension, type] : kTypesOfExtensions)
    out.WriteEmptyElement("Default", {{"Extension", extension}, {"ContentType", type}});
  // Without these entries a part would count as plain "application/xml" by its extension.
  for (const auto [part, number] : written_) {
    out.WriteEmptyElement(
        "Override",
        {{"PartName", "/" + NameOfPart(part, number)},
         {"ContentType", std::string(kOfficeTypes).append(RowOfPart(part).content_type)}});
  }
  out.WriteEndTag("Types");
  Store("[Content_Types].xml", out);
}

bool DocxPartStore::Close(zwDocxWriter document) {
  // The document doesn't go through WritePart, so it is entered here, before the lists are built
  // from the record.
  written_.insert(written_.begin(), {DocxPart::Document, 0});
  std::vector<DocxRelationship> of_package, of_document;
  for (const auto [part, number] : written_) {
    const PartRow& row = RowOfPart(part);
    // Targets are relative to their source: the package points to "word/document.xml", the
    // document to "styles.xml", without the 5 characters of the folder.
    const std::size_t folder = row.belongs_to_document ? kDocumentFolder.size() : 0;
    (row.belongs_to_document ? of_document : of_package)
        .push_back({RelationshipId(part, number), std::string(row.relationship),
                    NameOfPart(part, number).substr(folder)});
  }
  // What the body itself uses, such as pictures, joins the same list, as a part has only one.
  const auto used = document.GetRelationships();
  of_document.insert(of_document.end(), used.begin(), used.end());

  const std::string name = NameOfPart(DocxPart::Document, 0);
  WriteRelationships("/_rels/.rels", of_package);
  WriteRelationships(NameOfRelationships(name), of_document);
  WriteContentTypes();
  Store("/" + name, document);
  return zip_.Close();
}
