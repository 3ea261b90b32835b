// What independent programs make of the files that we write: whether they are sound, how their
// pages look, and which words stand where. Pages count from 1.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tests/support/files.h"
#include "tests/support/page_picture.h"

// The test fails when qpdf has anything to complain of.
void ExpectSoundPDF(const std::filesystem::path& file);

enum class Reader { Poppler, Mu };
inline constexpr Reader all_readers[] = {Reader::Poppler, Reader::Mu};

struct ReaderSettings {
  int page = 1;
  double dots_per_inch = 72;
  bool is_cropped = true;    // Poppler can show the whole media box instead
  std::string options = {};  // more words for that reader's command
};
// The test fails when the reader does, unless the caller takes what it said to judge by itself;
// the picture may be empty then.
PagePicture DrawWith(Reader reader, const std::filesystem::path& file,
                     const ReaderSettings& settings = {}, CommandResult* said = nullptr);

// Of each page, in the order of its content, with one blank between words and lines.
std::vector<std::string> ReadPageTexts(const std::filesystem::path& file);
std::string ReadWords(const std::filesystem::path& file, int page = 1);

// In points from the top left corner.
struct PlacedWord {
  std::string text;
  double left = 0, top = 0, right = 0, bottom = 0;
};
struct PageOfWords {
  double width = 0, height = 0;
  std::vector<PlacedWord> words = {};  // in the order of the content
};
std::vector<PageOfWords> ReadPlacedWords(const std::filesystem::path& file);

// What a script prints that mutool runs on a document, which it finds in `file`. Of a link,
// `boundsOf(link)` and `uriOf(link)` tell; `pageOf(uri)` counts from 1.
std::string RunOnDocument(const std::filesystem::path& file, const std::string& script);

// An office program converts files of the folder ("*.rtf") and puts the results beside them. It is
// slow to start, so give it all files at once.
void ConvertWithOffice(const TemporaryFolder& folder, const std::string& files,
                       const std::string& format = "pdf");
