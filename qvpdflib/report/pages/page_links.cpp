#include "report/pages/page_links.h"

#include <algorithm>

#include "fonts/rich_text/rich_text.h"
#include "pdf/document/navigation/hyperlink.h"
#include "report/document/navigation/link_target.h"
#include "report/pages/link_words.h"
#include "report/pages/linked_characters.h"

namespace {

constexpr float point = 20;

bool IsOnPageOf(const qvPDFObject& object, const qvPDFObject& other) {
  return object.IsInDocument() && object.GetDocument() == other.GetDocument() &&
         object.GetPage() == other.GetPage();
}

// From where a rectangle was to where it is. What covers an object goes on covering it, however
// that grows; what lies on a part of a text stays at its words.
qvMatrix MoveBetween(const qvRectF& before, const qvRectF& now, bool stretches) {
  if (now.DistanceOfEdges(before) < point) return {};
  const bool is_as_high = std::fabs(now.Height() - before.Height()) < point;
  const bool is_as_wide = std::fabs(now.Width() - before.Width()) < point;
  // A text that is turned grows upwards or downwards.
  if ((is_as_high && is_as_wide) || (!stretches && (is_as_high || is_as_wide)))
    return qvMatrix::Translation(now.left - before.left, now.top - before.top);
  const auto scale = [](float from, float to) {
    return from > 0 && to > 0 ? double(to) / from : 1;
  };
  return qvMatrix::Translation(-before.left, -before.top)
      .Then(
          qvMatrix::Scale(scale(before.Width(), now.Width()), scale(before.Height(), now.Height())))
      .Then(qvMatrix::Translation(now.left, now.top));
}

std::vector<qvPoint> Moved(std::vector<qvPoint> points, const qvMatrix& move) {
  for (qvPoint& corner : points) {
    const qvPointF moved = move.Apply({static_cast<float>(corner.x), static_cast<float>(corner.y)});
    corner = {static_cast<std::int32_t>(std::lround(moved.x)),
              static_cast<std::int32_t>(std::lround(moved.y))};
  }
  return points;
}

bool HasSize(const qvRectF& a, const qvRectF& b) {
  return std::fabs(a.Width() - b.Width()) < point && std::fabs(a.Height() - b.Height()) < point;
}

bool IsFar(qvPointF distance) {
  return std::fabs(distance.x) >= point || std::fabs(distance.y) >= point;
}

// Are these neighbours in one line?
bool GoesOnWith(const qvRectF& words, const qvRectF& next) {
  const float height = std::min(words.Height(), next.Height());
  const float shared = std::min(words.bottom, next.bottom) - std::max(words.top, next.top);
  return shared >= height / 2 && next.left >= words.left && next.left - words.right < height;
}

// What a host said of the object takes the place of the file's link. Copies of an object have been
// told what that is, though.
bool LeadsElsewhere(const qvPDFObject& words, const qvPDFObject& link, bool is_whole) {
  const qvString& own = words.GetHyperLink();
  if (own.IsEmpty()) return words.IsLinkSet() || words.HasLinkedCharacters();
  auto* const of_file = dynamic_cast<qvPDFHyperLink*>(link.GetSourceAnnotation().get());
  return !is_whole || !of_file || !qvLeadsTo(*of_file, own);
}

}  // namespace

// ---- The object of a link ----

std::vector<qvRectF> qvGetLinkAreas(const qvPDFObject& link) {
  const qvRectF box = link.GetCoveredRect();
  std::vector<qvRectF> areas;
  const std::vector<qvPoint>& quads = link.GetQuadPoints();
  for (std::size_t i = 0; i + 4 <= quads.size(); i += 4) {
    const auto [left, right] = std::ranges::minmax(std::span(quads).subspan(i, 4), {}, &qvPoint::x);
    const auto [top, bottom] = std::ranges::minmax(std::span(quads).subspan(i, 4), {}, &qvPoint::y);
    const qvRectF area{float(left.x), float(top.y), float(right.x), float(bottom.y)};
    // Readers ignore those that stand out.
    if (area.Intersected(box).DistanceOfEdges(area) > point) return {box};
    areas.push_back(area);
  }
  if (areas.empty()) areas.push_back(box);
  return areas;
}

