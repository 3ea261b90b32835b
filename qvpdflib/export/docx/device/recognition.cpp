/*
 * Renders a page into a picture, lets the OCR engine read it and passes the words on as text of
 * the page. BeginPage makes the picture and, for whole pages, fills words_. While the page is
 * drawn, ReplacesText and ReplacesOutline tell which of its texts and paths those words stand for,
 * and take font, colour and link from them. EndPage then emits the words and returns the covers
 * for the pictures. When each text is read by itself, words_ stays empty and ReplacesText emits at
 * once.
 */
#include "export/docx/device/recognition.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "dc/text/content_line.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/text/text_reader.h"
#include "imaging/ocr/turned_reading.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/document/host/busy_pointer.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/ocr/page_recognizer.h"

namespace {

enum OcrMode { NoRecognition = 0, EachText = 1, WholePages = 2 };
constexpr int kFontSizeUnit = 10000;  // of a font record, to the point

void ReportRecognitionProblem(qvReportDoc& document, std::string_view text) {
  document.AddError(0, qvString::FromUTF8("OCR"), {}, E_FAIL, qvString::FromUTF8(text), 0);
}

bool HoldsMiddle(const qvRectF& box, const qvRectF& other) {
  return box.Contains((other.left + other.right) / 2, (other.top + other.bottom) / 2);
}

// Recognition draws the box of a word around parts of its neighbours, too.
std::vector<qvRectF> CutOut(const std::vector<qvRectF>& boxes, const qvRectF& hole) {
  std::vector<qvRectF> left;
  for (const qvRectF& box : boxes) {
    const qvRectF both = box.Intersected(hole);
    if (both.IsEmpty()) {
      left.push_back(box);
      continue;
    }
    // Above, below, left and right of the hole. A box of 100 by 20 with a hole from 40 to 60
    // across and from 5 down to its lower edge leaves a strip 5 high over the full width and two
    // pieces, 0 to 40 and 60 to 100, beside the hole.
    for (const qvRectF& part : {qvRectF{box.left, box.top, box.right, both.top},
                                qvRectF{box.left, both.bottom, box.right, box.bottom},
                                qvRectF{box.left, both.top, both.left, both.bottom},
                                qvRectF{both.right, both.top, box.right, both.bottom}}) {
      if (!part.IsEmpty()) left.push_back(part);
    }
  }
  return left;
}

}  // namespace

std::unique_ptr<zwDocxRecognition> zwDocxRecognition::Create(qvReportDoc& document,
                                                             DocxPackage& package) {
  const zwDocxOptions& options = package.Options();
  // Other values mean no recognition, which isn't reported as a problem.
  if (options.OCROptions != EachText && options.OCROptions != WholePages) return nullptr;
  COCR engine(qvOCRSettingsOf(document));
  if (engine.InitTesseract305(options.OCRLanguage.empty() ? document.GetRecognizer().language
                                                          : options.OCRLanguage))
    return std::make_unique<zwDocxRecognition>(document, package, std::move(engine));
  ReportRecognitionProblem(document, engine.GetError());
  return nullptr;
}

zwDocxRecognition::zwDocxRecognition(qvReportDoc& document, DocxPackage& package, COCR engine)
    : document_(document),
      package_(package),
      engine_(std::move(engine)),
      reads_pages_(package.Options().OCROptions == WholePages),
      keeps_scans_(package.Options().OCRFromPDFRenderingMode != 2),
      twips_per_pixel_(static_cast<float>(
          1440 / qvDotsPerInchOfZoom(std::max(package.Options().OCRZoomLevel, 1)))) {}

// ---- Reading ----

