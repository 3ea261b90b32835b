// A run: characters of one format that stand together on one baseline. It reaches from the place
// of its first character to the end of its last, and its advances add up to that width. It has no
// blanks at its ends; it remembers how wide they were.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dc/drawing/pen.h"
#include "export/docx/model/element_writer.h"
#include "export/docx/package/font_writer.h"
#include "export/docx/package/styles.h"
#include "export/docx/structure/contents.h"
#include "export/docx/structure/page_numbering.h"
#include "export/docx/text/continuation.h"
#include "export/docx/text/prose_line.h"

class zwDocxTextWriter : public zwDocxElementWriter {
 public:
  explicit zwDocxTextWriter(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::TextRun, &layout) {}

  // ---- Characters ----
  std::u16string text;
  std::vector<int> advances;         // from each character to the next, as drawn
  std::vector<int> naturalAdvances;  // of the glyphs themselves
  int leadingBlankWidth = 0;
  int trailingBlankWidth = 0;
  int innerGapWidth = 0;       // by how much its blanks are unusually wide
  int tightening = 0;          // how much closer than usual its letters stand
  int removedHyphenWidth = 0;  // of a hyphen that only ended its line
  bool splitDone = false;      // it was cut from a longer string at a wide gap
  bool names_sign = false;     // by a blank; the sign itself is drawn beside it
  bool is_unseen = false;      // like what was recognised in a scan, which shows it

  // ---- Format; RegisterRunStyle follows a change ----
  zwDocxFontWriter* fontWriter = nullptr;
  const zwDocxStylesWriter* runStyle = nullptr;
  float fontSize = 0;  // points
  COLORREF textColor = 0;
  bool bold = false;
  bool italic = false;
  bool strike = false;
  bool outline = false;
  bool highlight = false;
  int underline = 0;  // its thickness
  COLORREF underlineColor = 0;
  COLORREF highlightColor = 0;
  int characterSpacing = 0;
  int scale = 100;             // of the widths of its glyphs, in percent
  bool is_drawn_bold = false;  // by an outline around its letters

  // ---- Measures ----
  int baseline = 0;
  int ascent = 0;
  int descent = 0;
  int textHeight = 1;
  DocxReferenceWidths metrics;
  int script = 0;  // how far it was raised (above 0) or lowered, as a superscript or subscript
  int baselineBeforeShift = 0;
  int position = 0;            // how far it is written above its line
  bool is_from_right = false;  // its letters are typed from the right
  // All of its line, where that says in which order it was typed.
  std::shared_ptr<const std::u16string> typed_line;

  // ---- In its paragraph ----
  zwDocxParagraph* paragraph = nullptr;
  bool lineStart = false;  // of a line other than the first
  bool tabBefore = false;  // its line is indented
  int tabStopX = 0;        // it starts at a tab stop; 0 = none
  int tabGap = 0;
  bool dropCapital = false;
  zwDocxTextWriter* dropCapPartner = nullptr;
  // Why it joined its paragraph, or why it began one and didn't join the nearest (see README.md).
  const char* join_reason = "";
  const zwDocxProseLine* line = nullptr;  // once the page's lines are measured
  DocxTocPart tocPart = DocxTocPart::None;
  // The tab of a contents entry stands for it.
  bool IsLeader() const {
    return tocPart == DocxTocPart::Leader || tocPart == DocxTocPart::LeaderContinued;
  }
  DocxPageField page_field = DocxPageField::None;
  bool closed = false;           // it takes in no more runs
  bool is_label = false;         // of an item that is no part of a list
  bool follows_picture = false;  // which stands before it like the bullet of a list

  // ---- Editing ----
  void RegisterRunStyle();
  // Outside of lists, not all readers know the private codes of signs.
  void SpellSigns();
  DocxRunExtras GetExtras() const;
  // Answers their width. The box stays.
  int RemoveChars(std::size_t start, std::size_t count);
  void TrimOuterBlanks();
  // The characters before the index, as a run of their own; this one keeps the rest. Both are
  // trimmed. Null, and nothing changes, when either would have nothing but blanks.
  std::unique_ptr<zwDocxTextWriter> SplitOffFront(std::size_t index);
  // How many characters have their middle left of this place.
  std::size_t CountCharactersBefore(int x) const;
  // The index of a word that begins there, behind a blank; 0 without one.
  std::size_t FindWordAt(int x) const;
  // The index of a blank, or of several, as wide as the box and at its place; 0 without one.
  std::size_t FindBlankAround(const DocxBox& box) const;
  int GetFirstWordWidth() const;
  int GetLastWordWidth() const;
  // It ends with a number, and the other begins with one, in the next column of a table.
  bool IsCellBefore(const zwDocxTextWriter& next) const;
  // On a line above, text that was cut at a wide gap goes on at the same place.
  bool IsBelowTabStop(int x) const;
  // Takes in the characters of the run to its right.
  void Append(const zwDocxTextWriter& next, bool with_blank);
  // The letter before it keeps its room.
  void RemoveBlank(std::size_t index);
  void Offset(int dx, int dy);

  // ---- Among its neighbours ----
  bool IsSameBaseline(const zwDocxTextWriter& other) const;
  bool IsBaselineInside(const zwDocxElementWriter& other) const {
    return baseline >= other.bounds.top && baseline <= other.bounds.bottom;
  }
  // It is as much smaller than the other, and as far off its baseline, as a superscript or
  // subscript.
  bool IsScriptOf(const zwDocxTextWriter& other) const;
  // Then it becomes one, on that baseline.
  bool BecomeScriptOf(const zwDocxTextWriter& other);
  // No run and no shape stands between the end of the other and this one.
  bool HasNoObstacleTo(const zwDocxTextWriter& other) const;
  // Between the two is a word that stays in the picture behind them.
  bool HasPictureWordAfter(const zwDocxTextWriter& before) const;
  // From the run before it, by a blank or as much room.
  bool StandsApartFrom(const zwDocxTextWriter& before) const;
  bool IsDuplicateOf(const zwDocxTextWriter& other) const;
  bool OverlapKind(const zwDocxTextWriter& other) const;
  bool IsSameFormat(const zwDocxTextWriter& other) const;
  bool StartsSentence() const;
  bool EndsSentence() const;

  DocxContinuation ContinuesParagraph(const zwDocxParagraph& candidate) const;
};
