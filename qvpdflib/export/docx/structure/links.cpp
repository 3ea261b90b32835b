#include "export/docx/structure/links.h"

#include <algorithm>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "platform/text.h"

namespace {

// The name that the first run of each page has while it is written.
const std::string kStartOfPage;

// From 0; nothing for any other text than "Pages[N]".
std::optional<std::size_t> ReadLinkedPage(std::string_view text) {
  constexpr std::string_view start = "pages[";
  if (FindIgnoringCase(text, "document.") == 0) text.remove_prefix(text.find('.') + 1);
  if (FindIgnoringCase(text, start) != 0) return std::nullopt;
  const std::string_view digits = text.substr(start.size(), text.find(']') - start.size());
  if (text.find(']') == text.npos || digits.empty() || !std::ranges::all_of(digits, qvIsAsciiDigit))
    return std::nullopt;
  return static_cast<std::size_t>(ReadInteger(digits)) - 1;
}

// The colon of "www.example.com:80" begins a port.
bool HasScheme(std::string_view text) {
  const std::string_view scheme = text.substr(0, text.find(':'));
  return scheme.size() < text.size() && !scheme.empty() && qvIsAsciiLetter(scheme.front()) &&
         std::ranges::all_of(scheme, [](char c) {
           return qvIsAsciiLetter(c) || qvIsAsciiDigit(c) || c == '+' || c == '-';
         });
}

std::string MakeUri(std::string_view text) {
  constexpr std::string_view allowed = "-._~:/?@!$&'()*+,;=";
  const auto is_hex = [&](std::size_t at) {
    return at < text.size() && HexDigitValue(text[at]) >= 0;
  };
  std::string uri;
  if (!HasScheme(text) && zwDocxHyperlinkWriter::IsWebAddress(text))
    uri = text.starts_with("//") ? "http:" : "http://";
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (qvIsAsciiLetter(c) || qvIsAsciiDigit(c) || allowed.find(c) != allowed.npos ||
        (c == '#' && text.find('#') == i) || (c == '%' && is_hex(i + 1) && is_hex(i + 2))) {
      uri += c;
    } else {
      AppendHex(uri += '%', static_cast<std::uint8_t>(c), 2);
    }
  }
  return uri;
}

void WriteBookmark(zwDocxWriter& out, int id, const std::string& name) {
  out.WriteEmptyElement("w:bookmarkStart", {{"w:id", id}, {"w:name", name}});
  out.WriteEmptyElement("w:bookmarkEnd", {{"w:id", id}});
}

// Where the address begins in an underlined run; npos when it has none.
std::size_t FindWebAddress(std::u16string_view text) {
  return std::min({text.find(u"www."), text.find(u"http:"), text.find(u"https:")});
}

}  // namespace

// ---- One link ----

bool zwDocxHyperlinkWriter::IsWebAddress(std::string_view text) {
  const std::string_view head = text.substr(0, text.find_first_of(" .:"));
  constexpr std::string_view endings[] = {".com", ".org", ".net", ".int", ".edu",
                                          ".gov", ".mil", ".us",  ".ca"};
  return head == "www" || head == "http" ||
         std::ranges::any_of(endings, [=](std::string_view end) { return text.ends_with(end); });
}

void zwDocxHyperlinkWriter::WriteStart(zwDocxWriter& out) const {
  if (!bookmark_.empty()) return out.OpenElement(DocxElement::Hyperlink, {{"w:anchor", bookmark_}});
  out.UseRelationship(relationship_);
  out.OpenElement(DocxElement::Hyperlink, {{"r:id", relationship_.id}, {"w:history", 1}});
}

void zwDocxHyperlinkWriter::WriteEnd(zwDocxWriter& out) const {
  out.CloseElement(DocxElement::Hyperlink);
}

std::string zwDocxHyperlinkWriter::Href() const {
  return bookmark_.empty() ? relationship_.target : "#" + bookmark_;
}

// ---- Collecting ----

void zwDocxLinks::SetExportedPages(std::span<const std::size_t> pages) {
  for (std::size_t i = 0; i < pages.size(); ++i)
    exported_pages_.try_emplace(pages[i], static_cast<int>(i));
}

const zwDocxHyperlinkWriter* zwDocxLinks::AddHyperlink(std::string_view text) {
  text = opc::Trim(text);
  if (!package_.Options().GenerateHyperlinks || text.empty()) return nullptr;
  if (const auto page = ReadLinkedPage(text)) {
    const auto exported = exported_pages_.find(*page);
    if (exported == exported_pages_.end()) return nullptr;
    const auto [link, is_new] = to_pages_.try_emplace(exported->second);
    if (is_new) {
      link->second.bookmark_ =
          zwDocxNumberedName("_Bookmark", static_cast<int>(to_pages_.size()), 8);
      link->second.page_ = exported->second;
      LeadToPage(link->second.bookmark_, exported->second);
    }
    return &link->second;
  }
  const auto [link, is_new] = to_addresses_.try_emplace(MakeUri(text));
  if (is_new) {
    link->second.relationship_ = {
        zwDocxNumberedName("rHyperlinkId", static_cast<int>(to_addresses_.size())), "hyperlink",
        link->first, true};
  }
  return &link->second;
}

