/*
 * Builds the XML of three small parts of the DOCX in memory: the core properties, the extended
 * properties and the settings. Each public function fills a writer of its own and returns it, and
 * storing it as a part is left to the caller. The texts and dates come from the settings of the
 * report document. The settings part also reads the package, whose hyphen count and zones are
 * complete only after the last page is written, so it has to be made after that.
 */
#include "export/docx/package/document_properties.h"

#include <algorithm>
#include <chrono>

#include "core/text/dates.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/header_footer.h"
#include "report/document/report_doc.h"

namespace {

// "2020-01-09T14:05:00Z"; no date stands for now.
std::string UniversalTime(std::int64_t moment) {
  using namespace std::chrono;
  // A moment of 0 is taken as no date, so midnight of 1 January 1970 cannot be told from a missing
  // one. 1578578700 gives the time in the example above.
  const sys_seconds time =
      moment != 0 ? sys_seconds(seconds(moment)) : time_point_cast<seconds>(system_clock::now());
  // Rounds down, not towards zero, so that a moment before 1970 falls on the right day: one second
  // before the epoch gives 1969-12-31 and a clock of 23:59:59, never a negative hour.
  const year_month_day date(floor<days>(time));
  const hh_mm_ss clock(time - floor<days>(time));
  // Pads with zeros to a fixed width, as the date format needs: 5 minutes become ":05", and
  // January becomes "-01".
  const auto field = [](std::string_view before, auto value, std::size_t digits = 2) {
    return zwDocxNumberedName(before, static_cast<int>(value), digits);
  };
  return field("", static_cast<int>(date.year()), 4) + field("-", unsigned(date.month())) +
         field("-", unsigned(date.day())) + field("T", clock.hours().count()) +
         field(":", clock.minutes().count()) + field(":", clock.seconds().count()) + "Z";
}

// Leaves a record of the settings as XML comments, which a word processor ignores. They say what
// was asked for; where a zone was cancelled, a second line after its switch tells that it came to
// nothing.
void WriteSettingsComment(zwDocxWriter& out, const DocxPackage& package, qvReportDoc& document) {
  const zwDocxOptions& options = package.Options();
  const auto write_switch = [&](std::string_view text, bool is_on) {
    out.WriteComment(std::string(text).append(is_on ? "enabled" : "disabled"));
  };
  constexpr std::string_view engines[] = {"GDI", "GDI Plus", "Directx"};
  // Keeps the index within the three names, whatever number is stored: -1 gives "GDI", and 7 gives
  // "Directx".
  const int engine = std::clamp(document.GetSetting(u"ScreenRenderer").ToInteger(), 0, 2);
  const std::string line(31, '=');

  out.WriteComment("Varkel Folvane Settings:");
  out.WriteComment("    Folvane version number and revision: " + qvReportDoc::GetVersionText());
  write_switch("    Use system fonts is ", document.GetSetting(u"UseSystemFonts").ToInteger());
  out.WriteComment(std::string("    Rendering engine is ").append(engines[engine]));
  write_switch("    Ignore struct elements is ",
               document.GetSetting(u"IgnoreStructElements").ToInteger());
  out.WriteComment("IDE Settings:");
  out.WriteComment("    Build: Release");
  out.WriteComment("    Bitness: 64");
  out.WriteComment(line);
  out.WriteComment("Varkel Brisol Settings");
  write_switch("    Font embedding is ", options.FontEmbeddingEnabled);
  write_switch("    Render as image shapes with clipping is ",
               options.RenderAsImageShapesWithClipping);
  write_switch("    Remove invisible objects is ", options.RemoveInvisibleObjects);
  write_switch("    Generate headers is ", options.HFGenerateHeader);
  // WriteComment drops control characters but lets tabs through, so the indent of this line stays.
  if (package.Zones().IsCancelled(DocxZone::Header))
    out.WriteComment("\t\t... and forced disabled as no header elements were found.");
  write_switch("    Generate footers is ", options.HFGenerateFooter);
  if (package.Zones().IsCancelled(DocxZone::Footer))
    out.WriteComment("\t\t... and forced disabled as no footer elements were found.");
  out.WriteComment(line);
}

// The schema of w:compat is a sequence: the plain flags come first, in a fixed order, and the
// w:compatSetting entries last. A new flag belongs before the loop over the settings, at its place
// in that order.
void WriteCompatibility(zwDocxWriter& out, const zwDocxOptions& options) {
  constexpr std::pair<std::string_view, int> settings[] = {
      {"compatibilityMode", 15},
      {"overrideTableStyleFontSizeAndJustification", 1},
      {"enableOpenTypeFeatures", 1},
      {"doNotFlipMirrorIndents", 1},
      {"differentiateMultirowTableHeaders", 1}};
  out.OpenElement(DocxElement::Compatibility);
  // Without breaks, only balancing ends a column before the foot of the page.
  if (options.UseColumnBreaks) out.WriteEmptyElement("w:noColumnBalance");
  for (const std::string_view name : {"w:noExtraLineSpacing", "w:useFELayout"})
    out.WriteEmptyElement(name);
  for (const auto& [name, value] : settings) {
    out.WriteEmptyElement("w:compatSetting", {{"w:name", name},
                                              {"w:uri", "http://schemas.microsoft.com/office/word"},
                                              {"w:val", value}});
  }
  out.CloseElement(DocxElement::Compatibility);
}

}  // namespace

