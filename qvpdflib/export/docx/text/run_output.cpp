/*
 * Streams runs into w:r and w:t elements, and leaves the last of them open so that a run that
 * looks the same can go on in it. Text, tabs and breaks all go through BeginRun, which compares
 * the run with the last one and with the open link, and closes and opens just what differs. What
 * is open thus carries over from call to call, and EndRun clears it before other markup.
 */
#include "export/docx/text/run_output.h"

#include "export/docx/package/docx_package.h"
#include "export/docx/structure/links.h"
#include "export/docx/text/text_writer.h"
#include "report/text/layout/visual_order.h"

void zwDocxRunOutput::BeginRun(const zwDocxTextWriter& run) {
  const zwDocxHyperlinkWriter* const link = with_links_ ? run.hyperlink : nullptr;
  const bool is_open = out_.Top() == DocxElement::Run || out_.Top() == DocxElement::Text;
  // A run with a script shares an element only with itself, as when a tab comes before its text.
  const bool looks_alike = last_ && last_->runStyle == run.runStyle &&
                           (last_ == &run || run.script == 0) &&
                           last_->GetExtras() == run.GetExtras();
  last_ = &run;
  if (is_open && looks_alike && link == open_link_) return;
  // Within one link just the run is closed; the link has to stay around both.
  if (link == open_link_) {
    CloseRun();
  } else {
    EndRun();
    open_link_ = link;
    if (link) link->WriteStart(out_);
  }
  out_.OpenElement(DocxElement::Run);
  // In the field of a table of contents, readers put a style of their own in the place of the
  // run's. Elsewhere, some know links only by a style.
  const bool may_be_in_field = run.tocPart != DocxTocPart::None && run.paragraph->IsFlowTag();
  if (may_be_in_field && !open_link_)
    return run.runStyle->WriteRunProperties(out_, run.GetExtras());
  run.runStyle->WriteRunStyleReference(out_, run.GetExtras());
}

void zwDocxRunOutput::CloseRun() {
  out_.CloseElement(DocxElement::Text);
  out_.CloseElement(DocxElement::Run);
}

void zwDocxRunOutput::EndRun() {
  CloseRun();
  if (open_link_) std::exchange(open_link_, nullptr)->WriteEnd(out_);
}

void zwDocxRunOutput::Write(const zwDocxTextWriter& run) {
  if (!run.names.empty()) {
    EndRun();
    package_.Links().WriteBookmarks(out_, run.names);
  }
  if (run.page_field != DocxPageField::None) return WriteField(run);
  std::u16string_view text = run.text;
  if (run.removedHyphenWidth != 0) text.remove_suffix(1);
  if (!run.is_from_right && std::ranges::none_of(text, qvIsRightToLeft))
    return WriteText(run, text);
  // Turning a line twice gives the order in which it was typed.
  WriteText(run, qvInVisualOrder(std::u16string(text), run.is_from_right));
}

// Readers compute what it shows; the page's own number stands for those that don't.
void zwDocxRunOutput::WriteField(const zwDocxTextWriter& run) {
  const bool is_count = run.page_field == DocxPageField::Count;
  // Ending the link too lets WriteText open it anew inside the field, where the second EndRun
  // closes it before the field ends.
  EndRun();
  out_.WriteStartTag("w:fldSimple", {{"w:instr", is_count ? " NUMPAGES " : " PAGE "}});
  WriteText(run, run.text);
  EndRun();
  out_.WriteEndTag("w:fldSimple");
}

void zwDocxRunOutput::WriteText(const zwDocxTextWriter& run, std::u16string_view text) {
  BeginRun(run);
  out_.OpenElement(DocxElement::Text, {{"xml:space", "preserve"}});
  out_.WriteText(text);
}

void zwDocxRunOutput::WriteTab(const zwDocxTextWriter& run) {
  BeginRun(run);
  // A tab stands in the run beside w:t, not inside it; text that follows opens a new w:t.
  out_.CloseElement(DocxElement::Text);
  out_.WriteEmptyElement("w:tab");
}

void zwDocxRunOutput::WriteLineBreak(const zwDocxTextWriter& run) {
  BeginRun(run);
  out_.CloseElement(DocxElement::Text);
  out_.WriteEmptyElement("w:br", {{"w:type", "textWrapping"}});
}

void zwDocxRunOutput::WriteFiller(const zwDocxTextWriter& run, int width) {
  // Rounds down: a gap of 500 with blanks of 60 gets 8. A negative width gets none.
  const int count = std::min(width / run.metrics.blank, 200);
  if (count > 0) WriteText(run, std::u16string(static_cast<std::size_t>(count), u' '));
}

void zwDocxRunOutput::WriteBlank() {
  if (last_) WriteText(*last_, u" ");
}
