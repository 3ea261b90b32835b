/*
 * Finds the labels of list items, takes them out of the text and writes the lists they form.
 * DetectListLabel only proposes a label on a run; ConfirmParagraphLabel decides once the paragraph
 * exists and moves the marker there. Text read from the right goes through TakeLabelsAtTheRight
 * and GiveToParagraphs, pictures through MarkItemsWithPictures and DetectPictureBullet.
 * RegisterLists then gives each marker the id of a list or dissolves it into text again, and
 * WriteNumberingPart writes all lists at the end. Counters of expected and last values carry over
 * from page to page.
 */
#include "export/docx/structure/lists.h"

#include <algorithm>

#include "export/docx/device/docx_dc.h"
#include "export/docx/device/graphics.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/vml.h"
#include "export/docx/structure/list_label.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/typed_order.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

// In the order of DocxListKind.
constexpr std::string_view kNumberFormats[] = {
    "", "decimal", "upperLetter", "lowerLetter", "upperRoman", "lowerRoman", "bullet", "bullet"};

bool IsNumbered(DocxListKind kind) {
  return kind != DocxListKind::Bullet && kind != DocxListKind::Picture;
}

// Dashes, numbers and other signs also begin lines in the middle of a sentence.
bool IsSureBullet(std::u16string_view label) {
  return label.size() == 1 &&
         label.find_first_of(u"\u2022\u2023\u2043\u25CF\u25E6\uF0A7\uF0B7") == 0;
}

// As in "— Interval —", which is no item.
bool EndsLikeLabel(const zwDocxTextWriter& label, const zwDocxTextWriter& text) {
  return zwDocxIsDashChar(label.text[0]) && text.text.ends_with(label.text);
}

// Of a name.
bool IsInitial(const zwDocxBulletWriter& marker) {
  // "B." and "V." can be initials; "(b)" and "2." can't.
  return IsNumbered(marker.kind) && marker.kind != DocxListKind::Decimal && marker.prefix.empty() &&
         marker.label.size() == 1 && marker.suffix == u".";
}

// The next piece of the run's line that lies between these places, both on one side of it.
zwDocxTextWriter* FindBeside(const zwDocxTextWriter& run, int from, int to) {
  return run.layout->runs.FindFirst(
      {from, run.bounds.top, to, run.bounds.bottom}, [&](const zwDocxTextWriter& other) {
        // Runs that were merged into others are detached but still on the page, so they are passed
        // over.
        return &other != &run && !other.detached && other.rotation == 0 &&
               other.IsSameBaseline(run) &&
               (other.bounds.CenterX() < run.bounds.CenterX()) == (from < run.bounds.left);
      });
}

// The item begins with whatever comes first from the left.
void BeginItemOfLine(zwDocxTextWriter* text) {
  // Steps to the left as long as another piece lies within four blanks, and marks the last one
  // reached. Each step finds a piece whose middle lies farther left, so the loop ends.
  while (zwDocxTextWriter* const next =
             FindBeside(*text, text->bounds.left - 4 * text->metrics.blank, text->bounds.left))
    text = next;
  text->follows_picture = true;
}

qvRect RectOfBox(const DocxBox& box) {
  return {box.left, box.top, box.right, box.bottom};
}

// A gap of less than two blanks means that the run goes on with the text before it, where a number
// or dash is no label.
bool ContinuesLine(const zwDocxTextWriter& run, const zwDocxTextWriter* previous) {
  return previous && previous != &run && run.IsSameBaseline(*previous) &&
         run.bounds.left - previous->bounds.right < 2 * run.metrics.blank;
}

// By their sizes and the room between them, on either side of the text.
bool CanBeBulletOf(const zwDocxElementWriter& picture, const zwDocxElementWriter& text, int blank,
                   int line_height) {
  // The difference for the wrong side is negative, so the larger one is the real gap. A picture
  // from 100 to 150 and text from 200 to 600 give 50 and -500, so 50; with a blank of 20 that lies
  // between 20 and 100. Where both overlap, both are negative and the test fails.
  const int gap =
      std::max(text.bounds.left - picture.bounds.right, picture.bounds.left - text.bounds.right);
  return gap > blank && gap < 5 * blank && picture.Width() < 4 * blank &&
         picture.Height() < line_height;
}

