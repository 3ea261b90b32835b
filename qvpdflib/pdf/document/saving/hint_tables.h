// The hint stream of a linearized file tells a viewer that still waits for the rest where each
// page lies and which shared objects it needs. Whoever lays the file out fills these tables.
//
// All positions are counted as if the hint stream itself were not in the file.
#pragma once

#include <cstdint>
#include <vector>

#include "core/filters/coder.h"

struct qvPDFHintTables {
  struct Page {
    std::uint32_t objects = 0;               // its own, the page itself among them
    std::uint32_t length = 0;                // theirs, in bytes
    std::vector<std::uint32_t> shared = {};  // those that it shares, as indices in `shared`
  };
  std::uint32_t first_page_position = 0;
  std::vector<Page> pages;

  // Lengths of the objects that several pages may need: all of the first page, then those that
  // stand behind the last page.
  std::vector<std::uint32_t> shared;
  std::uint32_t shared_on_first_page = 0;
  std::uint32_t first_shared_number = 0;  // of the first one behind the last page; 0 = none
  std::uint32_t first_shared_position = 0;

  struct Group {
    std::uint32_t first_number = 0;
    std::uint32_t position = 0;
    std::uint32_t objects = 0;
    std::uint32_t length = 0;
  };
  Group outlines;  // the bookmarks

  // The content of the stream, and where in it the tables behind the first one begin; 0 = there
  // is none.
  struct Packed {
    Bytes bytes;
    std::uint32_t shared = 0;
    std::uint32_t outlines = 0;
  };
  Packed Pack() const;
};
