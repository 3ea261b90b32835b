// What keys and mouse do in an editor. What it leaves unhandled goes to the window around it.
#include "platform/text.h"
#include "view/editor/text_edit.h"

using Varkel::Folvane::IqvKey;
using Selecting = qvEditBuffer::Selecting;

// ---- Keys ----

// False at the edges of the text.
bool qvTextEdit::MoveByKey(const KeyEvent& event) {
  qvEditBuffer& buffer = edit_->buffer;
  const int caret = buffer.GetCaret();
  std::optional<int> target;
  if (event.key == IqvKey::Up || event.key == IqvKey::Down) {
    // Up and Down keep no remembered column: the layout looks for the position nearest to the
    // present caret, one line off.
    target = edit_->layout.FindPositionInNextLine(caret, event.key == IqvKey::Up ? -1 : 1);
  } else if ((event.key == IqvKey::Left) != edit_->form.layout.right_to_left) {
    // The test is true for Left in a text from the left and for Right in one from the right, so
    // both go back towards position 0.
    if (caret > 0) target = event.held.control ? buffer.WordBefore(caret) : buffer.Before(caret);
  } else if (caret < buffer.GetLength()) {
    target = event.held.control ? buffer.WordBehind(caret) : buffer.Behind(caret);
  }
  // Runs without a target too, with the caret's own position, so a key at the edge still says
  // whether Shift was held.
  buffer.MoveCaret(target.value_or(caret), event.held.shift ? Selecting::Yes : Selecting::No);
  UpdateCaret();
  // Control with an arrow counts as handled even at the edge. A bare arrow there returns false,
  // and the window around gets it.
  return target || event.held.control;
}

bool qvTextEdit::OnKeyDown(const KeyEvent& event) {
  using enum Varkel::Folvane::IqvCommandTool;
  if (!Lasts(edit_)) return false;
  qvEditBuffer& buffer = edit_->buffer;
  switch (event.key) {
    case IqvKey::Tab:
      return false;
    case IqvKey::Escape:
      // In a view the lost focus ends the edit through OnKillFocus, and `buffer` may be gone with
      // it. Nothing may touch it after this.
      if (GetParent()) GetParent()->SetFocus();
      return true;
    case IqvKey::Left:
    case IqvKey::Right:
    case IqvKey::Up:
    case IqvKey::Down:
      return MoveByKey(event);
    case IqvKey::Home:
    case IqvKey::End: {
      using Side = qvSeenTyping::Side;
      const Side side = event.key == IqvKey::Home ? Side::Before : Side::Behind;
      // In a line kept as it is seen, the side where reading begins depends on its letters, so
      // FindEnd decides. Otherwise Home and End mean the whole text, not the line.
      const int end = edit_->form.IsAsSeen() ? qvSeenTyping::FindEnd(buffer, side)
                      : side == Side::Before ? 0
                                             : buffer.GetLength();
      event.held.shift ? buffer.SelectTo(end) : buffer.MoveCaret(end, Selecting::No);
      // Comes after MoveCaret, as StartAtEnd copies the buffer together with its caret. With Shift
      // there is a selection to keep, and no typing is begun.
      if (edit_->form.IsAsSeen() && !event.held.shift) edit_->typing.StartAtEnd(buffer, side);
      UpdateCaret();
      return true;
    }
    case IqvKey::Insert:
      edit_->overwrites = !edit_->overwrites;
      return true;
    case IqvKey::Backspace:
      Erase(qvSeenTyping::Side::Before);
      return true;
    case IqvKey::Delete:
      DoCommand(qvCommandToolDelete);
      return true;
    default:
      break;
  }
  if (event.held.control && event.key == IqvKey('A')) Select({0, buffer.GetLength()});
  if (event.held.control && event.key == IqvKey('C')) DoCommand(qvCommandToolCopy);
  if (event.held.control && event.key == IqvKey('V')) DoCommand(qvCommandToolPaste);
  if (event.held.control && event.key == IqvKey('X')) DoCommand(qvCommandToolCut);
  // Keys without a meaning here count as handled too, so they don't reach the window around.
  return true;
}

