// How an edit begins and ends, and how it is shown.
#include "view/editor/text_edit.h"

#include <cmath>

#include "core/text/font_names.h"
#include "dc/screen/rendering_engines.h"
#include "dc/screen/windows_dc.h"
#include "platform/rounding.h"
#include "report/document/editing/room_below.h"
#include "report/document/editing/shown_copies.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/fields/entry_checks.h"
#include "report/fields/widgets/widget.h"
#include "report/text/object/text.h"
#include "view/window/report_view_wnd.h"

namespace {

constexpr int caret_width = 2;  // pixels
constexpr float twips_per_host_pixel = 20;

TextFormat FormatInColor(COLORREF color) {
  TextFormat format;
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(color));
  return format;
}

bool HasSameWordsAndLook(const FString& a, const FString& b) {
  if (!a.GetPlainText().IsEqual(b.GetPlainText())) return false;
  for (int i = 0; i < a.GetLength(); ++i) {
    // Both texts have the same length by now, so one index serves for both.
    if (a.GetFormatAt(i) != b.GetFormatAt(i)) return false;
  }
  return true;
}

qvString KeyAtSize(const qvString& key, std::int32_t size) {
  // A key that can't be read gives a default font, which still gets the size.
  qvFontRecord font = qvParseFontKey(key.ToWide()).value_or(qvFontRecord());
  font.size = size;
  return qvString::FromWide(qvMakeFontKey(font));
}

// White, but for text that would vanish on that.
std::uint32_t EditorBackground(const qvEditableText& form) {
  if (form.background != qvNoColor) return qvToARGB(form.background & 0xFFFFFF);
  constexpr std::uint32_t dark = 0xFF404040;
  // Dark only when red, green and blue all reach 0xE0: 0xF0F0F0 gets it, the yellow 0xFFFF00 stays
  // on white.
  return (form.color & 0xE0E0E0) == 0xE0E0E0 ? dark : qvSystemColor::White;
}

qvRectF AreaOfHostWindow(const qvRect& client) {
  // A client width of 300 pixels leaves (300 - 2) * 20 = 5,960 twips for the text, with the
  // caret's width kept free.
  return {0, 0, static_cast<float>(client.Width() - caret_width) * twips_per_host_pixel,
          static_cast<float>(client.Height()) * twips_per_host_pixel};
}

}  // namespace

// `buffer`, `typing` and `layout` are made from `form`, not from the moved parameter, so `form`
// has to be declared before them. The first layout counts as unmodified and neither fits nor
// grows.
qvTextEdit::Edit::Edit(qvPDFObject& edited, qvEditableText editable)
    : object(&edited),
      form(std::move(editable)),
      buffer(form.text, FormatInColor(form.color)),
      typing(form.NamesBracketsAsTyped()),
      layout(form, buffer, false) {}

// ---- Beginning ----

bool qvTextEdit::ReadEditable(qvPDFObject& object, qvEditableText& editable) {
  if (!object.IsInDocument() || !qvMayEditText(object) || !object.GetEditableText(editable))
    return false;
  qvTextLayout& layout = editable.layout;
  // The editor shows its text level and whole, so turns, flips and shape are dropped from the
  // layout it works with.
  layout.angle = 0;
  layout.quarter_turns = 0;
  layout.flip_horizontal = layout.flip_vertical = layout.limited_to_box = false;
  layout.shape = {};
  return true;
}

bool qvTextEdit::BeginEdit(qvPDFObject& object) {
  // Keeps the object alive while EndEdit writes the former one back, which may run scripts.
  const qvRef<qvPDFObject> alive(&object);
  EndEdit();
  qvEditableText editable;
  // `edit_` is tested again because something may have begun another edit during EndEdit.
  if (edit_ || !view_ || !view_->IsWindow() || !ReadEditable(object, editable) ||
      !view_->GetLayout().Shows(view_->GetPageOf(object))) {
    return false;
  }
  const EditRef edit = std::make_shared<Edit>(object, std::move(editable));
  const qvRect level = GetLevelWindow(*edit);
  // Moves the corner of the level window to 0, 0, since the editor draws in its own window and not
  // in that of the view.
  edit->to_window = view_->GetPageToWindow(view_->GetPageOf(object))
                        .Then(qvMatrix::Translation(-level.left, -level.top));
  Create(*view_, GetWindowOver(*edit));
  // Set only after Create, so whatever arrives while the window is being made finds no edit.
  edit_ = edit;
  const qvPoint pointer = GetPointer();
  // Within 4 pixels of the window the pointer places the caret; farther away the caret goes behind
  // the text.
  const bool is_pointed_at = GetClientRect().Inflated(4, 4).Contains(pointer.x, pointer.y);
  edit->buffer.MoveCaret(
      is_pointed_at ? edit->layout.FindPosition(ToText(pointer)) : edit->buffer.GetLength(),
      qvEditBuffer::Selecting::No);
  UpdateCaret();
  SetFocus();
  // Taking the focus may already have ended the edit, so the answer is whether it still holds.
  return Lasts(edit);
}

