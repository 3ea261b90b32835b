/*
 * Finds where the cells of tables end, so that words of different cells aren't joined.
 * qvCellBorders collects the sides of lines, frames and polygons into upright and level borders,
 * sorts them, and then answers questions about a line of text or two rows by searching near it.
 * Sides that only mark words, or that later painting covers, are left out. The searches share one
 * budget, after which no more borders are found. qvTaggedCells answers the same question from the
 * structure tree, as a key that texts of one cell have in common.
 */
#include "report/optimizer/cell_borders.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "pdf/document/catalog.h"
#include "platform/rounding.h"
#include "report/content/writing/editable_content.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// The most by which a side may be off the level or upright, or an end may fall short, and still
// count.
constexpr std::int32_t rounding = 2;  // twips

// As it was read, or as a host has made it.
std::vector<qvPath::Polygon> FindFigures(const qvPDFObject& object) {
  constexpr std::size_t most_points = 2000;  // a drawing has more, and no cells
  const qvPathRef& path = object.GetPath();
  const qvRectF rect = object.GetBoundRect().Normalized();
  // A path that doesn't fill the object's rectangle isn't its present outline. A frame or line is
  // then taken as that rectangle, while a polygon could have any shape and gives nothing.
  if (!path || path->Bounds() != rect) {
    if (object.GetType() == qvObjectTypePolygon) return {};
    return {{{{rect.left, rect.top},
              {rect.right, rect.top},
              {rect.right, rect.bottom},
              {rect.left, rect.bottom}},
             true}};
  }
  // One curve rules out the whole path, not just the figure that has it.
  const bool is_straight = std::ranges::count(path->Verbs(), qvPath::Verb::CurveTo) == 0;
  return is_straight && path->Points().size() <= most_points ? path->Flattened(1)
                                                             : std::vector<qvPath::Polygon>();
}

// The figure needs a point, as the least of none is undefined. Add skips those with fewer than
// two.
qvRect BoxOf(const qvPath::Polygon& figure) {
  const auto [left, right] = std::ranges::minmax(figure.points, {}, &qvPointF::x);
  const auto [top, bottom] = std::ranges::minmax(figure.points, {}, &qvPointF::y);
  return {qvRounded(left.x), qvRounded(top.y), qvRounded(right.x), qvRounded(bottom.y)};
}

}  // namespace

qvCellBorders::qvCellBorders(const qvMembers& objects) {
  for (std::size_t place = 0; place < objects.size(); ++place) {
    const qvPDFObject* const object = objects[place].get();
    // Empty places get the unknown type and are passed over, but still count in `place`, which has
    // to stay the position in painting order.
    const ObjectTypeConstants type = object ? object->GetType() : qvObjectTypeUnknown;
    const bool is_figure =
        type == qvObjectTypeLine || type == qvObjectTypeFrame || type == qvObjectTypePolygon;
    if (is_figure && !object->IsAnnotation() && !object->HasValidText()) Add(*object, place);
  }
  // FindBetween searches by halves and needs this order. The grounds aren't sorted, as they are
  // added by rising place, on which IsCovered relies.
  std::ranges::sort(upright_, {}, &Border::across);
  std::ranges::sort(level_, {}, &Border::across);
}

void qvCellBorders::Add(const qvPDFObject& object, std::size_t place) {
  constexpr std::int32_t thickest_rule = 60;
  const bool strokes = object.GetPen().IsVisible() && object.GetPen().GetWidth() > 0;
  const bool fills = object.GetFill().IsVisible();
  if (!strokes && !fills) return;
  for (const qvPath::Polygon& figure : FindFigures(object)) {
    if (figure.points.size() < 2) continue;
    const qvRect box = BoxOf(figure);
    // A thin figure is a rule, whether it is stroked or filled, and gives one border along its
    // middle instead of two sides: a box from 100 to 110 and 1000 high stands at 105.
    const bool is_rule = std::min(box.Width(), box.Height()) <= thickest_rule;
    if (is_rule) {
      const std::int32_t x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
      const bool is_upright = box.Height() > box.Width();
      AddSide(is_upright ? qvRect{x, box.top, x, box.bottom} : qvRect{box.left, y, box.right, y},
              qvNoColor, place);
      continue;
    }
    // What shines through hides no border, so only opaque fills become grounds.
    if (fills && !object.GetTransparency()) grounds_.emplace_back(place, box);
    // An open figure of four points has three sides when stroked. A fill closes it by itself, and
    // it then has four.
    const std::size_t sides = figure.points.size() - (figure.closed || fills ? 0 : 1);
    for (std::size_t at = 0; at < sides; ++at) {
      const qvPointF a = figure.points[at], b = figure.points[(at + 1) % figure.points.size()];
      // A stroke makes the side a drawn line without a colour of ground. Only a figure that is
      // merely filled gives its colour along, by which neighbouring cells are told apart.
      AddSide(qvRect{qvRounded(a.x), qvRounded(a.y), qvRounded(b.x), qvRounded(b.y)}.Normalized(),
              strokes ? qvNoColor : object.GetFill().color, place);
    }
  }
}

