// Reads where a file says that its objects are: the newest cross-reference section, then through
// Prev those before it. Newer entries win, also those that call an object free.
#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "core/values/variant.h"

class qvPDFSource;

class qvPDFXrefReader {
 public:
  explicit qvPDFXrefReader(qvPDFSource& source) : source_(source) {}

  // Begins with the section at the position, counted from the file's header. False when one of
  // them is missing or makes no sense; the table then holds what was read up to there.
  bool ReadChain(std::int64_t position);

  // Of the newest section.
  const qvDictionary& GetTrailer() const { return trailer_; }
  // Were there cross-reference streams, and did tables name them as an addition?
  bool HasStreams() const { return has_streams_; }
  bool IsHybrid() const { return is_hybrid_; }

 private:
  bool ReadSection(std::int64_t position, qvDictionary& trailer);
  bool ReadStream(std::int64_t position, qvDictionary& trailer);
  bool ReadTable(qvDictionary& trailer);
  bool ReadTrailer(qvDictionary& trailer);
  bool IsCopied(std::int64_t addition, const qvDictionary& trailer);

  struct FreeRow {
    std::uint32_t number;
    std::uint32_t generation;
  };
  // Enters the used ones.
  bool ReadRows(std::vector<FreeRow>& free_rows);
  struct Row {
    std::int64_t offset;
    std::uint32_t generation;
    bool is_used;
  };
  bool ReadRow(Row& row);
  bool ReadPlainRow(Row& row);

  qvPDFSource& source_;
  qvDictionary trailer_;
  std::set<std::int64_t> positions_;  // of the sections that were read
  std::uint64_t rows_ = 0;
  bool has_streams_ = false;
  bool is_hybrid_ = false;
};