void zwDocxRecognition::BeginPage(std::size_t index, const qvRectF& area) {
  const qvBusyPointer busy(document_);
  const double density = 1440 / static_cast<double>(twips_per_pixel_);
  COCRImage image;
  image.resolution = static_cast<int>(std::lround(density));
  image.SetStream(document_.RenderPageToImage(
      index, {.area = area, .dots_per_inch = density, .printed = true}));
  // Stays false when there is no picture or the engine refuses it; ReplacesText then leaves the
  // texts as they are.
  has_picture_ = image.canvas && engine_.SetImage(&image);
  if (!has_picture_)
    ReportRecognitionProblem(document_,
                             image.canvas ? engine_.GetError() : "the picture would be too large");
  else if (reads_pages_ && engine_.Recognize()) {
    // ReadPaper works on the words found here, so the order matters.
    ReadWords();
    ReadPaper(*image.canvas);
  }
}

qvRectF zwDocxRecognition::ToTwips(const qvRect& pixels) const {
  const auto twips = [this](int place) { return static_cast<float>(place) * twips_per_pixel_; };
  return {twips(pixels.left), twips(pixels.top), twips(pixels.right), twips(pixels.bottom)};
}

void zwDocxRecognition::ReadWords() {
  std::vector<OCRElement> elements;
  COCRResults results(engine_);
  // There is no step in the loop, as GetElement moves on by itself.
  for (results.Begin(); !results.IsEnd();) {
    std::optional<OCRElement> element = results.GetElement(OCRLevel::Word);
    if (!element) break;
    if (element->text.find_first_not_of(u' ') != element->text.npos)
      elements.push_back(std::move(*element));
  }
  // Blank elements are gone by now, so the guesses match the words one to one. The index below
  // counts on words_ being empty when the page begins.
  const std::vector<bool> guesses = qvFindGuesses(elements);
  for (const OCRElement& element : elements) {
    const OCRFont& font = element.font;
    Word word{element.text,
              ToTwips(element.box),
              ToTwips(element.enclosing_box),
              static_cast<float>(element.baseline_start.y) * twips_per_pixel_,
              {.face_name = font.name.empty() ? u"Arial" : UTF8ToWide(font.name),
               .size = std::clamp(font.size, 1, 1000) * kFontSizeUnit,
               .weight = font.bold ? 700 : 400,
               .italic = font.italic,
               .underline = font.underlined}};
    // The lines of a scan lie a little askew, and seem to differ by a point in size.
    if (!words_.empty() && words_.back().line == word.line) word.baseline = words_.back().baseline;
    // Compared with the size already settled on, so that it can't creep: 12, 13 and 14 points
    // become 12, 12 and 14.
    if (!words_.empty() && std::abs(words_.back().font.size - word.font.size) <= kFontSizeUnit)
      word.font.size = words_.back().font.size;
    // When scans aren't kept there is no picture for a guess to stay in, so each word becomes
    // text.
    word.is_guess = keeps_scans_ && guesses[words_.size()];
    words_.push_back(std::move(word));
  }
}

void zwDocxRecognition::ReadPaper(const qvCanvas& picture) {
  const qvMatrix to_pixels = qvMatrix::Scale(1 / twips_per_pixel_, 1 / twips_per_pixel_);
  for (Word& word : words_) {
    const qvRect line = zwDocxToTwips(to_pixels.BoundsOf(word.line));
    word.paper = zwDocxReadWordPaper(
        picture, zwDocxToTwips(to_pixels.BoundsOf(word.box)),
        static_cast<int>(std::lround(word.baseline / twips_per_pixel_)), line.Height());
    // Emit stretches a word to the width of its box, so a box wider than the ink would distort a
    // single character. The paper has been read with the old box by then.
    if (word.text.size() == 1) {
      const qvRectF inked = ToTwips(word.paper.word);
      word.box.left = inked.left;
      word.box.right = inked.right;
    }
    // When scans aren't kept, the word stays black, since white would vanish together with the
    // dark ground.
    if (!word.paper.has_light_ink || !keeps_scans_) continue;
    // Light words can't be seen without their ground, and dark ones not upon it.
    if (word.paper.color == qvNoColor)
      word.is_guess = true;
    else
      word.color = qvRGB(255, 255, 255);
  }
}

