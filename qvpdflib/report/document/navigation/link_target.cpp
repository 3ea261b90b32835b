/*
 * Turns the destination of a file's link into words such as "Pages[2] XYZ 30 200 null", and such
 * words back into a destination. The target is read first, as an address or a page step; the form
 * with the place adds the view to it. One table of views serves both directions, so what is
 * written for a view can be read again.
 */
#include "report/document/navigation/link_target.h"

#include <algorithm>
#include <sstream>

#include "pdf/document/document.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/document/names/object_paths.h"

namespace {

// The ways to show a page, with the count of their numbers.
struct View {
  std::string_view kind;
  std::size_t numbers;
};
constexpr View views[] = {{"XYZ", 3},   {"FitR", 4},  {"FitH", 1}, {"FitV", 1},
                          {"FitBH", 1}, {"FitBV", 1}, {"Fit", 0},  {"FitB", 0}};

}  // namespace

const qvPDFDestination* qvGetLinkDestination(qvPDFHyperLink& link) {
  auto* const place = dynamic_cast<qvPDFHyperLinkBookmark*>(&link);
  // The link's own destination goes before that of its action.
  if (place && place->Dest.Get()) return place->Dest.Get();
  auto* const action = dynamic_cast<qvPDFActionGoTo*>(link.A.Get());
  return action && action->S == "GoTo" ? action->GetDestination() : nullptr;
}

qvString qvGetLinkTarget(qvPDFHyperLink& link) {
  if (qvString address = link.GetURL(); !address.IsEmpty()) return address;
  const qvPDFDestination* const destination = qvGetLinkDestination(link);
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  if (!page || !page->GetDocument()) return {};
  // The index counts from 0 and the step from 1: the first page becomes "Pages[1]".
  const std::size_t index = page->GetDocument()->GetPageIndex(page);
  return index == qvPDFDocument::no_page ? qvString()
                                         : qvString::FromWide(qvMakePathStep(u"Pages", index));
}

qvString qvGetLinkPlace(qvPDFHyperLink& link) {
  qvString target = qvGetLinkTarget(link);
  const qvPDFDestination* const destination =
      link.GetURL().IsEmpty() && !target.IsEmpty() ? qvGetLinkDestination(link) : nullptr;
  // Only the first two numbers make a place. "XYZ null null 2" has nothing but its third and "Fit"
  // has none, so both give the page alone.
  const bool has_place =
      destination && (destination->GetParameter(0) || destination->GetParameter(1));
  const qvString view = has_place ? qvDescribeView(*destination) : qvString();
  if (view.IsEmpty()) return target;
  target.AppendA(" ");
  target.Append(view);
  return target;
}

bool qvLeadsTo(qvPDFHyperLink& link, const qvString& target) {
  return qvGetLinkTarget(link).IsEqual(target) || qvGetLinkPlace(link).IsEqual(target);
}

qvString qvDescribeView(const qvPDFDestination& destination) {
  const auto* const view = std::ranges::find(views, destination.GetKind(), &View::kind);
  if (view == std::end(views)) return {};
  std::string text(view->kind);
  // The count comes from the table, and a missing number is written as "null", so that those
  // behind it keep their position.
  for (std::size_t i = 0; i < view->numbers; ++i) {
    text += ' ';
    if (const std::optional<double> number = destination.GetParameter(i))
      WriteNumber(text, *number);
    else
      text += "null";
  }
  return qvString::FromUTF8(text);
}

qvRef<qvPDFDestination> qvMakeDestination(qvPDFPage& page, const qvString& text) {
  std::istringstream words(text.ToUTF8());
  std::string word;
  words >> word;
  const auto* const view = std::ranges::find(views, word, &View::kind);
  if (view == std::end(views)) return nullptr;
  std::optional<double> numbers[4];
  // A word that isn't a number still takes up its position: "XYZ 30 null 2" sets the first and the
  // third and leaves the second empty. Numbers that are missing at the end stay empty too, and
  // words beyond the count are ignored.
  for (std::size_t i = 0; i < view->numbers && words >> word; ++i) {
    std::size_t used = 0;
    const double number = ReadNumber(word, &used);
    if (used > 0) numbers[i] = number;
  }
  const auto& [first, second, third, fourth] = numbers;
  auto destination = qvMakeRef<qvPDFDestination>();
  // The destination gets just as many numbers as its view has, empty ones included.
  if (view->numbers == 0) destination->Set(&page, view->kind);
  if (view->numbers == 1) destination->Set(&page, view->kind, {first});
  if (view->numbers == 3) destination->Set(&page, view->kind, {first, second, third});
  if (view->numbers == 4) destination->Set(&page, view->kind, {first, second, third, fourth});
  return destination;
}
