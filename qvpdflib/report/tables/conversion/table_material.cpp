/*
 * Collects what a table can be made of: pieces of text, rules, and filled grounds, each with its
 * place in the drawing order. Drawing calls and ready objects fill the lists, and paths that are
 * more than rules leave their place in places_with_more. Finish() then joins the rules and cuts
 * the texts at them and at the gaps between columns, before the pieces are marked for later use.
 * Questions about rules between texts need the sorted rules that Finish() leaves; those about
 * grounds go through the drawing order backwards.
 */
#include "report/tables/conversion/table_material.h"

#include <algorithm>
#include <ranges>

#include "dc/text/content_line.h"
#include "platform/rounding.h"
#include "platform/units.h"
#include "report/optimizer/close_columns.h"
#include "report/optimizer/decorations.h"
#include "report/optimizer/duplicates.h"
#include "report/optimizer/loose_lines.h"
#include "report/tables/conversion/column_gaps.h"
#include "report/tables/conversion/dot_leaders.h"
#include "report/tables/conversion/number_gaps.h"
#include "report/tables/conversion/shown_lines.h"
#include "report/text/layout/visual_order.h"

namespace {

qvRect RoundedBetween(qvPointF a, qvPointF b) {
  return qvRect{qvRounded(a.x), qvRounded(a.y), qvRounded(b.x), qvRounded(b.y)}.Normalized();
}

// Makers draw the border of each cell by itself, with small squares at the crossings.
constexpr std::int32_t crossing = 60;

void JoinRules(std::vector<qvTableRule>& rules) {
  // Brings the parts of one line next to each other, so that each rule need only be compared with
  // the last joined one.
  std::ranges::sort(rules, {}, [](const qvTableRule& rule) {
    return std::tuple(rule.across, rule.color, rule.start);
  });
  std::vector<qvTableRule> joined;
  for (qvTableRule& rule : rules) {
    // Fetched anew for each rule, as push_back may move the joined ones. Parts from 0 to 100 and
    // from 150 to 300 become one from 0 to 300, since 150 is within 100 + 60.
    qvTableRule* const last = joined.empty() ? nullptr : &joined.back();
    if (!last || last->across != rule.across || last->color != rule.color ||
        rule.start > last->end + crossing) {
      joined.push_back(std::move(rule));
      continue;
    }
    // A rule may lie inside the one before it, so the end must not go back: 0 to 300 followed by
    // 100 to 200 still ends at 300.
    last->end = std::max(last->end, rule.end);
    last->width = std::max(last->width, rule.width);
    last->places.push_back(rule.places.front());
  }
  rules = std::move(joined);
}

// What is seen of it from left to right, or all where nothing is.
qvRect FindShownBox(const qvTextPiece& piece) {
  qvRect box = piece.box;
  if (piece.kind == qvTextPiece::Kind::Turned || !piece.text->GetClip()) return box;
  const qvRectF shown = qvFindShownArea(piece.text->GetClip());
  // Only the sides are cut to the clip. Top and bottom stay, so the middle height at which rules
  // are looked for is that of the whole piece.
  box.left = qvRounded(std::max(shown.left, static_cast<float>(box.left)));
  box.right = qvRounded(std::min(shown.right, static_cast<float>(box.right)));
  return box.left < box.right ? box : piece.box;
}

}  // namespace

void qvTableMaterial::Finish() {
  for (std::vector<qvTableRule>* const rules : {&horizontal_rules, &vertical_rules}) {
    JoinRules(*rules);
    std::erase_if(*rules, [&](const qvTableRule& rule) {
      // Judged after joining, so that a line drawn in short parts survives while a lone square
      // goes. Its places are noted as holding more than rules. Erasing keeps the order by across,
      // on which FindRules() relies.
      const bool is_dot = rule.end - rule.start <= crossing;
      if (is_dot) places_with_more.insert(rule.places.begin(), rule.places.end());
      return is_dot;
    });
  }
  PartAtRules();
  PartColumns();
  qvRemoveDuplicates(pieces);
  qvEndLinesAtClips(pieces);
  qvMarkCloseColumns(pieces);
  qvMarkLooseLines(pieces);
  qvMarkDotLeaders(pieces);
}

