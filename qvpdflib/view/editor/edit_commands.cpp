// How the text of an editor changes: the one replacement, the commands, the clipboard.
#include "core/text/font_names.h"
#include "platform/text.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/text/layout/visual_order.h"
#include "view/editor/text_edit.h"
#include "view/window/report_view_wnd.h"

using enum Varkel::Folvane::IqvCommandTool;

namespace {

// Copy writes under this name and Paste looks for it, so both must use the same one.
constexpr const char* formatted_text_format = "FORMAT_TEXT";

std::optional<TextAttribute> StyleOfCommand(IqvTextEditor::Command command) {
  if (command == qvCommandToolBold) return TextAttribute::Bold;
  if (command == qvCommandToolItalic) return TextAttribute::Italic;
  if (command == qvCommandToolUnderline) return TextAttribute::Underline;
  return std::nullopt;
}

// For other commands the editor answers nullopt, which is different from a refusal.
bool IsCommandOfEditor(IqvTextEditor::Command command) {
  return StyleOfCommand(command) || command == qvCommandToolCut || command == qvCommandToolCopy ||
         command == qvCommandToolPaste || command == qvCommandToolDelete;
}

int CountCharacters(const FString& text) {
  const std::u16string units = text.GetPlainText().ToWide();
  int count = 0;
  for (std::size_t at = 0; at < units.size(); NextCharacter(units, at))
    ++count;
  return count;
}

// Lines end with one unit, or with a blank where there is only one; other controls are blanks.
FString WithOwnLineEnds(const FString& text, bool single_line) {
  FString result;
  // Going run by run lets each piece keep its format. "a\r\nb\tc" becomes "a\rb c", or "a b c" on
  // a single line.
  for (int run = 0; run < text.GetRunCount(); ++run) {
    const FormatInfo info = text.GetRun(run);
    std::u16string units;
    for (int i = info.first; i <= info.last; ++i) {
      const char16_t unit = text.GetAt(i);
      // Looks back in the whole text, not in the run, so a line end split between two runs still
      // counts once.
      if (unit == u'\n' && i > 0 && text.GetAt(i - 1) == u'\r') continue;
      const bool ends_line = !single_line && (unit == u'\r' || unit == u'\n');
      units += ends_line ? u'\r' : std::max(unit, u' ');
    }
    result.AppendText(FString(qvString::FromWide(units), info.format));
  }
  return result;
}

}  // namespace

// ---- Replacing ----

qvEditBuffer::Range qvTextEdit::GetSelectionOrNext() const {
  const qvEditBuffer::Range selection = edit_->buffer.GetSelection();
  if (!selection.IsEmpty()) return selection;
  if (edit_->form.IsAsSeen()) return qvSeenTyping::FindNext(edit_->buffer);
  // Behind steps over a pair as a whole. At the end of the text the range is empty, and
  // ReplaceText then cancels.
  return {selection.start, edit_->buffer.Behind(selection.start)};
}

// What is selected, or the letter on that side of the caret.
void qvTextEdit::Erase(qvSeenTyping::Side side) {
  const EditRef edit = edit_;
  qvEditBuffer& buffer = edit->buffer;
  const qvEditBuffer::Range selection = buffer.GetSelection();
  // In this mode the neighbour on the given side is worked out by the typing object, and the
  // change is told only if something was erased.
  if (selection.IsEmpty() && edit->form.IsAsSeen()) {
    if (edit->typing.Erase(buffer, side)) OnChange();
    return;
  }
  if (side == qvSeenTyping::Side::Behind) {
    ReplaceText(GetSelectionOrNext(), {});
    return;
  }
  // At the beginning of the text Before gives 0 again, so the range is empty and nothing happens.
  const int start = selection.IsEmpty() ? buffer.Before(selection.start) : selection.start;
  ReplaceText({start, selection.end}, {});
}

