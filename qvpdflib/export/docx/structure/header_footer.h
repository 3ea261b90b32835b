// Running heads and feet. Each page has a zone at its top and one at its bottom. The first pages
// are compared to see whether the document has any; from then on a zone leaves the body for a part,
// which pages with the same zone share. Without any, only the numbers of the pages do.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "export/docx/package/docx_writer.h"
#include "export/docx/structure/page_numbering.h"

class DocxPackage;
class zwDocxElementWriter;
class zwDocxPageLayout;
class DocxZoneContent;

enum class DocxZone : std::uint8_t { Header, Footer };

// By its middle, and the margins that the settings give.
bool zwDocxLiesInMargin(const zwDocxElementWriter& element, DocxZone zone);
// As far as a margin may grow for what stands in it.
bool zwDocxIsNearMargin(const zwDocxElementWriter& element, DocxZone zone);

// One zone of one page; the page layout has two.
struct zwDocxHFWriter {
  // The header lies above it, the footer below. 0 and the page's height until the page is analysed.
  int extent = 0;
  int first_boundary = 0;
  bool is_in_margin = false;                       // some of its content
  std::shared_ptr<const DocxZoneContent> content;  // null when it is empty, or was dropped
  int part = 0;                                    // the number of the part that shows it; 0 = none

  bool IsGenerated() const { return part != 0; }
};

class zwDocxZones {
 public:
  explicit zwDocxZones(DocxPackage& package);

  // Asked for, and not found to be missing from the document.
  bool IsActive(DocxZone zone) const;
  bool IsHeaderFooterGenerationActive() const {
    return IsActive(DocxZone::Header) || IsActive(DocxZone::Footer);
  }
  bool IsCancelled(DocxZone zone) const { return Of(zone).is_cancelled; }
  bool HasEvenAndOddHeaders() const { return alternates_; }

  // When the page has its list of elements: sets the extents, and tags what lies in the zones.
  void DetectZones(zwDocxPageLayout& page);
  // Decides for the whole document, by its first pages.
  void AnalyzeBufferedPages(std::span<const std::unique_ptr<zwDocxPageLayout>> pages);
  // Before anything gets its place: what is no running head or foot goes back into the body.
  void SettleZones(zwDocxPageLayout& page);
  // Whether a section of the page before can go on to this one.
  bool CanShareSection(const zwDocxPageLayout& before, const zwDocxPageLayout& page) const;
  // Before the page is written: its zones go into parts.
  void NameParts(zwDocxPageLayout& page, bool shares_section);

  // In every w:sectPr of the page that was named last: at its beginning, and after w:cols.
  void WriteReferences(zwDocxWriter& out);
  void WriteTitlePage(zwDocxWriter& out);
  void WriteParts();

 private:
  struct Part {
    std::shared_ptr<const DocxZoneContent> content;  // null for the empty one
    zwDocxWriter markup;

    bool Shows(const DocxZoneContent* other) const;
  };
  struct Zone {
    bool is_wanted = false;
    bool is_cancelled = false;
    bool is_in_margin = false;  // on the pages that were compared
    int reach = 0;              // on those that have the same; 0 until they were compared
    std::vector<Part> parts;
    std::unordered_map<std::size_t, std::vector<int>> by_fingerprint;  // their numbers
    // By the type of reference: the parts that the last section had, and those that the next needs.
    std::array<int, 3> named{};
    std::array<int, 3> needed{};
  };
  Zone& Of(DocxZone zone) { return zones_[static_cast<std::size_t>(zone)]; }
  const Zone& Of(DocxZone zone) const { return zones_[static_cast<std::size_t>(zone)]; }
  using Pages = std::span<zwDocxPageLayout* const>;
  enum ReferenceType : std::size_t { OddPages, EvenPages, FirstPage };
  ReferenceType GetReferenceType(const zwDocxPageLayout& page) const;
  void CollectContents(zwDocxPageLayout& page);
  void DropZone(zwDocxPageLayout& page, DocxZone zone) const;
  void NamePartsOfNextPages(Pages pages);
  int FindOrRegister(zwDocxPageLayout& page, DocxZone zone);

  DocxPackage& package_;
  std::array<Zone, 2> zones_;
  zwDocxPageNumbering numbering_;
  bool alternates_ = false;
  int title_pages_ = 0;  // that come before the first one with the usual zones
  bool is_title_page_ = false;
};