qvPlacedLink::qvPlacedLink(qvPDFObject& link, qvLinkPlace place)
    : link_(&link),
      former_{link.GetBoundRect(), link.GetQuadPoints()},
      was_modified_(link.IsModified()) {
  link.SetBoundRect(place.rect);
  link.SetQuadPoints(std::move(place.quads));
  link.SetModified(true);
}

qvPlacedLink::~qvPlacedLink() {
  link_->SetBoundRect(former_.rect);
  link_->SetQuadPoints(std::move(former_.quads));
  link_->SetModified(was_modified_);
}

// ---- What it notes ----

void qvPageLinks::Note(Objects links, Objects objects) {
  qvLinkWords words(objects);
  for (const qvRef<qvPDFObject>& link : links) {
    if (Find(*link)) continue;
    by_link_[link.get()] = links_.size();
    links_.push_back({qvWeak<qvPDFObject>(link.get()), link->GetBoundRect()});
    for (const qvRectF& area : qvGetLinkAreas(*link)) {
      for (const auto& [object, is_whole] : words.FindOn(area))
        Add(*object, area, is_whole, links_.size() - 1, words);
    }
  }
}

void qvPageLinks::Add(qvPDFObject& object, const qvRectF& area, bool is_whole, std::size_t link,
                      qvLinkWords& words) {
  const qvRectF place = object.GetCoveredRect();
  const qvRectF shared = is_whole ? area.Intersected(place) : area;
  Piece piece{qvWeak<qvPDFObject>(&object), place, shared.IsEmpty() ? area : shared, is_whole};
  const auto lines = words.FindCharacters(object, piece.area);
  piece.stretches = lines.empty() && is_whole && 2 * piece.area.Width() >= place.Width();
  if (lines.empty()) Add(piece, link);
  for (const auto& [characters, part] : lines) {
    piece.characters = characters;
    piece.area = part;
    Add(piece, link);
  }
}

void qvPageLinks::Add(Piece piece, std::size_t link) {
  by_words_.emplace(piece.words.get(), link);
  links_[link].pieces.push_back(std::move(piece));
}

// Another object may have the place in memory of one that is gone.
qvPageLinks::Link* qvPageLinks::Find(const qvPDFObject& link) {
  const auto found = by_link_.find(&link);
  if (found == by_link_.end() || links_[found->second].object.get() != &link) return nullptr;
  return &links_[found->second];
}

const qvPageLinks::Link* qvPageLinks::Find(const qvPDFObject& link) const {
  return const_cast<qvPageLinks*>(this)->Find(link);
}

// ---- Where links are ----

bool qvPageLinks::IsOnPage(const Link& link) {
  return link.object && link.object->IsInDocument() && link.object->IsAnnotation();
}

bool qvPageLinks::IsThere(const Piece& piece, const Link& link) {
  const qvPDFObject* const words = piece.words.get();
  return words && IsOnPageOf(*words, *link.object.get()) &&
         !LeadsElsewhere(*words, *link.object.get(), piece.is_whole);
}

// Nothing while the text with the words only moves as a whole.
std::optional<std::vector<qvRectF>> qvPageLinks::FindEditedWords(const Piece& piece) {
  if (!piece.characters) return std::nullopt;
  return piece.characters->FindAreas(*piece.words.get(),
                                     piece.area.Offset(-piece.place.left, -piece.place.top));
}

std::vector<qvRectF> qvPageLinks::FindAreas(const Piece& piece) {
  if (auto edited = FindEditedWords(piece)) return *std::move(edited);
  return {MoveBetween(piece.place, piece.words->GetCoveredRect(), piece.stretches)
              .BoundsOf(piece.area)};
}