qvTextEdit::Change qvTextEdit::ReplaceText(qvEditBuffer::Range range, FString text) {
  // The local reference keeps the buffer usable if a field's keystroke handler ends the edit;
  // Lasts tells afterwards whether it did.
  const EditRef edit = edit_;
  qvEditBuffer& buffer = edit->buffer;
  if (range.IsEmpty() && text.IsEmpty()) return Change::Cancelled;
  const std::int32_t most = edit->form.max_length;
  // The limit counts characters as NextCharacter steps through them, not units, and looks at those
  // outside the range. With ten allowed and ten present, two selected ones leave eight, so the
  // change goes on; with none selected ten stay and it is refused. Deleting passes, and a limit of
  // zero or less is none.
  const int staying = CountCharacters(buffer.GetText()) -
                      CountCharacters(buffer.GetText().Mid(range.start, range.end - range.start));
  if (most > 0 && !text.IsEmpty() && staying >= most) return Change::Refused;

  if (const qvRef<qvTextFieldWidget> widget(dynamic_cast<qvTextFieldWidget*>(edit->object.get()));
      widget) {
    // The handler may alter both the new text and the range, so both are read back from the event.
    // If it leaves nothing to insert and nothing to remove, the change counts as refused, not
    // cancelled; Paste reports those two differently.
    qvFieldEvent event{.value = buffer.GetText().GetPlainText(),
                       .change = text.GetPlainText(),
                       .selection_start = range.start,
                       .selection_end = range.end};
    if (!widget->FireKeystroke(event) || !Lasts(edit)) return Change::Cancelled;
    range = {event.selection_start, event.selection_end};
    if (range.IsEmpty() && event.change.IsEmpty()) return Change::Refused;
    // The event carries plain text, so in a text field the new text takes the format at the range,
    // even if it came with formats of its own.
    text = buffer.InPresentFormat(event.change, range);
  }
  edit->form.IsAsSeen() ? edit->typing.Replace(buffer, range, text) : buffer.Replace(range, text);
  OnChange();
  return Change::Done;
}

// ---- Commands ----

bool qvTextEdit::IsPossible(Command command) const {
  const bool has_selection = !edit_->buffer.GetSelection().IsEmpty();
  if (StyleOfCommand(command)) return edit_->form.is_rich;
  // The clipboard isn't consulted, so pasting is offered even when there is nothing to paste.
  if (command == qvCommandToolPaste) return true;
  if (command == qvCommandToolDelete) return has_selection;
  // For copying and cutting: masked text must not leave the field in readable form, and the
  // document's rights must allow copying.
  return has_selection && !edit_->form.layout.masked && qvMayCopy(*edit_->object->GetDocument());
}

std::optional<IqvTextEditor::Status> qvTextEdit::GetCommandToolStatus(Command command) {
  using enum Varkel::Folvane::IqvCommandToolStatus;
  if (!Lasts(edit_) || !IsCommandOfEditor(command)) return std::nullopt;
  if (!IsPossible(command)) return qvCommandToolStatusDisabled;
  const std::optional<TextAttribute> style = StyleOfCommand(command);
  return style && edit_->buffer.HasStyle(*style)
             ? qvCommandToolStatusEnabled | qvCommandToolStatusPressed
             : qvCommandToolStatusEnabled;
}

std::optional<HRESULT> qvTextEdit::DoCommand(Command command) {
  const EditRef edit = edit_;
  if (!Lasts(edit) || !IsCommandOfEditor(command)) return std::nullopt;
  if (command == qvCommandToolPaste) return Paste();
  // Handled before the test for a selection, because Erase takes the next letter when nothing is
  // selected.
  if (command == qvCommandToolDelete) {
    Erase(qvSeenTyping::Side::Behind);
    return S_OK;
  }
  // From here on a selection is required, so a style can't be switched at a bare caret.
  if (edit->buffer.GetSelection().IsEmpty() || !IsPossible(command)) return E_FAIL;
  if (const std::optional<TextAttribute> style = StyleOfCommand(command)) {
    ToggleStyle(*style);
    return S_OK;
  }
  Copy();
  // Writing to the clipboard may have ended the edit, hence the second test.
  if (command == qvCommandToolCut && Lasts(edit)) ReplaceText(edit->buffer.GetSelection(), {});
  return S_OK;
}

void qvTextEdit::ToggleStyle(TextAttribute style) {
  qvEditBuffer& buffer = edit_->buffer;
  // A style of the font itself would hold for every character, so it becomes one of the text.
  qvTextFont& font = edit_->form.font;
  const qvFontRecord styled = qvParseFontKey(font.GetKey().ToWide()).value_or(qvFontRecord());
  qvFontRecord plain = styled;
  if (style == TextAttribute::Bold) plain.weight = std::min(plain.weight, 400);
  if (style == TextAttribute::Italic) plain.italic = 0;
  if (style == TextAttribute::Underline) plain.underline = 0;
  // With a bold font of weight 700, the font drops to 400 and the whole text is marked bold
  // instead, so it looks the same but a part can now lose the style. A weight of 300 stays, being
  // below 400 already. If the font is own, underline is the one style moved in this way.
  if (plain != styled && (!font.own || style == TextAttribute::Underline)) {
    buffer.SetStyle(style, {0, buffer.GetLength()}, true);
    font.key = qvString::FromWide(qvMakeFontKey(plain));
  }
  // Must follow the step above: HasStyle reads the marks of the text, and without them a bold font
  // would count as not bold, so the first toggle would have no visible effect.
  buffer.SetStyle(style, buffer.GetSelection(), !buffer.HasStyle(style));
  OnChange();
}