bool CanBeItemOf(const zwDocxParagraph& paragraph, const zwDocxShapesGroupWriter& bullet) {
  if (paragraph.HasMarker() || paragraph.tocEntry || paragraph.rotation != 0 ||
      !CanBeBulletOf(bullet, paragraph, paragraph.averageSpaceWidth, paragraph.linePitch) ||
      !bullet.bounds.MeetsVertically(paragraph.FirstRun().bounds))
    return false;
  const zwDocxPageLayout& page = *paragraph.layout;
  const zwDocxTextWriter& first = paragraph.FirstRun();
  const auto shares_line = [&](const zwDocxParagraph& other) {
    return &other != &paragraph && other.FirstRun().IsSameBaseline(first);
  };
  // Outside of columns, another paragraph that begins on the same line hints at a row of separate
  // texts and not at an item.
  if (!paragraph.IsInColumns() &&
      page.paragraphs.Any(DocxBox::Band(first.bounds.top, first.bounds.bottom), shares_line))
    return false;
  // A single run of less than four characters is too little to go by, unless MarkItemsWithPictures
  // has already chosen the shape or the paragraph is the last of the page.
  return paragraph.runs.size() > 1 || first.text.size() >= 4 || bullet.shapes[0]->is_bullet ||
         &paragraph == page.paragraphs.back();
}

// Readers make it about as high as the letters of its item, and stand it on their line: so it has
// that height here. Null when the shapes can't be drawn again.
std::shared_ptr<const DocxShapeLook> MakeBulletPicture(const zwDocxShapesGroupWriter& group,
                                                       const zwDocxTextWriter& item) {
  // A single picture is used as it is; only drawn shapes are rendered below.
  if (group.shapes.size() == 1 && group.shapes[0]->IsPicture())
    return std::make_shared<DocxShapeLook>(*group.shapes[0]);
  constexpr float thinnest = 10;
  constexpr int largest = 1000;
  zwDocxGraphics::Drawings drawings;
  qvRectF area;
  for (const zwDocxShapeWriter* const shape : group.shapes) {
    // One shape without a drawing, or one too large for a bullet, is enough to give up the whole
    // group.
    if (!shape->drawing || std::max(shape->Width(), shape->Height()) > largest) return nullptr;
    drawings.push_back(shape->drawing);
    // A sharp corner could reach much farther, but a picture with empty edges needs a wider indent.
    const float edge = std::max(shape->drawing->pen.GetWidth(), thinnest);
    // Grows the area by what the shape really covers, but no farther from its box than the width
    // of its pen, or 10 for a thinner one.
    area = area.United(
        shape->drawing->Reach().Intersected(shape->drawing->Box().Inflated(edge, edge)));
  }
  const double unit = group.layout->unit;
  // The area is widened, never narrowed, to reach from the baseline up over the letters. With a
  // baseline of 1000 and a font size of 10, the top is at most 840. The division by the unit turns
  // layout places into those of the drawings.
  area.top = std::min(area.top, static_cast<float>((item.baseline - 16 * item.fontSize) / unit));
  area.bottom = std::max(area.bottom, static_cast<float>(item.baseline / unit));
  const auto picture = group.layout->package.Device().Graphics().Render(drawings, area);
  if (!picture) return nullptr;
  auto look = std::make_shared<DocxShapeLook>(*picture);
  // By these, equal bullets know each other, wherever they lie between the pixels.
  look->points = group.shapes[0]->points;
  look->fill_color = group.shapes[0]->fill_color;
  look->line_color = group.shapes[0]->line_color;
  return look;
}

// The room of the line, seen from the left, holds no word of this width.
bool IsFullLine(const zwDocxTextLine& line, int next_word, int blank) {
  const zwDocxPageLayout& page = *line.runs[0]->layout;
  int edge = page.text_area.left;
  for (const int gutter : page.SeparatorsAt(line.bounds.CenterY())) {
    // The nearest separator left of the line bounds its room; without one it is the edge of the
    // text area.
    if (gutter < line.bounds.left) edge = std::max(edge, gutter);
  }
  // A line that begins at 1500, with a blank of 50 and an edge of 1000, has room for a word of
  // 400, as 1050 is left; a word of 500 would reach 950, so the line counts as full.
  return line.bounds.left - blank - next_word < edge;
}