bool qvPageLinks::IsEdited(const Link& link) {
  return std::ranges::any_of(link.pieces, [&](const Piece& piece) {
    return IsThere(piece, link) && FindEditedWords(piece);
  });
}

// Are all its words there, and have they gone the same way?
bool qvPageLinks::GoesOneWay(const Link& link) {
  if (link.has_parted) return false;
  const Piece& first = link.pieces.front();
  const qvRectF now = IsThere(first, link) ? first.words->GetCoveredRect() : qvRectF();
  return std::ranges::all_of(link.pieces, [&](const Piece& piece) {
    if (piece.words == first.words) return IsThere(piece, link);
    if (!IsThere(piece, link)) return false;
    const qvRectF moved =
        piece.place.Offset(now.left - first.place.left, now.top - first.place.top);
    return moved.DistanceOfEdges(piece.words->GetCoveredRect()) < point &&
           std::fabs(now.Width() - first.place.Width()) < point &&
           std::fabs(now.Height() - first.place.Height()) < point;
  });
}

// How far the words have gone since they were noted.
qvPointF qvPageLinks::DistanceOf(const Piece& piece) {
  const qvRectF now = piece.words->GetCoveredRect();
  return {now.left - piece.place.left, now.top - piece.place.top};
}

// Somebody has placed the link itself: from there it goes on with its words. All that lies on a
// page may be moved one by one, though, so that they come after it.
void qvPageLinks::TakePlace(Link& link) {
  const qvRectF& now = link.object->GetBoundRect();
  const qvRectF before = std::exchange(link.place, now);
  if (now.DistanceOfEdges(before) < 1 || link.pieces.empty() || !GoesOneWay(link)) return;
  const qvPointF words = DistanceOf(link.pieces.front());
  link.ahead = {link.ahead.x + now.left - before.left - words.x,
                link.ahead.y + now.top - before.top - words.y};
  if (!IsFar(link.ahead)) link.ahead = {};
  MoveAreas(link, before);
  // The text may have got longer since they were moved.
  StartHere(link, !HasSize(now, before));
}

void qvPageLinks::LetWordsCatchUp(Link& link) {
  if (link.ahead == qvPointF() || !GoesOneWay(link)) return;
  const qvPointF words = DistanceOf(link.pieces.front());
  if (!IsFar(words)) return;
  const qvPointF ahead = std::exchange(link.ahead, {});
  if (!IsFar({words.x - ahead.x, words.y - ahead.y})) StartHere(link, false);
}

void qvPageLinks::MoveAreas(Link& link, const qvRectF& from) {
  const qvMatrix move = MoveBetween(from, link.place, true);
  for (Piece& piece : link.pieces)
    piece.area = move.BoundsOf(piece.area);
}

void qvPageLinks::StartHere(Link& link, bool takes_size) {
  link.is_off = true;
  for (Piece& piece : link.pieces) {
    const qvPointF words = DistanceOf(piece);
    piece.place = takes_size ? piece.words->GetCoveredRect() : piece.place.Offset(words.x, words.y);
    const qvRectF shared = piece.area.Intersected(piece.place);
    link.is_off &= 2 * shared.Height() < std::min(piece.area.Height(), piece.place.Height()) ||
                   2 * shared.Width() < std::min(piece.area.Width(), piece.place.Width());
  }
}