void qvTextEdit::OnChange() {
  // The layout is renewed before the listener is told, so that it finds the text and its layout in
  // agreement.
  edit_->is_modified = true;
  Relayout();
  if (tell) tell(News::Changed);
}

// ---- The clipboard ----

void qvTextEdit::Copy() {
  const qvEditBuffer::Range range = edit_->buffer.GetSelection();
  const FString part = edit_->buffer.GetText().Mid(range.start, range.end - range.start);
  // The text is prepared twice, in the editor's own order and in reading order. Where the two
  // differ, just the plain text in reading order goes to the clipboard.
  const std::u16string own = WithOwnLineEnds(part, false).GetPlainText().ToWide();
  const std::u16string read = edit_->form.ToReadingOrder(own);
  std::string plain = WideToUTF8(read);
  // Inside the editor a line ends with '\r'; the plain text on the clipboard uses '\n'.
  std::ranges::replace(plain, '\r', '\n');
  Varkel::Folvane::IqvClipboardData data{{Varkel::Folvane::IqvClipboardText, std::move(plain)}};
  // Formats are told for characters in their order, which other texts don't share.
  if (read == own) data[formatted_text_format] = part.BuildFormattedText().ToUTF8();
  WriteClipboard(data);
}

HRESULT qvTextEdit::Paste() {
  const EditRef edit = edit_;
  // Formatted text is tried first, but only where the editor can keep formats.
  const std::string tagged = edit->form.is_rich ? ReadClipboard(formatted_text_format) : "";
  FString text;
  if (!tagged.empty()) text.ParseFormattedText(qvString::FromUTF8(tagged));
  const bool is_as_seen = edit->form.IsAsSeen();
  // Formatted text with letters read from the right can't be used where typing is as seen, because
  // its order would have to be turned; the plain text is taken instead.
  const bool turns =
      is_as_seen && std::ranges::any_of(text.GetPlainText().ToWide(), qvIsRightToLeft);
  if (text.IsEmpty() || turns) {
    std::u16string plain = UTF8ToWide(ReadClipboard(Varkel::Folvane::IqvClipboardText));
    // A single line is turned when it is set.
    const bool has_lines =
        !edit->form.layout.single_line && plain.find_first_of(u"\r\n") != plain.npos;
    if (is_as_seen && has_lines) plain = edit->form.ToOwnOrder(std::move(plain));
    text = edit->buffer.InPresentFormat(qvString::FromWide(plain), edit->buffer.GetSelection());
  }
  // Reading the clipboard may have ended the edit. That, like an empty clipboard, isn't an error.
  if (!Lasts(edit) || text.IsEmpty()) return S_OK;
  const Change change = ReplaceText(edit->buffer.GetSelection(),
                                    WithOwnLineEnds(text, edit->form.layout.single_line));
  // A change that was cancelled, for instance by a field's handler, still counts as done; a
  // refusal alone is reported as a failure.
  return change == Change::Refused ? E_FAIL : S_OK;
}

void qvTextEdit::ShowContextMenu(qvPoint place) {
  const EditRef edit = edit_;
  const qvRef<qvPDFObject> object(edit->object.get());
  // The place is relative to the editor: with x = 10 and a left edge of 50 it is 60 in the parent,
  // which the view, if there is one, turns into its absolute coordinates for the event.
  const qvPoint in_parent{place.x + GetRect().left, place.y + GetRect().top};
  const qvPoint at = view_ ? view_->Rel2Abs(in_parent) : in_parent;
  qvContainerRef& container = object->GetDocument()->topDocument().GetContainer();
  // The host is asked first. It can suppress the menu by returning false, and its handler may end
  // the edit, so both are tested before the items are built.
  if (!container->Fire_ContextSensitiveMenu2(object.get(), at.x, at.y) || !Lasts(edit)) return;
  const auto item = [&](Command command, const char* text) {
    return Varkel::Folvane::IqvMenuItem{static_cast<int>(command), text, IsPossible(command)};
  };
  const int chosen = ShowMenu({item(qvCommandToolCopy, "&Copy"), item(qvCommandToolCut, "C&ut"),
                               item(qvCommandToolPaste, "Pas&te")},
                              place);
  // Zero means nothing was chosen. The edit may have ended while the menu was open, so it is
  // tested once more.
  if (chosen != 0 && Lasts(edit)) DoCommand(static_cast<Command>(chosen));
}
