/*
 * Finds the operators of a content that change nothing that is painted, by asking from the end
 * backwards what is still needed. ReadOperators first turns the content into a flat list of
 * operators with their kinds and ends. IdleSearch then walks that list from last to first,
 * carrying the bits of state that later painting depends on, and marks what nobody needs. Saved
 * states, text objects and marks are opened at their last operator and settled at their first.
 * Where the nesting fails, nothing at all is reported, so a content that isn't understood stays
 * whole.
 */
#include "report/content/writing/idle_operators.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

#include "pdf/syntax/reading/content_lexer.h"

namespace {

// What painting depends on, as bits.
enum : std::uint32_t {
  FillSpace = 1 << 0,
  FillColor = 1 << 1,
  LineSpace = 1 << 2,
  LineColor = 1 << 3,
  LineWidth = 1 << 4,
  LineCap = 1 << 5,
  LineJoin = 1 << 6,
  MiterLimit = 1 << 7,
  Dashes = 1 << 8,
  Intent = 1 << 9,
  Flatness = 1 << 10,
  LetterSpacing = 1 << 11,
  WordSpacing = 1 << 12,
  TextWidth = 1 << 13,
  Leading = 1 << 14,
  Font = 1 << 15,
  TextMode = 1 << 16,
  Rise = 1 << 17,
  // What each operator adds to, so that none takes the place of another.
  MatrixClipAndMore = 1 << 18,
  // No row sets the bit of MatrixClipAndMore, so once something is painted the needs of its level
  // don't fall back to 0. That makes 0 mean that nothing is painted behind this place.
  Everything = (1 << 19) - 1,
};

enum class Kind : std::uint8_t {
  Paints,
  PaintsPath,
  ShowsText,
  Sets,
  AddsToState,  // matrices, clips, extended states
  Saves,
  Restores,
  BuildsPath,
  ClipsToPath,
  DropsPath,
  BeginsText,
  EndsText,
  MovesLine,
  PlacesLine,
  Advances,  // along the line
  BeginsLayer,
  BeginsMark,
  EndsMark,
  Stays,
  Unknown,  // may do anything
};

// The bits in sets are overwritten whole, those in needs are read by the operator itself: scn
// replaces the colour but reads it in the space that cs has chosen.
struct Row {
  std::string_view name;
  Kind kind;
  std::uint32_t sets = 0;
  std::uint32_t needs = 0;  // itself
};
constexpr Row rows[] = {
    {"q", Kind::Saves},
    {"Q", Kind::Restores},
    {"cm", Kind::AddsToState},
    {"gs", Kind::AddsToState},
    {"g", Kind::Sets, FillSpace | FillColor},
    {"rg", Kind::Sets, FillSpace | FillColor},
    {"k", Kind::Sets, FillSpace | FillColor},
    {"cs", Kind::Sets, FillSpace | FillColor},
    {"sc", Kind::Sets, FillColor, FillSpace},
    {"scn", Kind::Sets, FillColor, FillSpace},
    {"G", Kind::Sets, LineSpace | LineColor},
    {"RG", Kind::Sets, LineSpace | LineColor},
    {"K", Kind::Sets, LineSpace | LineColor},
    {"CS", Kind::Sets, LineSpace | LineColor},
    {"SC", Kind::Sets, LineColor, LineSpace},
    {"SCN", Kind::Sets, LineColor, LineSpace},
    {"w", Kind::Sets, LineWidth},
    {"J", Kind::Sets, LineCap},
    {"j", Kind::Sets, LineJoin},
    {"M", Kind::Sets, MiterLimit},
    {"d", Kind::Sets, Dashes},
    {"ri", Kind::Sets, Intent},
    {"i", Kind::Sets, Flatness},
    {"Tc", Kind::Sets, LetterSpacing},
    {"Tw", Kind::Sets, WordSpacing},
    {"Tz", Kind::Sets, TextWidth},
    {"TL", Kind::Sets, Leading},
    {"Tf", Kind::Sets, Font},
    {"Tr", Kind::Sets, TextMode},
    {"Ts", Kind::Sets, Rise},
    {"BT", Kind::BeginsText},
    {"ET", Kind::EndsText},
    {"Td", Kind::MovesLine},
    {"TD", Kind::MovesLine, Leading},
    {"T*", Kind::MovesLine, 0, Leading},
    {"Tm", Kind::PlacesLine},
    {"Tj", Kind::ShowsText},
    {"TJ", Kind::ShowsText},
    {"'", Kind::ShowsText},
    {"\"", Kind::ShowsText},
    {"m", Kind::BuildsPath},
    {"l", Kind::BuildsPath},
    {"c", Kind::BuildsPath},
    {"v", Kind::BuildsPath},
    {"y", Kind::BuildsPath},
    {"h", Kind::BuildsPath},
    {"re", Kind::BuildsPath},
    {"W", Kind::ClipsToPath},
    {"W*", Kind::ClipsToPath},
    {"n", Kind::DropsPath},
    {"s", Kind::PaintsPath},
    {"S", Kind::PaintsPath},
    {"f", Kind::PaintsPath},
    {"F", Kind::PaintsPath},
    {"f*", Kind::PaintsPath},
    {"b", Kind::PaintsPath},
    {"b*", Kind::PaintsPath},
    {"B", Kind::PaintsPath},
    {"B*", Kind::PaintsPath},
    {"BMC", Kind::BeginsMark},
    {"BDC", Kind::BeginsMark},
    {"EMC", Kind::EndsMark},
    {"MP", Kind::Stays},
    {"DP", Kind::Stays},
    {"Do", Kind::Paints},
    {"sh", Kind::Paints},
    {"EI", Kind::Paints},
    {"", Kind::Unknown},
};

const Row& FindRow(std::string_view name) {
  const auto row = std::ranges::find(rows, name, &Row::name);
  // Unknown names get the row without a name, which therefore has to stay the last one.
  return row == std::end(rows) ? rows[std::size(rows) - 1] : *row;
}

// It has no start of its own: it begins where the one before it ends, so its operands belong to
// it.
struct Operator {
  std::uint32_t end;  // where it ends in the content
  std::uint8_t row;
  Kind kind;
  bool is_idle = false;
};

bool IsPartOfPath(Kind kind) {
  return kind == Kind::BuildsPath || kind == Kind::ClipsToPath;
}

struct Operators {
  std::vector<Operator> list;
  bool may_clip_to_text = false;
};

// Nothing when other operators stand in arrays or paths.
std::optional<Operators> ReadOperators(ByteView content) {
  Operators operators;
  qvContentLexer lexer(content);
  int arrays = 0;
  bool has_string = false;
  bool is_layer = false;
  std::int64_t number = 0;
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    arrays += (token == PDFToken::ArrayStart) - (token == PDFToken::ArrayEnd);
    has_string |= token == PDFToken::String;
    is_layer |= token == PDFToken::Name && lexer.GetText() == "OC";
    if (token == PDFToken::Integer) number = lexer.GetInteger();
    const bool is_image = token == PDFToken::EndOfImage;
    if (token != PDFToken::Keyword && !is_image) continue;
    const std::string_view word = is_image ? "EI" : lexer.GetText();
    // These words are no operators of their own. An inline image is entered once, at its end, and
    // its range then reaches back over BI and the entries.
    if (word == "BI" || word == "true" || word == "false" || word == "null") continue;
    const Row& row = FindRow(word);
    Kind kind = row.kind;
    // An array of numbers alone, as in [-200] TJ, shows no glyph and just moves the place of the
    // next one.
    if (word == "TJ" && !has_string) kind = Kind::Advances;
    if (kind == Kind::BeginsMark && is_layer) kind = Kind::BeginsLayer;
    // From 4 on, the modes add the glyphs to the clip, so showing text then changes the state.
    if (word == "Tr" && number > 3) operators.may_clip_to_text = true;
    const bool goes_on = !operators.list.empty() && IsPartOfPath(operators.list.back().kind);
    const bool is_path = IsPartOfPath(kind) || kind == Kind::PaintsPath || kind == Kind::DropsPath;
    // EndPath walks back over the pieces of a path without looking for anything between them, so a
    // content that mixes other operators in is given up.
    if (arrays != 0 || (goes_on && !is_path)) return std::nullopt;
    operators.list.push_back(
        {static_cast<std::uint32_t>(lexer.GetPos()), static_cast<std::uint8_t>(&row - rows), kind});
    has_string = is_layer = false;
  }
  return operators;
}

