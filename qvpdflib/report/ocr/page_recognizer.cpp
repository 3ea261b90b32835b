/*
 * Renders a page, has the engine read the picture, and makes a text object for each word that no
 * text on the page covers yet. Recognize does the work: it picks a density, reads the picture in
 * several directions if need be through ReadWords, maps the words back to the page and drops the
 * known ones. Look and OCRSelectedPage wrap it, the first to show what is there, the second to add
 * the texts to the page as one step of undo. Engine, options and last look live in the recognizer,
 * so a call replaces what the one before has left.
 */
#include "report/ocr/page_recognizer.h"

#include <algorithm>
#include <cmath>

#include "imaging/ocr/turned_reading.h"
#include "imaging/ocr/unread_lines.h"
#include "platform/canvas/canvas.h"
#include "platform/page_work.h"
#include "platform/rounding.h"
#include "report/content/reading/content_context.h"
#include "report/content/targets/shown_lines.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/host/busy_pointer.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/export/export_driver.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

namespace {

bool HoldsMiddle(const qvRectF& box, const qvRectF& other) {
  return box.Contains((other.left + other.right) / 2, (other.top + other.bottom) / 2);
}

// The middles are tested both ways, since either box can be the larger one: a word holds the
// middle of a letter, while a glyph that spans a whole word holds the middle of that word. Blanks
// don't count, as a word may well stand in a wide gap. Each line has one box for each character.
bool LiesOnText(const qvRectF& word, const std::vector<qvShownLine>& lines) {
  return std::ranges::any_of(lines, [&](const qvShownLine& line) {
    for (std::size_t i = 0; i < line.boxes.size(); ++i) {
      const qvRectF& box = line.boxes[i];
      if (line.text[i] != u' ' && (HoldsMiddle(box, word) || HoldsMiddle(word, box))) return true;
    }
    return false;
  });
}

// Is there writing for which nobody has words? A photograph has none.
bool ShowsUnreadLines(qvReportDoc& document, std::size_t page, const qvRectF& area, double unit,
                      const std::vector<qvShownLine>& known) {
  // `unit` is the size on paper of one inch of the page, so this is 100 dots for an inch of paper.
  // With a unit of 2, an inch of the page takes 200 dots.
  const double density = 100 * unit;
  const std::unique_ptr<qvCanvas> picture = document.RenderPageToImage(
      page, {.area = area, .dots_per_inch = density, .annotations = false, .page_number = false});
  std::vector<qvRect> words;
  // The picture begins at the corner of the area, so the boxes are moved there first and scaled
  // afterwards. At a density of 100, a point 1440 twips right of the corner falls on pixel 100.
  const qvMatrix to_picture = qvMatrix::Translation(-area.left, -area.top)
                                  .Then(qvMatrix::Scale(density / 1440, density / 1440));
  for (const qvShownLine& line : known) {
    for (const qvRectF& box : line.boxes) {
      const qvRectF there = to_picture.BoundsOf(box);
      words.push_back({qvRounded(there.left), qvRounded(there.top), qvRounded(there.right),
                       qvRounded(there.bottom)});
    }
  }
  // Without a picture the answer is no, and the caller then goes on without an error.
  return picture && qvHasUnreadLines(*picture, words);
}

// Finds the picture that covers an area, as a photo or a scan does.
class CoverFinder : public qvDC {
 public:
  explicit CoverFinder(const qvRectF& area) : area_(area) {}

  void DrawImage(const qvDrawnImage& image) override {
    constexpr double nearly_all = 0.8;
    // An image is drawn into the unit square, which its placement maps to the page. What sticks
    // out of the area doesn't count as cover.
    const qvRectF covered = image.placement.BoundsOf({0, 0, 1, 1}).Intersected(area_);
    // The length of the upper edge, which holds for a turned image too, where the width of its
    // bounds would not.
    const double width = std::hypot(image.placement.a, image.placement.b);
    // With several such pictures the finest counts. One of 3000 pixels across 14400 twips, without
    // reduction, has 300 to the inch.
    if (double{covered.Width()} * covered.Height() > nearly_all * area_.Width() * area_.Height())
      density = std::max(density, 1440 * image.rows->Width() * image.reduction / width);
  }

  double density = 0;  // pixels in 1440 twips; 0 without one

