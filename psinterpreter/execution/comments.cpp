/*
 * Turns the comments that the scanner meets into the fields of psDSCInfo, and a few of them into
 * changes of the interpreter's state. psReadComment first serves the drivers' comments, from
 * whatever file they come; those with a second percent sign count only in the job's own file. It
 * splits off the keyword, counts the embedded documents, and passes a value on to RecordValue
 * while none of these is open. There the orientation comes first, then the texts, and last the
 * values made of numbers.
 */
#include "psinterpreter/execution/comments.h"

#include <algorithm>
#include <array>

#include "platform/text.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/file.h"

namespace {

struct TextComment {
  std::string_view keyword;
  std::string psDSCInfo::*field;
  std::size_t longest;
};
constexpr TextComment text_comments[] = {
    {"Creator", &psDSCInfo::creator, 39},
    {"CreationDate", &psDSCInfo::creation_date, 29},
    {"Title", &psDSCInfo::title, 99},
    {"Copyright", &psDSCInfo::notice, 39},
    {"DocumentData", &psDSCInfo::document_data, 39},
    {"For", &psDSCInfo::intended_for, 39},
};

// A text of blanks only gives an empty one: the first search fails and the whole is cut away.
std::string_view WithoutBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  return text.substr(0, text.find_last_not_of(" \t") + 1);
}

// Nothing for anything else, such as "(atend)".
template <std::size_t count>
std::optional<std::array<float, count>> ReadNumbers(std::string_view text) {
  constexpr double largest = 1e9;
  if (text.starts_with('[')) text.remove_prefix(1);
  std::array<float, count> numbers;
  for (float& number : numbers) {
    std::size_t used = 0;
    const double value = ReadNumber(text, &used);
    // The negated comparison refuses a NaN as well, which a plain `>=` would let through.
    if (used == 0 || !(std::fabs(value) < largest)) return std::nullopt;
    number = static_cast<float>(value);
    text.remove_prefix(used);
  }
  return numbers;
}

psOrientation ReadOrientation(std::string_view value) {
  using enum psOrientation;
  if (value.starts_with("(atend)")) return SaidAtEnd;
  if (IsEqualIgnoringCase(value, "Landscape")) return Landscape;
  return IsEqualIgnoringCase(value, "Portrait") ? Upright : Unsaid;
}

// What stands before the first page is for all of them.
void RecordOrientation(psDSCInfo& info, std::string_view keyword, std::string_view value) {
  if (keyword == "Page") {
    info.is_in_page = true;
    // A new page starts without an orientation of its own, so that of the page before does not
    // stay.
    info.page_orientation.reset();
  } else if (keyword == "PageOrientation" && info.is_in_page) {
    info.page_orientation = ReadOrientation(value);
  } else if (keyword == "Orientation" || keyword == "PageOrientation") {
    info.orientation = ReadOrientation(value);
  }
}

// A name, the width and the height, and more: "A4 595 842 0 () ()".
std::optional<qvRectF> ReadSheet(std::string_view value) {
  // `value` must not be empty, as its size less one is used. For "A4 595 842" `end` is 2 and the
  // numbers are read from "595 842"; a name alone leaves an empty text.
  const std::size_t end = value.starts_with('(') ? value.find(')') : value.find_first_of(" \t");
  const auto size = ReadNumbers<2>(value.substr(std::min(end, value.size() - 1) + 1));
  return size ? std::optional(qvRectF{0, 0, (*size)[0], (*size)[1]}) : std::nullopt;
}

void RecordValue(psDSCInfo& info, std::string_view keyword, std::string_view value) {
  if (keyword == "BoundingBox" && value.starts_with("(atend)") && !info.document_box)
    info.has_box_at_end = true;
  // Stands before the return below, since a Page without a value still begins a page, and
  // "(atend)" is recorded as an orientation of its own.
  RecordOrientation(info, keyword, value);
  if (value.empty() || value.starts_with("(atend)")) return;
  for (const TextComment& comment : text_comments) {
    if (keyword != comment.keyword) continue;
    if (value.starts_with('(') && value.ends_with(')')) value = value.substr(1, value.size() - 2);
    info.*comment.field = value.substr(0, comment.longest);
    return;
  }
  if (keyword == "LanguageLevel") info.language_level = ReadInteger(value);
  if (keyword == "Pages") info.pages = ReadInteger(value);
  if (keyword == "DocumentMedia" && !info.sheet) info.sheet = ReadSheet(value);

  const auto numbers = ReadNumbers<4>(value);
  if (!numbers) return;
  const auto [a, b, c, d] = *numbers;
  const qvRectF box = qvRectF{a, b, c, d}.Normalized();
  // The first box stays, unless "(atend)" stood in its place: then each later one replaces it, and
  // the last one counts.
  if (keyword == "BoundingBox" && (!info.document_box || info.has_box_at_end))
    info.document_box = box;
  if (keyword == "BoundingBox" || keyword == "PageBoundingBox") info.bounding_box = box;
  if (keyword == "HiResBoundingBox" && (!info.high_resolution_box || info.has_box_at_end))
    info.high_resolution_box = box;
  if (keyword == "ViewingOrientation") info.viewing_orientation = qvMatrix{a, b, c, d, 0, 0};
}

}  // namespace

void psReadComment(psInterpreter& ps, psFile& file, std::string_view text) {
  constexpr std::string_view dash_phase = "PS_PenDashPhase";
  if (text.starts_with(dash_phase)) {
    ps.Graphics().pen_dash_phase =
        ReadNumber(text.substr(std::min(dash_phase.size() + 1, text.size())));
  }
  if (text.starts_with("MSEPS Preamble")) ps.document_info.has_eps_preamble = true;
  if (!text.starts_with('%') || &file != ps.registers.job.Storage()) return;

  text.remove_prefix(1);
  const std::string_view keyword = text.substr(0, text.find_first_of(": \t"));
  int& embedded = ps.registers.embedded_documents;
  if (keyword == "StartDisabled") {
    std::size_t& enabled = ps.registers.enabled_rest;
    const std::size_t rest = file.Window().size();
    // When the end mark is not found, the number of bytes left is remembered, and a later
    // StartDisabled with no more than that left does not search again.
    if (rest > enabled && !file.SkipPast("%%EndDisabled")) enabled = rest;
  } else if (keyword == "BeginDocument") {
    ++embedded;
  } else if (keyword == "EndDocument") {
    // Two BeginDocument and one EndDocument leave 1, so values are still passed over; a surplus
    // EndDocument stays at 0.
    embedded = std::max(embedded - 1, 0);
  } else if (embedded == 0 && keyword.size() < text.size()) {
    RecordValue(ps.document_info, keyword, WithoutBlanks(text.substr(keyword.size() + 1)));
  }
}

bool psIsEncapsulated(ByteView job) {
  constexpr std::size_t head_size = 1024;  // lines for the printer may come first
  std::string_view head(reinterpret_cast<const char*>(job.data()), std::min(job.size(), head_size));
  // Without "%!" in the head nothing is left to search, and the answer is false.
  head.remove_prefix(std::min(head.find("%!"), head.size()));
  return head.substr(0, head.find_first_of("\r\n")).find("EPSF") != head.npos;
}
