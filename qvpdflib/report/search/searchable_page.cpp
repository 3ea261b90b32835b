/*
 * Reads a page into one search text and finds where a wanted text stands on it, with boxes,
 * characters and drawing order for each match. Reading is a drawing target: while the page is
 * drawn, its callbacks collect runs and places, and OnAdded turns them into text_ and pieces_,
 * which tie units of the text to glyphs. Lines and columns are built from these at the end, before
 * a search can ask for them. qvSearchablePage keeps one reading that believes ActualText and,
 * where a page has some, a second one of the glyphs themselves. Find merges both, sorts them and
 * joins overprinted copies.
 */
#include "report/search/searchable_page.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

#include "fonts/glyph_text.h"
#include "imaging/ocr/unread_lines.h"
#include "platform/page_work.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/text_target.h"
#include "report/content/targets/tiny_text.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/search/column_text.h"
#include "report/search/search_text.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace {

// The cross product with the direction is the distance across the line, the dot product the way
// along it. With a size of 200, a glyph set 90 higher or lower is still in the line, one at 100 is
// not. A step back of less than one em is allowed, as for accents or tight kerning.
bool IsOnSameLine(const qvGlyphPlace& before, const qvGlyphPlace& next) {
  const float x = next.start.x - before.start.x, y = next.start.y - before.start.y;
  const qvPointF way = before.direction;
  return std::fabs(y * way.x - x * way.y) < before.size / 2 && x * way.x + y * way.y > -before.em;
}

// Measures the gap from the end of one glyph to the start of the next, along the line, in ems of
// the first one. With an em of 200 and a limit of 2, a gap of 401 is further and one of 400 is
// not.
bool IsFurtherThan(float ems, const qvGlyphPlace& before, const qvGlyphPlace& next) {
  return qvOffsetInLine(before.end, next.start, before.direction).along > ems * before.em;
}

// Further along the line than the letters of a word are set apart, also in the boxes of a form.
bool IsInOtherColumn(const qvGlyphPlace& before, const qvGlyphPlace& next) {
  constexpr float widest = 2;
  return IsFurtherThan(widest, before, next);
}

// The box of a word would reach over the lines beside it.
bool IsSlanted(const qvGlyphPlace& place) {
  // Text along either axis has one part of its direction at or near 0, so quarter turns don't
  // count as slanted. For a direction of length 1 the limit is a turn of about 3 degrees.
  constexpr float least = 0.05f;
  return std::min(std::fabs(place.direction.x), std::fabs(place.direction.y)) > least;
}

// Nor does a large initial stand in one box with its word: the next lines begin beside it.
bool IsMuchLarger(const qvGlyphPlace& one, const qvGlyphPlace& other) {
  // Not symmetric: AddBoxes passes the glyph before as the first one, so a new box begins behind a
  // large initial, but not where small letters are followed by a large one.
  constexpr float least = 1.5f;
  return one.size > least * other.size;
}

// Bold and shadows are made by setting a text again, a little to the side.
bool IsSetAgain(const qvTextMatch& a, const qvTextMatch& b) {
  // Matches with different numbers of boxes are never the same. The tolerance follows the smaller
  // side: for a box of 400 by 200 it is 30.
  return std::ranges::equal(a.rects, b.rects, [](const qvRectF& one, const qvRectF& other) {
    const float little = 0.15f * std::min(one.Width(), one.Height());
    return one.DistanceOfEdges(other) <= little;
  });
}

// What is looked for, as the text of a page may have it (search_text.h).
struct Wanted {
  // Used where lines are turned into reading order before they are searched, so nothing is
  // reordered here.
  std::u16string typed;  // in the order of typing
  std::u16string shown;
  // As a line that is read from the right shows it, where words and numbers follow each other from
  // the right; empty where that is the same.
  std::u16string shown_from_right;
  // The same for a line that is read from the left.
  std::u16string shown_from_left;

  // Each form that equals the shown one is cleared, so that FindRanges doesn't search the same
  // text twice.
  explicit Wanted(std::u16string_view text) {
    qvAppendTypedText(typed, text);
    qvAppendSearchText(shown, text);
    shown_from_right = qvInVisualOrder(typed, true);
    if (shown_from_right == shown) shown_from_right.clear();
    // A Latin letter before it has it read from the left.
    shown_from_left = qvInVisualOrder(u'A' + typed).substr(1);
    // The letter A is put in front only to set the direction, and is cut off again above.
    if (shown_from_left == shown) shown_from_left.clear();
  }
  // True also for a text of nothing but blanks, or of signs that the spelling drops. Callers must
  // ask first: FindTightWords takes the first unit that isn't a blank and relies on there being
  // one.
  bool IsEmpty() const { return typed.find_first_not_of(u' ') == typed.npos; }
};

// Signs without a width stand over the letter beside them, and may begin where the match does.
void LeaveOutSign(const qvGlyphPlace& sign, const qvGlyphPlace& own, qvRectF& rect) {
  // The sign is the neighbour just outside the match, the other glyph the match's own at that
  // edge. The edge of the box moves past the middle of the sign to a whole twip, but never beyond
  // the middle of the letter. A sign at 100.3 left of its letter moves the left edge to 101; one
  // at 200.3 on the right moves the right edge to 200.
  constexpr float twip = 1;
  const auto is_sign = [](const qvGlyphPlace& place) { return place.GetBox().Width() < twip / 10; };
  const qvPointF place = sign.GetMiddle(), letter = own.GetMiddle();
  if (!is_sign(sign) || is_sign(own) || place.y < rect.top || place.y > rect.bottom) return;
  // Hosts get whole twips, which may be a little more.
  if (place.x <= letter.x)
    rect.left = std::max(rect.left, std::min(std::floor(place.x) + twip, letter.x));
  else
    rect.right = std::min(rect.right, std::max(std::ceil(place.x) - twip, letter.x));
}