// Returns the parts behind the first, which alone takes over the marks of the whole piece. The
// span points into pieces and ends with the next append. The piece itself must not be an element
// of pieces, which may move while it grows.
std::span<qvTextPiece> qvTableMaterial::AddParts(const qvTextPiece& piece,
                                                 std::span<const float> cuts) {
  const std::size_t first = pieces.size();
  qvCutText(piece.text, piece.place, pieces, cuts);
  if (first == pieces.size()) return {};
  pieces[first].original = piece.original;
  pieces[first].begins_column = piece.begins_column;
  return std::span(pieces).subspan(first + 1);
}

void qvTableMaterial::PartAtRules() {
  // Takes the old list out, so that the parts can be appended to an empty one in the same order.
  for (qvTextPiece& piece : std::exchange(pieces, {})) {
    const qvRect box = FindShownBox(piece);
    const std::vector<float> rules = FindRules(box.left, box.right, box.top + box.Height() / 2);
    if (piece.kind != qvTextPiece::Kind::Glyphs || rules.empty())
      pieces.push_back(std::move(piece));
    else
      AddParts(piece, rules);
  }
}

// First those between numbers, which then tell where the words of a row stand.
void qvTableMaterial::PartColumns() {
  const auto part = [&](const auto& gaps) {
    qvTextPieces all = std::exchange(pieces, {});
    const auto columns = gaps(all);
    for (qvTextPiece& piece : all) {
      const std::vector<float>* const cuts = columns.Find(piece);
      if (!cuts) {
        pieces.push_back(std::move(piece));
        continue;
      }
      for (qvTextPiece& next : AddParts(piece, *cuts))
        next.begins_column = true;
    }
  };
  // The second call gets the pieces as the first has cut them, so the order of the two matters.
  part([](qvTextPieces& all) { return qvNumberGaps(all); });
  part([](qvTextPieces& all) { return qvColumnGaps(all); });
}

std::vector<float> qvTableMaterial::FindRules(std::int32_t left, std::int32_t right,
                                              std::int32_t y) const {
  constexpr std::ptrdiff_t most = 512;  // a drawing has more, and no cells
  std::vector<float> places;
  // A binary search, which needs the rules sorted by across as JoinRules() leaves them. Both sides
  // are inclusive, and a place comes twice where rules of two colours lie on each other.
  const auto first = std::ranges::lower_bound(vertical_rules, left, {}, &qvTableRule::across);
  for (auto rule = first;
       rule != vertical_rules.end() && rule->across <= right && rule - first < most; ++rule) {
    if (rule->start <= y && y <= rule->end) places.push_back(static_cast<float>(rule->across));
  }
  return places;
}

bool qvTableMaterial::HasRuleBetween(const qvRect& box, const qvRect& other) const {
  // Looks from middle to middle, so that a rule counts even if letters hang over it. The height is
  // that of the first box alone, so swapping the boxes can change the answer.
  const std::int32_t own = box.left + box.Width() / 2, its = other.left + other.Width() / 2;
  return !FindRules(std::min(own, its), std::max(own, its), box.top + box.Height() / 2).empty();
}

const qvTableMaterial::Ground* qvTableMaterial::FindGround(qvPoint point,
                                                           const qvRect& part) const {
  constexpr std::size_t most = 2000;  // a map has more, and no cells
  // What was added last lies on top, hence the reverse order. The topmost ground at the point
  // decides: if it doesn't hold the whole part, the answer is null, and those below aren't tried,
  // unless the material is only read.
  for (const Ground& ground : grounds_ | std::views::reverse | std::views::take(most)) {
    const qvRect& area = ground.area;
    if (!area.Contains(point.x, point.y)) continue;
    return use_ == Use::OnlyRead || area.United(part) == area ? &ground : nullptr;
  }
  return nullptr;
}

