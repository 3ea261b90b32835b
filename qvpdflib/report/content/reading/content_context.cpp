/*
 * Keeps what the contents of a page share during reading: errors already told, decoded streams,
 * the budget of work and the purpose that decides on layers. Running puts a content on the stack
 * running_ and takes it off again; the top of the stack tells Report whom an error belongs to and
 * FindPiece whose streams to measure. GetContent and MayRun add to the same counter work_, so
 * decoding and calling draw on one budget. Once a limit is hit, is_exhausted_ stays set and later
 * reading starts with little left.
 */
#include "report/content/reading/content_context.h"

#include <algorithm>
#include <limits>

#include "fonts/font.h"
#include "fonts/glyph_text.h"
#include "pdf/document/catalog.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/streams/damaged_data.h"
#include "platform/page_work.h"
#include "report/document/report_doc.h"

qvContentContext::qvContentContext(qvPDFPage& page) : page_(&page), document_(page.GetDocument()) {}

qvContentContext::~qvContentContext() = default;

// ---- What is wrong or missing ----------------------------------------------------------

std::string_view qvDescribe(qvContentProblem problem) {
  switch (problem) {
    case qvContentProblem::UnknownOperator:
      return "Unknown operator";
    case qvContentProblem::BadOperands:
      return "The operands don't fit the operator";
    case qvContentProblem::Unbalanced:
      return "The operator lacks its counterpart";
    case qvContentProblem::LooseLetters:
      return "Letters of this writing change places and join, but are shown one by one";
    case qvContentProblem::MissingResource:
      return "Missing resource";
    case qvContentProblem::Unreadable:
      return "The data can't be decoded";
    case qvContentProblem::CallsItself:
      return "The content calls itself";
    case qvContentProblem::TooMuch:
      return "The content goes beyond the limits";
    case qvContentProblem::MissingGlyph:
      return "No installed font has the glyph";
    case qvContentProblem::MissingFont:
      return "No font is installed that could show the text";
    case qvContentProblem::MissingMap:
      return "No character map is installed that tells what the text says (poppler-data)";
    case qvContentProblem::Damaged:
      return "The data is damaged: what makes no sense was left out";
  }
  return {};
}

// Stops at a name already told for the same problem, or when eight other names of that problem are
// stored, so a ninth is dropped. Names are cut to 64 characters before they are compared; longer
// ones that differ only behind that count as the same.
void qvContentContext::Report(qvContentProblem problem, std::string_view name) {
  constexpr std::size_t most_of_a_kind = 8;
  constexpr std::size_t longest_name = 64;
  name = name.substr(0, longest_name);
  std::size_t of_its_kind = 0;
  for (const auto& [known, known_name] : reported_) {
    if (known == problem && (known_name == name || ++of_its_kind == most_of_a_kind)) return;
  }
  reported_.emplace_back(problem, name);
  if (!document_) return;
  // The top entry is null while the page's own content runs; the number then comes from the page.
  const qvPDFCoreObject* const inner = running_.empty() ? nullptr : running_.back();
  const std::uint32_t number = inner   ? inner->GetSourceNumber()
                               : page_ ? page_->GetSourceNumber()
                                       : 0;
  document_->SetParseErrorFlags(PDFWarning::SomethingRepaired);
  document_->OnParseError(
      {number, "Contents", name, static_cast<int>(problem), qvDescribe(problem)});
}

// Null stands for the page's own content. A single object is one piece without an end, whereas the
// streams of a page are laid out as in the joined content: streams of 100 and 50 bytes end at 100
// and 151, as one byte separates them.
std::vector<qvContentContext::Piece> qvContentContext::MeasurePieces(
    const qvPDFCoreObject* content) const {
  if (content) {
    const bool is_damaged = content->FindBody() && qvHoldsWrongBytes(*content->FindBody());
    return {{std::numeric_limits<std::size_t>::max(), is_damaged}};
  }
  std::vector<Piece> pieces;
  qvPDFSource* const source = page_ ? page_->GetSource() : nullptr;
  if (!source) return pieces;
  const qvVariant contents = source->Resolve(page_->Get("Contents"));
  const CVariantArray* const several = contents.GetArray();
  for (const qvVariant& item : several ? *several : CVariantArray{page_->Get("Contents")}) {
    if (qvPageWork::IsOver()) break;
    qvPDFContent read;
    if (!item.IsReference() || !source->ReadContent(item.GetNumber(), read) || !read.body) continue;
    const std::optional<Bytes> data = read.body->GetData();
    if (!data) continue;
    // A line end stands between them.
    const std::size_t start = pieces.empty() || pieces.back().end == 0 ? 0 : pieces.back().end + 1;
    pieces.push_back({start + data->size(), qvHoldsWrongBytes(*read.body)});
  }
  return pieces;
}

// Null behind the last one.
const qvContentContext::Piece* qvContentContext::FindPiece(std::size_t position) {
  const qvPDFCoreObject* const content = running_.empty() ? nullptr : running_.back();
  const auto [known, is_new] = pieces_.try_emplace(content);
  if (is_new) known->second = MeasurePieces(content);
  // Finds the first piece that ends behind the position: with ends at 100 and 151, position 100
  // belongs to the second.
  const auto piece = std::ranges::upper_bound(known->second, position, {}, &Piece::end);
  return piece != known->second.end() ? &*piece : nullptr;
}

