// Links and the bookmarks that they lead to. Equal links share one writer for the whole document.
// One within the document leads to a bookmark, which is written with the text at its place: at the
// height that the document names, or where the page has the words of the link. Those whose text
// nobody found lead to their pages in the end, and what leads nowhere becomes plain text.
#pragma once

#include <compare>
#include <cstddef>
#include <map>
#include <optional>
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
class zwDocxParagraph;
class zwDocxTextWriter;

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
  std::string bookmark_;           // of one within the document
  std::optional<int> page_;
  int height_ = 0;  // there; 0 if unknown
  bool leads_to_whole_page_ = false;
  bool has_place_ = false;  // within the height, by its words or from the left
  mutable bool is_written_ = false;
};

class zwDocxLinks {
 public:
  explicit zwDocxLinks(DocxPackage& package) : package_(package) {}

  // The pages of the document that are exported, in their order; they count from 0.
  void SetExportedPages(std::span<const std::size_t> pages);
  // An address, or "Pages[N]". Null when links are off, and for a page that isn't exported. The
  // place is one of that page, as the document counts there.
  const zwDocxHyperlinkWriter* AddHyperlink(std::string_view text,
                                            std::optional<qvPointF> place = {});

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
  // Before the page is written: what links lead to gets the names of their bookmarks.
  void ResolveTargetsOnPage(zwDocxPageLayout& page);
  // Before its runs: what may be a heading is remembered for the links of later pages.
  void AddHeading(const zwDocxWriter& out, const zwDocxParagraph& paragraph);
  // Where the page begins, if nothing on it flows.
  void BeginPageHere(const zwDocxWriter& out);
  // Unless it is written elsewhere, the bookmark stands at the start of that page of the export, or
  // where that link leads.
  void LeadToPage(const std::string& bookmark, int page) { fallbacks_[bookmark].page = page; }
  void LeadLike(const std::string& bookmark, const zwDocxHyperlinkWriter& link);
  void ForgetPage(const std::string& bookmark) { fallbacks_.erase(bookmark); }
  // What depends on this name stays, though no bookmark has it.
  void Confirm(const std::string& name) { written_.try_emplace(name, 0); }
  // When all pages are written.
  void Finish(zwDocxWriter& body);

 private:
  struct Area {
    qvRect box;
    const zwDocxHyperlinkWriter* link;
  };
  // On a page of the export; a height of 0 stands for all of it.
  struct Target {
    int page = 0;
    int y = 0;
    int x = 0;
    std::u16string words = {};
    auto operator<=>(const Target&) const = default;
  };
  struct Fallback {
    int page = 0;
    std::string bookmark = {};  // at the place of that one, if it is written
    std::size_t place = 0;      // in the body, if it is known
  };
  struct Dependent {
    std::string bookmark;
    std::size_t begin = 0;
    std::size_t end = 0;
  };

  const zwDocxHyperlinkWriter& AddLinkWithin(const Target& target);
  void ReadWords(const std::vector<zwDocxTextWriter*>& linked);
  void ReadWordsOfLines(const zwDocxPageLayout& page);
  void LeadToPagesAndHeadings();

  DocxPackage& package_;
  std::unordered_map<std::string, zwDocxHyperlinkWriter> to_addresses_;
  std::map<Target, zwDocxHyperlinkWriter> to_places_;
  std::map<std::string, Fallback> fallbacks_;
  std::unordered_map<std::size_t, int> exported_pages_;
  std::vector<Area> areas_;
  std::vector<std::size_t> page_starts_;                            // in the body; 0 if unknown
  std::map<std::pair<int, std::u16string>, std::size_t> headings_;  // of the pages, by their keys
  std::map<std::string, std::size_t> written_;                      // and their places there
  std::vector<Dependent> dependents_;
  int bookmark_count_ = 0;
  int place_count_ = 0;
};
