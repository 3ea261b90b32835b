// Finds text in a document, one match after the other, and replaces it. The top document owns the
// search and with it the last match, from which the next search goes on. Pages without a match are
// only read; the others get their objects, and lose them again when the search goes on unless
// somebody needs them.
#pragma once

#include <functional>
#include <optional>

#include "core/vocabulary.h"
#include "report/search/replacement.h"
#include "report/search/searchable_page.h"

class qvTextSearch {
 public:
  explicit qvTextSearch(qvReportDoc& document) : document_(document) {}

  struct FontFilter {
    qvString face_name;
    int size = 0;  // points; 0 = any font will do
    bool bold = false;
    bool italic = false;
  };
  // From the first page, or from the last match as the option says. The match is brought into view,
  // marked, and its objects are selected. Answers the first of them; null when there is no more.
  qvRef<qvPDFObject> SearchText(Varkel::Folvane::IqvReachTextOption option, const qvString& text,
                                const FontFilter& filter);
  // The same for a user: without a last match it begins at the current page.
  bool FindNext(const qvString& text, bool case_sensitive);
  // Then on the pages above, down to the one where the last search began.
  bool FindFromTop(const qvString& text, bool case_sensitive);
  // The next one on the pages from the first to the last, which count from 0.
  bool FindInPageRange(std::size_t first_page, std::size_t last_page, const qvString& text,
                       bool case_sensitive);
  // The next "http://www.", with all that follows it up to a blank.
  bool FindWebAddress();

  // All places at once, without a last match, a selection or objects. With everything come those in
  // hidden layers and beyond the paper, too. What the end of a page parts counts as two. Nothing
  // when the host cancels it.
  std::vector<qvTextMatch> FindAll(const qvString& text, qvSearchablePage::Extent extent);

  // Replaces the last match where that is one of the text, as one step of undo, and finds the next
  // behind what was put in. Until a new search begins, that isn't found again, also from the top.
  // False when there is no next one.
  bool Replace(const qvString& text, const qvString& replacement, bool case_sensitive);
  // In the whole document, as one step of undo. Answers how many were replaced: text that no object
  // lets anybody edit stays as it is.
  std::size_t ReplaceAll(const qvString& text, const qvString& replacement, bool case_sensitive);
  // Whether the last of these found something to replace, and nothing of it could be changed.
  bool WasRefused() const { return was_refused_; }

  // ---- The sentences of a page (sentences.cpp) ----
  // They end with a full stop or with their object.
  std::size_t CountSentences(std::size_t page) const;
  qvString GetSentence(std::size_t index, std::size_t page) const;  // empty when there is none
  // Puts a colour behind one of its words, or behind all of it, as one step of undo. False when
  // there is none, or nobody may change it.
  bool MarkSentenceWord(std::size_t sentence, std::optional<std::size_t> word, COLORREF color,
                        std::size_t page);

  // Null without one, and once its page has changed.
  const qvTextMatch* GetLastMatch() const;
  bool HasMatch() const { return GetLastMatch() != nullptr; }
  void ClearLastMatch();
  // Over the last match, where that lies on the page.
  void DrawMark(qvDC& dc, std::size_t page) const;

 private:
  struct Query {
    std::u16string text;
    bool case_sensitive = true;
    friend bool operator==(const Query&, const Query&) = default;
  };
  using Test = std::function<bool(const qvTextMatch&)>;

  const std::vector<qvTextMatch>& GetMatches(const Query& query, std::size_t page);
  qvRef<qvPDFObject> Advance(const Query& query, std::size_t first_page, const Test& passes,
                             std::size_t end_page = SIZE_MAX);
  Test IsLeftOf(const Query& query);
  qvTextMatch ReplaceInJoinedLines(const Query& query, const qvTextMatch& match,
                                   const qvReplacement& refused, const qvString& replacement);
  qvRef<qvPDFObject> Show(const qvTextMatch& match);
  void LeavePage(std::size_t page);
  void InvalidateMark() const;

  qvReportDoc& document_;

  // The page that was searched last, as it was then.
  struct Searched {
    Query query;
    std::size_t page = 0;
    std::uint32_t changes = 0;
    std::vector<qvTextMatch> matches;
  };
  std::optional<Searched> searched_;
  // Had the last page that was read a match? Then the next one gets its objects at once.
  bool expects_match_ = false;

  // The search goes on behind it, also when the document has changed since.
  std::optional<qvTextMatch> last_;
  std::uint32_t changes_at_last_ = 0;
  std::size_t began_at_ = 0;  // page of the last search

  // What a user has replaced, one after the other.
  struct Round {
    Query query;
    qvReplacedPlaces replaced;
  };
  std::optional<Round> round_;
  bool was_refused_ = false;
};
