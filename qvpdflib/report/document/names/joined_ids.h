// Objects call layers, fields, pages and each other by ids and names that mean something in one
// document only. Who brings objects into another one, or copies them, has one of these while it
// does so: what came along is called by its new name then.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/document/forms/acro_form.h"
#include "report/objects/pdf_object.h"

class qvPDFProperties;

class qvJoinedIds {
 public:
  // The document in which the objects arrive. From here on it says which of them get new names.
  explicit qvJoinedIds(qvReportDoc& document);
  ~qvJoinedIds();
  qvJoinedIds(const qvJoinedIds&) = delete;
  qvJoinedIds& operator=(const qvJoinedIds&) = delete;

  // Before the other document joins this one. Its first page will have that index.
  void Expect(qvReportDoc& other, std::size_t first_page);
  // Of an object that came with its record: it says what it said where it comes from.
  void Adopt(qvPDFObject& object) { adopted_.emplace_back(&object); }
  void Renamed(const qvString& before, const qvString& now);
  // When all have arrived.
  void Translate();

 private:
  std::u16string NewName(std::u16string_view name) const;
  qvString NewLink(const qvString& link) const;
  void Translate(qvPDFObject& object) const;

  qvReportDoc& document_;
  qvJoinedIds* const outer_;
  std::size_t first_page_ = 0;
  std::map<std::u16string, qvRef<qvPDFProperties>> layers_;            // by their old ids
  std::unordered_map<std::string, qvRef<qvPDFAcroFormField>> fields_;  // by their old names
  std::map<std::u16string, std::u16string, std::less<>> objects_;      // from old names to new ones
  std::vector<qvRef<qvPDFObject>> adopted_;
};
