// The fonts of a document, and the text that it puts on its pages itself: their numbers.
#include <algorithm>

#include "fonts/appearance_fonts.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "platform/text.h"
#include "report/content/writing/editable_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/document/report_font.h"
#include "report/objects/page_numbers.h"
#include "report/pages/report_page.h"

namespace {

// Tries the name as it is given and then as qvMakePSFontName spells it, so callers need not know
// which of the two the font goes by.
bool HasName(const qvPDFFont& font, std::u16string_view name) {
  return font.MatchesName(WideToUTF8(name)) || font.MatchesName(WideToUTF8(qvMakePSFontName(name)));
}

}  // namespace

// ---- Fonts ----

qvString qvReportDoc::GetDefaultFontKey() {
  return GetSetting(u"DefaultFont").ToString();
}

// The store of appearance fonts belongs to the top document and is made at the first request, so
// documents under one top share it. An empty key stands for the "DefaultFont" setting.
qvRef<qvPDFFont> qvReportDoc::CreateAppearanceFont(const qvString& font_key, int angle,
                                                   int horizontal_scale) {
  qvReportDoc& top = topDocument();
  if (!top.fonts_) top.fonts_ = std::make_unique<qvAppearanceFonts>();
  const qvString key = font_key.IsEmpty() ? GetDefaultFontKey() : font_key;
  return top.fonts_->Get(key.ToWide(), angle, horizontal_scale);
}

// The file's fonts come first, then those of the store that are in use and not yet listed. Without
// a store the file's fonts are the whole answer; none is made for the question.
std::vector<qvRef<qvPDFFont>> qvReportDoc::CollectFonts() {
  qvReportDoc& top = topDocument();
  std::vector<qvRef<qvPDFFont>> fonts = qvCollectFonts(top.Pdf());
  if (!top.fonts_) return fonts;
  for (const qvRef<qvPDFFont>& own : top.fonts_->GetFontsInUse()) {
    if (std::ranges::find(fonts, own) == fonts.end()) fonts.push_back(own);
  }
  return fonts;
}

// The first match wins, so a font of the file goes before one of the store with the same name.
// Null when no font has the name and none was made for a text that asked for it.
qvRef<qvReportFont> qvReportDoc::GetFontByName(const qvString& name) {
  const std::u16string wanted = name.ToWide();
  for (const qvRef<qvPDFFont>& font : CollectFonts()) {
    if (HasName(*font, wanted)) return qvMakeRef<qvReportFont>(this, font);
  }
  // The machine may have had another face for the one that a text asks for.
  const qvAppearanceFonts* const own = topDocument().fonts_.get();
  const auto asked_for = own ? own->FindAskedFor(wanted) : std::vector<qvRef<qvPDFFont>>();
  return asked_for.empty() ? nullptr : qvMakeRef<qvReportFont>(this, asked_for.front());
}

qvRef<qvPDFFont> qvReportDoc::FindFont(const qvString& name) {
  // The name is first looked up among the font resources of the current page. Only when that gives
  // no font does it serve as the key of an appearance font.
  if (const qvReportPage* const page = GetCurrentPage(); page && page->Pdf()) {
    qvPDFResource* const named =
        page->Pdf()->GetResourceMap().Lookup(name.ToUTF8(), ResourceType::Font);
    if (auto* const font = dynamic_cast<qvPDFFont*>(named)) return qvRef<qvPDFFont>(font);
  }
  return CreateAppearanceFont(name);
}

// ---- Page numbers ----

qvPageNumbers& qvReportDoc::GetPageNumbers() {
  // Made at the first call, so the reference can be relied on. The cast holds because
  // SetPageNumbers stores either a qvPageNumbers or null.
  if (!page_numbers_) page_numbers_ = qvMakeRef<qvPageNumbers>(this);
  return static_cast<qvPageNumbers&>(*page_numbers_);
}

// An object of another type clears the numbering just as null does.
void qvReportDoc::SetPageNumbers(qvRef<qvObject> numbers) {
  page_numbers_ = dynamic_cast<qvPageNumbers*>(numbers.get()) ? std::move(numbers) : nullptr;
  if (page_numbers_) page_numbers_->SetDocument(this);
}