// Empty texts leave no element behind, because WriteTextElement skips them. The two dates are
// written in either case, since UniversalTime puts the present in place of a moment of 0.
zwDocxWriter zwDocxWriteCoreProperties(qvReportDoc& document) {
  struct Property {
    std::string_view element;
    qvSettingKey key;
  };
  constexpr Property texts[] = {{"dc:creator", u"Creator"},
                                {"dc:title", u"Title"},
                                {"dc:subject", u"Subject"},
                                {"cp:keywords", u"Keywords"},
                                {"cp:lastModifiedBy", u"Author"}};
  constexpr Property dates[] = {{"dcterms:created", u"CreationDate"},
                                {"dcterms:modified", u"ModDate"}};
  zwDocxWriter out;
  out.WriteDeclaration();
  // This root has no DocxElement value, so it isn't on the writer's stack of open elements, and
  // the end tag has to be written by hand with the same name.
  out.WriteRootTag("cp:coreProperties", DocxPartKind::CoreProperties);
  for (const auto& [element, key] : texts)
    out.WriteTextElement(element, document.GetSetting(key).ToString().ToUTF8());
  for (const auto& [element, key] : dates) {
    // The package format requires this type on both dates. Its prefixes are declared by the root
    // tag for the CoreProperties kind.
    out.WriteTextElement(
        element, UniversalTime(qvParsePDFDate(document.GetSetting(key).ToString().ToUTF8())),
        {{"xsi:type", "dcterms:W3CDTF"}});
  }
  out.WriteEndTag("cp:coreProperties");
  return out;
}

// The count is that of the pages that were begun, as the package passes it.
zwDocxWriter zwDocxWriteAppProperties(int page_count) {
  zwDocxWriter out;
  out.WriteDeclaration();
  out.WriteRootTag("Properties", DocxPartKind::ExtendedProperties);
  out.WriteTextElement("Pages", std::to_string(page_count));
  out.WriteEmptyElement("Application");
  out.WriteTextElement("AppVersion", "6.0");
  out.WriteEndTag("Properties");
  return out;
}

zwDocxWriter zwDocxWriteSettingsPart(const DocxPackage& package, qvReportDoc& document) {
  const zwDocxOptions& options = package.Options();
  zwDocxWriter out;
  // In these parts a flag that is present without a value is on, so one that is off is left out
  // rather than written as false.
  const auto write_flag = [&](std::string_view name, bool is_set) {
    if (is_set) out.WriteEmptyElement(name);
  };
  out.WriteDeclaration();
  // The XML declaration must be the very first thing in the part; comments may stand between it
  // and the root.
  WriteSettingsComment(out, package, document);
  out.OpenRoot(DocxElement::Settings, DocxPartKind::Settings);
  // From here to the end the elements follow the sequence that the schema sets for w:settings. A
  // new one has to go in at its place there, not simply at the end.
  out.WriteEmptyElement("w:zoom", {{"w:percent", options.Zoom}});
  out.WriteEmptyElement("w:embedTrueTypeFonts");
  write_flag("w:embedSystemFonts", options.FontEmbeddingEmbedSystemFonts);
  write_flag("w:hideSpellingErrors", options.HideSpellingErrors);
  write_flag("w:hideGrammaticalErrors", options.HideGrammaticalErrors);
  out.WriteEmptyElement("w:proofState", {{"w:spelling", "clean"}, {"w:grammar", "clean"}});
  // A negative distance counts as 0, which is still written.
  out.WriteValue("w:defaultTabStop", std::max(options.TabStops, 0));
  // A single hyphen taken from a line's end is not enough to turn hyphenation on: with a count of
  // 1 the option decides, and with 2 it is on in any case.
  write_flag("w:autoHyphenation", package.soft_hyphen_count > 1 || options.AutoHyphenation);
  write_flag("w:evenAndOddHeaders", package.Zones().HasEvenAndOddHeaders());
  out.WriteValue("w:characterSpacingControl", "doNotCompress");
  WriteCompatibility(out, options);
  out.WriteValue("w:themeFontLang", "en-US");
  out.WriteValue("w:decimalSymbol", ".");
  out.WriteValue("w:listSeparator", ",");
  out.CloseElement(DocxElement::Settings);
  return out;
}
