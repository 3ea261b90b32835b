/*
 * Keeps the export settings twice: as an XML document that holds each key as text, and as a struct
 * with typed members for quick access. One table ties the two together, with the key, its default
 * text and, for some keys, a function that converts the text into a member. The document leads:
 * construction, loading and changing a text all end in ReadOptions, which fills in missing keys
 * and then derives the struct anew. Code that changes the document has to call it too, or the two
 * drift apart.
 */
#include "core/settings/docx_settings.h"

#include <type_traits>

#include "platform/text.h"

namespace {

// The member is a template argument, so each instance is a plain function without state, and its
// address fits into the table. The type of the member alone decides how the text is converted; a
// new option of another type needs a look at these branches.
template <auto member>
void Read(zwDocxOptions& options, const std::string& text) {
  auto& option = options.*member;
  using Type = std::remove_reference_t<decltype(option)>;
  // With if constexpr just the branch that fits the type is compiled; otherwise assigning a string
  // to a number would not build.
  if constexpr (std::is_same_v<Type, std::string>) {
    option = text;
  } else if constexpr (std::is_same_v<Type, bool>) {
    // Looks at the first letter alone: "t" and "true" set the flag, while "True", "1" and an empty
    // text clear it.
    option = text.starts_with('t');
  } else {
    // The cast narrows to the member's type. For the members of one byte, Encryption and
    // HFAutoDiscoveryPages, 260 would arrive as 4.
    option = static_cast<Type>(ReadInteger(text));
  }
}

// One row of the table. A new option needs a row here and, if it is to be in the struct, a member
// there; without the row the member keeps its initial value.
struct Key {
  // An element below the root and, after the colon, its attribute: "Standard:PageWidth" is
  // PageWidth in the element Standard.
  std::string_view name;
  // Written as it would stand in the file, so that a default passes through the same conversion as
  // a loaded text. The page size of 12240 by 15840 twips is 8.5 by 11 inches.
  std::string_view standard;
  // Where it is null, as for "Watermark:Text", the value lives in the document alone and is asked
  // for through Document().
  void (*read)(zwDocxOptions&, const std::string&) = nullptr;  // for those that have a member
};

// In the order in which a new file has them.
constexpr Key kKeys[] = {
    {"Standard:OutputFileName", "", Read<&zwDocxOptions::OutputFileName>},
    {"Standard:PageWidth", "12240", Read<&zwDocxOptions::PageWidth>},
    {"Standard:PageHeight", "15840", Read<&zwDocxOptions::PageHeight>},
    {"Standard:Landscape", "f", Read<&zwDocxOptions::Landscape>},
    {"Standard:FontEmbeddingEnabled", "f", Read<&zwDocxOptions::FontEmbeddingEnabled>},
    {"Standard:FontEmbeddingPartial", "f", Read<&zwDocxOptions::FontEmbeddingPartial>},
    {"Standard:FontEmbeddingEmbedSystemFonts", "f",
     Read<&zwDocxOptions::FontEmbeddingEmbedSystemFonts>},
    {"Standard:FontEmbeddingEmbedLicensedFonts", "f",
     Read<&zwDocxOptions::FontEmbeddingEmbedLicensedFonts>},
    {"Standard:OCROptions", "0", Read<&zwDocxOptions::OCROptions>},
    {"Standard:OCRZoomLevel", "600", Read<&zwDocxOptions::OCRZoomLevel>},
    {"Standard:RenderAsImageShapesWithClipping", "t",
     Read<&zwDocxOptions::RenderAsImageShapesWithClipping>},
    {"Standard:OCRDataFilesLocation", "", Read<&zwDocxOptions::OCRDataFilesLocation>},
    {"Standard:OCRLanguage", "", Read<&zwDocxOptions::OCRLanguage>},
    {"Standard:ConvertToHyperlinks", "", Read<&zwDocxOptions::ConvertToHyperlinks>},
    {"Standard:BookMarkLevels", "0", Read<&zwDocxOptions::BookMarkLevels>},
    {"Standard:Merge", "f", Read<&zwDocxOptions::Merge>},
    {"Standard:Encryption", "0", Read<&zwDocxOptions::Encryption>},
    {"Standard:UseSystemFonts", "f", Read<&zwDocxOptions::UseSystemFonts>},
    {"Standard:UseDirectX", "t", Read<&zwDocxOptions::UseDirectX>},
    {"DigitalSignature:Enabled", "f"},
    {"DigitalSignature:SignedBy", ""},
    {"DigitalSignature:Reason", ""},
    {"DigitalSignature:Location", ""},
    {"DocumentProtection:Enabled", "f"},
    {"DocumentProtection:Password", ""},
    {"Configurable:Zoom", "80", Read<&zwDocxOptions::Zoom>},
    {"Configurable:TabStops", "0", Read<&zwDocxOptions::TabStops>},
    {"Configurable:HFMarginSizeHeader", "1440", Read<&zwDocxOptions::HFMarginSizeHeader>},
    {"Configurable:HFMarginSizeFooter", "1440", Read<&zwDocxOptions::HFMarginSizeFooter>},
    {"Configurable:HFAutomaticResize", "360", Read<&zwDocxOptions::HFAutomaticResize>},
    {"Configurable:HFAutoDiscoveryPages", "4", Read<&zwDocxOptions::HFAutoDiscoveryPages>},
    {"Configurable:HFGenerateHeader", "t", Read<&zwDocxOptions::HFGenerateHeader>},
    {"Configurable:HFGenerateFooter", "t", Read<&zwDocxOptions::HFGenerateFooter>},
    {"Special:UseOnlyAbsolutePositioning", "f", Read<&zwDocxOptions::UseOnlyAbsolutePositioning>},
    {"Special:UseOnlyRelativePositioning", "f", Read<&zwDocxOptions::UseOnlyRelativePositioning>},
    {"Special:AllowDecimalsInFontSize", "f", Read<&zwDocxOptions::AllowDecimalsInFontSize>},
    {"Special:UseDrawingMLForImages", "f", Read<&zwDocxOptions::UseDrawingMLForImages>},
    {"Special:UsePageBreaks", "t", Read<&zwDocxOptions::UsePageBreaks>},
    {"Special:UseColumnBreaks", "t", Read<&zwDocxOptions::UseColumnBreaks>},
    {"Special:UseLineBreaks", "t", Read<&zwDocxOptions::UseLineBreaks>},
    {"Special:OCRFromPDFRenderingMode", "1", Read<&zwDocxOptions::OCRFromPDFRenderingMode>},
    {"Special:UseFramesForShapeGroups", "f", Read<&zwDocxOptions::UseFramesForShapeGroups>},
    {"Special:LimitBBoxToPageSize", "f", Read<&zwDocxOptions::LimitBBoxToPageSize>},
    {"Special:EnableNumbering", "t", Read<&zwDocxOptions::EnableNumbering>},
    {"Special:EnableCharacterBullets", "t", Read<&zwDocxOptions::EnableCharacterBullets>},
    {"Special:EnablePictureBullets", "t", Read<&zwDocxOptions::EnablePictureBullets>},
    {"Special:RenderAsImageDPI", "300", Read<&zwDocxOptions::RenderAsImageDPI>},
    {"Special:RemoveInvisibleObjects", "t", Read<&zwDocxOptions::RemoveInvisibleObjects>},
    {"Special:MergeShapeLines", "t", Read<&zwDocxOptions::MergeShapeLines>},
    {"Special:MergeShapeRectangles", "f", Read<&zwDocxOptions::MergeShapeRectangles>},
    {"Special:GenerateUnderlinedText", "t", Read<&zwDocxOptions::GenerateUnderlinedText>},
    {"Special:GenerateStrikeThroughText", "t", Read<&zwDocxOptions::GenerateStrikeThroughText>},
    {"Special:GenerateHighLightedText", "t", Read<&zwDocxOptions::GenerateHighLightedText>},
    {"Special:GenerateHyperlinks", "t", Read<&zwDocxOptions::GenerateHyperlinks>},
    {"Special:GenerateTableOfContent", "t", Read<&zwDocxOptions::GenerateTableOfContent>},
    {"Special:GenerateTables", "f", Read<&zwDocxOptions::GenerateTables>},
    {"Dynamic:AutoHyphenation", "f", Read<&zwDocxOptions::AutoHyphenation>},
    {"Dynamic:HideGrammaticalErrors", "t", Read<&zwDocxOptions::HideGrammaticalErrors>},
    {"Dynamic:HideSpellingErrors", "t", Read<&zwDocxOptions::HideSpellingErrors>},
    {"Dynamic:RightToLeftText", "f", Read<&zwDocxOptions::RightToLeftText>},
    {"Dynamic:DoNotDisplayPageBoundaries", "f", Read<&zwDocxOptions::DoNotDisplayPageBoundaries>},
    {"Watermark:Enabled", "f"},
    {"Watermark:Text", ""},
    {"Watermark:Font", ""},
    {"Watermark:File", ""},
    {"Watermark:UseFile", "f"},
    {"Watermark:AboveContent", "f"},
    {"Watermark:FirstPageOnly", "f"},
    {"Watermark:FontSize", "14"},
    {"Watermark:Color", "255"},
    {"Watermark:Angle", "45"},
    {"Watermark:HorzPos", "25"},
    {"Watermark:VertPos", "25"},
    {"Merge:Enabled", "f"},
    {"Merge:File", ""},
    {"Merge:StartWithANewPage", "t"},
    {"Merge:InsertAfter", "f"},
    {"ExportToExcel:Enabled", "f"},
    {"ExportToExcel:MultiSheet", "f"},
    {"ExportToExcel:Optimization", "3"},
    {"ExportToTIFF:Enabled", "f"},
    {"ExportToTIFF:Resolution", "300"},
    {"ExportToTIFF:CompressionStr", "CCITT Fax"},
    {"ExportToTIFF:Compression", "10"},
    {"ExportToTIFF:Optimization", "0"},
    {"ExportToJPEG:Enabled", "f"},
    {"ExportToJPEG:Resolution", "150"},
    {"ExportToJPEG:CompressionLevel", "5"},
    {"ExportToJPEG:Optimization", "0"},
    {"ExportToRTF:Enabled", "f"},
    {"ExportToRTF:Format", "0"},
    {"ExportToRTF:UseTabs", "f"},
    {"ExportToRTF:Optimization", "1"},
    {"ExportToHTML:Enabled", "f"},
    {"ExportToHTML:Preferences", "0"},
    {"ExportToHTML:SupportVectorGraphics", "f"},
    {"ExportToHTML:Optimization", "2"},
    {"ExportToPDF:Enabled", "f"},
    {"ExportToDOCX:Enabled", "f"},
};

}  // namespace