 private:
  qvRectF area_;
};

// Dots per inch of paper at which a picture of the area isn't too large for the engine. What is
// written on a page of many yards is large as well.
double FinestFor(qvReportDoc& document, std::size_t page, const qvRectF& area, double unit) {
  constexpr double longest_side = 32'000, most_pixels = 64'000'000;
  // In inches of paper. The area must not be empty, as both are divisors below; Recognize returns
  // before that.
  const double width = area.Width() * unit / 1440, height = area.Height() * unit / 1440;
  const auto with_pixels = [=](double count) { return std::sqrt(count / (width * height)); };
  // The stricter of two limits. For 10 by 10 inches the longest side allows 3200 dots per inch and
  // the number of pixels 800, so 800 it is.
  const double finest = std::min(longest_side / std::max(width, height), with_pixels(most_pixels));
  // Cameras write any density into their photos, which then lie on a page of yards. Their letters
  // need what those of a letter need.
  constexpr double coarsest_scanner = 150, pixels_of_letter = 2480 * 3508;
  CoverFinder cover(area);
  document.DrawPageObjects(cover, page);
  // From an inch of the page to an inch of paper. It stays 0 when no picture covers the area, and
  // then the limit above holds unchanged.
  const double density = cover.density / unit;
  // A photo at 30 dots per inch on 100 by 100 inches would allow 80 by the limits above, but is
  // read at about 29, where it has as many pixels as the constant says.
  return density > 0 && density < coarsest_scanner ? std::min(finest, with_pixels(pixels_of_letter))
                                                   : finest;
}

// On the baseline, and as long as the word in the picture. `unit` is a point of the page in those
// of the engine.
qvRef<qvPDFObject> MakeWordText(qvReportDoc& document, const OCRElement& word,
                                const qvMatrix& to_page, double skew, double unit, bool invisible) {
  const auto on_page = [&](qvPoint pixel) {
    return to_page.Apply(qvPointF{float(pixel.x), float(pixel.y)});
  };
  const qvPointF start = on_page(word.baseline_start), end = on_page(word.baseline_end);
  // At least one twip, so that a word whose baseline has both ends in one place still gets a scale
  // and a rectangle with some width.
  const float length = std::max(std::hypot(end.x - start.x, end.y - start.y), 1.0f);
  const long size = std::max(std::lround(word.font.size / unit), 1L);

  const auto text = qvMakeRef<qvText>(&document);
  text->Init();
  text->SetAttribute(u"Single line", 1);
  text->SetAttribute(u"TextGap", 0);
  text->SetAttribute(u"TextFont", qvString::FromUTF8("Helvetica," + std::to_string(size)));
  // The comparison serves as a number: a leading blank makes it 1 and is cut off, otherwise the
  // text is taken from 0.
  text->SetAttribute(u"Text", qvString::FromWide(word.text.substr(word.text.starts_with(u' '))));
  if (invisible) text->SetAttribute(u"TextRenderingMode", int(TextRenderMode::Invisible));
  // Measured after font and text are set but before the scale is, so that the width is the natural
  // one. If that is 500 and the word in the picture is 600 long, the scale becomes 120. Text
  // without width keeps its scale.
  const qvFormatText plain = text->FormatText();
  if (plain.GetTextWidth() > 0)
    text->SetAttribute(u"Horizontal Scale", 100 * length / plain.GetTextWidth());
  // The page counts downwards, so the top lies one ascent above the baseline, and the glyphs stand
  // on the line that the engine found.
  const float top = start.y - plain.GetAscent();
  text->SetBoundRect(qvRectF{start.x, top, start.x + length, top + plain.GetTallestHeight()});
  // A page that lies a little askew keeps level words, as readers want them for finding lines. How
  // its own lie is in the slant of the glyphs (qvScanTurnOf).
  if (invisible)
    text->SetAttribute(u"XForm", AttributeValue::Floats{1, 0, static_cast<float>(-skew), 1});
  // A full turn is 3600 here: one quarter gives 2700, three give 900. With none the attribute
  // isn't touched.
  if (const int quarters = qvQuartersOf(word))
    text->SetAttribute(u"TextAngle", 3600 - 900 * quarters);
  return text;
}

}  // namespace