// Below the label at the right of a short item, the text of the page goes on.
void LeaveTextBelowLabel(zwDocxParagraph& item, const zwDocxTextWriter& label) {
  const int blank = item.averageSpaceWidth;
  const auto& lines = item.lines;
  // The first line has the label itself, so the search begins at the second, for a line that
  // reaches below the label. The caller makes sure that there is a first line.
  const auto next = std::find_if(lines.begin() + 1, lines.end(), [&](const auto& line) {
    return line.bounds.right > label.bounds.left;
  });
  // If the line before was full, the text was merely wrapped and still belongs to the item.
  if (next == lines.end() ||
      IsFullLine(*std::prev(next), next->runs.back()->line->first_word, blank))
    return;
  zwDocxParagraph& text = item.layout->Make<zwDocxParagraph>();
  text.drawOrder = next->runs[0]->drawOrder;
  for (auto line = next; line != lines.end(); ++line) {
    for (zwDocxTextWriter* const run : line->runs) {
      // Only the runs of the item change, not its lines, so the loops can go on. The lines are out
      // of date until GiveToParagraphs rebuilds the layout.
      std::erase(item.runs, run);
      run->lineStart = false;
      text.AddRun(*run);
    }
  }
  text.FirstRun().join_reason = "it stands below the label of a short item";
  item.layout->paragraphs.Add(&text);
}

// The line above or below begins with it, too; sentences seldom break before two dashes in turn.
bool IsRepeated(const zwDocxTextWriter& label) {
  const DocxBox& box = label.bounds;
  const int reach = 2 * label.textHeight;
  // Looks two text heights up and down for the same text with nearly the same left edge.
  return label.layout->runs.Any(
      {box.left, box.top - reach, box.right, box.bottom + reach}, [&](const auto& other) {
        return &other != &label && other.text == label.text && !other.IsSameBaseline(label) &&
               zwDocxIsNear(other.bounds.left, box.left, 20);
      });
}

bool IsSameBulletPicture(const DocxShapeLook& a, const DocxShapeLook& b) {
  // Drawn bullets are compared by their points, because each was rendered on its own and has its
  // own image. Only pictures without points are compared by image.
  return a.IsSameGeometry(b, 15) && a.points == b.points &&
         (!a.points.empty() || a.image.id == b.image.id);
}

// "1." is seen as ".1" where lines are read from the right, mostly in two pieces.
void ReadLabelFromRight(zwDocxTextWriter& run) {
  const auto follows_sign = [&](const zwDocxTextWriter& other) {
    return &other != &run && !other.detached && other.IsSameBaseline(run) &&
           zwDocxIsNear(other.bounds.left, run.bounds.right, run.metrics.blank / 2) &&
           std::ranges::all_of(other.text, qvIsAsciiDigit);
  };
  const bool is_sign = run.text == u"." || run.text == u")";
  // An empty run leaves here too: the search gives npos, which isn't 0, so the iterator behind the
  // first character is never formed.
  if (!is_sign && (run.text.find_first_of(u".)") != 0 ||
                   !std::all_of(run.text.begin() + 1, run.text.end(), qvIsAsciiDigit)))
    return;
  if (is_sign) {
    zwDocxTextWriter* const number = run.layout->runs.FindFirst(
        {run.bounds.right, run.bounds.top, run.bounds.right + run.metrics.blank, run.bounds.bottom},
        follows_sign);
    if (!number) return;
    // The sign takes in the number at its right, so "." and "1" become ".1". The number is only
    // marked as detached, since the caller is still going through the runs.
    run.Append(*number, false);
    number->detached = true;
  }
  // The sign moves to the end, so ".1" is read as "1.". Only digits get here, so no label before
  // it is needed to tell letters from Roman numbers.
  if (auto marker = zwDocxReadListLabel(run.text.substr(1) + run.text[0], DocxListKind::None, 0))
    run.marker = std::make_shared<zwDocxBulletWriter>(std::move(*marker));
}

}  // namespace

bool zwDocxBulletWriter::Follows(const zwDocxBulletWriter& other) const {
  return IsNumbered(kind) && value == other.value + 1 && GetForm() == other.GetForm();
}