bool qvTextEdit::OnChar(char32_t character) {
  // OnKeyDown has already dealt with Backspace, and Tab belongs to the window around.
  if (!Lasts(edit_) || character == u'\b' || character == u'\t') return false;
  const bool is_break = character == u'\r';
  const bool is_unit_of_pair = character >= 0xD800 && character <= 0xDFFF;
  // Control characters, such as the 3 that Ctrl+C can produce, halves of a surrogate pair and
  // numbers beyond Unicode are swallowed without a beep.
  if ((character < u' ' && !is_break) || character == 0x7F || is_unit_of_pair ||
      character > 0x10FFFF)
    return true;
  const bool has_lines =
      !edit_->form.layout.single_line && edit_->layout.GetFormatText().GetMaxLines() > 1;
  std::u16string typed;
  AppendWide(typed, character);
  const qvEditBuffer::Range range =
      edit_->overwrites ? GetSelectionOrNext() : edit_->buffer.GetSelection();
  // The break is tested first, so a text without lines never gets it through ReplaceText. Both
  // kinds of refusal beep, and the character still counts as handled.
  if ((is_break && !has_lines) ||
      ReplaceText(range, edit_->buffer.InPresentFormat(qvString::FromWide(typed), range)) ==
          Change::Refused) {
    GetHooks().Beep();
  }
  return true;
}

// ---- The mouse ----

void qvTextEdit::SelectWordAt(qvPointF point) {
  const std::optional<std::size_t> index = edit_->layout.GetFormatText().FindCharAt(point);
  // Where no character lies under the point, the last one stands in, so a double click behind the
  // text takes its last word.
  const qvEditBuffer::Range word =
      edit_->buffer.WordAt(index ? static_cast<int>(*index) : edit_->buffer.GetLength() - 1);
  if (word.IsEmpty()) return;
  // The words of a password are nobody's business.
  const bool is_masked = edit_->form.layout.masked;
  edit_->buffer.MoveCaret(is_masked ? 0 : word.start, Selecting::No);
  edit_->buffer.MoveCaret(is_masked ? edit_->buffer.GetLength() : word.end, Selecting::Yes);
}

void qvTextEdit::TellObject(qvPDFObject::MouseAction action) {
  // The reference keeps the object alive while its action runs.
  const qvRef<qvPDFObject> object(GetEditedObject());
  if (object && object->HandlesMouseEvents()) object->OnMouseAction(action);
}

bool qvTextEdit::OnMouse(const MouseEvent& event) {
  using enum MouseEvent::Kind;
  // A copy of the pointer keeps this edit alive through SetFocus, which may end it. Comparing the
  // copy with `edit_` then shows whether it is still the current one.
  const EditRef edit = edit_;
  if (event.kind == LeftUp && HasCapture()) {
    ReleaseCapture();
    TellObject(qvPDFObject::MouseAction::Up);
    return true;
  }
  // A move counts only with the capture that a left press took, that is, while dragging.
  if (event.kind == Wheel || event.kind == Leave || (event.kind == Move && !HasCapture()))
    return false;
  if (event.kind == LeftDown || event.kind == RightDown) SetFocus();
  if (!Lasts(edit)) return true;

  const qvPointF point = ToText({event.x, event.y});
  if (event.kind == LeftDown || event.kind == Move) {
    const bool extends = event.kind == Move || event.held.shift;
    edit->buffer.MoveCaret(edit->layout.FindPosition(point),
                           extends ? Selecting::Yes : Selecting::No);
  } else if (event.kind == LeftDoubleClick) {
    SelectWordAt(point);
  }
  UpdateCaret();
  if (event.kind == RightDown) ShowContextMenu({event.x, event.y});
  if (event.kind != LeftDown) return true;
  SetCapture();
  // Stands last because the object's action may end the edit. Nothing of the edit is used behind
  // it.
  TellObject(qvPDFObject::MouseAction::Down);
  return true;
}