OCRSettings qvOCRSettingsOf(qvReportDoc& document) {
  // This one switch chooses between two sets of keys for both the folder and the download address,
  // so the two can't get mixed.
  const bool is_305 = document.GetSetting(u"OCRWithTesseract305").ToInteger() != 0;
  constexpr int with_downloader = 2;
  const auto text = [&](const qvSettingKey& old, const qvSettingKey& current) {
    return document.GetSetting(is_305 ? old : current).ToString().ToUTF8();
  };
  return {.data_folder = text(u"OCRDataFilesLocation305", u"OCRDataFilesLocation"),
          .with_tesseract_305 = is_305,
          .downloads_missing_files =
              document.GetSetting(u"OCRMissingLangFilesAction").ToInteger() == with_downloader,
          .download_address = text(u"OCRDataDownloadURI305", u"OCRDataDownloadURI"),
          .language = document.GetSetting(u"OCRLanguage").ToString().ToUTF8()};
}

int qvPageRecognizer::TakeWords(COCRResults& results, void* words) {
  // A refused result adds no words but still returns 1, so it counts as read and not as failed.
  if (!qvOCRLegacyResultAccepted(results)) return 1;
  // The loop has no step of its own and relies on GetElement to move on to the next word.
  for (results.Begin(); !results.IsEnd();)
    static_cast<std::vector<OCRElement>*>(words)->push_back(
        *results.GetElement(results.GetWordLevel()));
  return 1;
}

bool qvPageRecognizer::ReadWords(const COCRImage& image, bool is_whole_page,
                                 std::vector<OCRElement>& words) {
  // The engine is kept from call to call and made anew only when the settings have changed since.
  // TakeWords has to be registered with each new one, or a whole page would yield no words.
  if (const OCRSettings settings = qvOCRSettingsOf(document_);
      !engine_ || engine_->GetSettings() != settings)
    engine_.emplace(settings).AddCallback(TakeWords);
  if (is_whole_page) return engine_->RecognizeWithCallbacks(image, &words, language) != 0;
  const qvRect all{0, 0, image.canvas->Width(), image.canvas->Height()};
  // The steps build on each other, and the first that fails ends the row. The reason is then asked
  // of the engine by Recognize.
  if (!engine_->InitTesseract305(language) || !engine_->SetImage(&image) ||
      !engine_->Recognize(&all))
    return false;
  COCRResults results(*engine_);
  return TakeWords(results, &words) != 0;
}

