// Makes of a content stream one without what lies under a redaction; all other bytes stay as they
// are. Forms, masks and pictures that lose something get copies under new names, so that other
// places keep theirs, and nothing that exists is changed.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/glyph_place.h"
#include "report/redaction/redaction_area.h"
#include "report/redaction/redaction_losses.h"

class qvContentRedactor : private IqvContentTarget {
 public:
  // A form that lost something, and what it calls instead of what it called.
  struct RedactedForm {
    qvRef<qvPDFImage> form;
    std::vector<qvRef<qvPDFResource>> calls;
  };
  // Where it came from, the resources that it had, its new content, and what that calls anew.
  using RedactionOfForm =
      std::tuple<const qvPDFImage*, const qvResourceMap*, Bytes, std::vector<const qvPDFResource*>>;
  // What the contents of one page share.
  struct Job {
    const qvRedactionArea& area;
    qvContentContextRef context;
    qvRedactionLosses losses = {};
    std::vector<const qvPDFImage*> open_forms = {};
    // A form may be shown a million times, and mostly loses the same.
    std::map<RedactionOfForm, RedactedForm> redacted_forms = {};
    bool is_in_hidden_form = false;
    bool leaves_out_unread = false;  // so that nothing makes it fail but a lack of fonts
    bool has_failed = false;         // something that lies there can't be read
  };

  // The form is that whose content it is; null for a page.
  qvContentRedactor(Job& job, const qvResourceMap& resources, const qvContentState& start,
                    const qvPDFImage* form);

  void Run(ByteView content);
  // What the form shows without the area, and without what can't be read; null when that is all.
  qvRef<qvPDFImage> RedactForm(qvPDFImage& form, qvContentState state);
  bool HasRemoved() const { return has_removed_; }
  // It closes all that it opens, and leaves the state that it found.
  Bytes TakeContent();
  qvResourceMap TakeResources();

 private:
  struct Range {
    std::size_t start = 0;
    std::size_t end = 0;
  };
  struct Edit {
    Range removed;
    std::string added;
  };
  // Marked content that is open.
  struct Mark {
    Range bytes;
    bool is_hidden = false;
    bool has_lost = false;
  };
  // An operator that has chosen a pattern. That goes when all that it painted has gone.
  struct PatternChoice {
    Range bytes;
    qvRef<qvPDFResource> pattern;
    bool has_lost = false;
    bool is_needed = false;
  };
  static constexpr std::size_t no_pattern = static_cast<std::size_t>(-1);
  struct Patterns {
    std::size_t fill = no_pattern;
    std::size_t stroke = no_pattern;
  };

  // ---- What the present operator shows ----
  void DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule, bool fills,
                bool strokes) override;
  void DrawText(const qvContentState& state, const qvContentText& text) override;
  void DrawImage(const qvContentState& state, qvPDFImage& image,
                 const qvResourceMap& resources) override;
  bool PlaceForm(const qvContentState& state, qvPDFImage& form,
                 const qvResourceMap& resources) override;
  bool IsInHiddenLayer() const;
  bool IsHiddenLayer(Range mark) const;
  void GiveWay(qvPDFResource& former, const qvRef<qvPDFResource>& successor);
  void NotePaint(bool fills, bool strokes, bool stays);

  // ---- Behind it ----
  void Follow(const qvContentOperator& op);
  void FollowPath(const qvContentOperator& op);
  void FollowNesting(const qvContentOperator& op);
  void FollowPattern(const qvContentOperator& op);
  void FollowMask(Range bytes);
  void NoteUnread();
  void NoteLoss();
  void ClearMark(Range bytes);
  void NoteMarkNumber(std::int32_t mcid);

  std::string_view BytesOf(Range range) const;
  qvPDFResource* FindCalled(Range bytes, ResourceType type) const;
  std::string AddResource(const qvRef<qvPDFResource>& resource);

  Job& job_;
  const qvResourceMap& resources_;
  const qvPDFImage* form_;
  qvContentInterpreter interpreter_;
  qvGlyphPlaces places_;
  ByteView content_;

  std::vector<Edit> edits_;
  std::optional<qvResourceMap> new_resources_;  // with the added ones, once there are any
  std::vector<qvRef<qvPDFResource>> added_resources_;
  bool has_removed_ = false;

  // ---- Of the present operator ----
  std::optional<std::string> replacement_;
  std::vector<bool> glyphs_that_go_;

  // ---- Where the last one has led ----
  std::size_t position_ = 0;
  std::vector<Range> path_;
  bool path_clips_ = false;
  bool in_text_ = false;
  bool lost_clipping_glyphs_ = false;  // in this text object
  bool kept_clipping_glyphs_ = false;
  bool changes_outer_state_ = false;
  std::vector<Mark> marks_;
  std::optional<Mark> said_before_;  // the last empty one may tell the words of what follows it
  std::vector<PatternChoice> choices_;
  std::vector<Patterns> patterns_{1};  // for each saved state, and the present one
};