// One glyph may spell a syllable, and others of it nothing, or a part once more.
void TakeSilentGlyphs(const qvTextMatch& meant, std::span<qvTextMatch> spelt) {
  // Expects the matches of the glyphs in drawing order, and stops at the first that begins behind
  // the last run of the other. One whose boxes lie within the larger ones, but for a twip, gets
  // those larger boxes, so that the glyphs without a text of their own are covered too.
  for (qvTextMatch& match : spelt) {
    if (match.first.first > meant.last.first) return;
    const bool is_within =
        std::ranges::equal(match.rects, meant.rects, [](const qvRectF& part, const qvRectF& whole) {
          return whole.United(part).DistanceOfEdges(whole) <= 1;  // twip
        });
    if (is_within) match.rects = meant.rects;
  }
}

// Of the text of a page: one line behind the other, as they are read.
std::u16string ReadLines(std::u16string_view text) {
  // Each line is turned by itself, because turning all of them together could also swap the lines.
  // Line and column breaks both become one blank: "ab", a break and "cd" give "ab cd".
  std::u16string read;
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t end = std::min(text.find_first_of(u"\n\t", start), text.size());
    const std::u16string line(text.substr(start, end - start));
    read += (read.empty() ? u"" : u" ") +
            (std::ranges::any_of(line, qvIsRightToLeft) ? qvInReadingOrder(line) : line);
    start = end + 1;
  }
  return read;
}

// The first match of a place is kept, and later ones go into its copies, so the order of the input
// decides which one leads. Each match must have a box, since the first box gives its place.
void JoinOverprinted(std::vector<qvTextMatch>& matches) {
  constexpr float farthest = 200;  // twips
  std::vector<qvTextMatch> kept;
  // Holds indexes into kept and no pointers, because kept may move its elements as it grows. The
  // key stays the left edge of the first box, even when copies widen that box later.
  std::multimap<std::pair<int, float>, std::size_t> by_place;
  for (qvTextMatch& match : matches) {
    const qvRectF rect = match.rects.front();
    // A top of 410 falls into band 2, and the search looks at bands 1 to 3, so that two tops on
    // either side of a border still meet. The clamp keeps the conversion to int in range for wild
    // coordinates.
    const auto band = static_cast<int>(std::clamp(rect.top / farthest, -1e6f, 1e6f));
    qvTextMatch* first = nullptr;
    for (const int near : {band - 1, band, band + 1}) {
      const auto end = by_place.upper_bound({near, rect.left + farthest});
      for (auto other = by_place.lower_bound({near, rect.left - farthest}); other != end && !first;
           ++other) {
        if (IsSetAgain(kept[other->second], match)) first = &kept[other->second];
      }
    }
    if (first) {
      // Must come before the move below, which takes the boxes away from the match. IsSetAgain has
      // made sure that both have the same number of boxes.
      std::ranges::transform(first->rects, match.rects, first->rects.begin(), &qvRectF::United);
      first->copies.push_back(std::move(match));
      continue;
    }
    by_place.emplace(std::pair(band, rect.left), kept.size());
    kept.push_back(std::move(match));
  }
  matches = std::move(kept);
}

}  // namespace

// One pass over a page. Text units belong to pieces, pieces to ranges of places and to runs, and
// all of these are linked by indexes, so their lists only grow at the end while the page is drawn.
class qvSearchablePage::Reading : private qvTextTarget {
 public:
  // Count takes the words that an ActualText gives for its glyphs; Ignored reads what the glyphs
  // spell themselves. Both note that the page has one.
  enum class ActualTexts { Count, Ignored };

  Reading(qvReportDoc& document, std::size_t page, Extent extent, ActualTexts actual_texts)
      : extent_(extent), actual_texts_(actual_texts) {
    // The paper must be known before the page is drawn, because NeedsImage cuts pictures to it.
    const qvPDFPage* const pdf = document.Pdf().GetPagePtr(page);
    if (pdf) paper_ = qvPaperAreaOf(*pdf);
    if (extent == Extent::Paper) visible = paper_;
    takes_points = extent == Extent::Everything;
    document.DrawPageObjects(*this, page);
    // Tiny texts are read after the whole page, so that their words come behind the others and
    // don't split them.
    ReadTinyTexts();
    Finish();
    // Lines come from the finished text_ and pieces_. Nothing may be added after this, or their
    // unit numbers would no longer fit.
    columns_.emplace(text_, FindLines(Gaps::PartLines));
    if (std::ranges::any_of(text_, qvIsRightToLeft))
      turned_lines_.emplace(text_, FindLines(Gaps::AreBlanks));
  }

  bool HasActualText() const { return has_actual_text_; }
  // A scan may have a number or a stamp at its edge. Slides with a picture behind them have their
  // words in the middle.
  bool IsPictureOfText() const {
    // Without any text, half of the paper under pictures is enough. With text it takes 85 percent,
    // and no glyph may have its middle in the inner area: on paper of 12000 by 16000 twips, that
    // is all but 1200 at the sides and 1600 at top and bottom. Pictures that overlap count twice,
    // so the part may exceed 1.
    constexpr float part_of_picture = 0.5f, part_of_stamped_picture = 0.85f, margin = 0.1f;
    const float part = area_of_pictures_ / (paper_.Width() * paper_.Height());
    if (text_.empty()) return part >= part_of_picture;
    const qvRectF inside = paper_.Inflated(-margin * paper_.Width(), -margin * paper_.Height());
    return part >= part_of_stamped_picture &&
           std::ranges::none_of(places_, [&](const Place& place) {
             const qvPointF middle = place.GetMiddle();
             return inside.Contains(middle.x, middle.y);
           });
  }