// Goes through the operators from the last to the first, so that it knows of each who needs it.
class IdleSearch {
 public:
  explicit IdleSearch(Operators& operators)
      : operators_(operators.list),
        next_(operators.list.size()),
        may_clip_to_text_(operators.may_clip_to_text) {}

  // False when they don't nest.
  bool Run() {
    while (next_ > 0) {
      if (!Visit(operators_[--next_])) return false;
    }
    // The level for the whole content is the one that may be left. More of them mean a Q without
    // its q, and the other two an end without its beginning.
    return levels_.size() == 1 && marks_.empty() && !text_end_;
  }

 private:
  struct Level {
    Operator* end = nullptr;  // restores the state
    // What is painted behind this place needs that, up to the end. Something is always left of it.
    std::uint32_t needs = 0;
    bool changes_state = false;
  };
  struct Mark {
    Operator* end;
    // The value of kept_ when the end of the mark was met; if it is the same at the beginning,
    // nothing between them stays.
    std::size_t kept;  // operators behind it
  };

  bool Keep() {
    ++kept_;
    return true;
  }
  static bool Drop(Operator& op) { return op.is_idle = true; }
  // Also clears the pointer that the caller passes, so that a text object dropped this way counts
  // as closed.
  bool DropPair(Operator& first, Operator*& last) {
    return first.is_idle = std::exchange(last, nullptr)->is_idle = true;
  }

