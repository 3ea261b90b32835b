// How the entries of a table of contents are written.
#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/contents.h"
#include "export/docx/structure/links.h"
#include "export/docx/text/characters.h"
#include "export/docx/text/run_output.h"

namespace {

// Each mark stands in a run of its own, so a run that is still open has to be closed first.
void WriteFieldChar(zwDocxWriter& out, std::string_view type) {
  out.OpenElement(DocxElement::Run);
  out.WriteEmptyElement("w:fldChar", {{"w:fldCharType", type}});
  out.CloseElement(DocxElement::Run);
}

// What follows is the field's result.
void BeginField(zwDocxWriter& out, std::string_view instruction) {
  // Leaves the field open: the caller owes an "end" after the result, or what follows is taken for
  // part of it.
  WriteFieldChar(out, "begin");
  out.OpenElement(DocxElement::Run);
  out.OpenElement(DocxElement::Instruction, {{"xml:space", "preserve"}});
  out.WriteText(instruction);
  out.CloseElement(DocxElement::Instruction);
  out.CloseElement(DocxElement::Run);
  WriteFieldChar(out, "separate");
}

bool IsLeaderPart(DocxTocPart part) {
  return part == DocxTocPart::Leader || part == DocxTocPart::LeaderContinued;
}

}  // namespace

zwDocxTextWriter* zwDocxTOCParagraphWriter::FindRunByRole(DocxTocPart part) const {
  const auto found = std::ranges::find(paragraph_.runs, part, &zwDocxTextWriter::tocPart);
  return found == paragraph_.runs.end() ? nullptr : *found;
}

// Opens the block that WriteAfter closes. These tags go by the name of the table, the closing ones
// by a name of their own, so both have to be kept or dropped together.
void zwDocxTOCParagraphWriter::WriteBefore(zwDocxWriter& out) const {
  if (!begins_table_) return;
  zwDocxLinks& links = paragraph_.layout->package.Links();
  links.BeginDependent(out, table_);
  // It may end on another page than it seems to, so nothing counts it as open.
  out.WriteStartTag("w:sdt");
  out.WriteStartTag("w:sdtPr");
  out.WriteStartTag("w:docPartObj");
  out.WriteValue("w:docPartGallery", "Table of Contents");
  out.WriteEmptyElement("w:docPartUnique");
  out.WriteEndTag("w:docPartObj");
  out.WriteEndTag("w:sdtPr");
  out.WriteStartTag("w:sdtContent");
  links.EndDependent(out);
}

// Without a page number there are no stops. They count from the origin: a number at x 9000 with
// the origin at 1440 gets its stop at 7560.
void zwDocxTOCParagraphWriter::WriteTabs(zwDocxWriter& out, int origin) const {
  const zwDocxTextWriter* const number = FindRunByRole(DocxTocPart::PageNumber);
  if (!number) return;
  const auto write = [&](std::string_view leader, const zwDocxTextWriter& run) {
    out.WriteEmptyElement(
        "w:tab", {{"w:val", "start"}, {"w:leader", leader}, {"w:pos", run.bounds.left - origin}});
  };
  out.OpenElement(DocxElement::Tabs);
  const zwDocxTextWriter* const title = FindRunByRole(DocxTocPart::Title);
  // A title behind a section number has a stop of its own. It comes first, as the first tab in
  // WriteRuns leads there.
  if (title && FindRunByRole(DocxTocPart::Section)) write("none", *title);
  const zwDocxTextWriter* const leader = FindRunByRole(DocxTocPart::Leader);
  write(!leader ? "none" : zwDocxIsDashChar(leader->text.front()) ? "hyphen" : "dot", *number);
  out.CloseElement(DocxElement::Tabs);
}

// The field of the table holds the link, and the link holds the page reference, so they close in
// reverse order. The text of the runs is written outside the dependent pieces: title and printed
// number stay, whatever becomes of link and reference.
void zwDocxTOCParagraphWriter::WriteRuns(zwDocxWriter& out) const {
  DocxPackage& package = paragraph_.layout->package;
  zwDocxRunOutput output(out, package, bookmark_.empty());
  const auto write_if_found = [&](const auto& write) {
    if (bookmark_.empty()) return;
    output.EndRun();
    package.Links().BeginDependent(out, bookmark_);
    write();
    package.Links().EndDependent(out);
  };
  const bool has_section = FindRunByRole(DocxTocPart::Section) != nullptr;
  const auto& runs = paragraph_.runs;

  const auto write_of_table = [&](const std::string& name, const auto& write) {
    output.EndRun();
    package.Links().BeginDependent(out, name);
    write();
    package.Links().EndDependent(out);
  };
  // Opened before the link, since it may go on over later entries.
  if (begins_field_) write_of_table(table_, [&] { BeginField(out, " TOC \\h \\z \\u "); });
  write_if_found([&] { out.OpenElement(DocxElement::Hyperlink, {{"w:anchor", bookmark_}}); });
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const zwDocxTextWriter& run = *runs[i];
    // Comes before leaders are skipped, because a line that begins with its leader still has to
    // break.
    if (run.lineStart) output.WriteLineBreak(run);
    // The leader isn't typed: the tab before the number draws it, by the stop from WriteTabs.
    if (IsLeaderPart(run.tocPart)) continue;
    if (run.tocPart == DocxTocPart::PageNumber) {
      output.WriteTab(i > 0 ? *runs[i - 1] : run);
      write_if_found([&] { BeginField(out, " PAGEREF " + bookmark_ + " \\h "); });
    } else if (has_section && (run.tocPart == DocxTocPart::Title ||
                               (run.lineStart && paragraph_.firstLineIndent >= 0))) {
      // Takes the title to its stop, and later lines too, unless a negative first-line indent
      // makes them hang already.
      output.WriteTab(run);
    } else if (i > 0 && !run.lineStart && run.StandsApartFrom(*runs[i - 1])) {
      output.WriteBlank();
    }
    output.Write(run);
    const bool is_number =
        run.tocPart == DocxTocPart::PageNumber || run.tocPart == DocxTocPart::PageNumberContinued;
    // A number may be cut into runs, as "1" and "2" for 12. The reference ends after the last, so
    // an update replaces both.
    if (is_number &&
        (i + 1 == runs.size() || runs[i + 1]->tocPart != DocxTocPart::PageNumberContinued))
      write_if_found([&] { WriteFieldChar(out, "end"); });
  }
  output.EndRun();
  write_if_found([&] { out.CloseElement(DocxElement::Hyperlink); });
  if (!end_.empty()) write_of_table(end_, [&] { WriteFieldChar(out, "end"); });
}

// Closes in the reverse order of WriteBefore, and only after the paragraph, as the block holds
// whole paragraphs.
void zwDocxTOCParagraphWriter::WriteAfter(zwDocxWriter& out) const {
  if (end_.empty()) return;
  zwDocxLinks& links = paragraph_.layout->package.Links();
  links.BeginDependent(out, end_);
  out.WriteEndTag("w:sdtContent");
  out.WriteEndTag("w:sdt");
  links.EndDependent(out);
}