  // Only recognition leaves words that nobody sees on a picture.
  bool IsRecognisedScan() const {
    // One invisible text anywhere on the page is enough, as long as pictures take up half of the
    // paper.
    constexpr float part_of_picture = 0.5f;
    return has_unseen_text_ &&
           area_of_pictures_ >= part_of_picture * paper_.Width() * paper_.Height();
  }
  const qvRectF& GetPaper() const { return paper_; }
  std::vector<qvRectF> GetGlyphBoxes() const {
    std::vector<qvRectF> boxes;
    boxes.reserve(places_.size());
    for (const Place& place : places_)
      boxes.push_back(place.GetBox());
    return boxes;
  }

  void Find(const Wanted& wanted, bool case_sensitive, std::size_t page,
            std::vector<qvTextMatch>& matches) const {
    // Each match within an ActualText has the boxes of all that this stands for.
    constexpr std::size_t most_boxes = 1'000'000;
    // The limit is checked before each match, so the one that exceeds it is still kept, and
    // LeaveOut is called only if another would follow.
    std::size_t boxes = 0;
    const std::size_t had = matches.size();
    for (const Ranges& ranges : FindRanges(wanted, case_sensitive)) {
      if (boxes > most_boxes) qvPageWork::LeaveOut();
      if (boxes > most_boxes || qvPageWork::IsOver()) break;
      matches.push_back(Describe(ranges));
      boxes += matches.back().rects.size();
      matches.back().page = page;
    }
    // FindRanges yields the results of several searches one after the other. Only those added here
    // are sorted; what the caller already had stays in front.
    std::ranges::stable_sort(std::span(matches).subspan(had), {}, &qvTextMatch::first);
  }

  void FindAcross(const Reading& next, const Wanted& wanted, bool case_sensitive,
                  std::vector<qvTextMatch>& matches) const {
    // Adds two matches for each find, first the part on this page, then the part on the next. The
    // public FindAcross tells their pages apart by this alternation.
    for (const auto& [here, there] :
         columns_->FindAcross(*next.columns_, wanted.shown, case_sensitive)) {
      matches.push_back(Describe({here}));
      matches.push_back(next.Describe({there}));
    }
  }

  std::u16string Quote(const Wanted& wanted, bool case_sensitive) const {
    // Only the first find is quoted. Chinese and Japanese signs get a second chance across blanks
    // that may part words, which Find doesn't offer because it would be less certain.
    std::vector<Ranges> found = FindRanges(wanted, case_sensitive);
    if (found.empty()) {
      for (const auto& range : qvFindAcrossBlanks(text_, wanted.shown))
        found.push_back({range});
    }
    if (found.empty()) return {};
    // The parts of a match may come in another order than that of the page's text; the quote shows
    // them in the latter.
    std::ranges::sort(found.front());
    std::u16string quote;
    for (const auto& [first, end] : found.front())
      quote += (quote.empty() ? u"" : u" ") + ReadLines(qvQuoteSearchText(text_, first, end));
    return quote;
  }

 private:
  using Ranges = qvColumnText::Ranges;
  // What one call has shown.
  struct Run {
    qvRef<qvPDFFont> font;
    // Taken from the matrix of the text, so that scaling by the page counts as well.
    float size;  // points
    // Null where the drawing owner is no qvPDFObject.
    qvWeak<qvPDFObject> object;
    qvWeak<qvPDFObject> outer_object;
  };
  // So small that nobody sees it. Its glyphs stand at one point, among others perhaps, so it is
  // read behind them, and as one.
  struct TinyText {
    // Copies of codes and places, because the text is read only after the drawing is over.
    Run run;
    std::vector<IqvLineFont::Code> codes;
    std::vector<qvPointF> places;
    qvPointF end;
    qvMatrix em_to_page;
  };
  // What was drawn for a glyph that is read.
  struct Source {
    // Normally both are the run that drew the glyph. For glyphs under an ActualText they span from
    // the first one it stands for to the last.
    std::uint32_t first_run;
    std::uint32_t last_run;
    std::uint32_t first_stood_for;  // none where the glyph stands for itself
    std::uint32_t end_stood_for;
  };
  // The units of the text that a glyph stands for, or several glyphs together.
  struct Piece {
    // Ends are one behind the last, in text_ and in places_ alike. Pieces are in the order of
    // their units, which the binary searches below need, and each has at least one place.
    std::uint32_t first_unit;
    std::uint32_t end_unit;
    std::uint32_t first_place;
    std::uint32_t end_place;
    // The first run of the piece; it gives the font and the objects for all its characters.
    std::uint32_t run;
    // Runs too, but they never step back from piece to piece, as the letters of a word may.
    std::uint32_t first_position;
    // For pieces drawn by runs 5, 3 and 6 the positions are 5, 5 and 6, so Describe can search
    // them by halves.
    std::uint32_t last_position;
    bool is_in_typed_line;  // which was told, because it isn't seen that it begins at the right
  };

