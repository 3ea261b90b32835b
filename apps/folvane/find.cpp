// folvane find and folvane redact, which go through the same matches.
#include <algorithm>
#include <filesystem>
#include <iostream>
#include <map>
#include <set>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"
#include "apps/folvane/messages.h"

using namespace Varkel::Folvane;

namespace {

// The areas of one page, kept apart because they are removed in different ways: shown ones by
// Redact, hidden ones by RedactHiddenText. A match can have several rectangles, so their number is
// not the number of matches.
struct PageMatches {
  std::vector<IqvRectangle> shown;
  std::vector<IqvRectangle> hidden;
};

// count includes the hidden matches. The map keeps the pages in order of their numbers, which is
// the order of the output and of the redaction.
struct Matches {
  std::size_t count = 0;
  std::size_t hidden_count = 0;  // among them
  std::map<int, PageMatches> by_page;
};

Matches FindAllMatches(IqvDocument& document, const std::string& text, bool everything = false) {
  Matches found;
  for (const IqvDocument::TextMatch& match : document.FindAll(text, everything)) {
    ++found.count;
    found.hidden_count += match.is_hidden ? 1 : 0;
    PageMatches& page = found.by_page[match.page_number];
    std::vector<IqvRectangle>& on_page = match.is_hidden ? page.hidden : page.shown;
    on_page.insert(on_page.end(), match.rectangles.begin(), match.rectangles.end());
  }
  return found;
}

// May it hide a text from the search? Everything else that is wrong with a page is only told.
bool HidesText(const IqvObject& error) {
  // An error in an attribute "Contents" counts whatever its code; one in an object of that name
  // counts only with a code from the list below.
  if (error.Attribute("AttributeName").Value().ToString() == "Contents") return true;
  // unreadable, too much, without a font, left out as damaged, without a character map
  constexpr int hiding_errors[] = {-21, -23, -25, -26, -27};
  return error.Attribute("ObjectName").Value().ToString() == "Contents" &&
         std::ranges::count(hiding_errors, error.Attribute("ErrorCode").Value().ToInt()) != 0;
}

// The pages whose text can't have been found completely; 0 stands for an unknown one.
std::set<int> FindUnreadPages(const IqvDocument& document) {
  // Errors holds what has gone wrong so far, so this tells something about the search only after
  // FindAllMatches has run.
  std::set<int> pages;
  for (const IqvObject& error : document.Attribute("Errors").Value().ToObjects()) {
    if (HidesText(error)) pages.insert(error.Attribute("PageNumber").Value().ToInt());
  }
  return pages;
}

[[noreturn]] void FailAtUnreadPage(const std::string& file, int page) {
  throw Failure(file, "page " + std::to_string(page) + " has content that can't be read");
}

// Without a match, "not found" is an honest answer only if the pages could be read. FinishOutput
// throws first if the file as a whole has a reason to give; otherwise the lowest page number is
// named.
void NeedReadPages(const IqvDocument& document, const std::string& file) {
  const std::set<int> unread = FindUnreadPages(document);
  if (unread.empty()) return;
  TellErrors(document, file);
  FinishOutput(document, file);  // the whole file may be lost
  FailAtUnreadPage(file, *unread.begin());
}

// Turning to the page of a match must not run what the document does then.
constexpr auto no_actions = IqvActionCategoriesConstants::qvActionCategoryNone;

// What can't be searched may hold it as well.
std::string TellPlace(const std::string& where, const std::string& words) {
  // A place "perhaps in its picture" is told as "may still say it: in its picture", without the
  // words; a place without doubt is told with them.
  constexpr std::string_view doubt = "perhaps ";
  const std::size_t at = where.find(doubt);
  if (at == where.npos) return "still says it: " + where + ": \"" + words + '"';
  return "may still say it: " + where.substr(0, at) + where.substr(at + doubt.size());
}

// Each running head is one line, however many pages have it. Answers whether anything says it in
// the same capitals: others were meant to stay.
bool TellWhereTextIs(const IqvDocument& document, const std::string& file,
                     const std::string& text) {
  // One place with the same words, and the pages where that was found.
  struct Line {
    std::string place;
    std::string words;
    bool has_same_capitals;
    std::vector<int> pages;
  };
  std::vector<Line> lines;
  std::map<std::pair<std::string, std::string>, std::size_t> on_pages;
  for (const auto& [page, place, words, has_same_capitals] : document.FindEverywhere(text)) {
    std::size_t line = lines.size();
    // The same words at the same place share a line: a running head on pages 1 to 3 is found three
    // times and ends as one line with three pages. Page 0 means that the place is on no page; each
    // of those gets a line of its own, so the first page number is enough to tell the two sorts
    // apart below.
    if (page != 0) line = on_pages.try_emplace({place, words}, line).first->second;
    // The index equals the size only when no earlier line fits.
    if (line == lines.size()) lines.push_back({place, words, has_same_capitals, {}});
    lines[line].pages.push_back(page);
  }
  bool has_picture = false;
  for (const auto& [place, words, has_same_capitals, pages] : lines) {
    has_picture |= place == "perhaps in its picture";
    std::string where = place;
    if (pages[0] != 0) {
      where = NamePages(pages);
      if (!place.empty()) where += ", " + place;
    }
    Tell(file, TellPlace(where, words));
  }
  if (has_picture) Tell(file, "pictures can be searched once \"folvane ocr\" has read their words");
  return std::ranges::any_of(lines, &Line::has_same_capitals);
}

// The file itself is looked through, unless it went down a pipe.
bool TellWhatIsLeft(const IqvDocument& document, const Arguments& arguments, bool is_file) {
  const std::string& target = arguments.Files()[1];
  IqvDocument copy;
  copy.SetAllowedActionCategories(no_actions);
  // The copy is opened with the password that was given for the source. If that fails, the
  // document in memory is searched instead, so the question is answered in either case.
  const bool is_open = is_file && copy.Open(target, arguments.Option("--password"));
  return TellWhereTextIs(is_open ? copy : document, target, arguments.Files()[2]);
}

// An empty list skips its step and counts as done. After a failure with the shown ones, the hidden
// ones aren't tried.
bool RedactPage(IqvDocument& document, const PageMatches& matches) {
  return (matches.shown.empty() || document.Redact(matches.shown)) &&
         (matches.hidden.empty() || document.RedactHiddenText(matches.hidden));
}

// Unlike RedactPage, this calls the library even without a shown match, because a page may be here
// only for being unreadable.
bool RedactDamagedPage(IqvDocument& document, const PageMatches& matches) {
  return document.RedactDamagedPage(matches.shown) &&
         (matches.hidden.empty() || document.RedactHiddenText(matches.hidden));
}

// Answers the pages that can't be read completely. What nobody could look at stays out of the copy.
std::set<int> RedactPages(IqvDocument& document, const std::string& file, Matches matches) {
  std::set<int> unread = FindUnreadPages(document);
  // Gives unread pages without a match an entry too, so that the loop below visits them;
  // try_emplace leaves the matches of the others as they are.
  for (const int page : unread)
    matches.by_page.try_emplace(page);
  for (const auto& [page, on_page] : matches.by_page) {
    document.SetCurrentPageNumber(page);
    // A page that was read goes the usual way first. If that fails, or the page is unread, it is
    // treated as damaged and counts as unread from then on.
    if (!unread.contains(page) && RedactPage(document, on_page)) continue;
    // Page 0 can't be treated, as nobody knows which page it is, so the command ends. It comes
    // before the higher numbers in the map, and nothing has been saved yet.
    if (page == 0 || !RedactDamagedPage(document, on_page)) {
      TellErrors(document, file);
      FailAtUnreadPage(file, page);
    }
    unread.insert(page);
  }
  return unread;
}

// "2 places blacked out, 1 removed that nobody sees"
std::string DescribeWork(const Matches& matches) {
  // Three matches with one hidden give "2 places blacked out, 1 removed that nobody sees"; a
  // single hidden one gives "1 place removed that nobody sees".
  const std::size_t shown = matches.count - matches.hidden_count;
  const auto places = [](std::size_t count) {
    return std::to_string(count) + (count == 1 ? " place" : " places");
  };
  if (shown == 0) return places(matches.hidden_count) + " removed that nobody sees";
  const std::string done = places(shown) + " blacked out";
  return matches.hidden_count == 0
             ? done
             : done + ", " + std::to_string(matches.hidden_count) + " removed that nobody sees";
}

// Begins with a comma because it is put behind DescribeWork's text; empty when no picture was
// changed.
std::string DescribePhotos(int count) {
  if (count == 0) return {};
  return ", " + (count == 1 ? "a picture" : std::to_string(count) + " pictures") +
         " cleaned of notes that said it";
}

}  // namespace