bool qvTableMaterial::IsHidden(const qvTextPiece& piece) const {
  constexpr std::size_t most = 2000;
  qvRectF letters = qvInFloats(piece.box);
  letters.bottom = static_cast<float>(piece.baseline);
  // Measures from the baseline up, without the parts of letters below it. With the baseline at
  // 1000 and an em of 200, the letters reach from 860 to 1000, and a ground drawn later must cover
  // all of that.
  letters.top = letters.bottom - 0.7f * piece.em;
  const auto hides = [&](const Ground& ground) {
    return ground.place > piece.place && ground.hidden.United(letters) == ground.hidden;
  };
  return std::ranges::any_of(grounds_ | std::views::reverse | std::views::take(most), hides);
}

// ---- Texts ----

bool qvTableMaterial::ExportObject(IqvDrawingOwner& object) {
  if (auto* const text = dynamic_cast<qvText*>(&object)) {
    AddText(qvRef<qvText>(text));
    return true;
  }
  auto* const table = dynamic_cast<qvTable*>(&object);
  if (table) tables.emplace_back(table);
  return table != nullptr;
}

void qvTableMaterial::DrawCodes(const qvContentText& shown) {
  if (shown.codes.empty()) return;
  auto text = qvMakeRef<qvText>(&document_);
  text->SetFill(qvFill::Solid(State().text_color));
  // All other render modes become a plain fill, and so does invisible text unless the material is
  // only read.
  const bool is_unseen =
      use_ == Use::OnlyRead && State().text_render_mode == TextRenderMode::Invisible;
  text->SetRun(nullptr, shown, is_unseen ? TextRenderMode::Invisible : TextRenderMode::Fill);
  text->SetClip(State().clip);
  // The exchange hands the typed line to one text only; the next text starts without it.
  if (typed_line_) text->SetTypedLine(std::exchange(typed_line_, nullptr));
  if (use_ == Use::OnlyRead) text->ForgetGlyphPositions();
  AddText(std::move(text));
}

void qvTableMaterial::AddText(qvRef<qvText> text) {
  // Between BeginActualText() and EndActualText() texts are only gathered, as their words can't be
  // shared out before all of them are known.
  if (words_) return marked_.push_back({std::move(text), place_});
  const std::size_t first = pieces.size();
  qvCutText(text, place_, pieces);
  // A text that yields no pieces is blank. It waits in blank_ for the next text that does, and a
  // further blank replaces it.
  if (first == pieces.size())
    blank_ = std::move(text);
  else
    pieces[first].blank_before = std::exchange(blank_, nullptr);
}

void qvTableMaterial::BeginActualText(std::u16string_view text) {
  words_ = text;
}

void qvTableMaterial::EndActualText() {
  const std::size_t first = pieces.size();
  // Words from right to left with nothing drawn under them are kept for the text that DrawCodes()
  // makes next. This has to look at words_ before the exchange below empties it.
  if (words_ && marked_.empty() && std::ranges::any_of(*words_, qvIsRightToLeft))
    typed_line_ = std::make_shared<const std::u16string>(*words_);
  if (words_) qvCutMarkedTexts(marked_, *std::exchange(words_, std::nullopt), pieces);
  // Like the narrow blank between the digits of a number.
  if (first == pieces.size() && !marked_.empty()) blank_ = std::move(marked_.back().text);
  marked_.clear();
}

float qvTableMaterial::DrawText(const qvTextRun& run) {
  const qvRef<qvPDFFont> font = State().font;
  // Without a font or text nothing is drawn, and the run ends where it began.
  if (!font || !run.text) return run.x;
  const qvContentLine line(*font, run, reverse_text);
  const qvContentText shown = line.AsContentText();
  DrawCodes(shown);
  return shown.end.x;
}

// ---- Texts that aren't level ----

std::int32_t qvGetAngle(const qvTextPiece& piece) {
  constexpr std::int32_t full_turn = 3600;
  const std::int32_t angle =
      piece.glyphs ? piece.glyphs->GetAngle() : piece.text->GetTextStyle().angle;
  // The remainder keeps the sign of the angle, so a full turn is added before taking it again: -50
  // becomes 3550, and 3600 becomes 0.
  return (angle % full_turn + full_turn) % full_turn;
}