  // ---- While the page is drawn ----
  bool ExportObject(IqvDrawingOwner& owner) override {
    // Remembered for the runs that follow. The outer object changes only when there is no owner
    // around this one, so text in nested objects keeps the outermost.
    object_ = dynamic_cast<qvPDFObject*>(&owner);
    if (!GetOwner()) outer_object_ = object_;
    return false;
  }
  bool TakeText(const qvContentText& text) override {
    // The length of the em's upright side holds for turned text as well. 240 twips give 12 points.
    const auto size =
        qvTwipsToPoints(static_cast<float>(std::hypot(text.em_to_page.c, text.em_to_page.d)));
    Run run{qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&text.font)), size, object_, outer_object_};
    // Put aside only where points are wanted, and not within an ActualText, whose words already
    // say what the glyphs mean. Texts without codes stay out, since ReadTinyTexts looks at the
    // first place of each.
    if (takes_points && !is_in_actual_text_ && !text.codes.empty() && qvIsTooSmallToSee(text)) {
      tiny_texts_.push_back({std::move(run),
                             {text.codes.begin(), text.codes.end()},
                             {text.places.begin(), text.places.end()},
                             text.end,
                             text.em_to_page});
      return true;
    }
    // Must come before the base class takes the text: OnStoodFor and OnTaken use the last entry of
    // runs_ as the current run.
    runs_.push_back(std::move(run));
    has_unseen_text_ |= State().text_render_mode == TextRenderMode::Invisible;
    return qvTextTarget::TakeText(text);
  }
  // Pictures are only measured, by the part of them on the paper; their pixels aren't needed for
  // reading.
  bool NeedsImage(const qvRectF& box) override {
    const qvRectF on_paper = box.Intersected(paper_);
    if (!on_paper.IsEmpty()) area_of_pictures_ += on_paper.Width() * on_paper.Height();
    return false;
  }
  void BeginActualText(std::u16string_view text) override {
    // Set even when the words are ignored. The constructor of qvSearchablePage asks the first
    // reading for it, to decide on a second.
    has_actual_text_ = true;
    if (actual_texts_ == ActualTexts::Ignored) return;
    is_in_actual_text_ = true;
    qvTextTarget::BeginActualText(text);
  }
  void EndActualText() override {
    is_in_actual_text_ = false;
    qvTextTarget::EndActualText();
    // Cleared last, so that an OnTaken during the call above still finds the first place and run.
    // Left set, it would tie the next glyph to places of this text.
    stood_for_.reset();
  }
  void OnStoodFor(const Place& place, const qvPDFFont&, std::uint32_t) override {
    // Counted before the place is added, so this is the index of that first place. Later glyphs of
    // the same text leave it alone.
    if (!stood_for_) stood_for_ = {Count(places_stood_for_), Count(runs_) - 1};
    places_stood_for_.push_back(place);
  }
  void OnTaken() override {
    const std::uint32_t run = Count(runs_) - 1, end = Count(places_stood_for_);
    // Without an ActualText the range of places is empty: with 10 places so far, both ends are 10.
    // If the text stands for places 7 to 9 drawn by runs 3 and 4, the entry is 3, 4, 7, 10.
    const auto [first, first_run] = stood_for_.value_or(std::pair(end, run));
    sources_.push_back({first_run, run, first, end});
  }
  void OnAdded(const Place& place, std::size_t glyph) override;
  void OnJoined(std::span<const std::size_t> blanks) override;

  void ReadTinyTexts();
  void ReadAsOne(std::span<const TinyText> texts);

  template <class List>
  static std::uint32_t Count(const List& list) {
    return static_cast<std::uint32_t>(list.size());
  }

  // Those between words that are as wide as between columns that stand close to each other.
  enum class Gaps { PartLines, AreBlanks };
  std::vector<qvColumnLine> FindLines(Gaps gaps) const;
  std::vector<Ranges> FindRanges(const Wanted& wanted, bool case_sensitive) const;
  bool GoesOnInText(const Ranges& ranges) const;
  void FindTightWords(std::u16string_view wanted, bool case_sensitive,
                      std::vector<Ranges>& found) const;
  bool MayPartWords(std::size_t unit) const;
  bool IsInLineFromRight(std::size_t unit) const;
  qvTextMatch Describe(const Ranges& ranges) const;
  void AddBoxes(qvTextMatch& match, const Piece& piece, const Place*& last) const;
  void AddCharacters(qvTextMatch& match, const Piece& piece, std::size_t first,
                     std::size_t end) const;

  Extent extent_;
  ActualTexts actual_texts_;
  bool has_actual_text_ = false;
  bool has_unseen_text_ = false;
  float area_of_pictures_ = 0;  // scans may be cut into strips
  bool is_in_actual_text_ = false;
  std::vector<TinyText> tiny_texts_;
  qvRectF paper_;
  std::u16string text_;
  std::vector<Piece> pieces_;
  std::vector<Place> places_;
  std::vector<Run> runs_;
  std::vector<Source> sources_;
  std::vector<Place> places_stood_for_;
  std::optional<qvColumnText> columns_;
  std::optional<qvColumnText> turned_lines_;  // where words are read from the right

  // How many units of the base class's text OnAdded has carried over to text_.
  std::size_t taken_ = 0;  // of the collected text
  // The last of those units as it was then. If it differs later, the base class has replaced it.
  char16_t last_taken_ = 0;
  // Each in the text as it is drawn, and in this one.
  std::vector<std::pair<std::size_t, std::size_t>> blanks_;
  qvWeak<qvPDFObject> object_;
  qvWeak<qvPDFObject> outer_object_;
  std::optional<std::pair<std::uint32_t, std::uint32_t>> stood_for_;  // its first place and run
};