int ShowMatches(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const std::string& text = arguments.Files()[1];
  if (text.empty()) throw Failure("find", "there is no text to look for");
  IqvDocument document = OpenDocument(arguments, no_actions);
  const Matches matches = FindAllMatches(document, text);
  // With a match, unread pages end in warnings only; without one they make the answer uncertain,
  // and this throws.
  if (matches.count == 0) NeedReadPages(document, file);
  for (const auto& [page, on_page] : matches.by_page) {
    for (const auto& [left, top, right, bottom] : on_page.shown)
      std::cout << page << ' ' << left << ' ' << top << ' ' << right << ' ' << bottom << '\n';
  }
  TellErrors(document, file);
  FinishOutput(document, file);
  // Status 1 tells a calling script that nothing was found, without a message.
  return matches.count == 0 ? 1 : 0;
}

int RedactText(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const std::string& text = arguments.Files()[2];
  // Blanks alone are refused as well, since they would match between words everywhere.
  if (text.find_first_not_of(' ') == text.npos)
    throw Failure("redact", "there is no text to remove");
  IqvDocument document = OpenDocument(arguments, no_actions);
  if (!document.CanModify()) throw Failure(file, "may not be changed without its owner's password");
  const IqvPageJob job;
  const Matches matches = FindAllMatches(document, text, true);
  if (matches.count == 0) {
    // Must come first: it throws if a page couldn't be read, and only after it may the message
    // below say that no page has the text. Places that FindEverywhere knows are still told before
    // the command fails.
    NeedReadPages(document, file);
    TellWhereTextIs(document, file, text);
    throw Failure(file, "no page says \"" + text + "\" like this, so no copy was made");
  }
  const std::set<int> unread = RedactPages(document, file, matches);
  const int photos = document.RedactPictureNotes(text);
  const std::string& target = arguments.Files()[1];
  SaveDocument(document, target);
  const std::string done = DescribeWork(matches) + DescribePhotos(photos);
  // Asked after saving, when the file is there. If the target is no regular file, standard output
  // may be carrying the copy itself, so the report goes to Tell, as the warnings do.
  const bool is_file = std::filesystem::is_regular_file(target);
  if (is_file)
    std::cout << done << '\n';
  else
    Tell(target, done);
  const bool is_left = TellWhatIsLeft(document, arguments, is_file);
  if (!unread.empty()) {
    Tell(file, NamePages({unread.begin(), unread.end()}) +
                   ": some content can't be read, and is not in the copy");
  }
  FinishOutput(document, file);
  // The copy has been written in both cases. 1 means that it needs a look: content was left out as
  // unreadable, or something still says the text in the same capitals.
  return unread.empty() && !is_left ? 0 : 1;
}
