// The sentences of a page, for who reads them out and shows where he is.
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/search/text_search.h"
#include "report/text/object/editable_text.h"

namespace {

// One sentence within one object. The reference keeps the object alive for as long as the list is
// used.
struct Sentence {
  qvRef<qvPDFObject> object;
  std::u16string text;
  std::size_t first = 0;  // where it begins in the object's text
};

// A sentence runs to its full stop, or to the end of the object's text, so it never spans two
// objects, and "3.14" counts as two. The list is read anew on each call: a sentence's index holds
// only while the page's text stays as it is.
std::vector<Sentence> ReadSentences(qvReportDoc& document, std::size_t index) {
  constexpr std::u16string_view blanks = u" \t\r\n";
  std::vector<Sentence> sentences;
  qvReportPage* const page = document.GetPage(index);
  if (!page) return sentences;
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetObjects())) {
    if (!object->HasValidText()) continue;
    const std::u16string text = object->GetText()->ToWide();
    for (std::size_t first = 0; (first = text.find_first_not_of(blanks, first)) != text.npos;) {
      // Without a further full stop, find gives npos and min turns that into the last index. In
      // "Hi. Yes" the first sentence ends at 3; the second begins at 4 and ends at min(npos, 6) +
      // 1 = 7.
      const std::size_t end = std::min(text.find(u'.', first), text.size() - 1) + 1;
      sentences.push_back({object, text.substr(first, end - first), first});
      first = end;
    }
  }
  return sentences;
}

// First and last character; none when it has fewer words.
std::optional<std::pair<std::size_t, std::size_t>> FindWord(std::u16string_view text,
                                                            std::size_t number) {
  // Only blanks part words here, not tabs or line breaks. For word 1 of "One two", the first round
  // counts number down to 0 and moves to 4; the second gives 4 and 6.
  for (std::size_t first = 0; first < text.size();) {
    const std::size_t end = std::min(text.find(u' ', first), text.size());
    if (number-- == 0) return std::pair(first, end - 1);
    first = std::min(text.find_first_not_of(u' ', end), text.size());
  }
  return std::nullopt;
}

}  // namespace

std::size_t qvTextSearch::CountSentences(std::size_t page) const {
  return ReadSentences(document_, page).size();
}

qvString qvTextSearch::GetSentence(std::size_t index, std::size_t page) const {
  const std::vector<Sentence> sentences = ReadSentences(document_, page);
  return index < sentences.size() ? qvString::FromWide(sentences[index].text) : qvString();
}

bool qvTextSearch::MarkSentenceWord(std::size_t sentence, std::optional<std::size_t> word,
                                    COLORREF color, std::size_t page) {
  document_.DisactivateAllObjects();
  const std::vector<Sentence> sentences = ReadSentences(document_, page);
  if (sentence >= sentences.size()) return false;
  const auto& [object, text, begin] = sentences[sentence];
  // The full stop is not marked. A sentence that is nothing else is turned down here, which also
  // keeps size() - 1 from wrapping below.
  const std::u16string_view words(text.data(), text.size() - (text.ends_with(u'.') ? 1 : 0));
  if (words.empty()) return false;
  const auto range = word ? FindWord(words, *word) : std::pair(std::size_t{0}, words.size() - 1);
  qvEditableText editable;
  if (!range || !qvMayEditText(*object) || !object->GetEditableText(editable)) return false;
  FString marked = editable.text;
  // The range counts from the start of the sentence, so begin is added to both ends: a word at 0
  // to 2 in a sentence that begins at 4 is marked from 4 to 6.
  marked.SetAttribute(static_cast<int>(begin + range->first),
                      static_cast<int>(begin + range->second), TextAttribute::Highlight,
                      static_cast<std::int32_t>(color));
  qvUndoManager* const undo = document_.GetUndoManager();
  const qvUndoManager::RecordedChange as_one_step(undo);
  // The object is recorded before its new text is set, while it is still as it was.
  if (undo) undo->RecordChange({object.get()});
  return object->SetEditableText(marked);
}
