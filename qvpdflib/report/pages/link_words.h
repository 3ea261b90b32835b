// Finds the words that a link of a file lies on.
#pragma once

#include <span>
#include <vector>

#include "report/objects/pdf_object.h"
#include "report/pages/linked_characters.h"

class qvLinkWords {
 public:
  // Annotations among them don't count.
  explicit qvLinkWords(std::span<const qvRef<qvPDFObject>> objects) : objects_(objects) {}

  struct Found {
    qvPDFObject* object;
    bool is_whole;  // the link covers all that it says
  };
  // In the order in which they are read.
  std::vector<Found> FindOn(const qvRectF& area);
  // None when the object says nothing there, or nothing else.
  std::vector<qvLinkedCharacters::Text::Line> FindCharacters(const qvPDFObject& object,
                                                             const qvRectF& area);

 private:
  // Sorted by their middles, so that the few in the row of a link are found among thousands.
  struct Entry {
    float middle;
    qvRectF box;
    qvPDFObject* object;
  };
  using Entries = std::vector<Entry>;
  static void Sort(Entries& entries);
  static std::span<const Entry> FindRow(const Entries& entries, float top, float bottom);

  const Entry* FindImage(const qvRectF& area, const Entries& covered);
  void SortObjects();
  void ReadLines();
  // Links as large as the page, thousands of them, would each lie on all its words. Those for which
  // too much was looked at already lie on none.
  bool MayLookAt(std::size_t count);

  std::span<const qvRef<qvPDFObject>> objects_;
  bool are_sorted_ = false;
  bool has_lines_ = false;
  Entries words_;  // texts and pictures
  Entries pictures_;
  Entries tables_;
  Entries shapes_;  // all others
  Entries lines_;   // of the texts
  std::optional<qvLinkedCharacters::Text> last_text_;
  std::size_t looks_left_ = 50'000'000;
  std::size_t words_left_ = 200'000;
};
