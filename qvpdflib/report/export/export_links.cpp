/*
 * Collects the links of a page for an export and works out where they lead. Each link comes with
 * its area, its target as text and, where the destination names one, a place in twips on the
 * target page. Targets are looked up as bookmarks first and otherwise read as "Pages[n]" or as an
 * address. The remaining functions judge an address and escape it for use as a URI.
 */
#include "report/export/export_links.h"

#include <algorithm>

#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// Index 2 gives "Pages[3]"; a page that isn't in the document gives an empty text.
// qvReadLinkedPage goes the other way.
std::string LinkToPage(std::size_t index) {
  return index == qvPDFDocument::no_page ? "" : "Pages[" + std::to_string(index + 1) + "]";
}

std::optional<qvPointF> FindPlace(const qvPDFDestination* destination) {
  struct Kind {
    std::string_view name;
    std::optional<std::size_t> x, y;  // among its parameters
  };
  // Each kind keeps its coordinates elsewhere: "FitR" has left, bottom, right and top, so its y is
  // parameter 3. An empty position means that the kind has no such coordinate.
  static constexpr Kind kinds[] = {{"XYZ", 0, 1},    {"FitR", 0, 3},  {"FitH", {}, 0},
                                   {"FitBH", {}, 0}, {"FitV", 0, {}}, {"FitBV", 0, {}}};
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  const auto* const kind =
      page ? std::ranges::find(kinds, destination->GetKind(), &Kind::name) : std::end(kinds);
  if (kind == std::end(kinds)) return std::nullopt;
  const auto x = kind->x ? destination->GetParameter(*kind->x) : std::nullopt;
  const auto y = kind->y ? destination->GetParameter(*kind->y) : std::nullopt;
  const qvMatrix to_twips = qvPageToTwips(*page);
  // After a quarter turn the x of the page decides the height on the shown page, so x is then the
  // coordinate that must be there. On an upright page "FitV" therefore gives no place, and "FitH"
  // gives one at the left edge.
  const bool is_turned = to_twips.a == 0;
  if (!(is_turned ? x : y)) return std::nullopt;
  const qvPointF place =
      to_twips.Apply({static_cast<float>(x.value_or(0)), static_cast<float>(y.value_or(0))});
  // A coordinate that the destination leaves open becomes 0, not whatever the matrix makes of the
  // substitute.
  return qvPointF{(is_turned ? y : x) ? place.x : 0, place.y};
}

qvPDFBookmark* FindBookmark(qvReportDoc& document, std::string_view link) {
  // Takes off one character or none, as the bool counts as 1 or 0.
  link.remove_prefix(link.starts_with('#'));
  return document.FindBookmark(qvString::FromWide(UTF8ToWide(link)));
}

// The colon of "www.example.com:80" begins a port.
bool HasScheme(std::string_view text) {
  const std::string_view scheme = text.substr(0, text.find(':'));
  return scheme.size() < text.size() && !scheme.empty() && qvIsAsciiLetter(scheme.front()) &&
         std::ranges::all_of(scheme, [](char c) {
           return qvIsAsciiLetter(c) || qvIsAsciiDigit(c) || c == '+' || c == '-';
         });
}

// Goes by the first word, or by the very end of the text; capital letters don't match.
bool IsWebAddress(std::string_view text) {
  const std::string_view head = text.substr(0, text.find_first_of(" .:"));
  constexpr std::string_view endings[] = {".com", ".org", ".net", ".int", ".edu",
                                          ".gov", ".mil", ".us",  ".ca"};
  return head == "www" || head == "http" ||
         std::ranges::any_of(endings, [=](std::string_view end) { return text.ends_with(end); });
}

}  // namespace

std::vector<qvExportLink> qvReadExportLinks(qvReportDoc& document, std::size_t index) {
  // Any number of links can share one long address.
  constexpr std::size_t most_text = 10'000'000;
  std::size_t length = 0;
  std::vector<qvExportLink> areas;
  const qvRef<qvReportPage> page(document.GetPage(index));
  if (!page) return areas;
  // A copy of the list, so the loop doesn't depend on the page keeping its own unchanged.
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetKnownObjects())) {
    auto* const link = dynamic_cast<qvPDFHyperLink*>(object->GetSourceAnnotation().get());
    constexpr std::int32_t is_hidden = 2;
    if (!link || link->F & is_hidden) continue;
    const std::string target = qvGetLinkTarget(*link).ToUTF8();
    if (target.empty()) continue;
    // Counts the bytes of all targets on the page together, since each area gets its own copy.
    length += target.size();
    if (length > most_text) {
      // The link that passes the limit is left out along with those behind it, and the loss is
      // noted; the areas collected so far are still returned.
      qvPageWork::LeaveOut();
      break;
    }
    // May be empty; the link is kept all the same and then leads to its target without a place.
    const std::optional<qvPointF> place = FindPlace(qvGetLinkDestination(*link));
    page->WhereShown(*object, [&] { areas.push_back({object->GetCoveredRect(), target, place}); });
  }
  return areas;
}