std::u16string zwDocxRecognition::ReadLine(const qvRectF& box) {
  const qvRect pixels =
      zwDocxToTwips(qvMatrix::Scale(1 / twips_per_pixel_, 1 / twips_per_pixel_).BoundsOf(box));
  if (!engine_.Recognize(&pixels)) return {};
  COCRResults results(engine_);
  const auto line = results.Begin() ? results.GetElement(OCRLevel::Line) : std::nullopt;
  // Only the first line counts. A blank one is answered as empty, so that the caller keeps the
  // text of the page.
  return line && line->text.find_first_not_of(u' ') != line->text.npos ? line->text : u"";
}

// ---- What the page has ----

bool zwDocxRecognition::ReplacesText(const qvContentText& text, const GraphicsState& state,
                                     qvPoint origin, const zwDocxHyperlinkWriter* link) {
  const qvMatrix& em = text.em_to_page;
  // Upright fonts, mirrored text and slopes of 1 in 50 or more are left alone: with a at 240, a b
  // of 4 is still level and 5 is not.
  const bool is_level = em.a > 0 && std::fabs(em.b) < em.a / 50 && !text.font.IsUpright();
  if (!has_picture_ || !is_level) return false;
  // In twips. The limit is 1000 points, the same that ReadWords sets for recognised sizes.
  const float size =
      std::min(static_cast<float>(std::fabs(em.d)) * text.font.GetApparentEm(), 20000.0f);
  const qvRectF base = qvDrawingSurroundings{nullptr, {}, origin}.ToPage(
      {text.places.front().x, text.places.front().y, text.end.x, text.places.front().y});
  const bool is_painted =
      qvFillsText(state.text_render_mode) || qvStrokesText(state.text_render_mode);
  // Lets a text of the page decide how a word looks, in place of what the engine made of it. A
  // size of 240 twips becomes 12 points, or 120000 in the font record.
  const auto take_look = [&](Word& word) {
    const zwDocxFontWriter& font = package_.Fonts().FindOrCreateFontWriter(text.font);
    word.font = {.face_name = UTF8ToWide(font.FaceName(word.text)),
                 .size = zwDocxToTwips(qvTwipsToPoints(size * kFontSizeUnit)),
                 .weight = font.IsBold() ? 700 : 400,
                 .italic = font.IsItalic()};
    word.baseline = base.top;
    word.color = state.text_color;
    word.link = link;
    word.has_model = true;
  };

  if (!reads_pages_) {
    Word word;
    word.box = base;
    // Invisible text has nothing to read in the picture and is kept. For a size of 240 the strip
    // reaches 216 above the baseline, 72 below it and 12 beyond either end.
    if (is_painted)
      word.text = ReadLine({base.left - size / 20, base.top - size * 0.9f, base.right + size / 20,
                            base.top + size * 0.3f});
    if (word.text.empty()) return false;
    take_look(word);
    Emit(word);
    return true;
  }
  bool is_covered = false;
  for (Word& word : words_) {
    // Only the lower half of the letters is compared, from the baseline up, which keeps clear of
    // the lines above and below. Invisible text can't be replaced by a guess, because that word
    // may yet stay in its picture.
    if (word.box.Intersected({base.left, base.top - size / 2, base.right, base.top}).IsEmpty() ||
        (word.is_guess && !is_painted))
      continue;
    // The first painted text sets the look, and later ones leave it. A guess that gets a model
    // here is emitted by EndPage like other words. The loop goes on, as one text can cover several
    // words.
    if (is_painted && !word.has_model) take_look(word);
    is_covered = true;
  }
  return is_covered;
}