// A word may be set in several pieces.
void qvSearchablePage::Reading::ReadTinyTexts() {
  const std::vector<TinyText> texts = std::exchange(tiny_texts_, {});
  const auto stands_apart = [](const TinyText& text, const TinyText& next) {
    constexpr float nearest = 1;  // twip
    const qvPointF start = next.places.front();
    return std::hypot(start.x - text.end.x, start.y - text.end.y) > nearest;
  };
  for (auto first = texts.begin(); first != texts.end();) {
    // Finds the last text before a gap of more than a twip. For A and B side by side and C
    // elsewhere it returns B, and one step further makes the range A and B.
    auto end = std::adjacent_find(first, texts.end(), stands_apart);
    if (end != texts.end()) ++end;
    ReadAsOne({first, end});
    first = end;
  }
}

void qvSearchablePage::Reading::ReadAsOne(std::span<const TinyText> texts) {
  std::u16string words;
  for (const TinyText& text : texts) {
    for (const IqvLineFont::Code& code : text.codes)
      words += qvTextOfCode(*text.run.font, code.code);
  }
  // Calls the base class directly: the page has no ActualText of its own here, so has_actual_text_
  // must stay as it is, and the words count even when others are ignored.
  qvTextTarget::BeginActualText(words);
  for (const TinyText& text : texts) {
    runs_.push_back(text.run);
    // The own TakeText would put the text aside again, so its run is added by hand above and the
    // base class takes the rest.
    qvTextTarget::TakeText({*text.run.font, text.codes, text.places, text.end, text.em_to_page});
  }
  EndActualText();
}

// Carries over what the base class has added for one glyph, and ties it to the places drawn for
// it. A blank in front of the glyph's own text is added first, so that it belongs to no piece of
// its own.
void qvSearchablePage::Reading::OnAdded(const Place& place, std::size_t glyph) {
  const std::u16string_view all = GetText();
  // A letter has taken the place of the accent that was set before it.
  if (taken_ > 0 && all[taken_ - 1] != last_taken_) {
    // Takes the accent back from both counts. The composed letter then comes with the new units,
    // and joins the accent's piece below because its first unit lies before that piece's end.
    --taken_;
    text_.pop_back();
  }
  std::u16string_view added = all.substr(std::exchange(taken_, all.size()));
  last_taken_ = all.back();
  // A single white unit is the text of the glyph itself; only one with more behind it parts this
  // glyph from the one before.
  if (added.size() > 1 && IsSpace(added.front())) {
    const std::size_t blank = text_.size();
    if (added.front() == u'\n')
      qvAppendSearchBreak(text_, qvSearchBreak::Line);
    else if (!places_.empty() && IsInOtherColumn(places_.back(), place))
      qvAppendSearchBreak(text_, qvSearchBreak::Column);
    else
      qvAppendSearchText(text_, u" ");
    // Noted for OnJoined, with its place in both texts, and only if text_ has grown: a blank
    // behind another one adds nothing. This has to happen before the blank is cut off below, or
    // the first number would be one too high.
    if (added.front() == u' ' && text_.size() > blank)
      blanks_.emplace_back(all.size() - added.size(), blank);
    added.remove_prefix(1);
  }
  // The glyph's number is its index in sources_, which OnTaken fills in the same order.
  const Source& source = sources_[glyph];
  const bool stands_for_others = source.first_stood_for < source.end_stood_for;
  const std::uint32_t first_place = Count(places_);
  if (!stands_for_others) places_.push_back(place);
  for (std::uint32_t i = source.first_stood_for; i < source.end_stood_for; ++i)
    places_.push_back(places_stood_for_[i]);
  const std::uint32_t first_unit = Count(text_);
  // The glyph that begins a word may stand for words of another direction before it, too.
  const std::size_t last_word = stands_for_others ? 0 : added.rfind(u' ') + 1;
  qvAppendSearchText(text_, added.substr(0, last_word));
  qvAppendSearchText(text_, added.substr(last_word));
  // An accent belongs to its letter.
  if (!pieces_.empty() && (first_unit == Count(text_) || first_unit < pieces_.back().end_unit)) {
    // Reached when the glyph has added no unit, or has replaced one. Its place still goes to the
    // piece before, so that the boxes of a match cover it.
    pieces_.back().end_unit = Count(text_);
    pieces_.back().end_place = Count(places_);
    return;
  }
  const std::uint32_t least = pieces_.empty() ? 0 : pieces_.back().last_position;
  pieces_.push_back({first_unit, Count(text_), first_place, Count(places_), source.first_run,
                     std::max(least, source.first_run), std::max(least, source.last_run),
                     IsInTypedLine(glyph)});
}

// Takes out of text_ those blanks that the base class has found not to part words. The numbers it
// gets count in the drawn text and must be sorted; blanks_ translates them.
void qvSearchablePage::Reading::OnJoined(std::span<const std::size_t> blanks) {
  std::vector<std::size_t> own;
  for (const auto& [drawn, place] : blanks_) {
    if (std::ranges::binary_search(blanks, drawn)) own.push_back(place);
  }
  EraseAt(text_, own);
  const auto move = [&](std::uint32_t& unit) {
    // Each unit moves back by the number of erased ones before it. With 4 and 9 erased, unit 10
    // becomes 8, while unit 4 stays.
    unit -= static_cast<std::uint32_t>(std::ranges::lower_bound(own, unit) - own.begin());
  };
  for (Piece& piece : pieces_) {
    move(piece.first_unit);
    move(piece.end_unit);
  }
}