std::optional<std::vector<qvLinkPlace>> qvPageLinks::FindPlaces(const qvPDFObject& object) {
  Link* const link = Find(object);
  if (!link || link->pieces.empty()) return {};
  TakePlace(*link);
  LetWordsCatchUp(*link);
  if (link->is_off) return {};
  if (GoesOneWay(*link) && !IsEdited(*link)) {
    const Piece& first = link->pieces.front();
    const qvMatrix move = MoveBetween(first.place, first.words->GetCoveredRect(), first.stretches);
    if (move.IsIdentity()) return {};
    return std::vector{
        qvLinkPlace{move.BoundsOf(link->place), Moved(object.GetQuadPoints(), move)}};
  }
  std::vector<qvLinkPlace> places;
  bool follows = false;
  for (const Piece& piece : link->pieces) {
    const std::vector<qvRectF> areas =
        IsThere(piece, *link) ? FindAreas(piece) : std::vector<qvRectF>();
    for (const qvRectF& area : areas) {
      if (std::exchange(follows, true) && GoesOnWith(places.back().rect, area))
        places.back().rect = places.back().rect.United(area);
      else
        places.push_back({area});
    }
    follows = !areas.empty();
  }
  return places;
}

bool qvPageLinks::Settle() {
  bool are_all_known = true;
  for (Link& link : links_) {
    const qvRef<qvPDFObject> object(link.object.get());
    if (!IsOnPage(link)) continue;
    std::optional<std::vector<qvLinkPlace>> places = FindPlaces(*object);
    if (link.is_off) {
      link.object = nullptr;
      are_all_known = false;
    }
    if (!places || !GoesOneWay(link) || IsEdited(link)) continue;
    object->SetBoundRect(places->front().rect);
    object->SetQuadPoints(std::move(places->front().quads));
    object->SetModified(true);
    MoveAreas(link, std::exchange(link.place, object->GetBoundRect()));
    StartHere(link, true);
    link.ahead = {};
  }
  return are_all_known;
}

void qvPageLinks::Transform(const qvMatrix& matrix) {
  for (Link& link : links_) {
    link.place = matrix.BoundsOf(link.place);
    for (Piece& piece : link.pieces) {
      piece.place = matrix.BoundsOf(piece.place);
      piece.area = matrix.BoundsOf(piece.area);
    }
  }
}

// ---- On which words ----

// The topmost.
template <class Test>
qvPDFObject* qvPageLinks::FindLinkOn(const qvPDFObject& object, Test test) {
  auto entry = by_words_.upper_bound({&object, links_.size()});
  while (entry != by_words_.begin() && (--entry)->first == &object) {
    Link& link = links_[entry->second];
    const bool is_on_it = std::ranges::any_of(link.pieces, [&](const Piece& piece) {
      return piece.words.get() == &object && test(piece);
    });
    if (!is_on_it || !IsOnPage(link)) continue;
    TakePlace(link);
    if (!link.is_off) return link.object.get();
  }
  return nullptr;
}

qvPDFObject* qvPageLinks::FindOn(const qvPDFObject& object) {
  return FindLinkOn(object, [](const Piece& piece) { return piece.is_whole; });
}

bool qvPageLinks::IsLinked(const qvPDFObject& object) {
  return FindLinkOn(object, [](const Piece&) { return true; }) != nullptr;
}

qvPDFObject* qvPageLinks::FindWords(const qvPDFObject& object) const {
  const Link* const link = Find(object);
  if (!link || link->is_off || !IsOnPage(*link)) return nullptr;
  const auto piece =
      std::ranges::find_if(link->pieces, [&](const Piece& one) { return IsThere(one, *link); });
  return piece == link->pieces.end() ? nullptr : piece->words.get();
}

// ---- For undo ----

std::shared_ptr<const qvPageLinks::Knowledge> qvPageLinks::Remember(
    const qvPDFObject& object) const {
  const Link* const link = Find(object);
  return link && !link->pieces.empty() ? std::make_shared<const Knowledge>(*link) : nullptr;
}

void qvPageLinks::Recall(const Knowledge& knowledge) {
  const qvPDFObject* const object = knowledge.link_.object.get();
  Link* const link = object ? Find(*object) : nullptr;
  if (!link) return;
  *link = knowledge.link_;
  link->pieces.clear();
  for (const Piece& piece : knowledge.link_.pieces)
    Add(piece, static_cast<std::size_t>(link - links_.data()));
}