void qvCellBorders::AddSide(const qvRect& side, COLORREF ground, std::size_t place) {
  // Slanted sides fit neither case and are dropped, as are those no longer than the rounding. The
  // level edges of grounds are dropped as well, so level borders are drawn lines throughout.
  if (side.Width() <= rounding && side.Height() > rounding)
    upright_.push_back({side.left, side.top, side.bottom, ground, place});
  else if (side.Height() <= rounding && side.Width() > rounding && ground == qvNoColor)
    level_.push_back({side.top, side.left, side.right, ground, place});
}

// Both limits belong to the range. At most 512 borders are given, the ones with the lowest places,
// and each adds to looks_. That count goes on over all calls, so a page with very many borders
// ends up with empty answers instead of a long wait.
std::span<const qvCellBorders::Border> qvCellBorders::FindBetween(const Borders& borders,
                                                                  std::int32_t first,
                                                                  std::int32_t last) const {
  constexpr std::ptrdiff_t most = 512;
  const auto begin = std::ranges::lower_bound(borders, first, {}, &Border::across);
  const auto end = std::ranges::upper_bound(begin, borders.end(), last, {}, &Border::across);
  const std::ptrdiff_t count = std::min(end - begin, most);
  looks_ += count;
  return looks_ > most_looks ? std::span<const Border>() : std::span(begin, begin + count);
}

// By something that was painted later. A cell may begin in the middle of its border.
bool qvCellBorders::IsCovered(const Border& border, std::int32_t y) const {
  constexpr std::int32_t width = 30;
  constexpr std::size_t most = 2000;  // a map has more, and no cells
  // The grounds are walked from the last painted backwards, so the first that isn't later than the
  // border ends the search, as does a spent budget.
  const auto is_later = [&](const auto& ground) {
    return ground.first > border.place && ++looks_ <= most_looks;
  };
  return std::ranges::any_of(
      grounds_ | std::views::reverse | std::views::take_while(is_later) | std::views::take(most),
      [&](const auto& ground) {
        // The ground is narrowed on both sides, so one that starts at the border itself doesn't
        // hide it: with a ground from 100 to 1000, a border at 100 stays and one at 200 is
        // covered.
        return ground.second.Inflated(-width, 0).Contains(border.across, y);
      });
}

// Words in the midst of a sentence may have a ground or a frame of their own. A cell has others
// above or below, and one beside it.
bool qvCellBorders::IsOfMarkedWords(const Border& border, bool touches_words) const {
  constexpr std::int32_t near = 30;
  // The border itself is among these. It doesn't count as its own neighbour below, unless it is
  // hardly higher than `near`.
  const auto beside = FindBetween(upright_, border.across - near, border.across + near);
  const auto goes_on = [&](const Border& other) {
    return std::abs(other.end - border.start) <= near || std::abs(other.start - border.end) <= near;
  };
  const bool is_in_rows = std::ranges::any_of(beside, goes_on);
  if (border.ground != qvNoColor) {
    // The side of a ground is that of marked words if it touches them with nothing above or below,
    // or if no side of another colour, or of a drawn line, runs beside it at the same height.
    return (touches_words && !is_in_rows) || std::ranges::none_of(beside, [&](const Border& other) {
             return other.ground != border.ground && other.start < border.end &&
                    border.start < other.end;
           });
  }
  if (is_in_rows) return false;
  bool has_left = false, has_right = false;
  // At the upper end of a cell's border the level line goes on to both sides. A frame around a
  // word has a line to one side only there, and is taken as belonging to the words.
  for (const Border& level : FindBetween(level_, border.start - near, border.start + near)) {
    const bool touches = level.start <= border.across + near && level.end >= border.across - near;
    has_left |= touches && level.start < border.across - near;
    has_right |= touches && level.end > border.across + near;
  }
  return !has_left || !has_right;
}

// Calls visit for each border in the range that parts cells at the height of the words, from left
// to right. `words` holds their left edge and baseline.
template <class Visit>
void qvCellBorders::VisitAcross(std::int32_t first, std::int32_t last, qvPointF words, float em,
                                Visit visit) const {
  const std::int32_t baseline = qvRounded(words.y);
  constexpr float lowest_cell = 1.4f, lowest_frame = 1.8f;  // em; those of words may be lower
  for (const Border& border : FindBetween(upright_, first, last)) {
    // The border has to reach from half an em above the baseline down to it. With an em of 200 and
    // a baseline at 1000, it starts at 900 or higher and ends at 998 or lower.
    const bool crosses_letters =
        border.end + rounding >= baseline &&
        static_cast<float>(border.start) <= static_cast<float>(baseline) - 0.5f * em;
    const bool touches_words = std::fabs(static_cast<float>(border.across) - words.x) < 0.1f * em;
    const float least = border.ground == qvNoColor ? lowest_frame : lowest_cell;
    const bool is_high = static_cast<float>(border.end - border.start) >= least * em;
    // A border of full height, about 360 for a drawn line at an em of 200 and 280 for a ground, is
    // taken without asking for neighbours. The cover is tested last, since it uses up the budget.
    if (crosses_letters && (is_high || !IsOfMarkedWords(border, touches_words)) &&
        !IsCovered(border, baseline - qvRounded(em / 4)))
      visit(border.across);
  }
}

