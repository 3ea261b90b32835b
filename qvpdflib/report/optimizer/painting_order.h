// Where among the objects of a page a text may be painted without anybody seeing that it has moved:
// it passes only what it doesn't touch, or what has its colour. That is another question than in
// which order texts are read, and it comes first.
//
// Places are gaps between the objects: 0 lies before the first one, 1 behind it.
#pragma once

#include <limits>

#include "platform/box_tree.h"
#include "report/content/writing/object_ink.h"
#include "report/objects/containers/members.h"

// The first and the last gap.
struct qvPaintingRoom {
  std::size_t first = 0;
  std::size_t last = std::numeric_limits<std::size_t>::max();

  bool IsEmpty() const { return first > last; }
  qvPaintingRoom Shared(const qvPaintingRoom& other) const {
    return {std::max(first, other.first), std::min(last, other.last)};
  }
  friend bool operator==(const qvPaintingRoom&, const qvPaintingRoom&) = default;
};

class qvPaintingOrder {
 public:
  // Annotations don't count: they lie above all else.
  explicit qvPaintingOrder(const qvMembers& objects);

  struct Surroundings {
    // Whatever has room in one gap may be painted there together.
    qvPaintingRoom room;
    // As a watermark or a stamp does.
    bool lies_across_smaller_words = false;
  };
  // Of an object at that place, or of a part of it.
  Surroundings Look(qvPDFObject& object, std::size_t place) const;

 private:
  struct Place {
    std::size_t number;
    bool is_text;  // and may move itself
  };
  // Those that lie where somebody looks. Most of them tell nothing new by their place already.
  struct Index {
    std::vector<Place> places;
    std::vector<qvObjectInk> inks;
    qvBoxTree boxes;
  };

  // Texts of the most frequent colour needn't look at each other.
  COLORREF usual_color_;
  Index usual_texts_;
  Index others_;
};

// A gap for each text, as far up as it may go. The texts are in the order in which they are read,
// and the gaps keep it but for those few that have no room there.
std::vector<std::size_t> qvFindGaps(std::span<const qvPaintingRoom> rooms, std::size_t objects);
