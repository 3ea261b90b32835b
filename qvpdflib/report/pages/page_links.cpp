#include "report/pages/page_links.h"

#include <algorithm>

#include "fonts/rich_text/rich_text.h"
#include "pdf/document/navigation/hyperlink.h"
#include "report/document/navigation/link_target.h"
#include "report/pages/link_words.h"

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
  if (is_as_high && (is_as_wide || !stretches))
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

// Are these neighbours in one line?
bool GoesOnWith(const qvRectF& words, const qvRectF& next) {
  const float height = std::min(words.Height(), next.Height());
  const float shared = std::min(words.bottom, next.bottom) - std::max(words.top, next.top);
  return shared >= height / 2 && next.left >= words.left && next.left - words.right < height;
}

// Its lines, where the file gives more than a rectangle.
std::vector<qvRectF> AreasOf(const qvPDFObject& link) {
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

// What a host said of the object takes the place of the file's link. Copies of an object have been
// told what that is, though.
bool LeadsElsewhere(const qvPDFObject& words, const qvPDFObject& link, bool is_whole) {
  const qvString& own = words.GetHyperLink();
  if (own.IsEmpty()) return words.IsLinkSet() || words.HasLinkedCharacters();
  return !is_whole ||
         !qvGetLinkTarget(static_cast<qvPDFHyperLink&>(*link.GetSourceAnnotation())).IsEqual(own);
}

}  // namespace

// ---- The object of a link ----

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
    for (const qvRectF& area : AreasOf(*link)) {
      for (const auto& [object, is_whole] : words.FindOn(area)) {
        const qvRectF place = object->GetCoveredRect();
        const qvRectF shared = is_whole ? area.Intersected(place) : area;
        Add({qvWeak<qvPDFObject>(object), place, shared.IsEmpty() ? area : shared, is_whole},
            links_.size() - 1);
      }
    }
  }
}

void qvPageLinks::Add(Piece piece, std::size_t link) {
  const auto [first, end] = by_words_.equal_range(piece.words.get());
  const bool is_known =
      std::any_of(first, end, [&](const auto& one) { return one.second == link; });
  if (!is_known) by_words_.emplace(piece.words.get(), link);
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
  return link.object && link.object->IsInDocument();
}

bool qvPageLinks::IsThere(const Piece& piece, const Link& link) {
  const qvPDFObject* const words = piece.words.get();
  return words && IsOnPageOf(*words, *link.object.get()) &&
         !LeadsElsewhere(*words, *link.object.get(), piece.is_whole);
}

