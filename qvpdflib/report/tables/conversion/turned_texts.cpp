/*
 * Finds the turn by which a page is read, and gathers the texts that are not level as labels or as
 * parts that are tables of their own. For each direction, the pieces are laid level in a separate
 * material, joined to phrases there, and their boxes are brought back to the page to look for a
 * column among the level phrases. Phrases point to the pieces of their material, so the materials
 * are kept in `turned_` as long as the labels may be read. The level phrases have to be sorted in
 * lines beforehand, since neighbours in that list tell whether a phrase stands in a row.
 */
#include "report/tables/conversion/turned_texts.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <ranges>

#include "fonts/glyph_gaps.h"
#include "platform/rounding.h"
#include "report/optimizer/reading_order.h"

namespace {

using Kind = qvTextPiece::Kind;

constexpr std::int32_t full_turn = 3600;  // angles are tenths of a degree
constexpr std::int32_t quarter_turn = 900;

// By which texts of that angle become level. The area keeps its top left corner.
qvMatrix LevelOut(std::int32_t angle, const qvRectF& area) {
  const qvMatrix turn = qvMatrix::Rotation(angle / 10.0);
  const qvRectF turned = turn.BoundsOf(area);
  // The rotation is about the origin and can carry the area to negative places, so its bounds are
  // shifted back.
  return turn.Then(qvMatrix::Translation(area.left - turned.left, area.top - turned.top));
}

// How many quarters it is turned; nothing when it is aslant.
std::optional<int> FindQuarters(const qvTextPiece& piece) {
  const std::int32_t angle = qvGetAngle(piece);
  // Rounds to the nearest quarter. 905 gives 1 and is 5 off; 3590 gives 4, is 10 off and comes out
  // as 0; 200 gives 0 but is 200 off, so it is aslant.
  const std::int32_t quarters = (angle + quarter_turn / 2) / quarter_turn;
  if (std::abs(angle - quarters * quarter_turn) > qvAlmostLevel) return std::nullopt;
  return quarters % 4;
}

// Things that stand close to each other, as lists of their numbers. They are in the order of their
// tops.
template <class AreClose>
std::vector<std::vector<std::size_t>> FindGroups(std::size_t count, AreClose are_close) {
  // Only the next 299 things are looked at, which keeps long lists from taking quadratic time.
  // Things further apart in the list can still meet through others between them.
  constexpr std::size_t most_looks = 300;
  std::vector<std::size_t> parent(count);
  std::iota(parent.begin(), parent.end(), std::size_t{0});
  const auto find = [&](std::size_t at) {
    // Halves the path on the way up, so that later searches are short.
    while (parent[at] != at)
      at = parent[at] = parent[parent[at]];
    return at;
  };
  for (std::size_t at = 0; at < count; ++at) {
    for (std::size_t next = at + 1; next < std::min(count, at + most_looks); ++next) {
      if (are_close(at, next)) parent[find(next)] = find(at);
    }
  }
  // Groups are gathered under their root. As `at` ascends, the numbers within a group ascend too,
  // and a thing without neighbours is a group of its own.
  std::map<std::size_t, std::vector<std::size_t>> groups;
  for (std::size_t at = 0; at < count; ++at)
    groups[find(at)].push_back(at);
  std::vector<std::vector<std::size_t>> all;
  for (auto& [first, members] : groups)
    all.push_back(std::move(members));
  return all;
}

// The heads of its columns may have more letters, and more lines, than the few rows below them.
bool IsTableWithTurnedHeads(qvReportDoc& document, const qvTableMaterial& page,
                            const qvMatrix& turn) {
  if (std::ranges::none_of(page.pieces, &qvTextPiece::IsLine)) return false;
  qvTableMaterial level(document, qvTableMaterial::Use::OnlyRead);
  qvTableMaterial turned(document, qvTableMaterial::Use::OnlyRead);
  for (const qvTextPiece& piece : page.pieces) {
    // One trial has the page as it is, with the turned pieces still turned; the other has just
    // these, laid level. Their numbers of phrases are then compared.
    level.TakeTurned(piece, {});
    if (piece.kind == Kind::Turned) turned.TakeTurned(piece, turn);
  }
  level.TakeRules(page, {});
  level.Finish();
  std::vector<qvPhrase> phrases = qvFindPhrases(level);
  if (phrases.empty()) return false;
  qvSortInLines(phrases);
  const std::size_t turned_lines = qvFindPhrases(turned).size();
  if (turned_lines <= phrases.size()) return true;
  std::size_t heads = 0;
  for (const qvTurnedLabel& label : qvTurnedTexts(document, level, phrases).labels) {
    constexpr std::size_t most_lines = 3;
    if (label.column && label.lines.size() <= most_lines) heads += label.lines.size();
  }
  // More than half of the turned lines have to be in short heads with a column. Of 12 lines, 7 are
  // enough and 6 are not.
  return 2 * heads > turned_lines;
}

}  // namespace