bool zwDocxBulletWriter::IsEnabled(const zwDocxOptions& options) const {
  return kind == DocxListKind::Bullet    ? options.EnableCharacterBullets
         : kind == DocxListKind::Picture ? options.EnablePictureBullets
                                         : options.EnableNumbering;
}

void zwDocxBulletWriter::WriteNumPr(zwDocxWriter& out) const {
  out.OpenElement(DocxElement::NumberProperties);
  // Each list is written with a single level, so this is 0 everywhere. The id comes from Register,
  // which has to run before.
  out.WriteValue("w:ilvl", 0);
  out.WriteValue("w:numId", list_id);
  out.CloseElement(DocxElement::NumberProperties);
}

// ---- Finding labels ----

std::unique_ptr<zwDocxTextWriter> zwDocxLists::DetectListLabel(zwDocxTextWriter& run,
                                                               const zwDocxTextWriter* previous) {
  // Returns the label as a run of its own when text follows it in the same run. Null means either
  // that there is no label or that the whole run is one; the marker on the run tells which.
  if (run.marker || run.rotation != 0 || run.script != 0 || ContinuesLine(run, previous))
    return nullptr;
  if (run.text.size() == 1 && run.fontWriter->HasBullets()) run.text = u'\u2022';
  std::optional<zwDocxBulletWriter> marker = zwDocxReadListLabel(run.text, last_kind_, last_value_);
  // In a font of signs, what the text spells means nothing: a letter there is a picture. So the
  // result of reading it is replaced by a bullet, and more than one sign is no label.
  if (run.fontWriter->ShowsSigns(run.text)) {
    if (run.text.size() != 1) return nullptr;
    marker.emplace().kind = DocxListKind::Bullet;
    marker->label = run.text;
  }
  if (!marker) return nullptr;
  // A number counts only if it is 1 or is expected next for its form, so a year or a quantity at
  // the start of a line seldom passes. Labels with a prefix that ends with a point, as in "2.3.",
  // are not checked.
  if (IsNumbered(marker->kind) && !marker->prefix.ends_with(u'.')) {
    // Clauses that stand side by side are often drawn in turn.
    constexpr std::size_t most_at_a_time = 3;
    // Each form keeps up to three expected values, the oldest first. Two lists side by side that
    // give 1, 1, 2 leave {2}, then {2, 2}, then {2, 3}, so the second list can still go on with
    // its own 2.
    std::vector<int>& next = next_values_[marker->GetForm()];
    const auto same = std::ranges::find(next, marker->value);
    if (marker->value != 1 && same == next.end()) return nullptr;
    if (same != next.end()) next.erase(same);
    if (next.size() == most_at_a_time) next.erase(next.begin());
    next.push_back(marker->value + 1);
  }

  const std::size_t length = marker->prefix.size() + marker->label.size() + marker->suffix.size();
  std::unique_ptr<zwDocxTextWriter> cut;
  if (length < run.text.size() && !(cut = run.SplitOffFront(length))) return nullptr;
  zwDocxTextWriter& label = cut ? *cut : run;
  // Set only for an accepted label, so that a rejected one doesn't change how the next "i" or "v"
  // is read.
  last_kind_ = marker->kind;
  last_value_ = marker->value;
  marker->run = &label;
  marker->box = RectOfBox(label.bounds);
  label.marker = std::make_shared<zwDocxBulletWriter>(std::move(*marker));
  return cut;
}

bool zwDocxLists::FollowsItem(const zwDocxBulletWriter& marker) const {
  const auto last = last_items_.find(marker.GetForm());
  // Compares with the last confirmed label of this form, not with those merely proposed.
  return last != last_items_.end() && marker.value == last->second + 1;
}

bool zwDocxLists::IsInSequence(const zwDocxTextWriter& label) const {
  constexpr int tolerance = 60;
  const DocxBox& box = label.bounds;
  const auto follows = [&](const zwDocxTextWriter& other) {
    return other.marker && other.marker->Follows(*label.marker) && other.bounds.top > box.top;
  };
  // The first item of a list follows nothing, so a "1." is also borne out by a "2." further down
  // at about the same left edge.
  return FollowsItem(*label.marker) ||
         label.layout->runs.Any(
             {box.left - tolerance, box.bottom, box.right + tolerance, label.layout->PageHeight()},
             follows);
}

