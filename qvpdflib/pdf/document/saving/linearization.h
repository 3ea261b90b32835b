// Lays a finished file out anew for viewers that show its first page while the rest is still on
// its way: what they need to open the document comes first, then the first page with all that it
// draws, then the other pages one by one.
//
// The objects go from file to file and only their numbers change, so the plain file must hold
// no object streams. They are put aside in their new order first, because the beginning of the new
// file speaks of its end.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf/document/saving/hint_tables.h"
#include "pdf/document/saving/save_settings.h"
#include "pdf/syntax/reading/source.h"

class qvPDFLinearizer {
 public:
  struct PlainFile {
    qvPDFSource& source;
    std::shared_ptr<IqvPDFCipher> cipher;
    qvPDFXrefSection section;  // its root, info ...
    std::vector<std::uint32_t> pages;
    std::string header;
  };

  qvPDFLinearizer(PlainFile file, XrefMode mode);

  // Finds out which page needs what. False when the pages hang together so much that the tables
  // would grow out of all proportion; such a file is better left plain.
  bool Plan();
  // The room is an empty stream for both reading and writing.
  PDFSaveError Write(StreamWrapper& stream, std::shared_ptr<qvIOBasic> room);

 private:
  using Numbers = std::vector<std::uint32_t>;

  // One object of the new file: that of an old number, or a stream of several small ones.
  struct Unit {
    std::uint32_t number = 0;
    std::uint32_t first = 0;  // index in order_
    std::uint32_t count = 1;
    bool is_stream = false;  // of small objects
  };
  struct Range {  // of units
    std::size_t begin = 0;
    std::size_t end = 0;
  };
  // Positions in the new file.
  struct Layout {
    std::int64_t table = 0;      // of the first part
    std::int64_t objects = 0;    // the first one behind that
    std::int64_t first_end = 0;  // where the first page ends and the hint stream begins
    std::int64_t hint_length = 0;
    std::int64_t main_table = 0;
    std::int64_t first_row = 0;  // of the main table
    std::int64_t end = 0;
    friend bool operator==(const Layout&, const Layout&) = default;
  };

  void ReadObjects();
  void AddReferences(const qvVariant& value, Numbers& references) const;
  template <class Visit>
  void Walk(const Numbers& from, const Visit& visit);
  void PlaceDocumentObjects();
  void PlacePageObjects();
  void PlaceCatalogObjects();
  Range AddUnits(const Numbers& objects);
  void MakeUnits();
  void ListSharedUnits();

  void WriteObject(qvPDFTarget& target, std::uint32_t old_number, bool in_stream);
  void WriteUnits(qvPDFTarget& target, std::size_t begin, std::size_t end);
  PDFSaveError WriteAllObjects();
  void SetPositions(XrefManager& xref, const Layout& layout) const;
  void WriteParameters(qvPDFTarget& target, const Layout& layout) const;
  void WriteHints(qvPDFTarget& target, const Layout& layout);
  Layout WriteFile(qvPDFTarget& target, const Layout& known, bool is_real);

  PlainFile file_;
  XrefMode mode_;

  // ---- The plain file, by object number ----
  Numbers first_reference_;  // where the references of the object begin in the next list
  Numbers references_;
  std::vector<bool> is_alone_;  // a stream, or long
  std::vector<bool> is_page_;
  std::vector<bool> ends_walk_;  // a page, also one that is in no list
  Numbers visited_;              // by which walk
  std::uint32_t walks_ = 0;
  std::uint64_t steps_ = 0;
  // Where each object goes: to the page with that index, or to one of these.
  static constexpr std::uint32_t with_document = 0xFFFFFFFC;
  static constexpr std::uint32_t outlines = 0xFFFFFFFD;
  static constexpr std::uint32_t shared = 0xFFFFFFFE;
  static constexpr std::uint32_t elsewhere = 0xFFFFFFFF;
  Numbers places_;
  Numbers unit_of_;
  Numbers new_numbers_;
  std::uint32_t outline_root_ = 0;  // of the plain file; 0 = it has no group of its own

  // ---- The new file: the document's objects, the pages, what pages share, the rest ----
  Numbers order_;  // old numbers
  std::vector<Unit> units_;
  std::vector<Range> page_units_;
  Range shared_units_;
  Range outline_units_;
  bool shows_outlines_ = false;
  std::uint32_t main_table_number_ = 0;
  std::uint32_t parameters_number_ = 0;  // the first one of the first part
  std::uint32_t hint_number_ = 0;
  std::uint32_t end_number_ = 0;
  qvPDFHintTables hints_;

  // ---- The objects alone ----
  std::shared_ptr<qvIOBasic> objects_;
  XrefManager places_in_objects_;
  std::int64_t first_length_ = 0;  // up to the end of the first page
  std::int64_t whole_length_ = 0;
};