qvMatrix qvFindReadingTurn(qvReportDoc& document, const qvTableMaterial& material,
                           const qvRectF& area) {
  std::map<std::int32_t, std::int64_t> letters;  // by their angles
  for (const qvTextPiece& piece : material.pieces)
    letters[piece.kind == Kind::Turned ? qvGetAngle(piece) : 0] +=
        piece.text->GetText()->GetLength();
  // With equal numbers of letters the smaller angle wins, so a page with 500 level letters and 500
  // at 900 stays as it is.
  const auto most = std::ranges::max_element(
      letters, {}, [](const auto& entry) { return std::pair(entry.second, -entry.first); });
  if (most == letters.end() || most->first == 0) return {};
  const qvMatrix turn = LevelOut(most->first, area);
  // A page at 3585 is 15 short of a full turn and counts as a scan. It is levelled without asking
  // whether its turned texts are heads, since nearly everything on it may be a bit aslant.
  const bool is_scan = std::min(most->first, full_turn - most->first) <= qvAlmostLevel;
  return !is_scan && IsTableWithTurnedHeads(document, material, turn) ? qvMatrix() : turn;
}

qvTurnedTexts::qvTurnedTexts(qvReportDoc& document, const qvTableMaterial& page,
                             std::span<const qvPhrase> level)
    : document_(document), page_(page), level_(level) {
  if (std::ranges::none_of(page.pieces, [](auto& piece) { return piece.kind == Kind::Turned; }))
    return;
  // FindColumn searches this list by halves, so it has to be sorted before the first side is read.
  level_from_top_.resize(level.size());
  std::iota(level_from_top_.begin(), level_from_top_.end(), std::size_t{0});
  std::ranges::stable_sort(level_from_top_, {},
                           [&](std::size_t number) { return level[number].box.top; });
  for (const int quarters : {1, 2, 3})
    ReadFromSide(quarters);
  ReadAslant();
}

qvTurnedTexts::Material qvTurnedTexts::NewMaterial() const {
  return std::make_unique<qvTableMaterial>(document_, qvTableMaterial::Use::OnlyRead);
}

// ---- Up, down and upside down ----

void qvTurnedTexts::ReadFromSide(int quarters) {
  const qvMatrix turn = qvMatrix::Rotation(90.0 * quarters);
  Material material = NewMaterial();
  for (const qvTextPiece& piece : page_.pieces) {
    if (piece.kind == Kind::Turned && FindQuarters(piece) == quarters)
      material->TakeTurned(piece, turn);
  }
  if (material->pieces.empty()) return;
  const qvMatrix back = turn.Inverse().value_or(qvMatrix());
  Lines lines;
  for (qvPhrase& phrase : qvFindPhrases(*material)) {
    // A line has two boxes: `phrase.box` where its letters are level, and `box` on the page, where
    // the level phrases and the rules are. Mixing them up would compare places of different
    // coordinates.
    const qvRect box = qvRounded(back.BoundsOf(qvInFloats(phrase.box)));
    const auto column = FindColumn(box, phrase.largest->em);
    lines.push_back({std::move(phrase), box, column, column.has_value()});
  }
  FindColumnsOfShortHeads(lines);
  // FindGroups looks only ahead in the list, and the test for closeness measures from the bottom
  // of the earlier line to the top of the later one, so the tops have to ascend.
  std::ranges::stable_sort(lines, {}, [](const Line& line) { return line.phrase.box.top; });
  for (Group& group : FindBlocks(lines)) {
    const bool is_table = IsTable(group, lines);
    Lines block;
    // IsTable has put the group in rows by now, and the block keeps that order. A line belongs to
    // one group, so it is moved once.
    for (const std::size_t number : group)
      block.push_back(std::move(lines[number]));
    is_table ? TakePart(block, turn) : AddLabels(std::move(block));
  }
  turned_.push_back(std::move(material));
}