void zwDocxLists::ConfirmParagraphLabel(zwDocxParagraph& paragraph) {
  // Judges only a paragraph of a label and one piece of text. In other cases the marker stays on
  // its run.
  if (paragraph.runs.size() != 2 || paragraph.marker || !paragraph.FirstRun().marker) return;
  zwDocxTextWriter& label = paragraph.FirstRun();
  const zwDocxTextWriter& text = paragraph.LastRun();
  const DocxBox gap{label.bounds.right + 1, std::max(label.bounds.top, text.bounds.top),
                    text.bounds.left - 1, std::max(label.bounds.bottom, text.bounds.bottom)};
  // What lies behind the whole line is not between them.
  const auto is_in_gap = [&](const zwDocxShapeWriter& shape) {
    return shape.bounds.Overlaps(gap) && !shape.bounds.Contains(paragraph.bounds.Inflated(-40));
  };
  // A capital with a point right before the text may be the initial of a name. A "B." then needs a
  // confirmed "A." before it, and a "C." below is not enough; an "A." may still be borne out by a
  // "B." below.
  const bool may_be_name = IsInitial(*label.marker) && gap.Width() < 2 * text.metrics.blank;
  // Of people below each other, some have initials that follow each other.
  const bool is_counted =
      may_be_name && label.marker->value != 1 ? FollowsItem(*label.marker) : IsInSequence(label);
  // In a sentence, a blank follows the dash.
  const bool stands_apart = !IsNumbered(label.marker->kind) &&
                            (gap.Width() > 2 * text.metrics.blank || IsRepeated(label));
  // One sign is enough: a plain bullet, distance or repetition for other bullets, a place in a
  // sequence, or text that starts like a sentence. None of them helps a dash that comes again at
  // the end of the text.
  const bool is_sure = (IsSureBullet(label.text) || stands_apart || is_counted ||
                        (text.StartsSentence() && !may_be_name)) &&
                       !EndsLikeLabel(label, text);
  // Something drawn between label and text, such as a rule of a table, shows that the two don't
  // belong together.
  if (paragraph.GetLineCount() != 1 || !is_sure || paragraph.layout->shapes.Any(gap, is_in_gap)) {
    label.marker = nullptr;
    return;
  }
  zwDocxBulletWriter& marker = *label.marker;
  marker.run = &label;
  marker.box = RectOfBox(label.bounds);
  marker.indent = text.bounds.left - label.bounds.left;
  // Noted even when lists of this kind are switched off, so that the labels after it are still
  // judged by their sequence.
  last_items_[marker.GetForm()] = marker.value;
  if (marker.IsEnabled(package_.Options())) {
    // The label leaves the text, as the list will show it, but the marker still points to its run,
    // from which DissolveParagraphLabel can restore it.
    paragraph.marker = std::move(label.marker);
    paragraph.runs.erase(paragraph.runs.begin());
  } else if (zwDocxIsNear(label.baseline, text.baseline, 5)) {
    // A large bullet would make its line higher than the others.
    label.bounds.top = text.bounds.top;
    label.bounds.bottom = text.bounds.bottom;
  }
  // The runs or their bounds have changed, so the lines must be made again.
  paragraph.RebuildLayout();
}

