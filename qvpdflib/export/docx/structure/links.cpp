#include "export/docx/structure/links.h"

#include <algorithm>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "platform/text.h"
#include "report/export/export_links.h"

namespace {

// The name that the first run of each page has while it is written.
const std::string kStartOfPage;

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
  if (const auto page = qvReadLinkedPage(text)) {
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
  if (!qvIsSafeLink(text)) return nullptr;
  const auto [link, is_new] = to_addresses_.try_emplace(qvMakeLinkUri(text));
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
