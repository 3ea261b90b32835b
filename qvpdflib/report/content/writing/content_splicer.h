// Cuts elements out of a content stream and draws objects into it, and leaves all other bytes as
// they are: marked content, operators that nobody here knows, the numbers as they were written.
// What follows a cut or an insertion finds the state that it found before, and what is left without
// a use goes (idle_operators.h).
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/writing/idle_operators.h"
#include "report/content/writing/state_replay.h"

// Whether all that the content opens is closed, and nothing else: then more can follow it.
bool qvIsBalancedContent(ByteView content);

class qvContentSplicer : private IqvContentTarget {
 public:
  using Range = qvContentRange;
  struct Insertion {
    // Ends of operators. It goes to the first place between both where nothing is open.
    std::size_t earliest = 0;
    std::size_t latest = 0;
    // The clip in force at the earliest place, if all that is drawn is clipped by it anyway.
    // Without one, the content's clip is left for the time.
    qvClipRef clip;
    bool stays_in_layers = false;
    std::function<void(qvPdfDC&)> draw;
  };
  static constexpr std::size_t at_end = static_cast<std::size_t>(-1);

  // The content begins in that state and calls these resources; what the insertions call joins the
  // names. The device counts from the bottom of a page of that height.
  qvContentSplicer(qvContentContextRef context, ByteView content, const qvResourceMap& resources,
                   const qvContentState& start, qvResourceMap& names, int page_height);

  // Of an operator that stays; before Splice.
  void RemoveOperands(Range range) { Replace(range, " "); }
  // Cuts are the ends of the operators that paint what is to go, or begin a mark that is to go;
  // both lists ascend. Nothing when that takes more time or memory than the document allows.
  std::optional<Bytes> Splice(std::span<const std::size_t> cuts,
                              std::span<const Insertion> insertions);
  // What goes behind a balanced content which has "q" before it.
  Bytes Append(const Insertion& insertion);

  // While an insertion is drawn: how much was added so far.
  std::size_t GetAddedLength();
  // Afterwards: where that byte stands in the result.
  std::size_t FindAdded(std::size_t added) const;

 private:
  // Bytes of the content give way to some of those that were added.
  struct Edit {
    Range removed;
    Range added;
    std::size_t written = 0;  // where it begins in the result
  };
  // Marked content that is open.
  struct Mark {
    Range bytes;
    bool is_layer = false;
    bool is_cut = false;
    std::string reopen_text;  // of marks that began inside of a text object
    bool is_lifted = false;   // out of that
  };

  bool PlaceForm(const qvContentState&, qvPDFImage&, const qvResourceMap&) override { return true; }

  void Follow(const qvContentOperator& op);
  void FollowPath(const qvContentOperator& op, bool is_cut);
  void FollowNesting(const qvContentOperator& op, bool is_cut);
  void CutText(const qvContentOperator& op);
  void EndTextClip(std::size_t end);
  void InsertWhatIsDue(std::size_t position);
  bool WaitsForEnd(std::size_t position);
  void Insert(const Insertion& insertion, std::size_t position);
  void Draw(const Insertion& insertion, const qvContentState& state, const qvClipRef& clip);
  void LiftMarks();
  void Finish();

  std::string Advance(const qvMatrix& from, const qvMatrix& to) const;
  void FollowLine(const qvContentOperator& op);
  std::string ReopenText();
  std::string_view BytesOf(Range range) const;
  void Replace(Range range, std::string_view text);
  Bytes TakeAdded();
  Bytes Assemble();
  void DropIdleOperators(Bytes& content);

  qvContentContextRef context_;
  ByteView content_;
  qvContentState start_;
  qvContentInterpreter interpreter_;
  StreamWrapper added_;
  qvPdfDC dc_;

  std::span<const std::size_t> cuts_;      // still to come
  std::span<const Insertion> insertions_;  // the same
  std::vector<Edit> edits_;
  // Taken out of the result: from there to there, and where that place is now.
  struct Dropped {
    std::size_t start;
    std::size_t end;
    std::size_t place;
  };
  std::vector<Dropped> dropped_;
  bool is_too_long_ = false;

  // ---- Where the last operator has led ----
  std::size_t position_ = 0;
  qvStateReplay replay_;
  std::vector<Range> path_;  // of the operators of a path that isn't painted yet
  bool path_clips_ = false;
  std::size_t last_clip_ = at_end;    // the end of the last operator that narrowed the clip
  std::size_t waits_since_ = at_end;  // where the next insertion was due
  std::uint32_t clip_parts_then_ = 0;
  bool in_text_ = false;
  bool text_clips_ = false;
  // Operators of the text object that clip to their glyphs, but for those that were cut.
  struct ClippingText {
    Range bytes;
    int mode;
  };
  std::vector<ClippingText> clipping_texts_;
  bool has_cut_clip_ = false;
  qvMatrix text_matrix_;
  // What has led to the present line of the text object. Readers add these moves up with their
  // own errors, and put glyphs on other pixels when they are given the sum.
  std::string line_moves_;
  std::size_t repeated_moves_ = 0;  // bytes
  // The last fonts whose lines run across and down: both can share a line.
  struct LineFont {
    qvRef<qvPDFFont> font;
    double size = 0;
    std::string operators;
  };
  std::array<LineFont, 2> line_fonts_;
  std::vector<Mark> marks_;
};