void zwDocxLists::MarkItemsWithPictures(zwDocxPageLayout& page) {
  constexpr int widest = 400, least = 20;
  for (zwDocxShapeWriter* const shape : page.shapes) {
    const DocxBox& box = shape->bounds;
    // Only shapes between 20 and 400 wide, with neither side more than twice the other, come into
    // question.
    if (shape->Width() > widest || shape->Width() < least || shape->Height() > 2 * shape->Width() ||
        shape->Width() > 2 * shape->Height())
      continue;
    // A band without height through the middle of the shape, so it meets only the line beside it.
    const DocxBox beside{box.right, box.CenterY(), box.right + widest, box.CenterY()};
    zwDocxTextWriter* const text = page.runs.FindFirst(beside, [&](const zwDocxTextWriter& run) {
      return run.rotation == 0 && !run.HasMarker() &&
             CanBeBulletOf(*shape, run, run.metrics.blank, run.textHeight);
    });
    // Text before the shape on the same line makes it a sign within that line, unless a separator
    // stands between them. Only used when a text was found.
    const auto is_before = [&](const zwDocxTextWriter& run) {
      return run.IsSameBaseline(*text) && run.bounds.right <= box.left + 20 &&
             !page.CrossesSeparatorRange(run.bounds.right, box.left, box.CenterY());
    };
    if (text) {
      if (page.runs.Any({0, box.CenterY(), box.left, box.CenterY()}, is_before)) continue;
      text->follows_picture = shape->is_bullet = true;
      continue;
    }
    // For text read from the right, the bullet stands at its right, and nothing may follow farther
    // to the right.
    const DocxBox before{box.left - widest, box.CenterY(), box.left, box.CenterY()};
    zwDocxTextWriter* const from_right =
        page.runs.FindFirst(before, [&](const zwDocxTextWriter& run) {
          return run.rotation == 0 && qvIsReadFromRight(run.text) &&
                 CanBeBulletOf(*shape, run, run.metrics.blank, run.textHeight) &&
                 !FindBeside(run, box.right, box.right + widest);
        });
    if (!from_right) continue;
    BeginItemOfLine(from_right);
    shape->is_bullet = true;
  }
}

zwDocxLists::Labels zwDocxLists::TakeLabelsAtTheRight(zwDocxPageLayout& page) {
  Labels labels;
  // Pages without such letters are left alone, so an ordinary number at the right of a line is
  // never taken for a label.
  const bool has_text_from_right = std::ranges::any_of(
      page.runs, [](const auto* run) { return std::ranges::any_of(run->text, qvIsRightToLeft); });
  if (!has_text_from_right) return labels;
  for (zwDocxTextWriter* const label : page.runs) {
    if (label->detached || label->rotation != 0) continue;
    // The entry of a contents table begins with its page number, seen from the left.
    if (std::ranges::all_of(label->text, qvIsAsciiDigit)) {
      const int end = label->bounds.right;
      const zwDocxTextWriter* const leader =
          FindBeside(*label, end, end + 2 * label->metrics.blank);
      if (leader && leader->text.starts_with(u"...")) label->follows_picture = true;
    }
    const int reach = 12 * label->metrics.blank;
    const int left = label->bounds.left;
    zwDocxTextWriter* const text = FindBeside(*label, left - reach, left);
    if (!text || !qvIsReadFromRight(text->text)) continue;
    // May merge the number into this run, so the right edge is read only afterwards.
    ReadLabelFromRight(*label);
    const int right = label->bounds.right;
    // The label must be the outermost piece at the right.
    if (!label->marker || FindBeside(*label, right, right + reach)) continue;
    BeginItemOfLine(text);
    // The marker is taken off the run and travels in the list, so the run is plain text while
    // paragraphs are formed. The pointer back to the run lets GiveToParagraphs find its paragraph.
    labels.push_back(std::exchange(label->marker, nullptr));
    labels.back()->run = label;
  }
  // Only after the loop, which goes through the same runs.
  page.runs.RemoveDetached();
  return labels;
}

void zwDocxLists::GiveToParagraphs(const Labels& labels) const {
  for (const std::shared_ptr<zwDocxBulletWriter>& marker : labels) {
    zwDocxTextWriter* const label = marker->run;
    zwDocxParagraph* const item = label->paragraph;
    // The label must have ended up as the last run of the first line, with text before it.
    // Otherwise it stays in the text as an ordinary run.
    if (!marker->IsEnabled(package_.Options()) || !item || item->marker ||
        item->lines[0].runs.size() < 2 || item->lines[0].runs.back() != label)
      continue;
    // Needs the lines as they are with the label, so it comes before the label is removed.
    LeaveTextBelowLabel(*item, *label);
    std::erase(item->runs, label);
    item->marker = marker;
    marker->box = RectOfBox(label->bounds);
    item->RebuildLayout();
    // Measured after the rebuild, when the line ends without the label. At least 1, because
    // WriteNumberingPart writes a blank in place of a tab for 0.
    marker->indent = std::max(label->bounds.right - item->lines[0].bounds.right, 1);
  }
}