// A hyphen ends its line even where the next column is near, and so do Chinese signs, which have no
// blanks between them.
std::vector<qvColumnLine> qvSearchablePage::Reading::FindLines(Gaps gaps) const {
  constexpr float widest_blank = 1, widest_room = 0.6f;  // ems
  std::vector<qvColumnLine> lines;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    const Place& first = places_[piece.first_place];
    // Wraps around if the piece begins at unit 0; the condition below keeps it from being used
    // then.
    const std::size_t blank = piece.first_unit - 1;
    if (i > 0 && piece.first_unit > 0 && IsSpace(text_[blank])) {
      const char16_t last = blank > 0 ? text_[blank - 1] : u' ';
      const bool are_signs = qvIsIdeograph(last) && qvIsIdeograph(text_[piece.first_unit]);
      // With an em of 200, a gap of 130 ends a line between two Chinese signs, while Latin words
      // need more than 200, and then only part the line without ending it in its column.
      const bool is_break =
          qvIsHyphen(last) || text_[blank] != u' ' ||
          (are_signs && IsFurtherThan(widest_room, lines.back().last_glyph, first));
      const bool is_gap =
          gaps == Gaps::PartLines && IsFurtherThan(widest_blank, lines.back().last_glyph, first);
      if (is_break || is_gap) {
        // Tells a true end of the line from a mere wide gap, which may also lie between words of
        // one line.
        lines.back().ends_in_column = is_break;
        lines.push_back({piece.first_unit, 0, first, first});
      }
    }
    // Makes the first line, so that lines.back() exists for every later piece. The end of 0 is
    // replaced right below.
    if (lines.empty()) lines.push_back({piece.first_unit, 0, first, first});
    lines.back().end_unit = piece.end_unit;
    lines.back().last_glyph = places_[piece.end_place - 1];
  }
  if (!lines.empty()) lines.back().ends_in_column = true;
  return lines;
}

// Collects the finds of several searches, in no common order. The columns come first, which also
// decides what Quote shows.
std::vector<qvSearchablePage::Reading::Ranges> qvSearchablePage::Reading::FindRanges(
    const Wanted& wanted, bool case_sensitive) const {
  const auto find = [&](std::u16string_view shown) {
    std::vector<Ranges> found;
    for (const auto& [first, end] : qvFindInSearchText(text_, shown, case_sensitive)) {
      // A find longer than the wanted text has something between its letters: "abc" found as "a b
      // c" takes 5 units instead of 3. Such a one is dropped if its letters stand in a row of
      // cells.
      const bool is_set_apart = end - first > shown.size();
      if (!is_set_apart || !columns_->IsRowOfCells(first, end)) found.push_back({{first, end}});
    }
    FindTightWords(shown, case_sensitive, found);
    std::erase_if(found, [&](const Ranges& ranges) { return !GoesOnInText(ranges); });
    return found;
  };
  std::vector<Ranges> found = columns_->Find(wanted.shown, case_sensitive);
  std::ranges::move(find(wanted.shown), std::back_inserter(found));
  // Without any sign that is read from the right there is nothing to turn, and the shown form is
  // enough.
  if (!turned_lines_) return found;
  std::ranges::move(turned_lines_->FindInTurnedLines(wanted.typed, case_sensitive),
                    std::back_inserter(found));
  const auto find_in_lines = [&](std::u16string_view shown, bool are_from_right) {
    if (shown.empty()) return;
    // Each of these forms holds for one direction only, so finds in lines of the other direction
    // are dropped.
    std::ranges::copy_if(find(shown), std::back_inserter(found), [&](const Ranges& ranges) {
      return IsInLineFromRight(ranges.front().first) == are_from_right;
    });
  };
  find_in_lines(wanted.shown_from_right, true);
  find_in_lines(wanted.shown_from_left, false);
  return found;
}

// Where lines are read from the right, what ends one of them and begins the next is far apart.
bool qvSearchablePage::Reading::GoesOnInText(const Ranges& ranges) const {
  const auto [first, end] = ranges.front();
  const auto is_break = [&](std::size_t at) { return IsSpace(text_[at]) && text_[at] != u' '; };
  const auto is_parted = [&](std::size_t at) { return text_[at] == char16_t(qvSearchBreak::Line); };
  std::size_t start = first, stop = end;
  // A find within one line always goes on, and so does any on a page without signs read from the
  // right.
  if (!turned_lines_ || std::ranges::none_of(std::views::iota(first, end), is_parted)) return true;
  // Widens the find to the whole lines it touches, up to the nearest line or column break. One
  // such sign anywhere in them rejects it.
  while (start > 0 && !is_break(start - 1))
    --start;
  while (stop < text_.size() && !is_break(stop))
    ++stop;
  return std::none_of(text_.begin() + std::ptrdiff_t(start), text_.begin() + std::ptrdiff_t(stop),
                      qvIsRightToLeft);
}

