// Puts one text in place of matches, in the objects that show them, all as one step of undo.
#pragma once

#include <map>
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
  // After one match was replaced: does this one begin in what took its place?
  bool HasPutIn(const qvTextMatch& match) const;

 private:
  // The characters of a match in the text of one object. The first piece gives way to the new text,
  // the others to nothing.
  struct Piece {
    qvRef<qvPDFObject> object;
    int first = 0;
    int end = 0;
    qvRef<qvPDFObject> begun_in = {};  // the object of the first piece; null in that itself
  };
  static std::vector<Piece> Locate(const qvTextMatch& match);
  void Change(qvPDFObject& object, const std::vector<Piece>& pieces);

  qvReportDoc& document_;
  qvString text_;
  std::vector<qvPDFObject*> objects_;  // in the order of the matches
  std::map<qvPDFObject*, std::vector<Piece>> pieces_;
  std::size_t count_ = 0;
};