// Are all its words there, and have they gone the same way?
bool qvPageLinks::StaysTogether(const Link& link) {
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

// Somebody has placed the link itself: from there it goes on with its words, if these are there.
// All that lies on a page may be moved one by one, so they may also come after it.
void qvPageLinks::TakePlace(Link& link) {
  const qvRectF& now = link.object->GetBoundRect();
  const bool is_placed = now.DistanceOfEdges(link.place) >= 1;
  if ((!is_placed && !link.is_off) || link.has_parted || !StaysTogether(link)) {
    link.place = now;
    return;
  }
  const qvMatrix move = is_placed ? MoveBetween(link.place, now, true) : qvMatrix();
  link.place = now;
  link.is_off = true;
  for (Piece& piece : link.pieces) {
    piece.area = move.BoundsOf(piece.area);
    link.is_off &= piece.area.Intersected(piece.words->GetCoveredRect()).IsEmpty();
  }
  for (Piece& piece : link.pieces)
    piece.place = piece.words->GetCoveredRect();
}

std::optional<std::vector<qvLinkPlace>> qvPageLinks::FindPlaces(const qvPDFObject& object) {
  Link* const link = Find(object);
  if (!link || link->pieces.empty()) return {};
  TakePlace(*link);
  if (link->is_off) return {};
  const auto move_of = [](const Piece& piece) {
    return MoveBetween(piece.place, piece.words->GetCoveredRect(), piece.is_whole);
  };
  if (StaysTogether(*link)) {
    const qvMatrix move = move_of(link->pieces.front());
    if (move.IsIdentity()) return {};
    return std::vector{
        qvLinkPlace{move.BoundsOf(link->place), Moved(object.GetQuadPoints(), move)}};
  }
  std::vector<qvLinkPlace> places;
  bool follows = false;
  for (const Piece& piece : link->pieces) {
    const bool is_there = IsThere(piece, *link);
    const bool follows_another = std::exchange(follows, is_there);
    if (!is_there) continue;
    const qvRectF area = move_of(piece).BoundsOf(piece.area);
    if (follows_another && GoesOnWith(places.back().rect, area))
      places.back().rect = places.back().rect.United(area);
    else
      places.push_back({area});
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
    if (!places || !StaysTogether(link)) continue;
    object->SetBoundRect(places->front().rect);
    object->SetQuadPoints(std::move(places->front().quads));
    object->SetModified(true);
    TakePlace(link);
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

template <class Test>
qvPDFObject* qvPageLinks::FindLinkOn(const qvPDFObject& object, Test test) const {
  const auto [first, end] = by_words_.equal_range(&object);
  std::size_t topmost = 0;
  qvPDFObject* found = nullptr;
  for (auto entry = first; entry != end; ++entry) {
    const Link& link = links_[entry->second];
    const bool is_on_it = std::ranges::any_of(link.pieces, [&](const Piece& piece) {
      return piece.words.get() == &object && test(piece);
    });
    if (!is_on_it || link.is_off || !IsOnPage(link)) continue;
    if (found && entry->second < topmost) continue;
    topmost = entry->second;
    found = link.object.get();
  }
  return found;
}

qvPDFObject* qvPageLinks::FindOn(const qvPDFObject& object) const {
  return FindLinkOn(object, [](const Piece& piece) { return piece.is_whole; });
}

bool qvPageLinks::IsLinked(const qvPDFObject& object) const {
  return FindLinkOn(object, [](const Piece&) { return true; }) != nullptr;
}

qvPDFObject* qvPageLinks::FindWords(const qvPDFObject& object) const {
  const Link* const link = Find(object);
  if (!link || link->is_off || !IsOnPage(*link)) return nullptr;
  const auto piece =
      std::ranges::find_if(link->pieces, [&](const Piece& one) { return IsThere(one, *link); });
  return piece == link->pieces.end() ? nullptr : piece->words.get();
}

// ---- Successors ----

qvPageLinks::Succession::Succession(qvPageLinks* links) : links_(links) {
  if (!links_) return;
  links_->Settle();
  for (std::size_t index = 0; index < links_->links_.size(); ++index) {
    Link& link = links_->links_[index];
    if (link.pieces.empty() || !IsOnPage(link)) continue;
    link.has_parted = !StaysTogether(link);
    for (std::size_t number = 0; number < link.pieces.size(); ++number) {
      const Piece& piece = link.pieces[number];
      if (!IsThere(piece, link)) continue;
      const qvRectF place = piece.words->GetCoveredRect();
      const qvMatrix move = MoveBetween(piece.place, place, piece.is_whole);
      heirs_.push_back(
          {index, number, {piece.words, place, move.BoundsOf(piece.area), piece.is_whole}});
    }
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
    if (goes_on(heir)) {
      Add(heir.piece, index);
      continue;
    }
    for (const auto& [object, is_whole] : words.FindOn(heir.piece.area))
      Add({qvWeak<qvPDFObject>(object), object->GetCoveredRect(), heir.piece.area, is_whole},
          index);
  }
  links_[index].place = links_[index].object->GetBoundRect();
  // Without successors the link stays where it is.
  if (links_[index].pieces.empty()) return;
  for (Piece& piece : former) {
    if (piece.words) Add(std::move(piece), index);
  }
}