bool qvTextEdit::SetObject(qvPDFObject& object) {
  // Drops the former edit without writing it back; UpdateObjectText has to be called before if it
  // is to be kept.
  ClearDocument();
  qvEditableText editable;
  if (!ReadEditable(object, editable)) return false;
  // 12 points, in ten-thousandths.
  constexpr std::int32_t shown_size = 120'000;
  FString& text = editable.text;
  const int last = text.GetLength() - 1;
  // Only a uniform size can be put back later by one SetSize. With mixed sizes 0 is remembered,
  // and each character keeps its own.
  const std::int32_t size = text.IsAttributeUniform(TextAttribute::Size, 0, last)
                                ? text.GetFormatAt(0).Get(TextAttribute::Size)
                                : 0;
  if (size != 0) text.SetAttribute(0, last, TextAttribute::Size, shown_size);
  editable.font.key = KeyAtSize(editable.font.GetKey(), shown_size);
  editable.layout.box = AreaOfHostWindow(GetClientRect());
  editable.layout.line_height = 0;
  // The box is the host's window here, so the text scrolls in it instead of growing the box or
  // getting smaller.
  editable.grows = editable.fits_font = false;

  edit_ = std::make_shared<Edit>(object, std::move(editable));
  edit_->to_window = qvMatrix::Scale(1 / twips_per_host_pixel, 1 / twips_per_host_pixel);
  edit_->remembered_size = size;
  edit_->buffer.MoveCaret(edit_->layout.FindPosition(ToText(GetPointer())),
                          qvEditBuffer::Selecting::No);
  UpdateCaret();
  SetFocus();
  return true;
}

// ---- Ending ----

bool qvTextEdit::EndEdit() {
  // Only an edit in a view is ended here. One in a host window goes on until ClearDocument.
  if (!view_ || !edit_) return true;
  // First of all, for the window loses the focus with that, which ends an edit.
  const EditRef edit = std::exchange(edit_, nullptr);
  DestroyWindow();
  const qvRef<qvPDFObject> object(edit->object.get());
  // With the object gone there is nothing left to write to, which doesn't count as a refusal.
  if (!object) return true;
  bool is_kept = true;
  // Text that was changed and then changed back is not written, so it leaves no undo step.
  if (edit->is_modified && !HasSameWordsAndLook(edit->form.text, edit->buffer.GetText()))
    is_kept = WriteBack(*edit);
  // Writing may have begun a new edit of the same object, which then has to stay active.
  if (GetEditedObject() != object.get()) object->SetActive(false);
  return is_kept;
}

void qvTextEdit::ClearDocument() {
  edit_ = nullptr;
  SetCaret({});
  // Without a view the window belongs to its host and is only painted empty.
  view_ ? DestroyWindow() : Invalidate();
}