// In a row of heads, they may hang far above the table, which begins below them all, or stand above
// a column that has no texts there.
void qvTurnedTexts::FindColumnsOfShortHeads(Lines& lines) const {
  constexpr std::size_t most = 300;
  const std::span<Line> few(lines.data(), std::min(lines.size(), most));
  std::vector<const Line*> heads;
  for (const Line& line : few) {
    // Only lines that begin above their column serve as heads here, not those that found one above
    // themselves.
    if (line.column && level_[*line.column].box.top > line.box.top) heads.push_back(&line);
  }
  for (Line& line : few) {
    if (line.column) continue;
    const auto beside = std::ranges::find_if(heads, [&](const Line* head) {
      return head->box.top < line.box.bottom && line.box.top < head->box.bottom;
    });
    if (beside == heads.end()) continue;
    // The search starts where the lower one of both ends. With a reach of 1000, a line that ends
    // at 400 would miss a column at 1600; beside a head that ends at 1500 the gap is just 100.
    const std::int32_t bottom = std::max(line.box.bottom, (*beside)->box.bottom);
    const auto column =
        FindColumn({line.box.left, line.box.top, line.box.right, bottom}, line.phrase.largest->em);
    if (column && level_[*column].line == level_[*(*beside)->column].line) line.column = column;
    // Also without a column it counts as a head, which keeps a row of heads from being taken for a
    // table in IsTable.
    line.is_head = true;
  }
  // Of a head of several lines, some may be too far from its column.
  const auto join_next_line = [&](Line& line) {
    // On the page the width of a turned line is the height of its letters, so the gap may be half
    // of that: 100 for a width of 200. It is negative where the two overlap.
    const auto next = std::ranges::find_if(heads, [&](const Line* head) {
      const std::int32_t gap =
          std::max(line.box.left, head->box.left) - std::min(line.box.right, head->box.right);
      return head->box.top < line.box.bottom && line.box.top < head->box.bottom &&
             2 * gap <= line.box.Width() && !page_.HasRuleBetween(line.box, head->box);
    });
    if (line.column || next == heads.end()) return;
    line.column = (*next)->column;
    line.is_head = true;
    // The line becomes a head for others, so a column is handed on from line to line.
    heads.push_back(&line);
  };
  // The second pass goes backwards, for lines whose neighbour gets its column later in the list.
  std::ranges::for_each(few, join_next_line);
  std::ranges::for_each(few | std::views::reverse, join_next_line);
}

// Lines that are close to each other. The columns and rows of a table may be further apart, but
// without level text among them.
std::vector<qvTurnedTexts::Group> qvTurnedTexts::FindBlocks(const Lines& lines) const {
  const auto are_close = [&](std::size_t a, std::size_t b) {
    constexpr float along = 4, across = 1.2f;  // em
    const qvRect &first = lines[a].phrase.box, &second = lines[b].phrase.box;
    const float em = std::max(lines[a].phrase.largest->em, lines[b].phrase.largest->em);
    const auto gap = [](std::int32_t end, std::int32_t start) {
      return static_cast<float>(std::max(start - end, 0));
    };
    return std::max(gap(first.right, second.left), gap(second.right, first.left)) <= along * em &&
           gap(first.bottom, second.top) <= across * em;
  };
  // Each pair of groups is tested against the level phrases, which would take too long with many
  // groups.
  constexpr std::size_t most_joined = 100;
  std::vector<Group> groups = FindGroups(lines.size(), are_close);
  if (groups.size() > most_joined) return groups;

  const auto join = [&](const Group& numbers) {
    Group joined;
    for (const std::size_t number : numbers)
      joined.insert(joined.end(), groups[number].begin(), groups[number].end());
    std::ranges::sort(joined);
    return joined;
  };
  const auto stand_apart = [&](std::size_t a, std::size_t b) {
    return StandsApart(join({a, b}), lines);
  };
  std::vector<Group> blocks;
  // These are numbers of groups, not of lines; `join` translates them.
  for (const Group& numbers : FindGroups(groups.size(), stand_apart)) {
    Group joined = join(numbers);
    // The whole is tested again: A may go with B and B with C, while the box around all three
    // covers level text.
    if (StandsApart(joined, lines) && FormGrid(joined, lines) && IsTable(joined, lines)) {
      blocks.push_back(std::move(joined));
    } else {
      for (const std::size_t number : numbers)
        blocks.push_back(std::move(groups[number]));
    }
  }
  return blocks;
}

