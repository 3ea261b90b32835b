// TrueType programs as jobs bring them: cut into strings, often without their glyphs, which come
// one by one later. The glyphs that are shown are collected, and become a whole program at the end.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "fonts/writers/cff_writer.h"
#include "fonts/writers/sfnt.h"
#include "platform/geometry.h"

struct psTrueTypeGlyph {
  Bytes data;  // its piece of "glyf"
  std::uint16_t advance = 0;
  std::uint16_t side_bearing = 0;

  friend bool operator==(const psTrueTypeGlyph&, const psTrueTypeGlyph&) = default;
};

// Reads the strings of "sfnts" as one file, where they are. Drivers write into them between two
// shows, so it lives no longer than one.
class psSfnts {
 public:
  void Append(ByteView string);
  // Keeps the room for its pieces: Asian fonts have many thousands.
  void Clear();
  // After the last string. False when tables are missing without which nothing can be drawn.
  bool ReadDirectory();

  // Empty when it is missing; cut where the data ends.
  Bytes ReadTable(std::string_view tag) const;
  bool HasTable(std::string_view tag) const { return tables_.contains(tag); }
  std::uint64_t Size() const { return size_; }
  Bytes ReadFile() const { return Read(0, size_); }
  int UnitsPerEm() const { return units_per_em_; }
  // Without data when the program doesn't hold it.
  psTrueTypeGlyph ReadGlyph(std::uint32_t number) const;

 private:
  struct Piece {
    std::uint64_t offset;
    ByteView bytes;
  };
  struct Table {
    std::uint64_t offset = 0;
    std::uint64_t length = 0;
  };

  Bytes Read(std::uint64_t offset, std::uint64_t length) const;
  Bytes Read(std::string_view tag, std::uint64_t offset, std::uint64_t length) const;

  std::vector<Piece> pieces_;
  std::uint64_t size_ = 0;
  std::map<std::string, Table, std::less<>> tables_;
  int units_per_em_ = 0;
  bool has_long_offsets_ = false;
  std::uint32_t full_metrics_ = 0;  // glyphs behind these have a bearing only
};

class psTrueTypeBuilder {
 public:
  static constexpr std::uint32_t last_glyph = 65534;

  // Takes the tables that all glyphs share.
  explicit psTrueTypeBuilder(const psSfnts& source);

  std::size_t SizeOfTables() const;
  // By how many glyphs, blanks included, the program gets longer with this one.
  std::size_t GrowthBy(std::uint32_t number) const;
  const psTrueTypeGlyph* Find(std::uint32_t number) const;
  void Add(std::uint32_t number, psTrueTypeGlyph glyph) { glyphs_[number] = std::move(glyph); }

  // In units of the em.
  qvPathRef Outline(std::uint32_t number) const;
  // With all that other applications ask of a font. Where the job's program doesn't tell its slant
  // and its underline, what the job says of them counts. Empty when that is no program which can be
  // read.
  Bytes Write(qvFontNames names, const std::map<char32_t, std::uint32_t>& characters,
              const qvCFFValues& info = {}) const;

 private:
  qvFontTables MakeTables(const std::map<std::uint32_t, psTrueTypeGlyph>& glyphs) const;

  qvFontTables shared_;
  Bytes post_;  // with the names of all glyphs of the job's program
  std::map<std::uint32_t, psTrueTypeGlyph> glyphs_;
};
