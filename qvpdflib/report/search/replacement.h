// Puts one text in place of matches, in the objects that show them, all as one step of undo.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "report/search/searchable_page.h"

class qvReplacement {
 public:
  qvReplacement(qvReportDoc& document, qvString text)
      : document_(document), text_(std::move(text)) {}

  // Matches come in the order of their page. One is passed over unless all of it stands in texts
  // that the user may edit.
  void Add(const qvTextMatch& match);
  // Afterwards it no longer counts those that an object has refused.
  void Apply();
  std::size_t GetCount() const { return count_; }
  // Whether lines of several texts have become too long for their place. Once their pages have
  // whole lines, they can wrap: take it back, join them, and replace again.
  bool HasFullLines() const { return !full_pages_.empty(); }
  void JoinFullLines() const;

 private:
  friend class qvReplacedPlaces;

  // The characters of a match in the text of one object. The first piece gives way to the new text,
  // the others to nothing.
  struct Piece {
    qvRef<qvPDFObject> object;
    int first = 0;
    int end = 0;
    qvRef<qvPDFObject> begun_in = {};  // the object of the first piece; null in that itself
    // Of the first piece, where others follow in its line: the side of the match, on which the rest
    // of that follows.
    std::optional<float> match_end = {};
    bool is_copy = false;  // of another one, which it makes bold: nothing has to give way to it
  };
  static std::vector<Piece> Locate(const qvTextMatch& match);
  bool Add(std::vector<Piece> pieces);
  void ChangeInPlace(qvPDFObject& object, std::vector<Piece> pieces);
  // False when the object refuses the new text.
  bool Change(qvPDFObject& object, const std::vector<Piece>& pieces);

  qvReportDoc& document_;
  qvString text_;
  std::vector<qvPDFObject*> objects_;  // in the order of the matches
  std::map<qvPDFObject*, std::vector<Piece>> pieces_;
  struct Copy {
    qvRef<qvPDFObject> object;
    qvRef<qvPDFObject> original;
    qvPointF from_original;
  };
  std::vector<Copy> copies_;
  std::set<std::int32_t> full_pages_;
  std::size_t count_ = 0;
};

// What has taken the place of matches, one after the other. It may hold the former text again,
// which nobody wants to replace then.
class qvReplacedPlaces {
 public:
  // After a change of one match; also one that its object has refused.
  void Add(const qvReplacement& change);
  // The same, as it stands in other objects now.
  void Add(const qvTextMatch& match);
  // Does the match begin in one of them, as long as that says the same?
  bool Has(const qvTextMatch& match) const;

 private:
  struct Place {
    qvWeak<qvPDFObject> object;
    int first;
    std::u16string text;  // in the order of its object
  };
  std::vector<Place> places_;
};
