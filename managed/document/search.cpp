// How a host finds text, and removes it.
#include <cmath>

#include "managed/document.h"
#include "managed/inside/link.h"
#include "platform/page_work.h"
#include "platform/text.h"
#include "report/document/files/rights.h"
#include "report/redaction/damaged_redaction.h"
#include "report/redaction/hidden_redaction.h"
#include "report/redaction/note_redaction.h"
#include "report/search/hidden_matches.h"
#include "report/search/text_places.h"
#include "report/search/text_search.h"

namespace Varkel::Folvane {

using namespace Inside;

// Finds text for the host and removes what lies in given rectangles. ReachText, LastMatch and
// FindAll work on the one search object of the document, and DescribeMatch turns the engine's
// matches into what the host gets. The members that redact run while the document is at rest;
// those that take rectangles convert them with ToRects and answer false when the engine's code is
// a failure.
IqvPageJob::IqvPageJob() : job_(std::make_unique<qvPageJob>()) {}
// Defined here, where qvPageJob is a complete type: unique_ptr needs that to delete it.
IqvPageJob::~IqvPageJob() = default;

std::string IqvDocument::ReachText(IqvReachTextOption option, std::string_view text,
                                   std::string_view font_name, int font_size, bool bold,
                                   bool italic) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    const qvRef<qvPDFObject> found = document.GetSearch().SearchText(
        option, qvString::FromUTF8(text), {qvString::FromUTF8(font_name), font_size, bold, italic});
    // The host gets the name of the object, or an empty string when nothing was found.
    return found ? found->NeedName().ToUTF8() : std::string();
  });
}

static IqvDocument::TextMatch DescribeMatch(const qvTextMatch& match, bool is_hidden = false) {
  // Casting a float that doesn't fit into an int is undefined, so it is clamped first; 1e9 still
  // fits.
  const auto whole = [](float twips) { return static_cast<int>(std::clamp(twips, -1e9f, 1e9f)); };
  IqvDocument::TextMatch result{static_cast<int>(match.page) + 1, {}, is_hidden};
  for (const qvRectF& rect : match.rects) {
    // Rounds outward, so the whole rectangle covers the match: 10.4 to 20.2 becomes 10 to 21.
    result.rectangles.push_back({whole(std::floor(rect.left)), whole(std::floor(rect.top)),
                                 whole(std::ceil(rect.right)), whole(std::ceil(rect.bottom))});
  }
  return result;
}

IqvDocument::TextMatch IqvDocument::LastMatch() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    const qvTextMatch* const match = document.GetSearch().GetLastMatch();
    // Without a match the host gets a default TextMatch, not an exception.
    return match ? DescribeMatch(*match) : TextMatch();
  });
}

std::vector<IqvDocument::TextMatch> IqvDocument::FindAll(std::string_view text, bool everything) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    using enum qvSearchablePage::Extent;
    const std::vector<qvTextMatch> found =
        document.GetSearch().FindAll(qvString::FromUTF8(text), everything ? Everything : Paper);
    // Begins with one false for each match, so the loop below can index it even when qvFindHidden
    // isn't asked.
    std::vector<bool> is_hidden(found.size());
    // The flags go with the matches by position, so they must come in the order of found.
    if (everything) is_hidden = qvFindHidden(document, found);
    std::vector<TextMatch> matches;
    for (std::size_t i = 0; i < found.size(); ++i)
      matches.push_back(DescribeMatch(found[i], is_hidden[i]));
    return matches;
  });
}

std::vector<IqvDocument::TextPlace> IqvDocument::FindEverywhere(std::string_view text) const {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    const auto places = qvFindEverywhere(document, qvString::FromUTF8(text));
    // No list means that the search was incomplete, which must not pass for an empty list, where
    // the text simply doesn't occur.
    if (!places) throw IqvException("The document cannot be read completely");
    std::vector<TextPlace> found;
    for (const qvTextPlace& place : *places)
      found.push_back(
          {place.page_number, place.place, WideToUTF8(place.text), place.has_same_capitals});
    return found;
  });
}

bool IqvDocument::Redact(int left, int top, int right, int bottom, IqvRedactOptions options,
                         int color) {
  const IqvRectangle rectangle{left, top, right, bottom};
  // The span points at the local rectangle, which outlives the call.
  return Redact({&rectangle, 1}, options, color);
}

// Keeps the order and the edges as given. An empty span gives an empty list, which still goes to
// the engine.
static std::vector<qvRect> ToRects(std::span<const IqvRectangle> rectangles) {
  std::vector<qvRect> rects;
  for (const auto& [left, top, right, bottom] : rectangles)
    rects.push_back({left, top, right, bottom});
  return rects;
}

bool IqvDocument::Redact(std::span<const IqvRectangle> rectangles, IqvRedactOptions options,
                         int color) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(
        document.RedactObjectsInRect(ToRects(rectangles), options, static_cast<COLORREF>(color)));
  });
}

bool IqvDocument::RedactHiddenText(std::span<const IqvRectangle> rectangles) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvRedactHiddenText(document, ToRects(rectangles)));
  });
}

int IqvDocument::RedactPictureNotes(std::string_view text) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // Without the right the answer is 0, the same as when no note was redacted.
    if (!qvPermits(document, qvRight::Modify)) return 0;
    return static_cast<int>(qvRedactPictureNotes(document, qvString::FromUTF8(text)));
  });
}

bool IqvDocument::RedactDamagedPage(std::span<const IqvRectangle> rectangles,
                                    IqvRedactOptions options, int color) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(
        qvRedactDamagedPage(document, ToRects(rectangles), options, static_cast<COLORREF>(color)));
  });
}

}  // namespace Varkel::Folvane
