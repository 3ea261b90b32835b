// What the content of a page has lost since its file was read, by the marks through which the
// structure of the document knows it. The structure describes in words what these show, so whoever
// writes the page leaves such words out.
#pragma once

#include <cstdint>
#include <map>
#include <unordered_map>
#include <vector>

#include "platform/base.h"
#include "platform/geometry.h"

class qvPDFPage;

struct qvLostTags {
  static constexpr std::int32_t no_form = -1;  // for the page's own content
  // For a form that is no longer shown.
  static constexpr std::int32_t all_numbers = -1;

  struct Mark {
    std::int32_t form;    // in which it is, by its StructParents
    std::int32_t number;  // the MCID
    auto operator<=>(const Mark&) const = default;
  };
  // Is anything left of it? What has lost nothing isn't here.
  std::map<Mark, bool> marks;
  // Some programs mark no picture, and only say in the structure at which place each is. Where the
  // page has lost such objects, these are the places of the others; in the file's own coordinates.
  bool has_lost_unmarked = false;
  std::vector<qvRectF> unmarked_places;

  bool IsEmpty() const { return marks.empty() && !has_lost_unmarked; }
  void Add(const Mark& mark, bool has_rest) {
    const auto [known, is_new] = marks.try_emplace(mark, has_rest);
    known->second = known->second && has_rest;
  }
  // Of a form on the page.
  void AddMarks(const qvLostTags& others) {
    for (const auto& [mark, has_rest] : others.marks)
      Add(mark, has_rest);
  }
  // Of what was lost since.
  void Add(const qvLostTags& later) {
    AddMarks(later);
    if (!later.has_lost_unmarked) return;
    has_lost_unmarked = true;
    unmarked_places = later.unmarked_places;
  }
};

// Of all pages of a document.
class qvLostTagsOfPages {
 public:
  // By the content that the page has prepared for a save, until it prepares another one.
  void SetPrepared(const qvPDFPage& page, qvLostTags lost);
  // That becomes the page's own content.
  void Keep(const qvPDFPage& page);
  // For a page that gets the same content.
  void Copy(const qvPDFPage& page, const qvPDFPage& copy);
  // Null for a page that has lost nothing.
  const qvLostTags* Find(const qvPDFPage* page) const;
  bool IsEmpty() const;

 private:
  struct Entry {
    qvWeak<const qvPDFPage> page;  // another one may get its address
    qvLostTags kept;
    qvLostTags all;
  };
  Entry& EntryOf(const qvPDFPage& page);
  std::unordered_map<const qvPDFPage*, Entry> entries_;
};