// A damaged form gives the largest possible number here, so callers have to limit the result to
// the length of the content.
std::size_t qvContentContext::FindSoundContent(std::size_t position) {
  const Piece* const piece = FindPiece(position);
  return piece && piece->is_damaged ? piece->end : position;
}

std::size_t qvContentContext::FindEndOfStream(std::size_t position) {
  const Piece* const piece = FindPiece(position);
  return piece ? piece->end : std::numeric_limits<std::size_t>::max();
}

qvRef<qvPDFFont> qvContentContext::GetSpareFont() {
  if (!spare_font_) {
    spare_font_ = qvMakeRef<qvPDFFont>();
    spare_font_->ReadText(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
  }
  return spare_font_;
}

// ---- Contents that call others ---------------------------------------------------------

// A map may call one symbol a million times, but needs megabytes to say so; contents that call
// each other over and over need a few bytes. So the work may grow with what the contents hold.
bool qvContentContext::MayRun(const qvPDFCoreObject& content) {
  constexpr std::size_t deepest = 40;
  constexpr std::uint64_t work_of_a_call = 256;
  // Without bytes of their own, contents get 64 MiB of work, about 262,000 calls at 256 each; one
  // MiB of different contents adds another 256 MiB.
  constexpr std::uint64_t free_work = std::uint64_t{64} << 20;
  constexpr std::uint64_t work_per_byte = 256;
  if (std::ranges::find(running_, &content) != running_.end()) {
    Report(qvContentProblem::CallsItself, content.GetId());
    return false;
  }
  // Objects are drawn again and again; those of a page that went too far get less each time.
  if (running_.empty()) {
    // An exhausted context starts with 64 KiB of the free work left.
    work_ = is_exhausted_ ? free_work - free_work / 1024 : 0;
    actual_characters_ = 0;
  }
  work_ += work_of_a_call;
  if (running_.size() < deepest && work_ < free_work + own_bytes_ * work_per_byte &&
      !qvPageWork::IsOver())
    return true;
  is_exhausted_ = true;
  Report(qvContentProblem::TooMuch, "Do");
  return false;
}

// Whoever creates this must test it before reading the content. The destructor removes the top
// entry, so these objects have to end in the reverse order of their creation.
qvContentContext::Running::Running(qvContentContext& context, const qvPDFCoreObject& content)
    : context_(context), allowed_(context.MayRun(content)) {
  if (allowed_) context.running_.push_back(&content);
}

// Goes past MayRun, so the page's own content is not refused; its length raises the budget for
// what it calls.
qvContentContext::Running::Running(qvContentContext& context, std::size_t length)
    : context_(context), allowed_(true) {
  context.own_bytes_ += length;
  context.running_.push_back(nullptr);
}

qvContentContext::Running::~Running() {
  if (allowed_) context_.running_.pop_back();
}

std::shared_ptr<const Bytes> qvContentContext::GetContent(qvPDFCoreObject& content) {
  const auto known = decoded_.find(&content);
  if (known != decoded_.end() && known->second.bytes) {
    // Bytes that are already decoded count as work too, since the caller goes through them again.
    work_ += known->second.bytes->size();
    return known->second.bytes;
  }
  const qvPDFStreamBody* const body = content.FindBody();
  std::optional<Bytes> data = body ? body->GetData() : std::nullopt;
  if (!data) {
    Report(qvContentProblem::Unreadable, content.GetId());
    return nullptr;
  }
  auto bytes = std::make_shared<const Bytes>(std::move(*data));
  work_ += bytes->size();
  if (known == decoded_.end()) own_bytes_ += bytes->size();
  constexpr std::size_t most_kept = std::size_t{64} << 20;
  const bool is_kept = decoded_bytes_ + bytes->size() <= most_kept;
  if (is_kept) decoded_bytes_ += bytes->size();
  // The reference keeps the object alive, so its address can't pass to another one while it serves
  // as key. A content too large to keep leaves an entry with null bytes: it is decoded anew at
  // each call, yet adds to own_bytes_ just once.
  decoded_.emplace(&content, Decoded{qvRef<qvPDFCoreObject>(&content), is_kept ? bytes : nullptr});
  return bytes;
}

std::optional<std::u16string> qvContentContext::ReadActualText(const qvVariant& text) {
  constexpr std::size_t most = 2'000'000;
  // Tested before reading, so the text that crosses the limit is still returned whole and the next
  // one is refused.
  if (actual_characters_ > most) {
    qvPageWork::LeaveOut();
    return std::nullopt;
  }
  std::u16string read = qvReadActualText(text);
  actual_characters_ += read.size();
  return read;
}

// ---- Layers ----------------------------------------------------------------------------

bool qvContentContext::IsShown(const qvVariant& layer, qvPDFSource* source) {
  const qvRef<qvPDFProperties> properties = qvLoadOptionalContent(layer, source);
  return !properties || IsShown(*properties);
}

bool qvContentContext::IsShown(const qvPDFProperties& layer) {
  // In a report's document the report decides, with the purpose of the drawing; elsewhere the
  // catalog does, and without layer settings there the layer is shown.
  if (const auto* const edited = dynamic_cast<qvReportPdfDocument*>(document_.get()))
    return edited->Report().IsLayerShown(layer, purpose_);
  const auto* const all = document_ ? document_->GetCatalog().OCProperties.Get() : nullptr;
  return !all || all->IsVisible(layer);
}
