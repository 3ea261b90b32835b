// Which words each link of a page's file belongs to: those on which it lay when both were first
// known. Nobody looks for links by their place afterwards, and nobody moves them: where a link is
// follows from where its words are now, whenever somebody asks. So it goes wherever they go, leaves
// with them, and comes back by the same undo.
//
// The links that hosts give to objects are no part of this: they are values of these objects
// (document/navigation/hyperlinks.h), and take the place of what the file says there.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "report/objects/pdf_object.h"

class qvLinkWords;
class qvLinkedCharacters;

// Of the object of a link, in twips.
struct qvLinkPlace {
  qvRectF rect;
  std::vector<qvPoint> quads = {};
};

// The lines of a link or of another annotation on words, where the file gives more than a
// rectangle.
std::vector<qvRectF> qvGetLinkAreas(const qvPDFObject& link);

// The object stands there while this lives. Nobody is told.
class qvPlacedLink {
 public:
  qvPlacedLink(qvPDFObject& link, qvLinkPlace place);
  ~qvPlacedLink();
  qvPlacedLink(const qvPlacedLink&) = delete;
  qvPlacedLink& operator=(const qvPlacedLink&) = delete;

 private:
  qvRef<qvPDFObject> link_;
  qvLinkPlace former_;
  bool was_modified_;
};

class qvPageLinks {
 public:
  using Objects = std::span<const qvRef<qvPDFObject>>;

  // Each of the links that isn't known yet belongs to what it lies on among the objects.
  void Note(Objects links, Objects objects);

  // Nothing when the link is where its object says. Else each place where it is now: none when its
  // words have gone or lead elsewhere, several when they have parted.
  std::optional<std::vector<qvLinkPlace>> FindPlaces(const qvPDFObject& link);
  // Objects of links go to where the links are, if that is one place. False when somebody has put
  // some on other words, so that they have to be noted anew.
  bool Settle();
  // All that lies on the page was moved like that.
  void Transform(const qvMatrix& matrix);

  // The topmost link of the whole object; null when it has none, or of some of its words only.
  qvPDFObject* FindOn(const qvPDFObject& object);
  // Has it any link, also of some of its words?
  bool IsLinked(const qvPDFObject& object);
  // Some of the link's words that are there; null without any.
  qvPDFObject* FindWords(const qvPDFObject& link) const;

  // Objects give way to others that show the same: their links go over to these.
  class Succession;
  // What is known of one link. Who brings the link's object back to what it was brings this back,
  // too; else it would count as moved by somebody. Null for a link without words.
  class Knowledge;
  std::shared_ptr<const Knowledge> Remember(const qvPDFObject& link) const;
  void Recall(const Knowledge& knowledge);
  // The same for all links, with the places of their objects: for who brings back a whole page.
  struct Kept;
  std::vector<Kept> RememberAll() const;
  void RecallAll(std::span<const Kept> links);

 private:
  // What one object has of a link.
  struct Piece {
    qvWeak<qvPDFObject> words;
    qvRectF place;  // of the words, and below of the link on them, when they were noted
    qvRectF area;
    bool is_whole;           // the link is that of the whole object
    bool stretches = false;  // and covers it, however it grows
    // Of a text that says more.
    std::shared_ptr<const qvLinkedCharacters> characters = {};
  };
  struct Link {
    qvWeak<qvPDFObject> object;
    qvRectF place;
    std::vector<Piece> pieces = {};  // none when there are no words under it
    bool has_parted = false;         // for good
    // Somebody has moved the link itself so far, and its words may yet follow.
    qvPointF ahead = {};
    bool is_off = false;  // so far that they aren't under it any more
  };
  struct Heir {
    std::size_t link;
    std::size_t number;  // of the piece
    Piece piece;         // as it was when the objects changed
  };

  Link* Find(const qvPDFObject& link);
  const Link* Find(const qvPDFObject& link) const;
  void Add(qvPDFObject& object, const qvRectF& area, bool is_whole, std::size_t link,
           qvLinkWords& words);
  void Add(Piece piece, std::size_t link);
  void Inherit(std::size_t index, std::span<const Heir> heirs, qvLinkWords& words);
  static bool IsOnPage(const Link& link);
  static bool IsThere(const Piece& piece, const Link& link);
  static bool GoesOneWay(const Link& link);
  static bool IsEdited(const Link& link);
  static std::optional<std::vector<qvRectF>> FindEditedWords(const Piece& piece);
  static std::vector<qvRectF> FindAreas(const Piece& piece);
  static qvPointF DistanceOf(const Piece& piece);
  static void TakePlace(Link& link);
  static void LetWordsCatchUp(Link& link);
  static void MoveAreas(Link& link, const qvRectF& from);
  static void StartHere(Link& link, bool takes_size);
  template <class Test>
  qvPDFObject* FindLinkOn(const qvPDFObject& object, Test test);

  std::vector<Link> links_;
  std::unordered_map<const qvPDFObject*, std::size_t> by_link_;
  std::set<std::pair<const qvPDFObject*, std::size_t>> by_words_;
};

class qvPageLinks::Knowledge {
 public:
  explicit Knowledge(Link link) : link_(std::move(link)) {}

 private:
  friend class qvPageLinks;
  Link link_;
};

struct qvPageLinks::Kept {
  std::shared_ptr<const Knowledge> knowledge;
  qvLinkPlace place;
  bool is_modified;
};

class qvPageLinks::Succession {
 public:
  // Before the first of them goes; null for a page without links. What comes in the place of some
  // has links of its own: theirs leave with them.
  explicit Succession(qvPageLinks* links,
                      const std::unordered_set<const qvPDFObject*>& without_heirs = {});
  // Once all are there.
  void End(Objects objects);

 private:
  qvPageLinks* links_;
  std::vector<Heir> heirs_;
};