void zwDocxLinks::AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRect& area) {
  if (link) areas_.push_back({area.Normalized(), link});
}

void zwDocxLinks::ApplyLinkAreas(zwDocxPageLayout& page) {
  for (const Area& area : std::exchange(areas_, {})) {
    const DocxBox box{area.box.left, area.box.top, area.box.right, area.box.bottom};
    const auto is_free = [](const zwDocxElementWriter& element) { return !element.hyperlink; };
    for (zwDocxTextWriter* const run : page.runs.Collect(box, is_free)) {
      const int x = run->bounds.CenterX(), y = run->bounds.CenterY();
      // A link lies on its text: over a watermark it has nothing to do with that.
      if (y < box.top || y > box.bottom || run->textHeight > 2 * box.Height()) continue;
      const bool stays_whole = run->rotation != 0 || run->marker;
      if (stays_whole ? x >= box.left && x <= box.right : page.CutRun(*run, box.left, box.right))
        run->hyperlink = area.link;
    }
    for (zwDocxShapeWriter* const shape : page.shapes.Collect(box, is_free)) {
      if (box.Inflated(20).Contains(shape->bounds)) shape->hyperlink = area.link;
    }
  }
}

void zwDocxLinks::DetectWebAddressRuns(zwDocxPageLayout& page) {
  const auto is_candidate = [](const zwDocxTextWriter* run) {
    return run->underline && !run->hyperlink;
  };
  for (const zwDocxParagraph* const paragraph : page.paragraphs) {
    const auto& runs = paragraph->runs;
    for (auto first = runs.begin(); first != runs.end(); ++first) {
      const std::size_t start =
          is_candidate(*first) ? FindWebAddress((*first)->text) : std::u16string::npos;
      if (start == std::u16string::npos) continue;
      const auto end = std::find_if_not(first, runs.end(), is_candidate);
      std::u16string address;
      for (auto run = first; run != end; ++run)
        address += (*run)->text;
      address.erase(0, start);
      std::erase(address, u' ');
      const zwDocxHyperlinkWriter* const link = AddHyperlink(WideToUTF8(address));
      for (auto run = first; run != end; ++run)
        (*run)->hyperlink = link;
    }
  }
}

// ---- Writing ----

void zwDocxLinks::ResolveTargetsOnPage(zwDocxPageLayout& page) {
  // A page without any run is found by what follows.
  page_starts_.resize(static_cast<std::size_t>(page.page_index) + 1);
  page_starts_.back() = package_.Body().Position();
  zwDocxParagraph* first = nullptr;
  const auto rank = [](const zwDocxParagraph& p) {
    return std::pair(!p.IsFlowTag(), p.bounds.top);
  };
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    if (paragraph->IsMarginTag() || paragraph->rotation != 0) continue;
    if (!first || rank(*paragraph) < rank(*first)) first = paragraph;
  }
  if (first) first->FirstRun().names.push_back(kStartOfPage);
}

void zwDocxLinks::WriteBookmarks(zwDocxWriter& out, std::span<const std::string> names) {
  // A header shows on many pages; what leads into it leads to its page in the end.
  if (&out != &package_.Body()) return;
  for (const std::string& name : names) {
    if (name == kStartOfPage)
      page_starts_.back() = out.Position();
    else if (written_.insert(name).second)
      WriteBookmark(out, bookmark_count_++, name);
  }
}

void zwDocxLinks::BeginDependent(zwDocxWriter& out, const std::string& bookmark) {
  dependents_.push_back({bookmark, out.Position(), out.Position()});
}

void zwDocxLinks::EndDependent(zwDocxWriter& out) {
  dependents_.back().end = out.Position();
}

void zwDocxLinks::Finish(zwDocxWriter& body) {
  std::vector<zwDocxWriter::Edit> edits;
  for (const auto& [name, page] : pages_of_bookmarks_) {
    const auto index = static_cast<std::size_t>(page);
    if (index >= page_starts_.size() || !written_.insert(name).second) continue;
    zwDocxWriter bookmark;
    WriteBookmark(bookmark, bookmark_count_++, name);
    edits.push_back({page_starts_[index], 0, bookmark.TakeText()});
  }
  for (const Dependent& dependent : dependents_) {
    if (!written_.contains(dependent.bookmark))
      edits.push_back({dependent.begin, dependent.end - dependent.begin});
  }
  body.Apply(std::move(edits));
}
