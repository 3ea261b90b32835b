#include "report/document/report_font.h"

#include "fonts/appearance_fonts.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/model/object_rows.h"

namespace {

template <class Get>
constexpr Attribute Row(std::uint16_t id, std::u16string_view name, AttributeType type,
                        std::u16string_view help, Get) {
  return {.Id = id,
          .Category = '*',
          .Name = name,
          .Type = type,
          .Options = AttributeIsReadOnly | AttributeIsNotSaved,
          .HelpString = help,
          .Access = qvAccess<qvReportFont>(
              [](const qvReportFont& font) { return AttributeValue(Get{}(font.GetFont())); })};
}

}  // namespace

AttributeValue::Objects qvReportFont::List(qvReportDoc& document) {
  AttributeValue::Objects fonts;
  for (qvRef<qvPDFFont>& font : document.CollectFonts())
    fonts.push_back(qvMakeRef<qvReportFont>(&document, std::move(font)));
  return fonts;
}

const AttributeTable& qvReportFont::GetAttributeTable() const {
  using enum AttributeType;
  using Given = const qvPDFFont&;
  static constexpr Attribute rows[] = {
      Row(AttributeId::Name, u"Name", String, u"Name of the font",
          [](Given font) {
            return qvString::FromWide(qvSkipSubsetPrefix(UTF8ToWide(font.GetBaseName())));
          }),
      Row(1, u"BaseFont", String, u"Its name in the file",
          [](Given font) { return qvString::FromUTF8(font.GetBaseName()); }),
      Row(2, u"Subtype", String, u"Kind of the font",
          [](Given font) { return qvString::FromBytes(qvPDFFontSubtypeName(font.GetKind())); }),
      Row(3, u"Embedded", Boolean, u"The file holds its glyphs",
          [](Given font) { return font.IsEmbedded(); }),
      Row(4, u"TextFont", Font, u"By which a text asks for a font like it",
          [](Given font) { return qvString::FromWide(qvMakeFontKey(font)); }),
      Row(5, u"Ascent", Single, u"Height above the baseline in em",
          [](Given font) { return font.GetAscent(); }),
      Row(6, u"Descent", Single, u"Depth below the baseline in em",
          [](Given font) { return font.GetDescent(); }),
      qvObjectRows::ObjectType};
  static const AttributeTable table(rows);
  return table;
}