bool zwDocxRecognition::ReplacesOutline(const qvKeptDrawing& drawing) {
  if (!drawing.path || drawing.path->Points().size() < 4) return false;
  const qvRectF box = drawing.Box();
  bool is_covered = false;
  for (Word& word : words_) {
    // What reaches out of the line is a background, a frame or a figure.
    const float slack = word.line.Height() / 8;
    // The whole outline must lie within the line, give or take an eighth of its height: 30 twips
    // for a line of 240. Outlines over a guess are kept, as that word isn't written as text.
    if (word.is_guess || word.box.Intersected(box).IsEmpty() ||
        word.line.Inflated(slack, slack).Intersected(box) != box)
      continue;
    is_covered = true;
    if (word.has_model) continue;
    // The pen comes before the fill, and black serves when neither has a colour to give. Of
    // several outlines the last one decides, but a colour from a text of the page stays.
    word.color = drawing.pen.IsVisible() && drawing.pen.GetWidth() != 0 ? drawing.pen.GetColor()
                 : drawing.fill.style == FillStyle::Solid               ? drawing.fill.color
                                                                        : 0;
  }
  return is_covered;
}

// ---- The words ----

// As wide as it is in the picture.
void zwDocxRecognition::Emit(const Word& word) {
  const qvRef<qvPDFFont> font = fonts_.Get(qvMakeFontKey(word.font));
  if (!font) return;
  const qvString bare = qvString::FromWide(word.text);
  // Measured without the space that is added below, so the space doesn't narrow the word. A word
  // 800 wide in a box of 1000 is set at 125 percent; beyond 30 and 200 the box is no longer
  // matched.
  const float width = qvTextLine(*font, {.text = &bare}).Width();
  // Words of a whole page arrive one by one and need a space between them; a text read by itself
  // is already a full line.
  const qvString text = qvString::FromWide(reads_pages_ ? word.text + u' ' : word.text);
  const qvContentLine line(
      *font, {.x = word.box.left,
              .y = word.baseline - qvLineAscent(*font),
              .text = &text,
              .horizontal_scale =
                  width > 0 ? std::clamp(100 * word.box.Width() / width, 30.0f, 200.0f) : 100});
  GraphicsState state;
  state.text_color = word.color;
  package_.Layout().Text().Take(line.AsContentText(), state, word.link);
}

std::vector<std::shared_ptr<const qvKeptDrawing>> zwDocxRecognition::EndPage() {
  std::vector<std::shared_ptr<const qvKeptDrawing>> covers;
  zwDocxPageLayout& page = package_.Layout();
  std::vector<qvRectF> left;  // in the picture
  // Guesses that no text has confirmed stay in the picture. They are taken out first, so that the
  // covers made below can spare all of them, including those that come later on the page.
  std::erase_if(words_, [&](const Word& word) {
    if (!word.is_guess || word.has_model) return false;
    left.push_back(word.box);
    page.picture_words.push_back(DocxBox::Around(page.ToPaper().BoundsOf(word.box)));
    return true;
  });
  // As for a scan that brings its own text, a setting decides whether its picture stays.
  if (!words_.empty()) page.has_invisible_text = true;
  for (const Word& word : std::exchange(words_, {})) {
    Emit(word);
    // A word with a model stands for text that was left out of the page, so there is nothing in a
    // picture to cover. Without a colour for the paper no cover could match its ground.
    if (word.has_model || word.paper.color == qvNoColor) continue;
    qvKeptDrawing cover;
    cover.fill = qvFill::Solid(word.paper.color);
    std::vector<qvRectF> parts;
    std::ranges::transform(word.paper.covers, std::back_inserter(parts),
                           [this](const qvRect& box) { return ToTwips(box); });
    for (const qvRectF& other : left) {
      // The cover makes room for a neighbour that stays in the picture. If that neighbour's box
      // holds the middle of this word, cutting it out would uncover the word itself, so the cover
      // stays whole there.
      if (!HoldsMiddle(other, word.box)) parts = CutOut(parts, other);
    }
    qvPathBuilder boxes;
    for (const qvRectF& part : parts)
      boxes.AddRectangle(part);
    cover.path = boxes.Finish();
    covers.push_back(std::make_shared<const qvKeptDrawing>(std::move(cover)));
  }
  // Takes the picture of this page away from the engine; the next BeginPage sets a new one.
  engine_.SetImage(nullptr);
  return covers;
}
