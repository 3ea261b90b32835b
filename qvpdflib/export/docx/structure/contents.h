// Tables of contents. Pages whose paragraphs mostly end in a leader and a number become a field,
// and each of its entries leads to a bookmark at the heading, on whichever page that turns up. The
// headings tell readers their level, by which these update the field. A menu or a price list looks
// the same until the document ends without a heading: then its field is taken out again.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class DocxPackage;
class zwDocxPageLayout;
class zwDocxParagraph;
class zwDocxTextWriter;
class zwDocxWriter;

// What a run is to its entry.
enum class DocxTocPart : std::uint8_t {
  None,
  Section,
  SectionContinued,
  Title,
  TitleContinued,
  Leader,
  LeaderContinued,
  PageNumber,
  PageNumberContinued,
  Heading,  // of the table itself
};

// One entry; its paragraph owns it, and calls these in their order while it is written.
class zwDocxTOCParagraphWriter {
 public:
  explicit zwDocxTOCParagraphWriter(zwDocxParagraph& paragraph) : paragraph_(paragraph) {}

  // Before the w:p: the first entry that is written begins the field.
  void WriteBefore(zwDocxWriter& out) const;
  // In the w:pPr; the origin is the x from which tab stops count.
  void WriteTabs(zwDocxWriter& out, int origin) const;
  // After the w:pPr: all runs of the paragraph, with tabs, link and page reference.
  void WriteRuns(zwDocxWriter& out) const;
  // After the w:p: the last entry ends the field.
  void WriteAfter(zwDocxWriter& out) const;

 private:
  friend class zwDocxContents;
  zwDocxTextWriter* FindRunByRole(DocxTocPart part) const;

  zwDocxParagraph& paragraph_;
  std::string bookmark_;  // empty for the heading of the table
  std::string table_;     // by which its field is known
  std::string end_;       // and the end of that; empty unless it ends here
  bool begins_table_ = false;
  bool begins_field_ = false;  // the heading stands before the field, so an update keeps it
};

class zwDocxContents {
 public:
  explicit zwDocxContents(DocxPackage& package) : package_(package) {}

  // Does the paragraph, as far as it is built, look like an entry? Changes nothing.
  bool IsEntry(const zwDocxParagraph& paragraph) const;
  // When the page's paragraphs are analysed: if it is a table of contents, they get their entries.
  // Headings that earlier entries lead to get their bookmarks.
  void FinishPage(zwDocxPageLayout& page);
  // When the places are settled: can the field that ends on the page before go on here? It can't
  // reach from one section into the next.
  bool GoesOn(const zwDocxPageLayout& before, const zwDocxPageLayout& page) const;
  // Before anything of the page is written.
  void PlaceField(zwDocxPageLayout& page, bool goes_on);
  // When all pages are written.
  void Finish();

 private:
  struct Target {
    std::string bookmark;
    std::u16string title;
    std::u16string key;  // of section and title, as a heading would have it
    int number = 0;      // as printed
    std::optional<int> linked_page = {};
    std::size_t table = 0;
    int level = 1;
  };
  struct Table {
    std::string name;
    std::vector<std::string> bookmarks = {};
    std::size_t headings = 0;
    bool has_links = false;  // of the document itself
    int last_page = 0;
    std::set<int> indents = {};  // of its entries
    std::vector<std::string> ends = {};
  };
  bool BuildEntries(zwDocxPageLayout& page);
  void SplitRows(const std::vector<zwDocxParagraph*>& rows);
  zwDocxTOCParagraphWriter& MakeEntry(zwDocxParagraph& paragraph);
  void AlignPageNumbers(zwDocxPageLayout& page);
  void AddTarget(const zwDocxParagraph& entry, const std::string& bookmark, int level);
  void ForgetTarget(int id);
  void MarkHeading(zwDocxTextWriter& heading, const Target& target);
  void ResolveTargetsOnPage(zwDocxPageLayout& page);

  DocxPackage& package_;
  std::vector<Table> tables_;
  // Those whose headings weren't found yet, by the numbers of their bookmarks. There may be one for
  // each page, so a page asks only for those that may have to do with it.
  std::map<int, Target> targets_;
  std::map<std::u16string, std::set<int>> targets_by_key_;  // without a linked page
  std::map<int, std::vector<int>> targets_by_linked_page_;
  std::map<int, std::vector<int>> targets_by_number_;  // without a linked page
  std::map<int, int> pages_by_number_;                 // that they have in print
  int bookmark_count_ = 0;
  int end_count_ = 0;
  int last_printed_number_ = 0;
};
