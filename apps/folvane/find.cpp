// folvane find and folvane redact, which go through the same matches.
#include <algorithm>
#include <iostream>
#include <map>

#include "apps/folvane/commands.h"
#include "apps/folvane/documents.h"

using namespace Varkel::Folvane;

namespace {

// By the numbers of their pages.
std::map<int, std::vector<IqvRectangle>> FindAllMatches(IqvDocument& document,
                                                        const std::string& text) {
  std::map<int, std::vector<IqvRectangle>> found;
  for (auto option = IqvReachTextOption::qvReachTextOptionStart;
       !document.ReachText(option, text).empty();
       option = IqvReachTextOption::qvReachTextOptionCurrent) {
    const IqvDocument::TextMatch match = document.LastMatch();
    for (const IqvRectangle& rectangle : match.rectangles)
      found[match.page_number].push_back(rectangle);
  }
  return found;
}

// May it hide a text from the search? Everything else that is wrong with a page is only told.
bool HidesText(const IqvObject& error) {
  if (error.Attribute("AttributeName").Value().ToString() == "Contents") return true;
  constexpr int hiding_errors[] = {-21, -23, -25};  // unreadable, too much, without a font
  return error.Attribute("ObjectName").Value().ToString() == "Contents" &&
         std::ranges::count(hiding_errors, error.Attribute("ErrorCode").Value().ToInt()) != 0;
}

void NeedReadPages(const IqvDocument& document, const std::string& file) {
  const auto errors = document.Attribute("Errors").Value().ToObjects();
  const auto hiding = std::ranges::find_if(errors, HidesText);
  if (hiding == errors.end()) return;
  TellErrors(document, file);
  const std::string page = hiding->Attribute("PageNumber").Value().ToString();
  throw Failure(file, "page " + page + " has content that can't be read");
}

// Turning to the page of a match must not run what the document does then.
constexpr auto no_actions = IqvActionCategoriesConstants::qvActionCategoryNone;

}  // namespace

int ShowMatches(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  IqvDocument document = OpenDocument(arguments, no_actions);
  for (const auto& [page, rectangles] : FindAllMatches(document, arguments.Files()[1])) {
    for (const auto& [left, top, right, bottom] : rectangles)
      std::cout << page << ' ' << left << ' ' << top << ' ' << right << ' ' << bottom << '\n';
  }
  TellErrors(document, file);
  return FinishOutput(file);
}

int RedactText(const Arguments& arguments) {
  const std::string& file = arguments.Files()[0];
  const std::string& target = arguments.Files()[1];
  IqvDocument document = OpenDocument(arguments, no_actions);
  if (!document.CanModify()) return Fail(file, "may not be changed without its owner's password");
  const auto matches = FindAllMatches(document, arguments.Files()[2]);
  NeedReadPages(document, file);
  for (const auto& [page, rectangles] : matches) {
    document.SetCurrentPageNumber(page);
    if (!document.Redact(rectangles))
      return Fail(file, "page " + std::to_string(page) + " has content that can't be read");
  }
  SaveDocument(document, target);
  return 0;
}