  bool Visit(Operator& op) {
    const Row& row = rows[op.row];
    Level& level = levels_.back();
    switch (op.kind) {
      case Kind::ShowsText:
        if (!text_end_) return false;
        // Glyphs depend on the line, on what has advanced along it and on the whole state.
        needs_line_ = needs_advance_ = keeps_text_ = true;
        level.changes_state |= may_clip_to_text_ || row.name == "\"";
        level.needs = Everything;
        return Keep();
      case Kind::Unknown:
        level.changes_state = true;
        [[fallthrough]];
      case Kind::Paints:
      case Kind::PaintsPath:
        level.needs = Everything;
        return Keep();
      case Kind::Sets:
        // In "1 g 0 g f" the f needs everything, 0 g is kept and takes both fill bits away, and so
        // 1 g finds no need and is dropped. Had scn stood in place of 0 g, it would have asked for
        // the space again and kept the operator before it.
        if ((level.needs & row.sets) == 0) return Drop(op);
        level.needs = (level.needs & ~row.sets) | row.needs;
        level.changes_state = true;
        return Keep();
      case Kind::AddsToState:
        // These add to what is there and replace nothing, so they take no bits away and an earlier
        // one is still needed.
        if (level.needs == 0) return Drop(op);
        level.changes_state = true;
        return Keep();
      case Kind::Restores:
        // Starts with no needs, as what is painted behind Q doesn't see the settings before it.
        // The push may move the levels, so the reference from above is not to be used after it.
        levels_.push_back({&op});
        return true;
      case Kind::Saves:
        return EndLevel(op);
      case Kind::DropsPath:
        return EndPath(op);
      case Kind::BeginsText:
        return EndText(op);
      case Kind::EndsText:
        needs_line_ = needs_advance_ = keeps_text_ = false;
        // A second ET before the BT of the first means that text objects overlap, and the search
        // gives up.
        return std::exchange(text_end_, &op) == nullptr;
      case Kind::MovesLine:
      case Kind::PlacesLine:
      case Kind::Advances:
        return text_end_ && Move(op, row);
      case Kind::EndsMark:
        marks_.push_back({&op, kept_});
        return true;
      case Kind::BeginsLayer:
      case Kind::BeginsMark:
        return EndMark(op);
      default:
        return Keep();
    }
  }