// Hardly anything in their midst is level.
bool qvTurnedTexts::StandsApart(const Group& group, const Lines& lines) const {
  const auto count_letters = [](const qvPhrase& phrase) {
    std::int64_t letters = 0;
    for (const qvTextPiece* const piece : phrase.pieces)
      letters += piece->text->GetText()->GetLength();
    return letters;
  };
  qvRect area = lines[group.front()].box;
  std::int64_t turned = 0, level = 0;
  for (const std::size_t number : group) {
    area = area.United(lines[number].box);
    turned += count_letters(lines[number].phrase);
  }
  // A phrase that merely touches the area counts with all its letters. 300 turned letters bear 30
  // level ones.
  for (const qvPhrase& phrase : level_) {
    if (!phrase.box.Intersected(area).IsEmpty()) level += count_letters(phrase);
  }
  return 10 * level <= turned;
}

// Most of them stand in a row and in a column, as the labels at a margin don't.
bool qvTurnedTexts::FormGrid(const Group& group, const Lines& lines) {
  const auto is_in_grid = [&](std::size_t number) {
    const qvRect& own = lines[number].phrase.box;
    bool is_in_row = false, is_in_column = false;
    for (const std::size_t next : group) {
      const qvRect& other = lines[next].phrase.box;
      const std::int32_t near = other.Height() / 4;
      const std::int32_t left = std::abs(own.left - other.left);
      const std::int32_t right = std::abs(own.right - other.right);
      // Lines above or below each other are compared by their left or right edges, those beside
      // each other by their bottoms. A line overlaps itself and lands in the second case, so it
      // has to be left out there.
      if (own.top >= other.bottom || own.bottom <= other.top)
        is_in_column |= std::min(left, right) <= near;
      else
        is_in_row |= next != number && std::abs(own.bottom - other.bottom) <= near;
    }
    return is_in_row && is_in_column;
  };
  // Three quarters are enough: 6 of 8 lines.
  return 4 * std::ranges::count_if(group, is_in_grid) >= 3 * std::ssize(group);
}

// The heads of a table stand above its columns, a table has several texts in its rows, and a few
// lines are a label.
bool qvTurnedTexts::IsTable(Group& group, const Lines& lines) {
  std::size_t rows = 0;
  const auto box_of = [&](std::size_t number) { return lines[number].phrase.box; };
  // Sorts the caller's group as well, not just a copy.
  qvSortInRows(group.begin(), group.end(), box_of, [&](auto, auto) { ++rows; });
  const auto heads =
      std::ranges::count_if(group, [&](std::size_t number) { return lines[number].is_head; });
  constexpr std::size_t most_in_label = 3;
  // Six lines in three rows are a table, as some share a row. Three lines in three rows are a
  // label, four in four rows a table again. A single row never is one, nor a group with more heads
  // than other lines.
  return 2 * heads <= std::ssize(group) && rows > 1 &&
         (group.size() > rows || rows > most_in_label);
}

void qvTurnedTexts::TakePart(const Lines& lines, const qvMatrix& turn) {
  Part& part = parts.emplace_back(Part{NewMaterial(), lines.front().box});
  for (const Line& line : lines) {
    part.box = part.box.United(line.box);
    // These pieces are level already, so they are taken without a turn. The rules come from the
    // page and still need it.
    for (const qvTextPiece* const piece : line.phrase.pieces)
      part.material->TakeTurned(*piece, {});
  }
  part.material->TakeRules(page_, turn);
}

