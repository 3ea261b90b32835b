/*
 * Leads what the operators paint to the client, or to the innermost capture while there is one.
 * Emit and EmitTile both end in Send, but tiles wait in a grid first, so whatever is sent or
 * changes the receiver must call EndTiles beforehand to keep the order of painting. Under a null
 * device nothing new is taken. Page events and glyph counts pass over captures, since those
 * records don't reach the page yet.
 */
#include "psinterpreter/output/output.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "psinterpreter/execution/interpreter.h"

namespace {

// Samples, clips and the like count themselves.
std::uint64_t KeptSize(const psOutputRecord& record) {
  constexpr std::uint64_t for_shared_parts = 256;
  const auto* paint = std::get_if<psPaintRecord>(&record);
  return 2 * sizeof(record) + for_shared_parts + (paint ? psSizeOfPath(*paint->path) : 0);
}

}  // namespace

// The viewing orientation goes first, then that of the page, then that of the document. A viewing
// matrix that is neither of the two known here is passed over.
psOrientation psDSCInfo::Orientation() const {
  if (viewing_orientation) {
    const qvMatrix& view = *viewing_orientation;
    if (view.a == 1 && view.d == 1) return psOrientation::Upright;
    if (view.b == 1 && view.c == -1) return psOrientation::Turned;
  }
  return page_orientation.value_or(orientation);
}

void psTextDirections::Add(const qvMatrix& matrix) {
  // The places in `glyphs` are quarter turns: 0 runs right, 1 up, 2 left and 3 down. A baseline of
  // a = 0, b = 12 counts in place 1.
  const bool is_level = std::fabs(matrix.a) >= std::fabs(matrix.b);
  ++glyphs[is_level ? (matrix.a < 0 ? 2 : 0) : (matrix.b < 0 ? 3 : 1)];
}

void psTextDirections::Add(const psTextDirections& other) {
  std::ranges::transform(glyphs, other.glyphs, glyphs.begin(), std::plus());
}

bool psTextDirections::RunSideways() const {
  const int all = std::accumulate(glyphs.begin(), glyphs.end(), 0);
  // Just one of the two sideways directions has to prevail. The division is whole: of 10 glyphs,
  // more than 10 / 4 * 3 = 6 must run that way.
  return std::max(glyphs[1], glyphs[3]) > all / 4 * 3;
}

std::optional<int> psTextDirections::Rotation(bool is_sheet_tall) const {
  const auto most = std::ranges::max_element(glyphs);
  if (*most == 0) return std::nullopt;
  // Labels and page numbers may stand upright on a sheet whose lines run up.
  constexpr int upright_for_each = 10;
  // On a tall sheet 6 glyphs running up outweigh 50 level ones, as 50 is less than 60, and the
  // answer is 90. With 60 level ones the largest count decides.
  const int sideways = glyphs[1] + glyphs[3];
  if (is_sheet_tall && glyphs[0] + glyphs[2] < upright_for_each * sideways)
    return glyphs[1] >= glyphs[3] ? 90 : 270;
  return 90 * static_cast<int>(most - glyphs.begin());
}

psClip::~psClip() {
  // One by one: a long chain would otherwise go by recursion.
  psClipRef next = std::move(outer);
  // The copy of the next link is made before the old one dies, so that one's destructor finds its
  // outer clip shared and stops at once. The walk ends at a clip that somebody else still holds.
  while (next && next.use_count() == 1)
    next = psClipRef(next->outer);
}

void psOutput::Emit(psOutputRecord record) {
  ps_.CheckTime();  // a record may have been much work
  if (ps_.GState().null_device) return;
  EndTiles();
  Send(std::move(record));
}

void psOutput::EmitTile(const psImageRecord& tile) {
  ps_.CheckTime();
  // A refused tile ends the grid before it and begins a new one, which takes any tile.
  if (ps_.GState().null_device || tiles_.Add(tile)) return;
  EndTiles();
  tiles_.Add(tile);
}

void psOutput::EndTiles() {
  // By way of Send, since Emit would call EndTiles again.
  tiles_.Finish(ps_.Memory(), [this](psImageRecord mask) { Send(std::move(mask)); });
}

void psOutput::Send(psOutputRecord record) {
  if (!capture_) {
    // Captured records don't mark the page as drawn on.
    is_drawn_on = true;
    return client_.OnOutputRecord(record);
  }
  capture_->charge.Add(KeptSize(record));
  capture_->records_.push_back(std::move(record));
}

void psOutput::EmitPageSetup() {
  EmitPage({});
}

void psOutput::EmitPageEnd(bool stays) {
  EmitPage({.is_end = true, .number = ps_.Graphics().page_count + 1, .stays = stays});
}

void psOutput::EmitPage(psPageRecord page) {
  if (ps_.GState().null_device || capture_) return;
  // The waiting tiles belong to this page, and sending them sets is_drawn_on, so this must come
  // before the client hears of the end and the flag is cleared.
  EndTiles();
  const psPageDevice& device = *ps_.GState().device;
  page.width = device.width;
  page.height = device.height;
  page.size_was_set = device.size_was_set;
  page.orientation = ps_.document_info.Orientation();
  // A page that stays keeps its counts for its next end; otherwise they begin anew.
  page.text = page.stays ? text_ : std::exchange(text_, {});
  if (page.is_end) is_drawn_on = false;
  client_.OnPage(page, ps_.document_info);
}

void psOutput::CountGlyph(const qvMatrix& to_page) {
  if (!ps_.GState().null_device && !capture_) text_.Add(to_page);
}

void psOutput::ErasePage() {
  if (ps_.GState().null_device || capture_) return;
  // Waiting tiles would be erased anyway, so they are dropped without being sent.
  tiles_.Clear();
  text_ = {};
  is_drawn_on = false;
  client_.OnErasePage();
}

psOutput::Capture::Capture(psOutput& output)
    : charge(output.ps_.Memory()), output_(output), outer_(output.capture_) {
  // Tiles from before the capture must go to the receiver they were painted for, so they leave
  // before capture_ changes.
  output.EndTiles();
  output.capture_ = this;
}

std::vector<psOutputRecord> psOutput::Capture::Finish() {
  // The last tiles still have to reach this capture, which works only while it is the current one.
  output_.EndTiles();
  return std::move(records_);
}

psOutput::Capture::~Capture() {
  // Without a Finish, tiles still waiting are lost with the records instead of reaching the outer
  // receiver. Captures must end in the reverse order of their beginning, as each puts back the one
  // it found.
  output_.tiles_.Clear();
  output_.capture_ = outer_;
}