std::vector<float> qvCellBorders::FindAcross(const qvTextGlyphs& glyphs) const {
  std::vector<float> places;
  // Borders are upright on the page, so turned text can't be compared with them.
  if (upright_.empty() || glyphs.GetAngle() != 0) return places;
  const qvRectF box = glyphs.GetBox();
  const float em = glyphs.GetEm() * glyphs.GetFont()->GetApparentEm();
  VisitAcross(qvRounded(box.left), qvRounded(box.right), {box.left, glyphs.GetOrigin().y}, em,
              [&](std::int32_t x) { places.push_back(static_cast<float>(x)); });
  return places;
}

void qvCellBorders::MarkLeftOf(qvTextPiece& piece) const {
  if (upright_.empty() || !piece.IsLine()) return;
  // Farther away, nothing would join it anyway.
  const auto reach = static_cast<std::int32_t>(std::min(4 * piece.em, 1e6f));
  // The em is capped before it is cast, as a float beyond the range of the integer has no defined
  // value. An em of 200 gives a search from 800 left of the box to 20 within it.
  const auto overlap = static_cast<std::int32_t>(std::min(piece.em, 1e6f) / 10);
  // With the blanks before them.
  const qvPointF words{
      piece.glyphs ? piece.glyphs->AsShown().places[0].x : static_cast<float>(piece.box.left),
      static_cast<float>(piece.baseline)};
  // The borders come from left to right and each replaces the one before, so the one nearest to
  // the words remains.
  VisitAcross(piece.box.left - reach, piece.box.left + overlap, words, piece.em,
              [&](std::int32_t x) { piece.left_border = x; });
}

bool qvCellBorders::PartRows(const qvTextPiece& above, const qvTextPiece& below) const {
  // An underline is nearer to its words.
  const std::int32_t first = above.baseline + qvRounded(0.18f * above.em);
  // With baselines at 1000 and 1300 and an em of 200, the rule must lie from 1036 to 1180: below
  // an underline of the upper row, and above the letters of the lower.
  const std::int32_t last = below.baseline - qvRounded(0.6f * below.em);
  const std::int32_t left = std::max(above.box.left, below.box.left);
  const std::int32_t right = std::min(above.box.right, below.box.right);
  return first < last && left < right &&
         std::ranges::any_of(FindBetween(level_, first, last), [&](const Border& border) {
           // It has to span all of the width that the two rows share. A shorter one, such as a
           // line under a single word, parts nothing.
           return border.start <= left + rounding && border.end + rounding >= right;
         });
}

// ---- By the structure ----

qvTaggedCells::qvTaggedCells(qvReportPage& page) : page_(page) {
  qvPDFStructTreeRoot* const root =
      page.Pdf() && page.GetDocument() ? page.GetDocument()->Pdf().GetCatalog().StructTreeRoot.Get()
                                       : nullptr;
  // The owners are the elements of the structure tree in the order of the page's content numbers.
  // Without a tree the list stays empty, and Find then answers null without reading any marks.
  if (root) owners_ = root->FindOwners(page.Pdf()->GetInteger("StructParents"));
}

const void* qvTaggedCells::Find(const qvPDFObject& object) {
  const qvContentMark* mark = owners_.empty() ? nullptr : page_.GetMarkedContent(object);
  // Marks without a number of their own lie within others, so the nearest one outside that has a
  // number counts.
  while (mark && mark->mcid < 0)
    mark = mark->outer.get();
  // No mark becomes a number just past the end, so that the one test below covers it along with
  // numbers that the tree doesn't know.
  const std::size_t number = mark ? static_cast<std::size_t>(mark->mcid) : owners_.size();
  return number < owners_.size() ? FindCell(owners_[number].get()) : nullptr;
}

const void* qvTaggedCells::FindCell(qvPDFStructTreeElement* element) {
  // The entry is made at once with null and filled in when a cell is found, so elements outside of
  // tables are remembered too and climbed from only once.
  const auto [known, is_new] = cells_.try_emplace(element);
  if (!is_new) return known->second;
  // The root isn't tested, as Find gets here only with owners, and those come from the root.
  const qvPDFStructTreeRoot& root = *page_.GetDocument()->Pdf().GetCatalog().StructTreeRoot.Get();
  constexpr int deepest = 64;
  // The depth is limited so that parents that form a ring can't keep the loop going. The first
  // cell on the way up wins, so in nested tables it is the inner one.
  for (int depth = 0; element && depth < deepest; ++depth, element = element->GetParentElement()) {
    const qvName role = root.GetRole(*element);
    if (role == "TD" || role == "TH") return known->second = element;
  }
  return nullptr;
}