bool qvTextEdit::WriteBack(const Edit& edit) {
  const qvRef<qvPDFObject> object(edit.object.get());
  if (!object || !object->IsInDocument()) return false;
  const qvRef<qvReportDoc> document(object->GetDocument());
  qvUndoManager* const undo = document->GetUndoManager();
  // Compared at the end: the edit counts as kept if it left more undo levels than there were.
  const std::size_t levels = undo ? undo->GetUndoLevels() : 0;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_what_scripts_change(undo);
  // A field records itself, once its scripts have agreed.
  auto* const field = dynamic_cast<qvFieldWidget*>(object.get());
  if (!field) document->RecordUndo(*object);
  // Both are made while the object still has its old text, and act only once the new one is taken.
  const qvRoomBelow room(*object);
  const qvShownCopies copies(*object);
  // Taken before the write, so that qvTellRefusal gets the count from before any alert the write
  // raises.
  const int alerts = document->topDocument().GetContainer()->GetAlertCount();
  bool is_taken = false;
  {
    // Other objects than fields were recorded above, so recording pauses while they change and one
    // step remains. A field gets no pause, or its own record would be missing.
    const qvUndoManager::Pause one_level(field ? nullptr : undo);
    is_taken = WriteBack(edit, *object);
  }
  if (is_taken) {
    room.Make();
    copies.Follow();
  } else if (field) {
    qvTellRefusal(*field, edit.buffer.GetText().GetPlainText(), alerts);
  }
  return undo && undo->GetUndoLevels() > levels;
}