// Where there is no column, lines of one text each are one label.
void qvTurnedTexts::AddLabels(Lines lines) {
  std::map<std::size_t, std::size_t> heads;  // the label of each column
  std::optional<std::size_t> last;           // without a column
  std::int32_t last_bottom = 0;
  qvRect last_box;  // on the level page
  for (Line& line : lines) {
    const qvRect& own = line.phrase.box;
    std::optional<std::size_t> number;
    if (line.column) {
      // The size is the number that a new label gets when it is added below.
      const auto [head, is_new] = heads.try_emplace(*line.column, labels.size());
      if (!is_new) number = head->second;
    } else {
      // A line goes on with the last label unless it stands beside it. After a bottom of 1000, a
      // line of height 200 may start at 900, while one at 850 begins a new label.
      if (last && own.top >= last_bottom - own.Height() / 2 &&
          !page_.HasRuleBetween(line.box, last_box)) {
        number = last;
      }
      last = number.value_or(labels.size());
      last_bottom = own.bottom;
      last_box = line.box;
    }
    if (!number) {
      number = labels.size();
      labels.push_back({{}, line.box, line.column, line.is_head});
    }
    // Taken after the label was added, since adding can move the others in memory.
    qvTurnedLabel& label = labels[*number];
    label.box = label.box.United(line.box);
    label.lines.push_back(std::move(line.phrase));
  }
}

// The nearest row of several texts above or below it, and who stands in line with it there. The
// first value of a column may stand far below its head, but then between the same rules.
std::optional<std::size_t> qvTurnedTexts::FindColumn(const qvRect& box, float em) const {
  constexpr std::size_t most_looks = 400;
  const std::int32_t reach = qvRounded(5 * em), near = qvRounded(em);
  const auto is_in_row = [&](std::size_t number) {
    const auto shares_line = [&](std::size_t other) {
      return other < level_.size() && level_[other].line == level_[number].line;
    };
    // For the first phrase `number - 1` wraps round to the largest value, which the check against
    // the size turns down.
    return shares_line(number - 1) || shares_line(number + 1);
  };
  const auto is_between_rules = [&](const qvRect& other) {
    const std::int32_t x = box.left + box.Width() / 2, y = other.top + other.Height() / 2;
    return !page_.FindRules(x - reach, x, y).empty() && !page_.FindRules(x, x + reach, y).empty();
  };
  // With an em of 200 the reach is 1000, and 20000 between rules.
  const std::int32_t farthest = is_between_rules(box) ? 20 * reach : reach;
  std::optional<std::size_t> best;
  std::pair<std::int32_t, std::int32_t> least{farthest, near};
  const auto look_at = [&](std::size_t number, std::int32_t gap) {
    const qvRect& other = level_[number].box;
    const std::int32_t aside = std::max({other.left - box.right, box.left - other.right, 0});
    // The box may overlap the phrase by one em and may lie one em aside. A gap up to half an em
    // beyond the best one still counts, as texts of one row differ a little in their tops.
    if (gap < -near || gap > least.first + near / 2 || aside > near || !is_in_row(number)) return;
    const std::int32_t apart = std::abs(box.left + box.right - other.left - other.right) / 2;
    // Within half an em of the best gap, the better centred one wins; a clearly nearer one wins in
    // any case. With an em of 200 and a best of 300 with 80 apart, 350 with 20 replaces it, and so
    // does 150 with 150.
    if (best && gap > least.first - near / 2 && apart >= least.second) return;
    // Beyond the usual reach, a phrase has to be centred within half an em and stand between rules
    // itself.
    if (page_.HasRuleBetween(box, other) ||
        (gap > reach && (2 * apart > near || !is_between_rules(other))))
      return;
    best = number;
    least = {gap, apart};
  };
  auto at = std::ranges::lower_bound(level_from_top_, box.bottom - near, {},
                                     [&](std::size_t number) { return level_[number].box.top; });
  for (std::size_t looks = 0; at != level_from_top_.end() && looks < most_looks; ++at, ++looks)
    look_at(*at, level_[*at].box.top - box.bottom);
  if (best) return best;
  // Above the box the long way between rules doesn't apply. This search is made only when nothing
  // was found below.
  least.first = reach;
  at = std::ranges::upper_bound(level_from_top_, box.top, {},
                                [&](std::size_t number) { return level_[number].box.top; });
  for (std::size_t looks = 0; at != level_from_top_.begin() && looks < most_looks; ++looks) {
    --at;
    look_at(*at, box.top - level_[*at].box.bottom);
  }
  return best;
}

// ---- Aslant ----