std::vector<qvPageLinks::Kept> qvPageLinks::RememberAll() const {
  std::vector<Kept> kept;
  for (const Link& link : links_) {
    if (!IsOnPage(link)) continue;
    const qvPDFObject& object = *link.object.get();
    if (auto knowledge = Remember(object))
      kept.push_back({std::move(knowledge),
                      {object.GetBoundRect(), object.GetQuadPoints()},
                      object.IsModified()});
  }
  return kept;
}

void qvPageLinks::RecallAll(std::span<const Kept> links) {
  for (const auto& [knowledge, place, is_modified] : links) {
    qvPDFObject* const object = knowledge->link_.object.get();
    if (!IsOnPage(knowledge->link_) || !Find(*object)) continue;
    object->SetBoundRect(place.rect);
    object->SetQuadPoints(place.quads);
    object->SetModified(is_modified);
    Recall(*knowledge);
  }
}

// ---- Successors ----

qvPageLinks::Succession::Succession(qvPageLinks* links,
                                    const std::unordered_set<const qvPDFObject*>& without_heirs)
    : links_(links) {
  if (!links_) return;
  links_->Settle();
  for (std::size_t index = 0; index < links_->links_.size(); ++index) {
    Link& link = links_->links_[index];
    if (link.pieces.empty() || !IsOnPage(link)) continue;
    const bool has_parted = !GoesOneWay(link) || IsEdited(link);
    const std::size_t former_count = heirs_.size();
    for (std::size_t number = 0; number < link.pieces.size(); ++number) {
      const Piece& piece = link.pieces[number];
      if (!IsThere(piece, link) || without_heirs.contains(piece.words.get())) continue;
      for (const qvRectF& area : FindAreas(piece)) {
        heirs_.push_back({index, number, piece});
        heirs_.back().piece.area = area;
        heirs_.back().piece.place = piece.words->GetCoveredRect();
      }
    }
    // One that is away as a whole comes back as a whole.
    if (heirs_.size() > former_count) link.has_parted = has_parted;
  }
}

void qvPageLinks::Succession::End(Objects objects) {
  qvLinkWords words(objects);
  for (std::size_t first = 0, end = 0; first < heirs_.size(); first = end) {
    const std::size_t index = heirs_[first].link;
    while (end < heirs_.size() && heirs_[end].link == index)
      ++end;
    links_->Inherit(index, std::span(heirs_).subspan(first, end - first), words);
  }
}

// What had gone before stays as it was noted, for an undo brings it back.
void qvPageLinks::Inherit(std::size_t index, std::span<const Heir> heirs, qvLinkWords& words) {
  const auto goes_on = [&](const Heir& heir) {
    return IsThere(heir.piece, links_[index]) &&
           heir.piece.words->GetCoveredRect().DistanceOfEdges(heir.piece.place) < point;
  };
  if (!links_[index].object || std::ranges::all_of(heirs, goes_on)) return;
  std::vector<Piece> former = std::exchange(links_[index].pieces, {});
  for (const Heir& heir : heirs) {
    former[heir.number].words = nullptr;
    if (goes_on(heir) && heir.piece.characters) {
      Add(*heir.piece.words.get(), heir.piece.area, heir.piece.is_whole, index, words);
      continue;
    }
    if (goes_on(heir)) {
      Add(heir.piece, index);
      continue;
    }
    for (const auto& [object, is_whole] : words.FindOn(heir.piece.area))
      Add(*object, heir.piece.area, is_whole, index, words);
  }
  links_[index].place = links_[index].object->GetBoundRect();
  // Without successors the link stays where it is.
  if (links_[index].pieces.empty()) return;
  for (Piece& piece : former) {
    if (piece.words) Add(std::move(piece), index);
  }
}