// Of an earlier numbering: the saved file has them in its pages' content.
void qvReportDoc::DeleteSavedPageNumbers() {
  // Marked content can be nested, so the search climbs from the innermost mark outwards until one
  // has the numbering's mark in its properties.
  const auto is_number = [](const qvReportPage& page, const qvPDFObject& object) {
    const qvContentMark* around = page.GetMarkedContent(object);
    while (around && around->properties.find(qvPageNumbers::mark) == std::string::npos)
      around = around->outer.get();
    return around != nullptr;
  };
  for (std::size_t index = 0; index < GetPageCount(); ++index) {
    const Bytes content = Pdf().GetPagePtr(index)->GetContent();
    // The raw bytes are searched first, so that objects are made only for pages that contain the
    // mark at all.
    if (std::ranges::search(content, qvPageNumbers::mark).empty()) continue;
    const qvRef<qvReportPage> page(GetPage(index));
    // A list of its own, with references: it can be thinned out here, and keeps the numbers alive
    // while they leave the page.
    qvReportPage::Objects numbers = page->GetObjects();
    std::erase_if(numbers, [&](const auto& object) { return !is_number(*page, *object); });
    std::vector<qvPDFObject*> recorded;
    for (const qvRef<qvPDFObject>& number : numbers)
      recorded.push_back(number.get());
    // Recorded before the deletion, while the objects are still on their page.
    if (qvUndoManager* const undo = GetUndoManager()) undo->DeleteObjectsAction(recorded);
    for (const qvRef<qvPDFObject>& number : numbers)
      DeleteObject(*number);
  }
}

HRESULT qvReportDoc::SetPageNumbering(Varkel::Folvane::IqvPageNumbersPosition position,
                                      const qvString& font_key, std::int32_t horizontal_margin,
                                      std::int32_t vertical_margin, COLORREF color,
                                      std::int32_t first_page, const qvString& format) {
  using enum Varkel::Folvane::IqvPageNumbersPosition;
  // The test takes the positions as one unbroken range of the enumeration. It comes first, so a
  // refused call has changed nothing.
  if (position < qvPageNumbersPositionNoPageNumbers ||
      position > qvPageNumbersPositionBottomRight) {
    return E_INVALIDARG;
  }
  const qvRef<qvPageNumbers> numbers(&GetPageNumbers());
  const std::pair<const char16_t*, AttributeValue> values[] = {
      {u"Position", position},
      {u"Font", font_key},
      {u"ExtraMarginHorz", horizontal_margin},
      {u"ExtraMarginVert", vertical_margin},
      {u"Color", color},
      {u"StartWithPage", first_page},
      {u"FormatW", format}};
  // Both guards last until the return, so the deletion of old numbers and the new settings fall
  // into one step.
  const qvUndoManager::RecordedChange as_a_whole(GetUndoManager());
  const qvUndoManager::Step one_step(GetUndoManager());
  DeleteSavedPageNumbers();
  RecordUndo(*numbers);
  const bool records = numbers->GetUndoEnabled();
  // RecordUndo has just recorded the object as a whole. Its own recording is off meanwhile, so the
  // seven attributes don't add entries of their own.
  numbers->SetUndoEnabled(false);
  for (const auto& [name, value] : values)
    numbers->SetAttribute(name, value);
  // Back to what it was, which need not have been on.
  numbers->SetUndoEnabled(records);
  return S_OK;
}

bool qvReportDoc::HasPageNumbers() const {
  return page_numbers_ && static_cast<const qvPageNumbers&>(*page_numbers_).IsShown();
}

// Every page gets the same object, set to that page, so a caller must be done with one number
// before asking for the next. Null where the numbering has no text for the page.
qvRef<qvPDFObject> qvReportDoc::GetPageNumber(std::size_t page) {
  if (!HasPageNumbers()) return nullptr;
  qvPageNumbers& numbers = GetPageNumbers();
  if (numbers.GetTextForPage(page, GetPageCount()).empty()) return nullptr;
  numbers.SetPage(static_cast<std::int32_t>(page));
  return qvRef<qvPDFObject>(&numbers);
}