bool zwDocxLists::DetectPictureBullet(zwDocxShapesGroupWriter& group) {
  constexpr int widest_gap = 2000;
  const auto find_item = [&](int from, int to, bool is_from_right) {
    return group.layout->paragraphs.FindFirst(
        {from, group.bounds.top, to, group.bounds.bottom}, [&](const zwDocxParagraph& paragraph) {
          return CanBeItemOf(paragraph, group) &&
                 zwDocxIsTypedFromRight(paragraph) == is_from_right;
        });
  };
  const int left = group.bounds.left, right = group.bounds.right;
  // Items at the right of the group are tried first, then those read from the right at its left.
  zwDocxParagraph* item = find_item(right, right + widest_gap, false);
  const bool is_from_right = !item;
  if (!item) item = find_item(left - widest_gap, left, true);
  auto picture = item ? MakeBulletPicture(group, item->FirstRun()) : nullptr;
  // Nothing has changed up to here, so the group stays an ordinary drawing when no item or picture
  // was found.
  if (!picture) return false;
  item->marker = std::make_shared<zwDocxBulletWriter>();
  item->marker->kind = DocxListKind::Picture;
  item->marker->picture = std::move(picture);
  item->marker->shapes = &group;
  item->marker->box = RectOfBox(group.bounds);
  // Without room to spare, readers tab on to some later stop.
  const int room = item->marker->picture->image_width * 3 / 2 + 60;
  qvRect& box = item->marker->box;
  const DocxBox& line = item->lines[0].bounds;
  if (is_from_right) {
    box.right = std::max(right, line.right + room);
    item->marker->indent = box.right - line.right;
  } else {
    // With that room, a group at 1000 and text at 1200 give a left edge of 960 and an indent of
    // 240. A group farther away keeps its own edge. The other branch mirrors this.
    box.left = std::min(left, item->bounds.left - room);
    item->marker->indent = item->bounds.left - box.left;
  }
  item->RebuildLayout();
  return true;
}

void zwDocxLists::DissolveParagraphLabel(zwDocxParagraph& paragraph) {
  // Taking the marker out first keeps it alive in this function while the paragraph is already
  // without one.
  const std::shared_ptr<zwDocxBulletWriter> marker = std::move(paragraph.marker);
  if (!marker) return;
  if (marker->run) {
    // Undoes what ConfirmParagraphLabel did: the label is the first run of the text again.
    paragraph.runs.insert(paragraph.runs.begin(), marker->run);
    marker->run->is_label = true;
  }
  if (marker->shapes) {
    marker->shapes->SetGroupTag(
        paragraph.IsMarginTag() ? paragraph.groupTag : DocxGroupTag::Absolute,
        "it is no label of a list after all");
    // The group of a picture bullet has to be among the elements of the page again, or it would
    // not show at all.
    paragraph.layout->groups.Add(marker->shapes);
    paragraph.layout->elements.Add(marker->shapes);
  }
  paragraph.RebuildLayout();
}

// ---- Lists ----

zwDocxLists::List* zwDocxLists::FindMatchingList(const zwDocxBulletWriter& marker) {
  // Behind a blank, letters stand closer to some signs than to others.
  const int tolerance = std::max(marker.run ? marker.run->metrics.blank / 3 : 0, 10);
  // Picture markers have no run, so they are settled before the style of the run is compared.
  // Numbers must go on exactly where the list stopped: after 3 only 4 fits, and a new 1 starts
  // another list.
  const auto matches = [&](const List& list) {
    const zwDocxBulletWriter& first = list.first;
    if (first.kind != marker.kind || !zwDocxIsNear(first.indent, marker.indent, tolerance))
      return false;
    if (marker.picture) return IsSameBulletPicture(*first.picture, *marker.picture);
    if (list.style != marker.run->runStyle) return false;
    if (!IsNumbered(marker.kind)) return first.label == marker.label;
    return first.prefix == marker.prefix && first.suffix == marker.suffix &&
           marker.value == list.last_value + 1;
  };
  constexpr std::ptrdiff_t most_open_lists = 200;
  // Goes back from the newest list, so an item joins the latest that fits, and looks at no more
  // than 200 to bound the time in long documents.
  const auto oldest = lists_.rbegin() + std::min(std::ssize(lists_), most_open_lists);
  const auto found = std::find_if(lists_.rbegin(), oldest, matches);
  return found == oldest ? nullptr : &*found;
}

