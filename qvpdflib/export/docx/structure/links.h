// Links and the bookmarks that they lead to. Equal links share one writer for the whole document.
// A link may be written before its target is known; when the document ends, those to earlier pages
// get their bookmarks, and those that lead nowhere become plain text.
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "export/docx/package/docx_writer.h"
#include "platform/geometry.h"

class DocxPackage;
class zwDocxLinks;
class zwDocxPageLayout;

class zwDocxHyperlinkWriter {
 public:
  // Around runs, inside of a paragraph.
  void WriteStart(zwDocxWriter& out) const;
  void WriteEnd(zwDocxWriter& out) const;
  // What a shape says: the address, or "#" and the bookmark.
  std::string Href() const;
  // Among the exported ones; nothing for an address.
  std::optional<int> GetPage() const { return page_; }

 private:
  friend class zwDocxLinks;
  DocxRelationship relationship_;  // of an external link
  std::string bookmark_;           // of one to a page
  std::optional<int> page_;
};

class zwDocxLinks {
 public:
  explicit zwDocxLinks(DocxPackage& package) : package_(package) {}

  // The pages of the document that are exported, in their order; they count from 0.
  void SetExportedPages(std::span<const std::size_t> pages);
  // An address, or "Pages[N]". Null when links are off, and for a page that isn't exported.
  const zwDocxHyperlinkWriter* AddHyperlink(std::string_view text);

  // ---- The page that is being analysed ----
  void AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRect& area);  // null adds none
  // Gives runs and shapes the links of the areas; runs are cut at their edges.
  void ApplyLinkAreas(zwDocxPageLayout& page);
  // Underlined text that reads like an address becomes a link; needs the paragraphs.
  void DetectWebAddressRuns(zwDocxPageLayout& page);

  // ---- Writing ----
  // Empty bookmarks, in a paragraph between runs.
  void WriteBookmarks(zwDocxWriter& out, std::span<const std::string> names);
  // Around markup that means something only when the bookmark is written somewhere.
  void BeginDependent(zwDocxWriter& out, const std::string& bookmark);
  void EndDependent(zwDocxWriter& out);
  // Before the page is written: its first run gets a name by which links find the page.
  void ResolveTargetsOnPage(zwDocxPageLayout& page);
  // Unless it is written elsewhere, the bookmark stands at the start of that page of the export.
  void LeadToPage(const std::string& bookmark, int page) { pages_of_bookmarks_[bookmark] = page; }
  void ForgetPage(const std::string& bookmark) { pages_of_bookmarks_.erase(bookmark); }
  // What depends on this name stays, though no bookmark has it.
  void Confirm(const std::string& name) { written_.insert(name); }
  // When all pages are written.
  void Finish(zwDocxWriter& body);

 private:
  struct Area {
    qvRect box;
    const zwDocxHyperlinkWriter* link;
  };
  struct Dependent {
    std::string bookmark;
    std::size_t begin = 0;
    std::size_t end = 0;
  };

  DocxPackage& package_;
  std::unordered_map<std::string, zwDocxHyperlinkWriter> to_addresses_;
  std::map<int, zwDocxHyperlinkWriter> to_pages_;  // of the export
  std::map<std::string, int> pages_of_bookmarks_;
  std::unordered_map<std::size_t, int> exported_pages_;
  std::vector<Area> areas_;
  std::vector<std::size_t> page_starts_;  // in the body
  std::set<std::string> written_;
  std::vector<Dependent> dependents_;
  int bookmark_count_ = 0;
};