  // Here the state is saved.
  bool EndLevel(Operator& op) {
    Level inner = levels_.back();
    levels_.pop_back();
    if (levels_.empty()) return false;
    // What is painted inside also depends on settings made before q, so its needs go on to the
    // level around it.
    levels_.back().needs |= inner.needs;
    if (inner.needs == 0 || !inner.changes_state) return DropPair(op, inner.end);
    kept_ += 2;
    return true;
  }

  bool EndPath(Operator& op) {
    std::size_t first = next_;
    bool clips = false;
    for (; first > 0 && IsPartOfPath(operators_[first - 1].kind); --first)
      clips |= operators_[first - 1].kind == Kind::ClipsToPath;
    Level& level = levels_.back();
    // A clip matters only if something is painted behind it in the same level. When it is kept,
    // just the n is counted here; the pieces of the path are visited next and stay as well.
    if (clips && level.needs != 0) {
      level.changes_state = true;
      return Keep();
    }
    // Moves next_ along, so that Run doesn't visit the dropped pieces again.
    while (next_ > first)
      Drop(operators_[--next_]);
    return Drop(op);
  }

  // Where the next glyphs stand.
  bool Move(Operator& op, const Row& row) {
    std::uint32_t& needs = levels_.back().needs;
    // An advance is of use only until the line is moved or placed anew, while a move of the line
    // counts until a Tm places it.
    const bool is_needed = needs_advance_ || (needs_line_ && op.kind != Kind::Advances);
    if (!is_needed && (needs & row.sets) == 0) return Drop(op);
    needs = (needs & ~row.sets) | row.needs;
    if (row.sets != 0) levels_.back().changes_state = true;
    if (op.kind == Kind::Advances) {
      // The width of an advance is measured with the size of the font and the horizontal scale.
      needs |= Font | TextWidth;
    } else {
      needs_advance_ = false;
      // Td goes from the start of the line before, so the earlier moves are needed too; Tm
      // doesn't, so in "10 20 Td 1 0 0 1 50 60 Tm (a) Tj" the Td is dropped.
      needs_line_ = op.kind == Kind::MovesLine;
    }
    keeps_text_ = true;
    return Keep();
  }

  // Here a text object begins.
  bool EndText(Operator& op) {
    if (!text_end_) return false;
    // Settings such as Tf don't count for keeps_text_: they hold outside of a text object too, so
    // they may stay when its BT and ET go.
    if (!keeps_text_) return DropPair(op, text_end_);
    text_end_ = nullptr;
    kept_ += 2;
    return true;
  }

  // Other marks than those of layers may be known to the document's structure.
  bool EndMark(Operator& op) {
    if (marks_.empty()) return false;
    Mark mark = marks_.back();
    marks_.pop_back();
    // Dropped operators don't raise kept_, so layers that hold nothing but empty layers go as
    // well.
    if (op.kind == Kind::BeginsLayer && mark.kept == kept_) return DropPair(op, mark.end);
    kept_ += 2;
    return true;
  }

  std::vector<Operator>& operators_;
  std::size_t next_;
  bool may_clip_to_text_;
  std::size_t kept_ = 0;
  std::vector<Level> levels_{Level()};
  std::vector<Mark> marks_;
  // Of the text object that is open:
  Operator* text_end_ = nullptr;
  bool keeps_text_ = false;
  bool needs_line_ = false;
  bool needs_advance_ = false;
};

}  // namespace

std::vector<qvContentRange> qvFindIdleOperators(ByteView content) {
  // The ends are stored in 32 bits.
  if (content.size() > std::numeric_limits<std::uint32_t>::max()) return {};
  std::optional<Operators> operators = ReadOperators(content);
  if (!operators || !IdleSearch(*operators).Run()) return {};
  std::vector<qvContentRange> idle;
  std::size_t start = 0;
  for (const Operator& op : operators->list) {
    // Neighbours are joined: idle operators that end at 3 and 7 give one range from 0 to 7,
    // operands and blanks included.
    if (op.is_idle && !idle.empty() && idle.back().end == start) {
      idle.back().end = op.end;
    } else if (op.is_idle) {
      idle.push_back({start, op.end});
    }
    start = op.end;
  }
  return idle;
}
