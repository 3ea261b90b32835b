// The content of a page or a form as objects, and the way back. It remembers which object came from
// which bytes; compared with the list as it is later, that says what has to be cut out of the
// content and what has to be drawn into it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/document/structure/lost_tags.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/content_target.h"
#include "report/content/targets/actual_texts.h"
#include "report/content/writing/shown_content.h"
#include "report/objects/pdf_object.h"
#include "report/objects/visibility.h"
#include "report/text/object/glyph_words.h"

// Marked content around an element.
struct qvContentMark {
  std::string tag;
  std::string properties;                  // as they are written
  std::size_t end = 0;                     // of the operator that begins it
  std::int32_t mcid = -1;                  // by which the structure of the document knows it
  qvString layer;                          // of all marks together
  std::optional<qvVisibility> visibility;  // of the innermost one that says something of it
  // The bytes of the key that says in words what is shown, with its value; empty without one.
  std::size_t actual_text_start = 0;
  std::size_t actual_text_end = 0;
  std::shared_ptr<const std::u16string> actual_text;  // of the outermost mark that has one
  std::shared_ptr<const qvContentMark> outer;
};

class qvEditableContent {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;
  using Range = qvPDFObject::SourceRange;
  struct Source {
    qvContentContextRef context;
    ByteView bytes;
    const qvResourceMap& resources;
    qvContentState start;
  };

  // One object for each operator that paints, in their order; but one for all strips of a picture.
  Objects Read(const Source& source, qvReportDoc* document, std::int32_t page);
  // The content got so many bytes before it.
  void Shift(std::size_t count) { shift_ += count; }
  std::size_t GetShift() const { return shift_; }
  // The innermost one; null for objects that have none, or don't come from this content.
  const qvContentMark* GetMark(const qvPDFObject& object) const;
  // Those that still hold: all their objects are among these, with their old words.
  qvActualTexts FindActualTexts(const Objects& objects) const;
  // What they say of the glyphs of a single text.
  qvGlyphWords FindGlyphWords(const qvText& text) const;

  // Each of those objects that were read is part of another one, which stands for them all from
  // here on.
  using Joins = std::unordered_map<const qvPDFObject*, qvRef<qvPDFObject>>;
  void Join(const Joins& joins);
  // Its objects say again where they stand in this content. They came from another one meanwhile.
  void ClaimObjects() const;
  // That paint it; 0 for an object that doesn't come from this content.
  std::size_t CountOperators(const qvPDFObject& object) const;

  // The marks that lack something among these objects, or show something else than when they were
  // read. `form` is the StructParents of the form that this is the content of.
  qvLostTags FindLostTags(const Objects& objects, std::int32_t form = qvLostTags::no_form) const;

  // Are its objects those that reading it gives?
  bool IsAsRead() const { return is_as_read_; }

  // Annotations among the objects never count.
  bool IsChanged(const Objects& objects) const;
  struct Written {
    Bytes bytes;
    bool is_appended = false;  // they go behind the old content, which gets "q" before it
    qvResourceMap resources;
    std::unordered_map<const qvPDFObject*, Range> ranges;  // of those that were drawn anew
  };
  // Of which the content may consist.
  enum class Streams { One, Many };
  // Nothing when that takes more time or memory than the document allows.
  std::optional<Written> Write(const Source& source, const Objects& objects, int page_height,
                               Streams streams) const;

 private:
  // An object as it was read.
  struct Element {
    qvRef<qvPDFObject> object;
    Range range;
    qvClipRef clip;
    qvString layer;
    qvVisibility visibility;
    std::shared_ptr<const qvContentMark> mark;
    std::shared_ptr<const qvContentMark> said_before = {};  // an empty one with its words
    std::size_t words = 0;                         // a hash of its text, where a mark says that too
    std::vector<std::uint32_t> earlier_ends = {};  // of the operators that were joined with it
    qvShownContent shown = {};                     // as it was read, where a mark has a number
  };
  class Plan;
  static constexpr std::size_t none = static_cast<std::size_t>(-1);
  void JoinStrips(const qvContentContext& context);
  std::size_t FindElement(const qvPDFObject& object) const;

  std::vector<Element> elements_;
  // Of objects that stand for elements in several marks: all but the last of these.
  std::unordered_map<const qvPDFObject*, std::vector<std::shared_ptr<const qvContentMark>>>
      joined_marks_;
  std::size_t shift_ = 0;
  bool is_as_read_ = false;
};
