// Documents damaged at random: whatever happens to a file, reading it ends soon and in order.
// FOLVANE_MUTATIONS says how many to try, FOLVANE_SEED where to begin, FOLVANE_FOLDER with which
// documents.
#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/core_document.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"
#include "tests/pdf/document/load_all.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"

namespace fs = std::filesystem;

namespace {

using Random = std::mt19937;

// A limit of 0 gives 0 without drawing a number, so callers may pass the size of an empty text;
// otherwise the result lies between 0 and limit - 1.
std::size_t Below(Random& random, std::size_t limit) {
  return limit ? random() % limit : 0;
}

std::vector<std::string> ReadSeeds() {
  std::vector<std::string> seeds;
  // A chosen folder replaces both usual ones: the second entry is then an empty path, which the
  // loop skips.
  const char* const chosen = std::getenv("FOLVANE_FOLDER");
  for (const fs::path& folder :
       {chosen ? fs::path(chosen) : TestFile("examples"), chosen ? fs::path() : CorpusFile("")}) {
    if (folder.empty()) continue;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.path().extension() != ".pdf" || entry.file_size() > 100'000) continue;
      const auto bytes = ReadFileBytes(entry.path());
      seeds.emplace_back(bytes.begin(), bytes.end());
    }
  }
  return seeds;
}

// The place of some number of the text, and its length; most of what matters in a PDF file hangs
// on numbers.
std::pair<std::size_t, std::size_t> FindNumber(Random& random, const std::string& text) {
  constexpr const char* digits = "0123456789";
  // The search doesn't wrap around, so a text without digits behind the random place gives {0, 0}.
  // It may also land inside a number: from the 1 in 612 it returns the place of 12.
  const std::size_t start = text.find_first_of(digits, Below(random, text.size()));
  if (start == text.npos) return {0, 0};
  return {start, std::min(text.find_first_not_of(digits, start), text.size()) - start};
}

// place fits the one change that follows, since it is below the size, or 0 for an empty text,
// where insert and erase at 0 are still allowed.
void Mutate(Random& random, std::string& text, const std::string& other) {
  const std::size_t place = Below(random, text.size());
  switch (random() % 7) {
    case 0:
      if (!text.empty()) text[place] = static_cast<char>(random());
      break;
    case 1:
      text.erase(place, Below(random, 200));
      break;
    case 2:
      text.insert(Below(random, text.size()), text, place, Below(random, 500));
      break;
    case 3:
      text.insert(place, other, Below(random, other.size()), Below(random, 2000));
      break;
    case 4:
      // Cutting can lose most of the text, so it happens in about one of twenty such draws, or one
      // mutation in 140.
      if (random() % 20 == 0) text.resize(place);
      break;
    case 5: {
      constexpr const char* numbers[] = {"0", "-1", "1", "4294967296", "8388607", "99999999999"};
      const auto [start, length] = FindNumber(random, text);
      text.replace(start, length, numbers[random() % std::size(numbers)]);
      break;
    }
    default: {  // references lead elsewhere
      const auto [start, length] = FindNumber(random, text);
      const auto [from, count] = FindNumber(random, text);
      // The number is copied before replace changes the text. Where the second search found
      // nothing the copy is empty, and the first number disappears.
      text.replace(start, length, std::string(text, from, count));
    }
  }
}

// Everything that reads, and then a save.
void UseAll(qvPDFDocument& document) {
  for (std::size_t i = 0; i < document.GetPageCount() && i < 100; ++i) {
    qvPDFPage& page = *document.GetPagePtr(i);
    page.GetShownSize();
    page.GetContent();
    for (std::size_t k = 0; k < page.GetAnnotCount() && k < 100; ++k) {
      if (qvPDFAnnot* annotation = page.GetAnnot(k)) annotation->FindAppearanceByState();
    }
  }
  if (document.GetPageCount() < 100) document.GetCoreDocument();
  LoadAll(document, 1000);
  document.GetInfo();

  for (const bool linearized : {false, true}) {
    document.GetSaveSettings().linearized = linearized;
    document.SaveToStream(std::make_shared<qvBasicStream>());
  }
}

TEST(Mutations, EndInOrder) {
  const std::vector<std::string> seeds = ReadSeeds();
  ASSERT_FALSE(seeds.empty());
  const auto setting = [](const char* name, unsigned otherwise) {
    const char* value = std::getenv(name);
    return value ? static_cast<unsigned>(std::atoi(value)) : otherwise;
  };
  const unsigned first = setting("FOLVANE_SEED", 1);
  const unsigned count = setting("FOLVANE_MUTATIONS", 300);
  int opened = 0;
  for (unsigned seed = first; seed < first + count; ++seed) {
    // The generator starts anew with each seed, so with the same documents FOLVANE_SEED set to the
    // traced number and FOLVANE_MUTATIONS to 1 repeat a failed round alone.
    SCOPED_TRACE(seed);
    Random random(seed);
    std::string text = seeds[Below(random, seeds.size())];
    const std::string& other = seeds[Below(random, seeds.size())];
    for (std::size_t i = 1 + Below(random, 8); i > 0; --i)
      Mutate(random, text, other);
    const std::clock_t start = std::clock();
    OpenedPDF pdf(text);
    if (pdf.result == PDFOpenResult::Opened) ++opened;
    // A document that failed to open is used as well; what counts is that the calls return, within
    // ten seconds of processor time together with opening.
    UseAll(pdf);
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  }
  // If nothing opened, the rounds have tested little but refusal.
  EXPECT_GT(opened, 0);
}

}  // namespace