std::string qvResolveExportLink(qvReportDoc& document, std::string_view link) {
  const bool is_inner = link.starts_with('#');
  const qvString name = qvString::FromWide(UTF8ToWide(link.substr(is_inner)));
  // A bookmark goes before everything else: "#Intro" with its destination on the third page gives
  // "Pages[3]". Without a bookmark "#Pages[3]" loses its "#", another inner name gives an empty
  // text, and an address comes back as it is.
  if (qvPDFBookmark* const bookmark = FindBookmark(document, link))
    return LinkToPage(document.Pdf().GetPageIndex(bookmark->GetDestinationPage()));
  return is_inner && name.FindA("Pages[", 0, false) != 0 ? "" : name.ToUTF8();
}

std::optional<qvPointF> qvFindExportPlace(qvReportDoc& document, std::string_view link) {
  if (qvPDFBookmark* const bookmark = FindBookmark(document, link))
    return FindPlace(bookmark->GetDestination());
  // What a host has written keeps its words until the document is saved: "Pages[3] XYZ 72 400
  // null".
  const qvString target = qvString::FromWide(UTF8ToWide(link));
  // Without a view there is no place, just as for a page that the document can't give.
  const qvString view = qvFindLinkedView(target);
  qvPDFPage* const page =
      view.IsEmpty() ? nullptr : document.Pdf().GetPagePtr(*qvFindLinkedPage(target));
  return page ? FindPlace(qvMakeDestination(*page, view).get()) : std::nullopt;
}

std::optional<std::size_t> qvReadLinkedPage(std::string_view text) {
  constexpr std::string_view start = "pages[";
  // "Document.Pages[12]" and "Pages[12]" both give 11, in capitals or not.
  if (FindIgnoringCase(text, "document.") == 0) text.remove_prefix(text.find('.') + 1);
  if (FindIgnoringCase(text, start) != 0) return std::nullopt;
  const std::string_view digits = text.substr(start.size(), text.find(']') - start.size());
  // A missing bracket is refused only here; until then the digits simply run to the end of the
  // text.
  if (text.find(']') == text.npos || digits.empty() || !std::ranges::all_of(digits, qvIsAsciiDigit))
    return std::nullopt;
  return static_cast<std::size_t>(ReadInteger(digits)) - 1;
}

bool qvIsSafeLink(std::string_view address) {
  // Browsers pass over blanks and control characters there.
  std::string scheme(address.substr(0, address.find(':')));
  // Without a colon there is no scheme to object to. Otherwise only the three listed are refused,
  // in capitals or not.
  if (scheme.size() == address.size()) return true;
  std::erase_if(scheme, [](unsigned char c) { return c <= ' '; });
  constexpr std::string_view unsafe[] = {"javascript", "vbscript", "data"};
  return std::ranges::none_of(unsafe, [&](auto name) { return IsEqualIgnoringCase(scheme, name); });
}

std::string qvMakeLinkUri(std::string_view text) {
  constexpr std::string_view allowed = "-._~:/?@!$&'()*+,;=";
  const auto is_hex = [&](std::size_t at) {
    return at < text.size() && HexDigitValue(text[at]) >= 0;
  };
  std::string uri;
  // An address that begins with two slashes keeps them and gets only "http:" in front.
  if (!HasScheme(text) && IsWebAddress(text)) uri = text.starts_with("//") ? "http:" : "http://";
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // Only the first "#" begins a fragment; a later one becomes "%23". A percent sign with two hex
    // digits behind it is an escape already, so "%20" stays, while "5%" becomes "5%25".
    if (qvIsAsciiLetter(c) || qvIsAsciiDigit(c) || allowed.find(c) != allowed.npos ||
        (c == '#' && text.find('#') == i) || (c == '%' && is_hex(i + 1) && is_hex(i + 2))) {
      uri += c;
    } else {
      // Escaped byte by byte, so a UTF-8 character of two bytes gives two escapes. The cast keeps
      // bytes above 127 from turning negative.
      AppendHex(uri += '%', static_cast<std::uint8_t>(c), 2);
    }
  }
  return uri;
}
