/*
 * Copies what Tesseract found, symbol by symbol, into one flat list, so that the walk afterwards
 * needs nothing of the engine. Each entry notes the largest element it begins, and from that alone
 * GetElement cuts the list into blocks, paragraphs, lines or words. Begin has to come first, since
 * new results stand past their end.
 */
#include "imaging/ocr/ocr_results.h"

#include <algorithm>
#include <memory>

#include "imaging/ocr/ocr_engine.h"
#include "imaging/ocr/tesseract_library.h"
#include "platform/page_work.h"
#include "platform/page_work_pause.h"
#include "platform/text.h"

namespace {

OCRFont ReadOCRFont(const TesseractLibrary& tesseract, const TessResultIterator* word) {
  int bold = 0, italic = 0, underlined = 0, monospace = 0, serif = 0, small_caps = 0, size = 0,
      id = 0;
  const char* const name = tesseract.get_font(word, &bold, &italic, &underlined, &monospace, &serif,
                                              &small_caps, &size, &id);
  // A null name becomes an empty one, as a std::string can't be made from null.
  return {name ? name : "", bold != 0, italic != 0, underlined != 0, monospace != 0, serif != 0,
          small_caps != 0,  size,      id};
}

}  // namespace

COCRResults::COCRResults(const COCR& engine) {
  if (!engine.has_results_) return;
  const qvPageWorkPause pause;
  const TesseractLibrary& tesseract = *TesseractLibrary::Find();
  const std::unique_ptr<TessResultIterator, void (*)(TessResultIterator*)> walk(
      tesseract.iterate(engine.api_.get()), tesseract.end_iteration);
  if (!walk) return;
  const TessPageIterator* const place = tesseract.as_place(walk.get());
  // One symbol serves the whole walk, so boxes, font and baseline of an element that goes on carry
  // over. It starts as Block to have everything fetched the first time.
  Symbol symbol{.text = {},
                .begins = OCRLevel::Block,
                .boxes = {},
                .font = {},
                .baseline_start = {},
                .baseline_end = {},
                .confidence = 0};
  do {
    // From the word upwards: for anything larger the library counts the page's words from the top.
    while (symbol.begins > OCRLevel::Block) {
      const auto larger = OCRLevel(int(symbol.begins) - 1);
      if (!tesseract.begins(place, static_cast<TessPageIteratorLevel>(larger))) break;
      symbol.begins = larger;
    }
    // For the first letter of a word in mid-line, begins is 3: boxes 3 and 4 are fetched, 0 to 2
    // still hold.
    for (auto index = static_cast<std::size_t>(symbol.begins); index < symbol.boxes.size();
         ++index) {
      qvRect& box = symbol.boxes[index];
      tesseract.get_box(place, static_cast<TessPageIteratorLevel>(index), &box.left, &box.top,
                        &box.right, &box.bottom);
    }
    if (symbol.begins <= OCRLevel::Word) {
      symbol.font = ReadOCRFont(tesseract, walk.get());
      symbol.confidence = tesseract.get_confidence(walk.get(), tesseract::RIL_WORD);
      tesseract.get_baseline(place, tesseract::RIL_WORD, &symbol.baseline_start.x,
                             &symbol.baseline_start.y, &symbol.baseline_end.x,
                             &symbol.baseline_end.y);
    }
    const std::unique_ptr<char, void (*)(const char*)> text(
        tesseract.get_text(walk.get(), tesseract::RIL_SYMBOL), tesseract.free_text);
    symbol.text = UTF8ToWide(text ? text.get() : "");
    // Rules and pictures come as blocks with a blank or with nothing.
    if (std::ranges::all_of(symbol.text, IsSpace)) continue;
    symbols_.push_back(symbol);
    // Only after a symbol was kept. A skipped blank that began a block leaves that beginning to
    // the next symbol, which would otherwise join the block before.
    symbol.begins = OCRLevel::Symbol;
    // To move on to a word, the library passes all those before it.
    if (pause.IsTooLong()) {
      // The symbols gathered so far stay as the results.
      qvPageWork::LeaveOut();
      break;
    }
  } while (tesseract.next(walk.get(), tesseract::RIL_SYMBOL));
}

COCRResults COCRResults::BuildLegacyResults(const COCR& engine) {
  COCRResults results(engine);
  results.is_legacy_ = true;
  for (Symbol& symbol : results.symbols_) {
    if (symbol.begins == OCRLevel::Word) symbol.text.insert(0, u" ");
  }
  return results;
}

bool COCRResults::Begin() {
  position_ = 0;
  return !IsEnd();
}

std::optional<OCRElement> COCRResults::GetElement(OCRLevel level) {
  if (IsEnd() || level < OCRLevel::Block || level > OCRLevel::Symbol) return std::nullopt;
  // The exchange tests the level asked for and puts Word in its place, so box is the word's and
  // enclosing_box the line's.
  if (is_legacy_ && std::exchange(level, OCRLevel::Word) != OCRLevel::Line) return std::nullopt;
  const Symbol& first = symbols_[position_];
  const auto index = static_cast<std::size_t>(level);
  // A block has nothing above it and takes its own box for both.
  OCRElement element{first.text,      first.boxes[index],   first.boxes[index ? index - 1 : 0],
                     first.font,      first.baseline_start, first.baseline_end,
                     first.confidence};
  // Stops at the first symbol that begins this level or a larger one. For a Line "to be" the "b"
  // begins only a Word, so it adds a blank and goes on.
  for (++position_; !IsEnd() && symbols_[position_].begins > level; ++position_) {
    if (symbols_[position_].begins <= OCRLevel::Word) element.text += u' ';
    element.text += symbols_[position_].text;
  }
  return element;
}

bool qvOCRLegacyResultAccepted(COCRResults& results) {
  results.Begin();
  // GetElement moves on, so IsEnd then means that the "~" stood alone. The caller has to Begin
  // again; empty results are accepted.
  const auto first = results.GetElement(results.GetWordLevel());
  return !(first && first->text == u"~" && results.IsEnd());
}