bool qvTextEdit::WriteBack(const Edit& edit, qvPDFObject& object) {
  if (edit.form.is_rich) {
    const float fitted = edit.layout.GetFittedSize();
    const qvString key = edit.form.font.GetKey();
    const qvString shown =
        fitted > 0 ? KeyAtSize(key, static_cast<std::int32_t>(fitted * 10'000)) : key;
    // The font goes in before the text, and only if its key differs. A size fitted by the layout
    // becomes part of that key.
    if (!shown.IsEqual(object.GetTextFont().GetKey())) object.SetAttribute(u"TextFont", shown);
  }
  if (!object.SetEditableText(edit.layout.GetText())) return false;
  const auto* const text = dynamic_cast<const qvText*>(&object);
  if (!text || text->IsJoinedParagraph()) return true;  // that knows its height
  const qvRectF rect = object.GetBoundRect().Normalized();
  const float borders = 40 * static_cast<float>(object.GetBorder().width);
  // With a top of 1,000, an area height of 500 and a border of width 1, the bottom is 1,000 + 500
  // + 1 + 40 = 1,541.
  object.SetAttribute(u"Bottom",
                      qvRounded(rect.top + edit.layout.GetArea().Height() + 1 + borders));
  return true;
}

bool qvTextEdit::UpdateObjectText() {
  const EditRef edit = edit_;
  const qvRef<qvPDFObject> object(GetEditedObject());
  qvEditableText present;
  // The object is read afresh, because it may have changed since SetObject and the text must fit
  // its present form.
  if (!object || !ReadEditable(*object, present)) return false;
  if (!edit->is_modified) return true;
  FString text = edit->buffer.GetText();
  // Undoes the 12 points that SetObject put in for showing.
  if (edit->remembered_size != 0) text.SetSize(edit->remembered_size);
  // The editor held the words as they are read; an object whose line is kept as it is seen needs
  // them turned.
  if (edit->form.follows_letters && present.IsAsSeen()) text = qvTurnWords(text);
  present.KeepPlaces(text);
  const qvRef<qvReportDoc> document(object->GetDocument());
  qvUndoManager* const undo = document->GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_what_gives_way(undo);
  const bool is_field = dynamic_cast<const qvFieldWidget*>(object.get()) != nullptr;
  if (!is_field) document->RecordUndo(*object);
  const qvRoomBelow room(*object);
  const qvShownCopies copies(*object);
  {
    const qvUndoManager::Pause one_level(is_field ? nullptr : undo);
    // A refused text stays marked as modified, so the next call tries it again.
    edit->is_modified = !object->SetEditableText(text);
  }
  room.Make();
  copies.Follow();
  return !edit->is_modified;
}

bool qvTextEdit::Lasts(const EditRef& edit) const {
  // The same edit must still be the current one, and its object must live and be in the document.
  // Calls that can run other code are followed by this test.
  return edit && edit == edit_ && edit->object && edit->object->IsInDocument();
}

void qvTextEdit::OnKillFocus() {
  // A view's edit ends with the focus. In a host window it stays and its owner is told.
  if (view_) {
    EndEdit();
    return;
  }
  if (!edit_) return;
  edit_->buffer.SelectTo(edit_->buffer.GetCaret());
  Invalidate();
  if (tell) tell(News::FocusLost);
}

qvEditBuffer::Range qvTextEdit::GetSelection() const {
  return edit_ ? edit_->buffer.GetSelection() : qvEditBuffer::Range();
}

void qvTextEdit::Select(qvEditBuffer::Range range) {
  if (!Lasts(edit_)) return;
  edit_->buffer.MoveCaret(range.start, qvEditBuffer::Selecting::No);
  // The caret ends at `range.end`, which may lie before `range.start`. ReturnTo relies on that for
  // selections made backwards.
  edit_->buffer.MoveCaret(range.end, qvEditBuffer::Selecting::Yes);
  UpdateCaret();
}

IqvTextEditor::Place qvTextEdit::GetPlace() const {
  if (!edit_) return {};
  const qvEditBuffer::Range selection = edit_->buffer.GetSelection();
  const int caret = edit_->buffer.GetCaret(), length = edit_->buffer.GetLength();
  const int anchor = caret == selection.start ? selection.end : selection.start;
  // Counted from the end of the text. With length 10, a selection from 2 to 5 and the caret at 2
  // this gives 5 and 8; in a text that has grown to 12, ReturnTo puts them at 7 and 4.
  return {length - anchor, length - caret, edit_->overwrites};
}

void qvTextEdit::ReturnTo(const Place& place) {
  if (!edit_) return;
  const int length = edit_->buffer.GetLength();
  Select({length - place.anchor, length - place.caret});
  edit_->overwrites = place.overwrites;
}

// ---- Places ----

qvMatrix qvTextEdit::GetMatrix() const {
  // The scroll is in units of the text and so has to be applied before the step to pixels.
  return qvMatrix::Translation(-edit_->scroll.x, -edit_->scroll.y).Then(edit_->to_window);
}

qvPointF qvTextEdit::ToText(qvPoint pixel) const {
  // A matrix that has no inverse counts as the identity, so a point still comes out.
  return GetMatrix()
      .Inverse()
      .value_or(qvMatrix())
      .Apply({static_cast<float>(pixel.x), static_cast<float>(pixel.y)});
}

// With room for the caret behind the last character.
qvRect qvTextEdit::GetLevelWindow(const Edit& edit) const {
  const qvRectF area =
      view_->GetPageToWindow(view_->GetPageOf(*edit.object.get())).BoundsOf(edit.layout.GetArea());
  constexpr float farthest = 1e8f;
  const auto whole = [=](float pixels) {
    // The limit keeps the number within the range of an int, which a float at a great zoom could
    // leave.
    return qvRounded(std::clamp(pixels, -farthest, farthest));
  };
  // The area of a field ends at its border, which stays in sight.
  constexpr float lowest = 3;
  // Rounds inwards at top and bottom: 10.3 to 30.7 becomes 11 to 30. Below 3 pixels too little
  // would remain, so the outward rounding further down applies.
  if (dynamic_cast<const qvFieldWidget*>(edit.object.get()) && area.Height() >= lowest) {
    return {whole(std::floor(area.left)), whole(std::ceil(area.top)),
            whole(std::floor(area.right)) + 1, whole(std::floor(area.bottom))};
  }
  return {whole(std::floor(area.left)), whole(std::floor(area.top)),
          whole(std::ceil(area.right)) + caret_width, whole(std::ceil(area.bottom))};
}

// A turned text is edited level: in the middle of where it lies, as far as the view has room.
qvRect qvTextEdit::GetWindowOver(const Edit& edit) const {
  const qvRect level = GetLevelWindow(edit);
  const qvPDFObject& object = *edit.object.get();
  if (object.GetTurn().IsIdentity()) return level;
  const qvRectF shown =
      view_->GetPageToWindow(view_->GetPageOf(object)).BoundsOf(object.GetCoveredRect());
  const qvRect view = view_->GetClientRect();
  const auto place = [](float first, float end, int length, int room) {
    const int middle = qvRounded((first + end - static_cast<float>(length)) / 2);
    const bool is_in_sight = end > 0 && first < static_cast<float>(room);
    // A text from 100 to 300 with a window of 100 starts at 150; in a view of 220 it is held at
    // 120. One that lies out of sight is not pulled into the view.
    return is_in_sight ? std::clamp(middle, 0, std::max(room - length, 0)) : middle;
  };
  const int left = place(shown.left, shown.right, level.Width(), view.Width());
  const int top = place(shown.top, shown.bottom, level.Height(), view.Height());
  return {left, top, left + level.Width(), top + level.Height()};
}

void qvTextEdit::Relayout() {
  // The reading direction is settled first, as the layout depends on it. The window then follows
  // from the layout's area, and the caret and scroll from both.
  if (edit_->form.follows_letters)
    qvReadAsTyped(edit_->form.layout, edit_->buffer.GetText().GetPlainText());
  edit_->layout = qvEditLayout(edit_->form, edit_->buffer, edit_->is_modified);
  if (view_) MoveWindow(GetWindowOver(*edit_));
  UpdateCaret();
}

// The text is scrolled no further than it takes to see the caret.
void qvTextEdit::UpdateCaret() {
  const qvRectF caret = edit_->layout.GetCaret(edit_->buffer.GetCaret());
  const qvRectF& area = edit_->layout.GetArea();
  qvPointF& scroll = edit_->scroll;
  const qvRectF last = edit_->layout.GetCaret(edit_->buffer.GetLength());
  const auto follow = [](float now, float at_least, float at_most, float end) {
    // With an area from 0 to 1,000, the caret at 1,300 and the text ending at 1,500, a scroll of 0
    // is raised to 300. `end` pulls the scroll back when the text has become shorter, and the
    // result is never below 0.
    return std::max(std::min(std::max(std::min(now, end), at_least), at_most), 0.0f);
  };
  scroll.x =
      follow(scroll.x, caret.right - area.right, caret.left - area.left, last.right - area.right);
  if (!edit_->form.layout.single_line) {
    scroll.y = follow(scroll.y, caret.bottom - area.bottom - 1, caret.top - area.top,
                      last.bottom - area.bottom - 1);
  }
  const qvRectF pixels = GetMatrix().BoundsOf(caret);
  // Centred on its position, but not left of the window, where half of it would be cut off at the
  // first character.
  const int x = std::clamp(qvRounded(pixels.left) - caret_width / 2, 0, 1 << 28);
  // A twentieth of the height is left free above and below: 1 pixel each for a caret of 20.
  SetCaret({x, qvRounded(pixels.top + pixels.Height() / 20), x + caret_width,
            qvRounded(pixels.bottom - pixels.Height() / 20)});
  Invalidate();
}

// ---- The window ----

// Its object may have left the document without a word, or its page the window.
void qvTextEdit::PreparePaint() {
  if (!edit_) return;
  // With the object out of the document nothing can be written, so the edit is dropped. A page
  // that is merely out of the window ends the edit properly.
  if (!Lasts(edit_)) return ClearDocument();
  if (!view_) return;
  if (!view_->GetLayout().Shows(view_->GetPageOf(*edit_->object.get()))) {
    EndEdit();
    return;
  }
  MoveWindow(GetWindowOver(*edit_));
}

void qvTextEdit::OnSize() {
  // In a view the size comes from the text through Relayout, which moves the window. Answering
  // that with another Relayout would go round in circles.
  if (view_ || !Lasts(edit_)) return;
  edit_->form.layout.box = AreaOfHostWindow(GetClientRect());
  Relayout();
}

void qvTextEdit::OnPaint(const qvPainting& painting) {
  painting.Fill(painting.area, Lasts(edit_) ? EditorBackground(edit_->form) : qvSystemColor::White);
  if (!Lasts(edit_)) return;
  qvPDFObject& object = *edit_->object.get();
  const auto renderer = static_cast<zwRenderingEngines::Renderer>(
      object.GetDocument()->GetSetting(u"ScreenRenderer").ToInteger());
  // Set before the device context is made from the canvas, so that the text is drawn in its own
  // units with the scroll taken in.
  painting.canvas.SetMatrix(GetMatrix().Then(painting.canvas.GetMatrix()));
  const std::unique_ptr<qvWindowsDC> dc =
      zwRenderingEngines::MakeScreenDC(painting.canvas, renderer);
  dc->SetOwner(&object);  // which runs glyphs that are procedures
  std::optional<qvFormatText::Range> selection;
  if (const qvEditBuffer::Range range = edit_->buffer.GetSelection(); !range.IsEmpty())
    selection = {static_cast<std::size_t>(range.start), static_cast<std::size_t>(range.end - 1)};
  edit_->layout.GetFormatText().Draw(*dc, selection);
}
