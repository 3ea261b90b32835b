/*
 * Decides at a save whether the form's XML still says words that its pages have lost, and leaves
 * it out if so. Each known page whose content differs from its source is read twice: the words as
 * stored count up, the words as they stand now count down. What stays above zero is lost. The
 * texts of the XML are split by the same rules, so both sides compare whole words, and a single
 * match is enough.
 */
#include "report/fields/old_description.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string>
#include <utility>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/saving/second_copies.h"
#include "pdf/syntax/reading/source.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/text_target.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/pages/report_page.h"

namespace {

using CountedWords = std::map<std::u16string, int, std::less<>>;  // how often each is said

// The range ends just below the surrogates, so kana and Hangul syllables are also taken one by
// one.
constexpr bool IsIdeograph(char16_t letter) {
  return letter >= 0x2E80 && letter < 0xD800;
}

// Above ASCII, the letters up to U+00BF and the two blocks of punctuation part words. Surrogates
// count as part of a word, which keeps their pairs together.
constexpr bool IsInWord(char16_t letter) {
  if (letter < 0x80) return qvIsAsciiDigit(letter) || qvIsAsciiLetter(letter);
  return letter > 0xBF && (letter < 0x2000 || letter > 0x206F) &&
         (letter < 0x3000 || letter > 0x303F);
}

// Ideographs have no blanks between words, so each counts as one.
void AddWords(std::u16string_view text, int count, CountedWords& words) {
  // "Total: 12" gives "Total" and "12"; the colon and the blank are stepped over singly.
  for (std::size_t start = 0, end; start < text.size(); start = end) {
    end = start + 1;
    if (!IsInWord(text[start])) continue;
    while (end < text.size() && IsInWord(text[end]) && !IsIdeograph(text[start]) &&
           !IsIdeograph(text[end]))
      ++end;
    // With a count of -1, a word that only the new page has falls below zero, and the caller
    // erases it.
    words[std::u16string(text.substr(start, end - start))] += count;
  }
}

void AddWordsOf(qvPDFPage& page, int count, CountedWords& words) {
  qvTextTarget text;
  text.visible = qvPaperAreaOf(page);
  qvDrawContent(page, text);
  text.DropRepeatedText();
  AddWords(qvString::FromUTF8(text.Finish()).ToWide(), count, words);
}

// Null for one that is new.
qvRef<qvPDFPage> ReadAsInFile(qvPDFPage& page) {
  qvPDFSource* const source = page.GetSource();
  if (!source || page.GetSourceNumber() == 0) return nullptr;
  qvVariant value = source->Resolve(qvVariant::Reference(page.GetSourceNumber()));
  if (!value.GetDictionary()) return nullptr;
  qvDictionary keys = *value.GetDictionary();
  constexpr int most_levels = 64;
  // The first round looks at the page itself and adds nothing; each later one goes to a parent. As
  // only empty keys are filled, the nearest ancestor wins. The limit ends a chain of parents that
  // runs in a circle.
  for (int level = 0; level < most_levels && value.GetDictionary(); ++level) {
    for (const char* const key : {"Resources", "MediaBox", "CropBox", "Rotate"}) {
      if (keys[key].IsEmpty()) keys.Set(key, (*value.GetDictionary())[key]);
    }
    value = source->Resolve((*value.GetDictionary())["Parent"]);
  }
  auto as_in_file = qvMakeRef<qvPDFPage>(*page.GetDocument());
  as_in_file->Read(std::move(keys), *source, page.GetSourceNumber());
  return as_in_file;
}

// "&#228;" and the five that have names.
char16_t ReadEntity(std::u16string_view name) {
  constexpr std::pair<std::u16string_view, char16_t> named[] = {
      {u"amp", u'&'}, {u"lt", u'<'}, {u"gt", u'>'}, {u"quot", u'"'}, {u"apos", u'\''}};
  for (const auto& [known, letter] : named) {
    if (name == known) return letter;
  }
  // An unknown name becomes a blank and so parts words.
  if (!name.starts_with(u'#')) return u' ';
  // The bit makes "X" an "x": "#xE4" leaves the digits "E4", which are 228.
  const bool is_hex = name.size() > 1 && (name[1] | 32) == u'x';
  const std::string digits(name.begin() + (is_hex ? 2 : 1), name.end());
  unsigned number = 0;
  // Without usable digits the number stays 0, which parts words like a blank.
  std::from_chars(digits.data(), digits.data() + digits.size(), number, is_hex ? 16 : 10);
  return static_cast<char16_t>(number);
}

// What stands between the tags.
std::u16string ReadTexts(std::u16string_view xml) {
  constexpr std::size_t longest_entity = 10;
  std::u16string texts;
  for (std::size_t i = 0; i < xml.size(); ++i) {
    // The view is cut at its end only, so that positions found in it hold for the whole text. An
    // "&" without a ";" among the nine letters after it, or a "<" that is never closed, is copied
    // as it stands.
    const std::size_t end = xml[i] == u'<'   ? xml.find(u'>', i)
                            : xml[i] == u'&' ? xml.substr(0, i + longest_entity).find(u';', i)
                                             : xml.npos;
    if (end == xml.npos) {
      texts += xml[i];
      continue;
    }
    // A tag becomes a line break, or the words on both sides of it would run together.
    texts += xml[i] == u'<' ? u'\n' : ReadEntity(xml.substr(i + 1, end - i - 1));
    i = end;
  }
  return texts;
}

}  // namespace

void qvLeaveOutDescriptionOfLostWords(qvReportDoc& document) {
  if (document.AsItsFileSays().IsAsOpened()) return;
  const qvPDFAcroFormDictionary* const form = document.Pdf().GetCatalog().AcroForm.Get();
  if (!form || form->XFA.IsEmpty()) return;
  CountedWords lost;
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    const qvPageWork work;
    const qvReportDoc::PageReading reading(document, page->GetPage());
    const qvRef<qvPDFPage> before = ReadAsInFile(*page->Pdf());
    const qvRef<qvPDFPage> now = before ? page->MakeSnapshot() : nullptr;
    if (!now || before->GetContent() == now->GetContent()) continue;
    AddWordsOf(*before, 1, lost);
    AddWordsOf(*now, -1, lost);
  }
  // A word that moved between two changed pages comes out at 0 and isn't lost. One that stood
  // twice and now stands once stays at 1, and is.
  std::erase_if(lost, [](const auto& word) { return word.second <= 0; });
  if (lost.empty()) return;
  CountedWords said;
  AddWords(ReadTexts(document.GetForm().GetXFA().ToWide()), 1, said);
  if (std::ranges::any_of(lost, [&](const auto& word) { return said.contains(word.first); }))
    qvLeaveOutFormDescription(document.Pdf());
}