qvPageRecognizer::Texts qvPageRecognizer::Recognize(std::size_t page, const qvRectF& area,
                                                    bool visible) {
  if (page >= document_.GetPageCount()) throw qvExportError("there is no such page");
  const qvExportPage sheet = qvDescribeExportPage(document_, page);
  // An area that reaches beyond the sheet is cut to it. One that lies wholly outside yields no
  // texts, which is no error.
  const qvRectF shown = area.IsEmpty() ? sheet.area : area.Intersected(sheet.area);
  if (shown.IsEmpty()) return {};
  options_.Reset();
  options_.invisible_text = !visible;
  options_.page = static_cast<std::uint32_t>(page);
  options_.resolution = 200;

  const qvBusyPointer busy(document_);
  const double dots_per_inch =
      std::min<double>(options_.resolution, FinestFor(document_, page, shown, sheet.unit));
  // Two densities are in use from here on: dots_per_inch is for paper, which the engine is told,
  // and density is for an inch of the page, which rendering and the way back to the page need.
  const double density = dots_per_inch * sheet.unit;
  COCRImage image;
  constexpr int coarsest_known = 70;  // to the engine, which else guesses
  // A picture made at 40 dots per inch is thus declared as 70. The sizes of letters come out wrong
  // by that ratio, which `unit` below makes good.
  image.resolution = std::max(static_cast<int>(dots_per_inch), coarsest_known);
  image.SetStream(document_.RenderPageToImage(
      page, {.area = shown, .dots_per_inch = density, .annotations = false, .page_number = false}));
  if (!image.canvas) throw qvExportError("the picture would be too large");
  std::vector<OCRElement> words;
  auto result = qvReadingResult::Failed;
  {
    const qvPageWork work;
    // Each turned picture takes its place in the same image, so the resolution set above holds for
    // all of them. The first one is held by `drawn` meanwhile.
    const auto read = [&](const std::shared_ptr<const qvCanvas>& picture,
                          std::vector<OCRElement>& found) {
      image.SetStream(picture);
      return ReadWords(image, area.IsEmpty(), found);
    };
    const std::shared_ptr<const qvCanvas> drawn = image.canvas;
    const auto sideways = area.IsEmpty() ? qvSidewaysLines::Found : qvSidewaysLines::NotFound;
    result = qvReadAnyWayUp(drawn, read, sideways, words);
    if (result == qvReadingResult::Failed) throw qvExportError(engine_->GetError());
    // Work that was cut short is reported as a problem of the page and doesn't throw, so the words
    // found so far are still used.
    if (qvPageWork::TakeLoss())
      qvContentContext(*document_.Pdf().GetPagePtr(page)).Report(qvContentProblem::TooMuch, "OCR");
  }

  // Undoes the rendering: pixels are scaled to twips, then moved to the corner of the area. At a
  // density of 400, pixel 400 lies 1440 twips right of it.
  const qvMatrix to_page = qvMatrix::Scale(1440 / density, 1440 / density)
                               .Then(qvMatrix::Translation(shown.left, shown.top));
  const std::vector<qvShownLine> known = qvReadShownLines(document_, page);
  // The last test renders the page once more, so it stands behind the two cheap ones. For a part
  // of a page, senseless reading just gives what words there are.
  if (result == qvReadingResult::Senseless && area.IsEmpty() &&
      ShowsUnreadLines(document_, page, shown, sheet.unit, known))
    throw qvExportError("its writing makes no sense in this language, or is too faint or small");
  // Setting up the texts would otherwise be recorded step by step, although they lie on no page
  // yet. Whoever adds them records that.
  const qvUndoManager::Pause pause(document_.GetUndoManager());
  // Found from all words, before those that are texts already are dropped, since more words tell
  // the slant better.
  const double skew = qvFindSkew(words);
  // The engine reckons sizes by the resolution it was told. With a density of 400 and a resolution
  // of 200 this is 2, and letters of 24 points there have 12 on the page.
  const double unit = density / image.resolution;
  std::erase_if(words, [&](const OCRElement& word) {
    const auto [left, top, right, bottom] = word.box;
    return LiesOnText(to_page.BoundsOf({float(left), float(top), float(right), float(bottom)}),
                      known);
  });
  if (!known.empty() && area.IsEmpty()) qvDropMarks(words);
  Texts texts;
  for (const OCRElement& word : words)
    texts.push_back(MakeWordText(document_, word, to_page, skew, unit, options_.invisible_text));
  return texts;
}

const qvPageRecognizer::Texts& qvPageRecognizer::Look(std::size_t page, const qvRectF& area) {
  // Cleared first, so that an empty area or an error leaves no texts of an earlier look. The
  // result of qvRunExport isn't needed for that reason.
  looked_at_.clear();
  if (!area.IsEmpty()) qvRunExport(document_, [&] { looked_at_ = Recognize(page, area, true); });
  return looked_at_;
}

// ---- The document's side ----

qvPageRecognizer& qvReportDoc::GetRecognizer() {
  std::shared_ptr<qvPageRecognizer>& recognizer = File().recognizer;
  if (!recognizer) recognizer = std::make_shared<qvPageRecognizer>(*this);
  return *recognizer;
}

HRESULT qvReportDoc::OCRSelectedPage(std::size_t page, bool visible_text) {
  return qvRunExport(*this, [&] {
    qvUndoManager* const undo = GetUndoManager();
    const qvUndoManager::RecordedChange as_a_whole(undo);
    // Recognize throws before anything is added, so a failure leaves the page as it was.
    const qvPageRecognizer::Texts texts = GetRecognizer().Recognize(page, {}, visible_text);
    qvUndoManager::Objects added;
    for (const qvRef<qvPDFObject>& text : texts) {
      AddObject(text, page);
      added.push_back(text.get());
    }
    // The list holds plain pointers, which `texts` keeps valid up to the end of this function. A
    // document without an undo manager gets the texts as well.
    if (undo) undo->RecordAddObjects(added);
    if (!added.empty()) RefreshContainerEx(Reason::qvRefreshObjectCreated);
  });
}