void qvTableMaterial::StraightenTexts() {
  const auto is_aslant = [](const qvTextPiece& piece) {
    const std::int32_t angle = qvGetAngle(piece);
    // Measures to the nearer side of level, so 3590 is as close to it as 10.
    return piece.kind == qvTextPiece::Kind::Turned &&
           std::min(angle, 3600 - angle) <= qvAlmostLevel;
  };
  if (std::ranges::none_of(pieces, is_aslant)) return;
  for (qvTextPiece& piece : std::exchange(pieces, {}))
    is_aslant(piece) ? TakeTurned(piece, {}) : pieces.push_back(std::move(piece));
}

// Works on a copy, so the text of the piece keeps its own position. The copy is added once as
// turned. If it comes out nearly level but still as Turned, those pieces are taken back, the copy
// is laid level and added again, and what is Turned even then is made a Line by hand.
void qvTableMaterial::TakeTurned(const qvTextPiece& piece, const qvMatrix& turn) {
  const auto take = [&](const qvText& text) {
    const qvRef<qvText> copy = text.MakeCopy();
    if (!turn.IsIdentity()) copy->Transform(turn);
    const std::size_t first = pieces.size();
    AddText(copy);
    if (first == pieces.size() || pieces[first].kind != qvTextPiece::Kind::Turned) return;
    const std::int32_t angle = qvGetAngle(pieces[first]);
    if (std::min(angle, 3600 - angle) > qvAlmostLevel) return;
    // Without this the text would be there twice, once aslant and once level.
    pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(first), pieces.end());
    copy->Transform(copy->GetTurn().Inverse().value_or(qvMatrix()));
    AddText(copy);
    if (first == pieces.size() || pieces[first].kind != qvTextPiece::Kind::Turned) return;
    // Letters below each other, which nothing can lay on a line.
    qvTextPiece& line = pieces[first];
    line.kind = qvTextPiece::Kind::Line;
    line.box = line.text->GetIntegerRect().Normalized();
    line.em = static_cast<float>(line.box.Height());
    line.baseline = line.box.bottom;
  };
  // Goes first, so that AddText() can attach the blank to the piece that follows it.
  if (piece.blank_before) take(*piece.blank_before);
  take(*piece.text);
}

void qvTableMaterial::TakeRules(const qvTableMaterial& other, const qvMatrix& turn) {
  if (!turn.KeepsRectangles()) return;
  const auto turned = [&](const qvRect& rect) {
    const auto [left, top, right, bottom] =
        turn.BoundsOf({static_cast<float>(rect.left), static_cast<float>(rect.top),
                       static_cast<float>(rect.right), static_cast<float>(rect.bottom)});
    return RoundedBetween({left, top}, {right, bottom});
  };
  const auto take = [&](const qvRect& rect, qvTableRule rule) {
    const auto [left, top, right, bottom] = turned(rect);
    // Decided after the turn, since a quarter turn makes upright rules of level ones. Width,
    // colour and places are carried over unchanged.
    const bool is_level = top == bottom;
    rule.across = is_level ? top : left;
    rule.start = is_level ? left : top;
    rule.end = is_level ? right : bottom;
    (is_level ? horizontal_rules : vertical_rules).push_back(std::move(rule));
  };
  for (const qvTableRule& rule : other.horizontal_rules)
    take({rule.start, rule.across, rule.end, rule.across}, rule);
  for (const qvTableRule& rule : other.vertical_rules)
    take({rule.across, rule.start, rule.across, rule.end}, rule);
  for (Ground ground : other.grounds_) {
    ground.area = turned(ground.area);
    grounds_.push_back(std::move(ground));
  }
}

// ---- Rules ----