// Words may be set so close to each other that the text has them as one.
void qvSearchablePage::Reading::FindTightWords(std::u16string_view wanted, bool case_sensitive,
                                               std::vector<Ranges>& found) const {
  // Only a wanted text with a blank can have words that stand too close.
  std::u16string letters(wanted);
  std::erase(letters, u' ');
  if (letters.size() == wanted.size()) return;
  const auto find = [&](std::size_t from) {
    return case_sensitive ? text_.find(letters[0], from)
                          : FindIgnoringCase(text_, {letters.data(), 1}, from);
  };
  // Starts at the first letter, because the search below looks for that letter and a blank before
  // it would not match.
  const std::u16string_view words = wanted.substr(wanted.find(letters[0]));
  for (std::size_t first = find(0); first != text_.npos; first = find(first + 1)) {
    std::size_t unit = first;
    bool has_tight_words = false;
    const bool is_there = std::ranges::all_of(words, [&](char16_t c) {
      // A blank that the page lacks is accepted without a step in the page's text, if there is
      // room for it. "to be" matches "tobe" this way: the blank is tested before the "b", and the
      // find has 4 units.
      if (c == u' ' && unit < text_.size() && !IsSpace(text_[unit]))
        return has_tight_words = MayPartWords(unit);
      const bool is_same =
          unit < text_.size() && (c == u' '        ? IsSpace(text_[unit])
                                  : case_sensitive ? text_[unit] == c
                                                   : ToLower(text_[unit]) == ToLower(c));
      ++unit;
      return is_same;
    });
    // Without a tight place the plain search has found it already.
    if (is_there && has_tight_words) found.push_back({{first, unit}});
  }
}

// Is there more room before it than between the letters of a word?
bool qvSearchablePage::Reading::MayPartWords(std::size_t unit) const {
  constexpr float least_room = 0.1f;  // ems
  // The room is known only where a piece begins. Between letters of one ligature the answer is no,
  // and also before the first piece. With an em of 200, the gap must exceed 20 twips.
  const auto piece = std::ranges::lower_bound(pieces_, unit, {}, &Piece::first_unit);
  return piece != pieces_.end() && piece != pieces_.begin() && piece->first_unit == unit &&
         IsFurtherThan(least_room, places_[piece[-1].end_place - 1], places_[piece->first_place]);
}

bool qvSearchablePage::Reading::IsInLineFromRight(std::size_t unit) const {
  const auto line_end = static_cast<char16_t>(qvSearchBreak::Line);
  // Unit 0 needs its own case: one less would wrap around, and rfind would search the whole text.
  // Where no line end comes before, npos plus 1 gives 0.
  const std::size_t start = unit == 0 ? 0 : text_.rfind(line_end, unit - 1) + 1;
  const std::size_t end = std::min(text_.find(line_end, unit), text_.size());
  const auto piece = std::ranges::lower_bound(pieces_, unit, {}, &Piece::first_unit);
  // What was told about the line counts more than what its signs suggest.
  if (piece != pieces_.end() && piece->is_in_typed_line) return true;
  return qvIsShownFromRight(std::u16string_view(text_).substr(start, end - start));
}

// Turns ranges of units into boxes, characters and a position in the drawing. The boxes follow the
// order of the ranges, which need not be that of the text.
qvTextMatch qvSearchablePage::Reading::Describe(const Ranges& ranges) const {
  qvTextMatch match;
  const auto position = [&](std::uint32_t run, std::size_t unit) {
    // The offset counts from the first piece that reaches this run. If that one begins at unit 40,
    // unit 43 gets an offset of 3, so matches within one run still sort by their place.
    const auto begins = std::ranges::lower_bound(pieces_, run, {}, &Piece::last_position);
    return qvTextMatch::Position(run, static_cast<std::uint32_t>(unit) - begins->first_unit);
  };
  // Others may begin between its lines, so it stands where the first of them was drawn.
  const auto& place_in_text = *std::ranges::min_element(ranges);
  const Place* last = nullptr;
  for (const auto& range : ranges) {
    // Told by its address, so the loop must take the ranges by reference.
    bool is_first = &range == &place_in_text;
    // Begins with the first piece that ends behind the start of the range, which may have begun
    // before it.
    for (auto piece = std::ranges::upper_bound(pieces_, range.first, {}, &Piece::end_unit);
         piece != pieces_.end() && piece->first_unit < range.second; ++piece) {
      const std::size_t from = std::max<std::size_t>(range.first, piece->first_unit);
      const std::size_t to = std::min<std::size_t>(range.second, piece->end_unit);
      if (std::exchange(is_first, false)) match.first = position(piece->first_position, from);
      if (&range == &place_in_text) match.last = position(piece->last_position, to - 1);
      // Turns false once the match takes only some letters of a ligature, or some words of an
      // ActualText. Find then doesn't trust the boxes to be just those of the match.
      match.takes_whole_glyphs &= from == piece->first_unit && to == piece->end_unit;
      const bool begins_range = from == range.first && piece != pieces_.begin();
      // Must come before LeaveOutSign, which trims the box that the piece has just been put into.
      AddBoxes(match, *piece, last);
      AddCharacters(match, *piece, from, to);
      if (begins_range)
        LeaveOutSign(places_[piece[-1].end_place - 1], places_[piece->first_place],
                     match.rects.back());
      if (to == range.second && piece + 1 != pieces_.end())
        LeaveOutSign(places_[piece[1].first_place], places_[piece->end_place - 1],
                     match.rects.back());
    }
  }
  return match;
}

void qvSearchablePage::Reading::AddBoxes(qvTextMatch& match, const Piece& piece,
                                         const Place*& last) const {
  // Takes every glyph of the piece, even if the match has only some of its letters.
  for (std::uint32_t i = piece.first_place; i < piece.end_place; ++i) {
    const Place& place = places_[i];
    // Signs without a width are part of it too.
    const qvRectF box = place.GetBox().Inflated(0.01f, 0.01f);
    // Only a search of everything gives slanted glyphs, and those behind a large initial, a box
    // each; in the other extents the boxes join along the line.
    const bool has_own_box =
        extent_ == Extent::Everything && (IsSlanted(place) || (last && IsMuchLarger(*last, place)));
    // The first glyph always opens a box, so there is one to widen below. The last glyph is
    // carried over from piece to piece, and from range to range.
    if (!last || has_own_box || !IsOnSameLine(*last, place) || IsInOtherColumn(*last, place))
      match.rects.emplace_back();
    match.rects.back() = match.rects.back().United(box);
    last = &place;
  }
}

