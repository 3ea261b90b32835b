/*
 * Gathers reading errors in the top document's list, without repeats and up to a fixed number.
 */
#include "report/document/errors/document_errors.h"

#include <algorithm>
#include <limits>

#include "report/document/report_doc.h"

void qvDocumentErrors::Add(qvReportDoc& document, qvReportError::Facts facts) {
  if (all_.size() >= qvReportError::most_in_a_document) return;
  // Set before the comparison, so the same fault on two pages gives two entries.
  facts.PageNumber = page_being_read_ + 1;
  // A page is read again each time that it is drawn.
  const auto is_same = [&](const qvRef<qvObject>& known) {
    return static_cast<const qvReportError&>(*known).GetFacts() == facts;
  };
  if (std::any_of(all_.rbegin(), all_.rend(), is_same)) return;
  all_.emplace_back(qvMakeRef<qvReportError>(&document, std::move(facts)));
}

// ---- The document's side ----

void qvReportDoc::AddError(std::int32_t object_id, const qvString& object_name,
                           const qvString& attribute_name, std::int32_t code,
                           const qvString& information, std::int64_t position) {
  qvReportDoc& top = topDocument();
  // A negative code adds the top bit to the warning level, even when the list is full.
  constexpr std::uint32_t is_error = 0x80000000;
  top.Pdf().SetWarningLevel(PDFWarning::SomethingRepaired | (code < 0 ? is_error : 0));
  constexpr std::int64_t furthest = std::numeric_limits<std::int32_t>::max();
  // Positions are held within 32 bits: -1 becomes 0, and 5000000000 becomes 2147483647.
  const auto place = static_cast<std::int32_t>(std::clamp<std::int64_t>(position, 0, furthest));
  top.errors_.Add(top, {0, object_id, object_name, attribute_name, code, information, place});
}
