// Makes the table of a damaged file's objects anew, from the objects themselves: the whole file
// is read once, and the last copy of each object counts. FDF files, which have no table, are
// read in the same way.
#pragma once

#include <cstdint>
#include <vector>

#include "core/values/variant.h"
#include "pdf/syntax/reading/value_reader.h"

class qvPDFSource;

class qvPDFXrefRepair {
 public:
  explicit qvPDFXrefRepair(qvPDFSource& source);

  // Finds the objects that stand in the file itself, and everything below.
  void Scan();
  // Then those inside object streams, which may have to be decrypted.
  void AddObjectStreams();

  // The last keys that a trailer or a cross-reference stream gave.
  const qvDictionary& GetTrailer() const { return trailer_; }
  std::uint32_t GetCatalog() const { return catalog_; }  // 0 = none was seen
  // How many there should be, as the beginning of a linearized file says; 0 for others.
  std::int64_t GetSaidPageCount() const { return said_page_count_; }
  const std::vector<std::uint32_t>& GetPages() const { return pages_; }  // in the file's order

 private:
  struct ObjectStream {
    std::uint32_t number;
    std::int64_t position;
  };

  bool SkipUnreadable();
  bool ReadNumbersBefore(std::int64_t& position, std::int64_t& number, std::int64_t& generation);
  void TakeObject();
  void TakeTrailer(const qvDictionary& trailer);
  bool ReadValue(qvVariant& value);
  bool GoBack(std::int64_t position);
  void SkipStream(const qvVariant& length);
  void AddMembers(const ObjectStream& stream);

  qvPDFSource& source_;
  qvPDFValueReader reader_;
  std::int64_t file_length_;
  qvDictionary trailer_;
  std::uint32_t catalog_ = 0;
  std::int64_t said_page_count_ = 0;
  std::vector<std::uint32_t> pages_;
  std::vector<ObjectStream> streams_;
  std::int64_t read_again_ = 0;  // bytes
};