// The document is still empty here, so this creates all keys of the table with their defaults.
// From then on SetText finds them.
zwDocxSettings::zwDocxSettings() {
  ReadOptions();
}

bool zwDocxSettings::SetText(std::string_view key, std::string_view text) {
  // Without permission to create, a mistyped key is refused instead of becoming a new entry. Keys
  // that came with a loaded file can be changed too, even if the table doesn't know them.
  if (!document_.SetText(key, text, false)) return false;
  // Converts the whole table again, which spares a search for the row that belongs to the key.
  ReadOptions();
  return true;
}

bool zwDocxSettings::Load(std::span<const std::uint8_t> xml) {
  // Parsed into a local value first, so that a failure leaves document and options untouched.
  std::optional<qvSimpleXmlElement> document = qvSimpleXmlElement::Load(xml);
  if (!document) return false;
  // Replaces the document and doesn't merge: a key that the new file lacks falls back to its
  // default, not to the value set before.
  document_ = std::move(*document);
  ReadOptions();
  return true;
}

// Afterwards every key of the table is in the document, and the members that have a reader agree
// with it. Calling it again without a change alters nothing.
void zwDocxSettings::ReadOptions() {
  // A new document has no name for its root yet, and a loaded one may bring another; Save writes
  // this one in both cases.
  document_.name = "zwDocxSettings";
  for (const Key& key : kKeys) {
    // Fills in just what is absent. A file with nothing but a PageWidth of 11906 keeps that and
    // gains a PageHeight of 15840, but a key with an empty text counts as present and stays empty.
    if (!document_.GetText(key.name)) document_.SetText(key.name, key.standard, true);
    // The line before has created a missing key, which is why the pointer can be followed without
    // a test.
    if (key.read) key.read(options_, *document_.GetText(key.name));
  }
}