bool qvTableMaterial::AddRule(const qvRect& line, float thickness, COLORREF color) {
  // Whole points, at most 4: a thickness of 100 twips would be 5 points and becomes 4.
  const std::int32_t width = std::min(qvRounded(qvTwipsToPoints(thickness)), 4);
  if (line.top == line.bottom) {
    horizontal_rules.push_back({line.top, line.left, line.right, width, color, {place_}});
  } else if (line.left == line.right) {
    vertical_rules.push_back({line.left, line.top, line.bottom, width, color, {place_}});
  }
  return line.top == line.bottom || line.left == line.right;
}

bool qvTableMaterial::AddSides(const qvPath::Polygon& figure) {
  const auto& points = figure.points;
  // Gathered first and added only when all sides are level or upright, so a figure that fails
  // halfway leaves no rules behind.
  std::vector<qvRect> sides;
  for (std::size_t at = 0; at + (figure.closed ? 0 : 1) < points.size(); ++at) {
    qvRect side = RoundedBetween(points[at], points[(at + 1) % points.size()]);
    constexpr std::int32_t rounding = 2;
    // Small slants are flattened: a side from (0, 10) to (500, 12) becomes a level one at 10.
    if (side.Height() <= rounding) side.bottom = side.top;
    if (side.Width() <= rounding) side.right = side.left;
    // The outline of a drawing may have upright parts too.
    if (!side.IsEmpty()) return false;
    if (side.Width() + side.Height() > 0) sides.push_back(side);
  }
  for (const qvRect& side : sides)
    AddRule(side, State().pen.GetWidth(), State().pen.GetColor());
  return true;
}

bool qvTableMaterial::AddArea(const qvPath::Polygon& figure) {
  constexpr std::size_t most_corners = 8;  // of a border with mitred ends
  // The result says whether the figure is no more than rules. Fewer than three points enclose
  // nothing, so they don't spoil that.
  if (figure.points.size() < 3) return true;
  if (figure.points.size() > most_corners) return false;
  const auto [left, right] = std::ranges::minmax(figure.points, {}, &qvPointF::x);
  const auto [top, bottom] = std::ranges::minmax(figure.points, {}, &qvPointF::y);
  const qvRect box = RoundedBetween({left.x, top.y}, {right.x, bottom.y});
  const std::int32_t thickness = std::min(box.Width(), box.Height());
  if (const auto line = qvFrameToLine(box, thickness))
    return AddRule(*line, static_cast<float>(thickness), State().fill.color);
  // A small square becomes a level rule through its middle. It can join rules of its colour at the
  // same height; left alone, it is at most 60 long, and Finish() drops it as a dot.
  if (const std::int32_t y = box.top + box.Height() / 2;
      std::max(box.Width(), box.Height()) <= crossing)
    return AddRule({box.left, y, box.right, y}, 0, State().fill.color);
  // Five points allow for four corners and a closing one. Each clip up the chain must be a
  // rectangle, or the shown area could be larger than what is really painted.
  bool hides = State().transparency.IsOpaque() && figure.points.size() <= 5;
  for (const qvClip* part = State().clip.get(); part; part = part->GetParent().get())
    hides &= part->GetKind() == qvClip::Kind::Rectangle;
  const qvRectF hidden =
      hides ? qvFindShownArea(State().clip).Intersected(qvInFloats(box)) : qvRectF();
  grounds_.push_back({box, State().fill.color, State().fill_color, place_, hidden});
  return false;
}

void qvTableMaterial::DrawPath(const qvPathRef& path, FillRule) {
  const bool strokes = State().pen.IsVisible(), fills = State().fill.IsVisible();
  // Curves, brushes and a missing path rule this out from the start, and then no figure is looked
  // at.
  bool is_all_rules = path && std::ranges::count(path->Verbs(), qvPath::Verb::CurveTo) == 0 &&
                      !(fills && State().fill.brush);
  if (is_all_rules) {
    for (const qvPath::Polygon& figure : path->Flattened(1)) {
      // With &= each figure is still taken after one has failed, so a path that mixes rules with
      // other shapes gives its rules and also marks its place.
      if (fills) is_all_rules &= AddArea(figure);
      if (strokes) is_all_rules &= AddSides(figure);
    }
  }
  if (!is_all_rules) places_with_more.insert(place_);
}
