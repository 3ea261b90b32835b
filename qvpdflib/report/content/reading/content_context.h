// What all contents of one page share while they are read: forms, cells of patterns, soft masks
// and glyphs are contents too, and call each other. The context decodes each of them once, keeps
// them from calling themselves, and knows which layers are shown.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/filters/coder.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"

class qvPDFFont;
class qvPDFProperties;
enum class DrawingPurpose : std::uint8_t;

// What can be wrong with a content. The numbers are the codes in the document's list of errors:
// negative where something is missing from the page for certain.
enum class qvContentProblem {
  UnknownOperator = 20,
  BadOperands = 21,
  Unbalanced = 22,
  LooseLetters = 23,
  MissingResource = -20,
  Unreadable = -21,
  CallsItself = -22,
  TooMuch = -23,
  MissingGlyph = -24,
  MissingFont = -25,
  Damaged = -26,
  MissingMap = -27,
};

std::string_view qvDescribe(qvContentProblem problem);

class qvContentContext {
 public:
  explicit qvContentContext(qvPDFPage& page);
  ~qvContentContext();

  // Objects and brushes keep the context, and may outlive page and document: both are null then.
  qvPDFDocument* GetDocument() const { return document_.get(); }
  qvPDFPage* GetPage() const { return page_.get(); }
  // What the page's content calls by name.
  const qvResourceMap& GetResources() const {
    return page_ ? page_->GetResourceMap() : no_resources_;
  }

  // To the document's warning level and list of errors; the first few of a page, each once. The
  // name is that of the operator or the resource.
  void Report(qvContentProblem problem, std::string_view name);
  // Where the running content, in which something at the position makes no sense, can be trusted
  // again: right there, or behind the damaged data that it comes from.
  std::size_t FindSoundContent(std::size_t position);
  // The end of the stream that holds this place of the running content.
  std::size_t FindEndOfStream(std::size_t position);
  // For text whose font is missing.
  qvRef<qvPDFFont> GetSpareFont();

  // A content that is being read. False, and reported, for one that calls itself, that is nested
  // too deeply, or when a few bytes have called for more work than any real page does.
  class Running {
   public:
    Running(qvContentContext& context, const qvPDFCoreObject& content);
    // The page's own content, of so many bytes.
    Running(qvContentContext& context, std::size_t length);
    ~Running();
    Running(const Running&) = delete;
    Running& operator=(const Running&) = delete;
    explicit operator bool() const { return allowed_; }

   private:
    qvContentContext& context_;
    bool allowed_;
  };

  // Some content was left out because it called for too much work. Everything that is read by the
  // context from then on may do little of it; LimitWork says so from the beginning.
  bool HasGoneTooFar() const { return is_exhausted_; }
  void LimitWork() { is_exhausted_ = true; }

  // The decoded stream; null when there is none. The object, with its resources, then lives as long
  // as the context.
  std::shared_ptr<const Bytes> GetContent(qvPDFCoreObject& content);

  // What marked content stands for. None once the page has said more than a book holds, which takes
  // a few bytes where it calls for the same words over and over: then the glyphs tell the rest.
  std::optional<std::u16string> ReadActualText(const qvVariant& text);

  // Whether a layer, or what several layers say together, is shown. The value is what stands
  // behind the key OC.
  bool IsShown(const qvVariant& layer, qvPDFSource* source);
  bool IsShown(const qvPDFProperties& layer);
  void SetPurpose(DrawingPurpose purpose) { purpose_ = purpose; }

 private:
  // One stream of a content; those of a page are joined.
  struct Piece {
    std::size_t end;
    bool is_damaged;
  };
  std::vector<Piece> MeasurePieces(const qvPDFCoreObject* content) const;
  const Piece* FindPiece(std::size_t position);

  bool MayRun(const qvPDFCoreObject& content);

  qvWeak<qvPDFPage> page_;
  qvResourceMap no_resources_;
  qvWeak<qvPDFDocument> document_;
  std::vector<const qvPDFCoreObject*> running_;
  // Bytes that were read since the outermost content began, and bytes of different contents.
  std::uint64_t work_ = 0;
  std::uint64_t own_bytes_ = 0;
  std::size_t actual_characters_ = 0;  // likewise since then
  bool is_exhausted_ = false;
  std::vector<std::pair<qvContentProblem, std::string>> reported_;
  // The streams of contents in which something made no sense; null is the page's own content.
  std::unordered_map<const qvPDFCoreObject*, std::vector<Piece>> pieces_;
  qvRef<qvPDFFont> spare_font_;
  struct Decoded {
    qvRef<qvPDFCoreObject> object;
    std::shared_ptr<const Bytes> bytes;  // null when it was too much to keep
  };
  std::unordered_map<const qvPDFCoreObject*, Decoded> decoded_;
  std::size_t decoded_bytes_ = 0;
  DrawingPurpose purpose_ = {};  // of the drawing
};
using qvContentContextRef = std::shared_ptr<qvContentContext>;
