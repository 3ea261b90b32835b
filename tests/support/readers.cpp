/*
 * Builds command lines for other programs, runs them through RunCommand and turns what they print
 * or write into values for the tests. Pictures and scripts pass through a temporary folder that
 * goes away when the function returns, so results are read before that. Most failures of a program
 * are reported as test failures along with its output; the functions that read text look at the
 * output alone.
 */
#include "tests/support/readers.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

static PagePicture ReadPpm(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  PagePicture picture;
  std::string kind;
  int highest = 0;
  if (!(file >> kind >> picture.width >> picture.height >> highest) || kind != "P6") return {};
  picture.pixels.resize(3 * static_cast<std::size_t>(picture.width) * picture.height);
  // Exactly one blank ends the header. Skipping more could eat pixels whose bytes look like
  // blanks. A file that is too short makes the read fail and gives an empty picture.
  file.ignore().read(picture.pixels.data(), std::ssize(picture.pixels));
  return file ? picture : PagePicture();
}

void ExpectSoundPDF(const fs::path& file) {
  const CommandResult check = RunCommand("qpdf --check " + ShellQuote(file));
  EXPECT_EQ(check.status, 0) << check.output;
}

PagePicture DrawWith(Reader reader, const fs::path& file, const ReaderSettings& settings,
                     CommandResult* said) {
  const TemporaryFolder folder;
  std::ostringstream command;
  // A reader that hangs is stopped after 120 seconds, and its status then isn't 0.
  command << "timeout 120 " << (reader == Reader::Mu ? "mutool draw" : "pdftoppm") << " -q -r "
          << settings.dots_per_inch << ' ' << settings.options;
  if (reader == Reader::Mu) {
    command << " -c rgb -o " << ShellQuote(folder / "page.ppm") << ' ' << ShellQuote(file) << ' '
            << settings.page;
  } else {
    // This program adds ".ppm" to the name by itself, and -singlefile keeps it from adding a page
    // number, so both readers write page.ppm.
    command << (settings.is_cropped ? " -cropbox" : "") << " -singlefile -f " << settings.page
            << ' ' << ShellQuote(file) << ' ' << ShellQuote(folder / "page");
  }
  const CommandResult result = RunCommand(command.str());
  const PagePicture picture = ReadPpm(folder / "page.ppm");
  if (said) {
    *said = result;
  } else if (result.status != 0 || picture.pixels.empty()) {
    ADD_FAILURE() << command.str() << '\n' << result.output;
  }
  return picture;
}

std::vector<std::string> ReadPageTexts(const fs::path& file) {
  std::vector<std::string> texts;
  std::istringstream pages(RunCommand("pdftotext -q -raw " + ShellQuote(file) + " -").output);
  // A form feed ends each page. A page without words still gets its empty text, so that the index
  // stays the page number less one.
  for (std::string page; std::getline(pages, page, '\f');) {
    std::istringstream words(page);
    std::string& text = texts.emplace_back();
    for (std::string word; words >> word;)
      text += (text.empty() ? "" : " ") + word;
  }
  return texts;
}

std::string ReadWords(const fs::path& file, int page) {
  // A page that doesn't exist throws here.
  return ReadPageTexts(file).at(static_cast<std::size_t>(page - 1));
}

std::vector<PageOfWords> ReadPlacedWords(const fs::path& file) {
  std::vector<PageOfWords> pages;
  std::istringstream lines(RunCommand("pdftotext -q -raw -bbox " + ShellQuote(file) + " -").output);
  for (std::string line; std::getline(lines, line);) {
    PageOfWords page;
    PlacedWord word;
    // The blank at the start of the format skips any indentation. Both numbers have to be read for
    // the line to count as a page, and that line comes before those of its words, so there is a
    // last page to add them to.
    if (std::sscanf(line.c_str(), R"( <page width="%lf" height="%lf")", &page.width,
                    &page.height) == 2) {
      pages.push_back(page);
    } else if (std::sscanf(line.c_str(), R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf")",
                           &word.left, &word.top, &word.right, &word.bottom) == 4) {
      // The text lies between the end of the opening tag and the start of the closing one. Escapes
      // such as &amp; stay as they are.
      const std::size_t start = line.find('>') + 1;
      word.text = line.substr(start, line.rfind('<') - start);
      pages.back().words.push_back(word);
    }
  }
  return pages;
}

std::string RunOnDocument(const fs::path& file, const std::string& script) {
  // Some of its functions had other names before version 1.25.
  constexpr const char* beginning = R"(
      var file = Document.openDocument ? Document.openDocument(scriptArgs[0])
                                       : new Document(scriptArgs[0]);
      function boundsOf(link) { return link.getBounds ? link.getBounds() : link.bounds; }
      // A scheme of one letter is taken for a disk.
      function uriOf(link) {
        return link.getURI ? link.getURI().replace(/^file:\/\/(\w:)/, "$1") : link.uri;
      }
      function pageOf(uri) {
        var page = file.resolveLink(uri);
        return (typeof page == "number" ? page : page.page) + 1;
      })";
  const TemporaryFolder folder;
  // The helpers stand before the script in one file, so it can use them and `file` at once.
  WriteFileBytes(folder / "script.js", beginning + script);
  const CommandResult result =
      RunCommand("mutool run " + ShellQuote(folder / "script.js") + " " + ShellQuote(file));
  EXPECT_EQ(result.status, 0) << result.output;
  return result.output;
}

void ConvertWithOffice(const TemporaryFolder& folder, const std::string& files,
                       const std::string& format) {
  // A profile within the folder keeps the run apart from the user's own settings and from an
  // office that is already open. The files stay unquoted, because the shell has to expand patterns
  // such as *.rtf after the change of folder.
  const CommandResult result = RunCommand(
      "cd " + ShellQuote(folder.Path()) +
      " && soffice -env:UserInstallation=file://\"$PWD\"/profile --headless --convert-to " +
      ShellQuote(format) + " " + files);
  EXPECT_EQ(result.status, 0) << result.output;
}