void qvSearchablePage::Reading::AddCharacters(qvTextMatch& match, const Piece& piece,
                                              std::size_t first, std::size_t end) const {
  const Run& run = runs_[piece.run];
  if (!match.font) match.font = run.font->AtSize(run.size);
  const auto units = static_cast<float>(piece.end_unit - piece.first_unit);
  for (std::size_t unit = first; unit < end; ++unit) {
    // Shares the width evenly among the units. The three letters of a ligature lie at 1/6, 1/2 and
    // 5/6 of its first glyph.
    const float along = (static_cast<float>(unit - piece.first_unit) + 0.5f) / units;
    match.characters.push_back(
        {text_[unit], places_[piece.first_place].GetMiddle(along), run.object, run.outer_object});
  }
}

qvSearchablePage::qvSearchablePage(qvReportDoc& document, std::size_t page, Extent extent)
    : page_(page),
      as_meant_(std::make_unique<Reading>(document, page, extent, Reading::ActualTexts::Count)) {
  // Without an ActualText a second reading would give the same, so as_shown_ stays null and has to
  // be tested before use.
  if (as_meant_->HasActualText())
    as_shown_ = std::make_unique<Reading>(document, page, extent, Reading::ActualTexts::Ignored);
}

// Defined here, where Reading is complete, because unique_ptr needs that to delete it.
qvSearchablePage::~qvSearchablePage() = default;

bool qvSearchablePage::IsPictureOfText() const {
  return as_meant_->IsPictureOfText();
}

bool qvSearchablePage::HasUnreadWords(qvReportDoc& document) const {
  if (!as_meant_->IsRecognisedScan()) return false;
  // 1440 twips are an inch, so a box that begins 2880 twips from the edge of the paper begins at
  // pixel 200.
  constexpr double dots_per_inch = 100, pixels_per_twip = dots_per_inch / 1440;
  const qvRectF& paper = as_meant_->GetPaper();
  const std::unique_ptr<qvCanvas> picture = document.RenderPageToImage(
      page_, {.area = paper, .dots_per_inch = dots_per_inch, .annotations = false});
  // Without a picture nothing can be compared, so the page counts as having unread words.
  if (!picture) return true;
  std::vector<qvRect> words;
  for (const qvRectF& box : as_meant_->GetGlyphBoxes()) {
    const auto pixel = [](float twips) { return qvRounded(twips * pixels_per_twip); };
    words.push_back({pixel(box.left - paper.left), pixel(box.top - paper.top),
                     pixel(box.right - paper.left), pixel(box.bottom - paper.top)});
  }
  return qvHasUnreadLines(*picture, words);
}

std::vector<qvTextMatch> qvSearchablePage::FindAcross(const qvSearchablePage& next,
                                                      std::u16string_view text,
                                                      bool case_sensitive) const {
  const Wanted wanted(text);
  std::vector<qvTextMatch> matches;
  if (!wanted.IsEmpty()) as_meant_->FindAcross(*next.as_meant_, wanted, case_sensitive, matches);
  // Even entries are the parts on this page, odd ones those on the next, in the order in which
  // Reading adds them.
  for (std::size_t i = 0; i < matches.size(); ++i)
    matches[i].page = i % 2 == 0 ? page_ : next.page_;
  return matches;
}

std::u16string qvSearchablePage::Quote(std::u16string_view text, bool case_sensitive) const {
  const Wanted wanted(text);
  if (wanted.IsEmpty()) return {};
  std::u16string quote = as_meant_->Quote(wanted, case_sensitive);
  // What the glyphs spell is quoted only where the meant text doesn't have it.
  if (quote.empty() && as_shown_) quote = as_shown_->Quote(wanted, case_sensitive);
  return quote;
}

// Searches both readings, and where they overlap keeps the match of the glyphs. What only an
// ActualText says is kept from the first reading.
std::vector<qvTextMatch> qvSearchablePage::Find(std::u16string_view text,
                                                bool case_sensitive) const {
  const Wanted wanted(text);
  if (wanted.IsEmpty()) return {};
  std::vector<qvTextMatch> matches;
  as_meant_->Find(wanted, case_sensitive, page_, matches);

  // Where the glyphs spell it too, they say more exactly where it stands.
  std::vector<qvTextMatch> shown;
  if (as_shown_) as_shown_->Find(wanted, case_sensitive, page_, shown);
  std::erase_if(matches, [&](const qvTextMatch& meant) {
    const auto runs_of = [](const qvTextMatch& match) { return match.last.first; };
    // Finds the first match of the glyphs that ends at or behind the beginning of this one. With
    // runs 4 to 6 here, one in run 5 replaces it, while one in run 7 leaves it in place.
    const auto spelt = std::ranges::lower_bound(shown, meant.first.first, {}, runs_of);
    if (spelt == shown.end() || spelt->first.first > meant.last.first) return false;
    if (meant.takes_whole_glyphs) TakeSilentGlyphs(meant, {spelt, shown.end()});
    return true;
  });
  std::ranges::move(shown, std::back_inserter(matches));
  // The order must be right before the copies are joined, because the first match of each place
  // becomes the one that has the others as copies.
  std::ranges::stable_sort(matches, {}, &qvTextMatch::first);
  JoinOverprinted(matches);
  return matches;
}