void zwDocxLists::Register(zwDocxBulletWriter& marker) {
  List* list = FindMatchingList(marker);
  if (!list) {
    list = &lists_.emplace_back();
    list->first = marker;
    // The copy describes the list until the end of the document, so it must not point to elements
    // of this page.
    list->first.run = nullptr;
    list->first.shapes = nullptr;
    // Counted after the list was added, so ids begin at 1 and 0 marks a label that was never
    // registered.
    list->first.list_id = static_cast<int>(lists_.size());
    if (marker.run) {
      list->style = marker.run->runStyle;
      list->extras = marker.run->GetExtras();
    }
  }
  list->last_value = marker.value;
  marker.list_id = list->first.list_id;
}

void zwDocxLists::RegisterLists(zwDocxPageLayout& page) {
  // Readers count the items in the order in which they are written.
  for (const zwDocxSectionWriter* const section : page.sections) {
    for (const zwDocxSectionColumn* const column : section->columns) {
      // A copy, so that sorting doesn't change the order within the column.
      std::vector<zwDocxElementWriter*> elements = column->elements;
      zwDocxSort(elements, zwDocxRowOrder());
      for (const zwDocxElementWriter* const element : elements) {
        if (element->IsFlowTag() && element->IsMarkerEnabled()) Register(*element->marker);
      }
    }
  }
  for (zwDocxParagraph* const paragraph : page.paragraphs) {
    // Labels that no section writes in its flow, or whose kind is switched off, would never show
    // as list items, so they become text or drawings again.
    if (paragraph->marker && paragraph->marker->list_id == 0) DissolveParagraphLabel(*paragraph);
  }
}

void zwDocxLists::WriteNumberingPart(zwDocxWriter& out) const {
  out.WriteDeclaration();
  out.OpenRoot(DocxElement::Numbering, DocxPartKind::Story);
  // The format wants all picture bullets first, then the abstract numbers, then the numbers that
  // refer to them, hence three loops over the same lists.
  for (const List& list : lists_) {
    if (!list.first.picture) continue;
    out.OpenElement(DocxElement::PictureBullet, {{"w:numPicBulletId", list.first.list_id}});
    zwDocxWriteVmlBullet(out, *list.first.picture);
    out.CloseElement(DocxElement::PictureBullet);
  }
  for (const List& list : lists_) {
    const zwDocxBulletWriter& first = list.first;
    out.OpenElement(DocxElement::AbstractNumber, {{"w:abstractNumId", first.list_id}});
    out.WriteValue("w:multiLevelType", "hybridMultilevel");
    // The elements of a level have a fixed order in the format, so new ones can't simply be added
    // at the end.
    out.OpenElement(DocxElement::Level, {{"w:ilvl", 0}});
    // A list that was first seen at 4 begins with 4.
    out.WriteValue("w:start", first.value);
    out.WriteValue("w:numFmt", kNumberFormats[static_cast<std::size_t>(first.kind)]);
    out.WriteValue("w:suff", first.indent > 0 ? "tab" : "space");
    // Readers put the counter in place of %1: the prefix "(" and the suffix ")" give "(%1)".
    out.WriteValue("w:lvlText",
                   WideToUTF8(IsNumbered(first.kind) ? first.prefix + u"%1" + first.suffix
                              : first.picture        ? u"."
                                                     : first.label));
    if (first.picture) out.WriteValue("w:lvlPicBulletId", first.list_id);
    out.WriteValue("w:lvlJc", "left");
    if (list.style) list.style->WriteRunProperties(out, list.extras);
    out.CloseElement(DocxElement::Level);
    out.CloseElement(DocxElement::AbstractNumber);
  }
  for (const List& list : lists_) {
    // Each list has exactly one number with the same id as its abstract one, so the id that
    // WriteNumPr writes fits both.
    out.OpenElement(DocxElement::Number, {{"w:numId", list.first.list_id}});
    out.WriteValue("w:abstractNumId", list.first.list_id);
    out.CloseElement(DocxElement::Number);
  }
  out.CloseElement(DocxElement::Numbering);
}