// Letters along a curve are texts of their own that go on with each other. They are laid out on a
// straight line, and each such line far from the others.
void qvTurnedTexts::ReadAslant() {
  struct End {
    qvPointF place;
    std::int32_t angle;
    float em;
  };
  struct Found {
    qvRectF box;
    qvPointF start;
    qvPointF end;
  };
  std::vector<const qvTextPiece*> pieces;
  double tallest = 1;
  for (const qvTextPiece& piece : page_.pieces) {
    // Those aslant have no quarters and are kept here, as are turned pieces that are almost level.
    // The other three directions were read by ReadFromSide.
    if (piece.kind != Kind::Turned || FindQuarters(piece).value_or(0) != 0) continue;
    pieces.push_back(&piece);
    const qvRectF& rect = piece.text->GetBoundRect();
    tallest = std::max<double>(tallest, std::fabs(rect.Height()));
  }
  if (pieces.empty()) return;
  // Leaves at least two heights free between lines, so that they aren't joined. `tallest` starts
  // at 1, which keeps the division further down from being one by zero.
  const double spacing = 3 * tallest;
  Material material = NewMaterial();
  std::vector<Found> found;
  std::optional<End> last;
  double x = 0;
  for (const qvTextPiece* const piece : pieces) {
    const qvRectF rect = piece->text->GetBoundRect().Normalized();
    const qvMatrix turn = piece->text->GetTurn();
    const qvPointF start = turn.Apply({rect.left, rect.top + 0.8f * rect.Height()});
    const qvPointF end = turn.Apply({rect.right, rect.top + 0.8f * rect.Height()});
    const std::int32_t angle = qvGetAngle(*piece);
    const float em = rect.Height();
    double gap = 0;
    if (last) {
      // Turns the step from the last end into the direction of the last text: x is the way along
      // it, y the way off it.
      const qvPointF way = qvMatrix::Rotation(last->angle / 10.0)
                               .ApplyVector({start.x - last->place.x, start.y - last->place.y});
      const std::int32_t bend = std::abs(last->angle - angle) % full_turn;
      // With an em of 200, the next text may be 100 off the line and just under 60 back, without a
      // wide gap and with a bend of up to 45 degrees. Angles of 3590 and 20 differ by 3570, which
      // is a bend of 30 the other way round.
      const bool goes_on = std::fabs(way.y) <= 0.5f * em && way.x > -0.3f * em &&
                           !qvIsWideGap(way.x, em) &&
                           std::min(bend, full_turn - bend) <= quarter_turn / 2;
      gap = way.x;
      if (!goes_on) last.reset();
    }
    if (!last) {
      found.push_back({piece->text->GetCoveredRect(), start, end});
      x = gap = 0;
    }
    x += gap;
    const double y = spacing * static_cast<double>(found.size());
    // The inverse undoes the piece's own turn, and the shift then puts its corner at x and y.
    material->TakeTurned(*piece, turn.Inverse()
                                     .value_or(qvMatrix())
                                     .Then(qvMatrix::Translation(x - rect.left, y - rect.top)));
    x += rect.Width();
    found.back().box = found.back().box.United(piece->text->GetCoveredRect());
    found.back().end = end;
    last = End{end, angle, em};
  }

  std::map<std::size_t, qvTurnedLabel> read;
  for (qvPhrase& phrase : qvFindPhrases(*material)) {
    // The middle of a phrase tells its line. With a spacing of 600 the first line starts at 600,
    // and a phrase of height 200 there has its middle at 700, which gives 1. The limits keep the
    // number within `found`.
    const auto number = static_cast<std::size_t>(std::clamp(
        (phrase.box.top + phrase.box.Height() / 2) / spacing, 1.0, double(found.size())));
    read[number].lines.push_back(std::move(phrase));
  }
  for (auto& [number, label] : read) {
    const auto& [box, start, end] = found[number - 1];
    const float em = label.lines.front().largest->em;
    label.box = qvRounded(box);
    // Of the head of a column, the lower end is nearest to it.
    const qvPointF foot = start.y > end.y ? start : end;
    // Only one em around the foot is asked for, as the box of a slanted text can reach over
    // several columns.
    label.column =
        FindColumn(qvRounded({foot.x - em / 2, box.top, foot.x + em / 2, box.bottom}), em);
    label.is_head = label.column.has_value();
    labels.push_back(std::move(label));
  }
  turned_.push_back(std::move(material));
}
