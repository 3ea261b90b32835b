/*
 * Finds and replaces text on a report's pages, with the last match kept as the place from which
 * the next search goes on. Searches that show a match run through Advance, which takes the matches
 * of page after page from GetMatches and hands the first that passes its test to Show. FindAll
 * collects matches instead and leaves the last one alone. Replace and ReplaceAll gather matches in
 * a change and apply it as an attempt; where full lines are met, they take it back, join the lines
 * and replace again. GetMatches caches a single page, and hosts are called on the way, so a match
 * needed later has to be copied first.
 */
#include "report/search/text_search.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearance_fonts.h"
#include "platform/page_work.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "report/content/reading/content_context.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/engine_state.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/layers/document_layers.h"
#include "report/pages/report_page.h"
#include "report/search/replacement.h"
#include "report/text/layout/format_text.h"

namespace {

// A text of an object goes by its font key; in forms and fields, and where a text has several
// faces, there are only the glyphs.
bool HasWantedFont(const qvTextMatch& match, const qvTextSearch::FontFilter& filter) {
  // The first character alone decides, even if the match runs on into objects with other fonts.
  const qvPDFObject* const object = match.characters.front().object.get();
  const bool has_key = object && object->HasValidText() && !object->GetTextFont().faces;
  const std::u16string key =
      has_key ? object->GetTextFont().GetKey().ToWide() : qvMakeFontKey(*match.font);
  // A key that can't be parsed counts as a default record, so it is still compared and not refused
  // outright.
  const qvFontRecord font = qvParseFontKey(key).value_or(qvFontRecord());
  // The size is compared in whole units: 119,800 / 10,000 is 11.98, which rounds to 12 and passes
  // for a filter of 12. A weight of 400 isn't bold yet, 700 is.
  return std::lround(font.size / 10'000.0) == filter.size &&
         IsEqualIgnoringCase(font.face_name, filter.face_name.ToWide()) &&
         (font.italic != 0) == filter.italic && (font.weight > 400) == filter.bold;
}

}  // namespace

// Made on first use and kept by the top document, so its parts share one search with one last
// match.
qvTextSearch& qvReportDoc::GetSearch() {
  qvReportDoc& top = topDocument();
  if (!top.search_) top.search_ = std::make_shared<qvTextSearch>(top);
  return *top.search_;
}

// ---- Finding ----

const std::vector<qvTextMatch>& qvTextSearch::GetMatches(const Query& query, std::size_t page) {
  // Read before the search, so that a change made while searching leaves the cached matches
  // outdated instead of passing them off as current.
  const std::uint32_t changes = document_.GetChangeCount();
  if (searched_ && searched_->query == query && searched_->page == page &&
      searched_->changes == changes) {
    return searched_->matches;
  }
  const qvPageWork work;
  const auto find = [&] {
    return qvSearchablePage(document_, page).Find(query.text, query.case_sensitive);
  };
  const auto make_objects = [&] {
    for (qvReportPage* const sheet : {document_.GetTemplatePage(page), document_.GetPage(page)}) {
      if (sheet) sheet->GetObjects();
    }
  };
  // Making objects costs time, so it is done beforehand only if the former search had matches.
  // Otherwise the text is searched first, and a page without matches needs no objects from here.
  if (expects_match_) make_objects();
  std::vector<qvTextMatch> matches = find();
  const bool lacks_objects = std::ranges::any_of(matches, [](const qvTextMatch& match) {
    return std::ranges::any_of(match.characters, [](const auto& one) { return !one.object; });
  });
  // A match without objects can't be shown or selected. The objects are made now and the page is
  // searched a second time, so that its characters refer to them.
  if (lacks_objects) {
    make_objects();
    matches = find();
  }
  expects_match_ = !matches.empty();
  // The answer refers to the cache: the next search of another page or query, LeavePage or
  // ClearLastMatch ends its life.
  return searched_.emplace(Searched{query, page, changes, std::move(matches)}).matches;
}

// Goes on behind the last match, or from first_page if there is none; end_page itself is no longer
// searched. An empty test lets every match with an object pass. If nothing is found, the last
// match is cleared, so the next call starts from its own first_page.
qvRef<qvPDFObject> qvTextSearch::Advance(const Query& query, std::size_t first_page,
                                         const Test& passes, std::size_t end_page) {
  // An object that is being edited doesn't draw its text.
  document_.DisactivateAllObjects();
  // FindFromTop needs this page later, to know where the search before it began.
  began_at_ = last_ ? last_->page : first_page;
  for (std::size_t page = began_at_; page < std::min(end_page, document_.GetPageCount()); ++page) {
    const std::vector<qvTextMatch>& matches = GetMatches(query, page);
    // What is left of a page whose match was deleted or redacted stands at other positions.
    const qvPDFObject* const former =
        last_ ? last_->characters.front().outer_object.get() : nullptr;
    // The first match that starts after the end of the last one: if that covered 10 to 14, one at
    // 12 is passed over and one at 15 is taken. If its object has gone, the page is searched from
    // its start.
    const auto behind =
        former && former->IsInDocument() && last_->page == page
            ? std::ranges::upper_bound(matches, last_->last, {}, &qvTextMatch::first)
            : matches.begin();
    const auto match = std::find_if(behind, matches.end(), [&](const qvTextMatch& one) {
      return one.characters.front().outer_object && (!passes || passes(one));
    });
    // A copy, since Show may drop the cache that holds this match.
    if (match != matches.end()) return Show(qvTextMatch(*match));
    LeavePage(page);
  }
  ClearLastMatch();
  return nullptr;
}

// A word may stand on each of 10,000 pages.
void qvTextSearch::LeavePage(std::size_t page) {
  if (searched_ && searched_->page == page) searched_.reset();  // it holds objects
  // The template's page is released along with the page, as GetMatches makes objects on both.
  for (qvReportDoc* const part : {document_.GetTemplateDocument(), &document_}) {
    if (qvReportPage* const sheet = part ? part->PeekPage(page) : nullptr) sheet->ReleaseContent();
  }
}

// Hosts and scripts hear of the page and of the selection, and may do anything.
qvRef<qvPDFObject> qvTextSearch::Show(const qvTextMatch& match) {
  // Keeps the document while hosts run. From here on the code reads the parameter and not last_,
  // which a host may have replaced by a search of its own.
  const qvRef<qvReportDoc> alive(&document_);
  const qvRef<qvPDFObject> first(match.characters.front().outer_object.get());
  // The old mark is invalidated while last_ still has its areas; the call at the end does the same
  // for the new one.
  InvalidateMark();
  const std::size_t former = last_ ? last_->page : match.page;
  last_ = match;
  changes_at_last_ = document_.GetChangeCount();
  document_.SetCurrentPage(match.page);
  if (qvReportView* const view = document_.ResolveView()) {
    const qvRectF& rect = match.rects.front();
    view->Refresh(qvReportDoc::Reason::qvRefreshPageScrolledIntoView);
    view->ScrollIntoView(
        {qvRounded(rect.left), qvRounded(rect.top), qvRounded(rect.right), qvRounded(rect.bottom)});
  }
  document_.SelectAllObjects(false);
  for (const qvTextMatch::Character& character : match.characters) {
    qvPDFObject* const object = character.outer_object.get();
    // Objects that a page can't hold, or that a host has removed meanwhile, are left unselected.
    if (qvReportPage::CanHold(object) && object->IsInDocument()) object->SetSelected(true);
  }
  // Only after the selection has moved on, and not if both matches are on one page, whose objects
  // are still needed.
  if (former != match.page) LeavePage(former);
  InvalidateMark();
  return first;
}

qvRef<qvPDFObject> qvTextSearch::SearchText(Varkel::Folvane::IqvReachTextOption option,
                                            const qvString& text, const FontFilter& filter) {
  using enum Varkel::Folvane::IqvReachTextOption;
  // The two start options begin at the first page again; the others go on behind the last match.
  if (option == qvReachTextOptionStart || option == qvReachTextOptionStartNoCase) ClearLastMatch();
  const bool case_sensitive =
      option == qvReachTextOptionStart || option == qvReachTextOptionCurrent;
  return Advance({text.ToWide(), case_sensitive}, 0, [&](const qvTextMatch& match) {
    // A size of 0 or less switches the whole font filter off, face and style included.
    return filter.size <= 0 || HasWantedFont(match, filter);
  });
}

bool qvTextSearch::FindNext(const qvString& text, bool case_sensitive) {
  // Without a last match a new round begins, and places replaced earlier are offered again.
  if (!last_) round_.reset();
  const Query query{text.ToWide(), case_sensitive};
  return Advance(query, document_.GetCurrentPageIndex(), IsLeftOf(query)) != nullptr;
}

// Meant to follow a FindNext that found nothing: it searches from the first page up to and
// including the page where that one began. If that was index 7 of 10 pages, 7 to 9 are done and
// this looks at 0 to 7. The round is kept, so replaced places stay left out.
bool qvTextSearch::FindFromTop(const qvString& text, bool case_sensitive) {
  ClearLastMatch();
  const Query query{text.ToWide(), case_sensitive};
  return Advance(query, 0, IsLeftOf(query), began_at_ + 1) != nullptr;
}

// All but what was replaced in this round.
qvTextSearch::Test qvTextSearch::IsLeftOf(const Query& query) {
  // An empty test stands for no restriction. The test looks at round_ again when it runs, because
  // a host may have reset it by then.
  if (!round_ || round_->query != query) return {};
  return [this](const qvTextMatch& match) { return !round_ || !round_->replaced.Has(match); };
}

bool qvTextSearch::FindInPageRange(std::size_t first_page, std::size_t last_page,
                                   const qvString& text, bool case_sensitive) {
  // Advance would start at the last match's page, even outside the range.
  if (last_ && (last_->page < first_page || last_->page > last_page)) ClearLastMatch();
  // The limit is applied before adding 1, so the largest possible last_page doesn't wrap round to
  // 0. With 10 pages this gives at most 11, which Advance cuts down to 10.
  const std::size_t end_page = std::min(last_page, document_.GetPageCount()) + 1;
  return Advance({text.ToWide(), case_sensitive}, first_page, {}, end_page) != nullptr;
}

// Finds the prefix first, then widens the match to the whole address. If that can't be found at
// the same place, the prefix stays selected and the answer is still true.
bool qvTextSearch::FindWebAddress() {
  const std::u16string prefix = u"http://www.";
  const qvRef<qvPDFObject> object = Advance({prefix, true}, document_.GetCurrentPageIndex(), {});
  const qvString* const text = object && last_ ? object->GetText() : nullptr;
  if (!text) return object != nullptr;
  // Which of those in the object it is tells the place where the match begins.
  const std::u16string all = text->ToWide();
  for (std::size_t at = all.find(prefix); at != all.npos; at = all.find(prefix, at + 1)) {
    // An address ends before the next blank or line end: with the prefix at 4 and a blank at 18,
    // it has 14 characters. Without a blank it runs to the end of the text.
    const std::u16string address = all.substr(at, all.find_first_of(u" \r\n\t", at) - at);
    const std::vector<qvTextMatch>& matches = GetMatches({address, true}, last_->page);
    const auto whole = std::ranges::find(matches, last_->first, &qvTextMatch::first);
    if (whole != matches.end()) return Show(qvTextMatch(*whole)) != nullptr;
  }
  return true;
}

std::vector<qvTextMatch> qvTextSearch::FindAll(const qvString& text,
                                               qvSearchablePage::Extent extent) {
  document_.DisactivateAllObjects();
  std::optional<qvDocumentLayers::ShowingAll> showing_all;
  if (extent == qvSearchablePage::Extent::Everything) showing_all.emplace(document_.GetLayers());
  const std::u16string wanted = text.ToWide();
  std::vector<qvTextMatch> found;
  std::unique_ptr<qvSearchablePage> before;
  const auto tell_progress = [&](std::int64_t pages, std::int64_t page) {
    return document_.GetContainer()->Fire_ProcessingProgress(&document_, pages, page);
  };
  for (std::size_t index = 0; index < document_.GetPageCount(); ++index) {
    // If the host answers false, the search stops and what was found so far is dropped, so the
    // caller sees the same as for no match.
    if (!tell_progress(std::int64_t(document_.GetPageCount()), std::int64_t(index) + 1)) return {};
    const qvPageWork work(index);
    auto page = std::make_unique<qvSearchablePage>(document_, index, extent);
    // Matches that run over the page break come before those of the new page. This is why the
    // former page is kept for one more turn.
    if (before)
      std::ranges::move(before->FindAcross(*page, wanted, true), std::back_inserter(found));
    std::ranges::move(page->Find(wanted, true), std::back_inserter(found));
    before = std::move(page);
    if (qvPDFPage* const pdf = document_.Pdf().GetPagePtr(index); pdf && qvPageWork::TakeLoss()) {
      const qvReportDoc::PageReading reading(document_, static_cast<std::int32_t>(index));
      qvContentContext(*pdf).Report(qvContentProblem::TooMuch, "Searching");
    }
    LeavePage(index);
  }
  tell_progress(-1, 0);
  return found;
}

// ---- Replacing ----

bool qvTextSearch::Replace(const qvString& text, const qvString& replacement, bool case_sensitive) {
  const qvRef<qvReportDoc> alive(&document_);
  document_.DisactivateAllObjects();
  const Query query{text.ToWide(), case_sensitive};
  // The same query continues the round; another one starts afresh and forgets what was replaced.
  if (!round_ || round_->query != query) round_ = Round{query, {}};
  qvReplacement change(document_, replacement);
  was_refused_ = false;
  // Only a current last match that this query finds at the same start is replaced. Otherwise the
  // call just moves on to the next match.
  if (HasMatch()) {
    for (const qvTextMatch& match : GetMatches(query, last_->page)) {
      if (match.first != last_->first) continue;
      change.Add(match);
      was_refused_ = change.GetCount() == 0;
    }
  }
  const Test is_left = IsLeftOf(query);
  if (change.GetCount() == 0)
    return Advance(query, document_.GetCurrentPageIndex(), is_left) != nullptr;

  InvalidateMark();
  qvTextMatch replaced = *last_;
  std::optional<qvUndoManager::Attempt> attempt(document_.GetUndoManager());
  change.Apply();
  was_refused_ = change.GetCount() == 0;
  if (was_refused_) attempt->TakeBack();
  if (change.HasFullLines() && attempt->TakeBack()) {
    // This attempt has to end before ReplaceInJoinedLines opens its own.
    attempt.reset();
    replaced = ReplaceInJoinedLines(query, replaced, change, replacement);
  } else if (round_) {
    round_->replaced.Add(change);
  }
  // The runs of the page are other ones now.
  last_ = replaced;
  last_->last = replaced.first;
  // Hosts may have removed pages during the change.
  if (replaced.page < document_.GetPageCount()) {
    const std::vector<qvTextMatch>& matches = GetMatches(query, replaced.page);
    // A match may start just where the replaced one did: if the first "a" of "aa" is replaced by
    // nothing, the second can move up. The test keeps a replacement that contains the text, such
    // as "cats" for "cat", from being offered again.
    const auto next = std::ranges::find_if(matches, [&](const qvTextMatch& match) {
      return match.first >= replaced.first && is_left(match);
    });
    if (next != matches.end()) return Show(qvTextMatch(*next)) != nullptr;
    // Nothing is left from here on, so Advance is to pass over the earlier matches of this page.
    if (!matches.empty()) last_->last = matches.back().last;
  }
  return Advance(query, document_.GetCurrentPageIndex(), is_left) != nullptr;
}

// Answers the match as it was found in them. Hosts hear of all this, and may search meanwhile.
qvTextMatch qvTextSearch::ReplaceInJoinedLines(const Query& query, const qvTextMatch& match,
                                               const qvReplacement& refused,
                                               const qvString& replacement) {
  qvUndoManager* const undo = document_.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_joined_lines(undo);
  // A copy, because the searches below overwrite the cache.
  const std::vector<qvTextMatch> before = GetMatches(query, match.page);
  std::vector<std::size_t> replaced;
  // Joining lines moves the positions, so the replaced matches are noted by index. If 1 and 3 of 5
  // were replaced, 1 and 3 of the 5 found afterwards are marked again.
  for (std::size_t index = 0; index < before.size(); ++index) {
    if (round_ && round_->replaced.Has(before[index])) replaced.push_back(index);
  }
  const auto own = std::ranges::find(before, match.first, &qvTextMatch::first) - before.begin();

  qvUndoManager::Attempt joining(undo);
  refused.JoinFullLines();
  // Indexes carry over only while the number of matches stays the same. If joining makes or breaks
  // a match, it is taken back.
  if (GetMatches(query, match.page).size() != before.size()) joining.TakeBack();
  const std::vector<qvTextMatch> matches = GetMatches(query, match.page);
  // Nothing has been replaced in this case, and the match goes back as it came.
  if (matches.size() != before.size() || own == std::ssize(before)) return match;
  for (const std::size_t index : replaced) {
    if (round_) round_->replaced.Add(matches[index]);
  }
  const qvTextMatch& joined = matches[static_cast<std::size_t>(own)];
  qvReplacement change(document_, replacement);
  change.Add(joined);
  change.Apply();
  if (round_) round_->replaced.Add(change);
  return joined;
}

// Collects the matches of all pages before it applies anything, so replacements aren't searched
// themselves and "cats" for "cat" comes to an end. Answers how many the change counts.
std::size_t qvTextSearch::ReplaceAll(const qvString& text, const qvString& replacement,
                                     bool case_sensitive) {
  const qvRef<qvReportDoc> alive(&document_);
  document_.DisactivateAllObjects();
  ClearLastMatch();
  round_.reset();
  const auto replace = [&] {
    qvReplacement change(document_, replacement);
    bool is_found = false;
    for (std::size_t page = 0; page < document_.GetPageCount(); ++page) {
      for (const qvTextMatch& match : GetMatches({text.ToWide(), case_sensitive}, page)) {
        change.Add(match);
        is_found = true;
      }
    }
    change.Apply();
    // Finding nothing isn't a refusal; finding matches of which none counts is.
    was_refused_ = is_found && change.GetCount() == 0;
    return change;
  };
  qvUndoManager* const undo = document_.GetUndoManager();
  std::optional<qvUndoManager::Attempt> attempt(undo);
  const qvReplacement change = replace();
  if (was_refused_) attempt->TakeBack();
  if (!change.HasFullLines() || !attempt->TakeBack()) return change.GetCount();
  attempt.reset();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_joined_lines(undo);
  change.JoinFullLines();
  // Searches anew, since the matches found before the joining have outdated positions.
  return replace().GetCount();
}

// ---- The last match ----

const qvTextMatch* qvTextSearch::GetLastMatch() const {
  // After any change to the document the match no longer counts as current, though Advance still
  // uses last_ as its starting place.
  return last_ && changes_at_last_ == document_.GetChangeCount() ? &*last_ : nullptr;
}

void qvTextSearch::ClearLastMatch() {
  InvalidateMark();
  last_.reset();
  searched_.reset();
}

void qvTextSearch::InvalidateMark() const {
  // Works with an outdated match too, so that its old mark disappears from the view.
  if (!last_) return;
  for (const qvRectF& rect : last_->rects)
    document_.InvalidateArea(rect, static_cast<std::int32_t>(last_->page));
}

void qvTextSearch::DrawMark(qvDC& dc, std::size_t page) const {
  if (!HasMatch() || last_->page != page) return;
  dc.ResetClip();
  dc.SetTransparency({});
  constexpr COLORREF translucent = 0x55000000;
  // The mask clears the colour's high byte to make room for 0x55: 0x3366CC becomes 0x553366CC.
  for (const qvRectF& rect : last_->rects)
    qvFillArea(dc, rect, {}, translucent | (qvEngineState().selection_color & 0xFFFFFF));
}
