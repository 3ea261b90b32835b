// The window in which a user changes the text of one object. That of a view lies over the object
// from BeginEdit to EndEdit; a host can also put one anywhere and give it objects.
//
// Scripts and the host's handlers run in the midst of its work and may end the edit, begin another
// or delete the object. So all that belongs to one edit stands in a shared block: who calls out
// holds it, and looks afterwards whether it is still the present one.
#pragma once

#include <functional>
#include <memory>

#include "platform/window.h"
#include "report/document/editing/text_editor.h"
#include "report/objects/pdf_object.h"
#include "view/editor/edit_buffer.h"
#include "view/editor/edit_layout.h"
#include "view/editor/seen_typing.h"

class qvReportViewWnd;

class qvTextEdit : public qvWindow, public IqvTextEditor {
 public:
  // For a host.
  qvTextEdit() = default;
  explicit qvTextEdit(qvReportViewWnd& view) : view_(&view) {}  // which owns it

  // ---- Over an object ----
  bool BeginEdit(qvPDFObject& object) override;
  bool EndEdit() override;
  void ClearDocument() override;
  qvPDFObject* GetEditedObject() const override { return edit_ ? edit_->object.get() : nullptr; }
  Place GetPlace() const override;
  void ReturnTo(const Place& place) override;

  // ---- In a window that the host has created ----
  // A text of one size is shown at 12 points. False when the object's text can't be edited.
  bool SetObject(qvPDFObject& object);
  // As one step of undo, and the edit goes on. False when the object refuses the text, or is gone.
  bool UpdateObjectText();
  enum class News { Changed, FocusLost };
  std::function<void(News)> tell;  // may be empty
  qvEditBuffer::Range GetSelection() const;
  void Select(qvEditBuffer::Range range);

  // ---- Commands (edit_commands.cpp) ----
  std::optional<HRESULT> DoCommand(Command command) override;
  std::optional<Status> GetCommandToolStatus(Command command) override;

 private:
  struct Edit {
    Edit(qvPDFObject& edited, qvEditableText editable);

    qvWeak<qvPDFObject> object;
    qvEditableText form;  // as the object gave it, but level
    qvEditBuffer buffer;
    qvSeenTyping typing;
    qvEditLayout layout;
    qvMatrix to_window;  // before the text is scrolled
    qvPointF scroll;     // twips, in an area that is too small for the text
    std::int32_t remembered_size = 0;
    bool is_modified = false;
    bool overwrites = false;
  };
  using EditRef = std::shared_ptr<Edit>;

  static bool ReadEditable(qvPDFObject& object, qvEditableText& editable);
  static bool WriteBack(const Edit& edit);
  static bool WriteBack(const Edit& edit, qvPDFObject& object);
  bool Lasts(const EditRef& edit) const;
  qvMatrix GetMatrix() const;
  qvPointF ToText(qvPoint pixel) const;
  qvRect GetLevelWindow(const Edit& edit) const;
  qvRect GetWindowOver(const Edit& edit) const;
  void Relayout();
  void UpdateCaret();

  // ---- qvWindow ----
  void PreparePaint() override;
  void OnPaint(const qvPainting& painting) override;
  void OnSize() override;
  void OnKillFocus() override;
  Cursor GetCursor(qvPoint) override { return Cursor::Text; }

  // ---- Keys and mouse (edit_input.cpp) ----
  bool OnKeyDown(const KeyEvent& event) override;
  bool OnChar(char32_t character) override;
  bool OnMouse(const MouseEvent& event) override;
  bool MoveByKey(const KeyEvent& event);
  void SelectWordAt(qvPointF point);
  void TellObject(qvPDFObject::MouseAction action);

  // ---- Changes (edit_commands.cpp) ----
  enum class Change { Done, Cancelled, Refused };
  Change ReplaceText(qvEditBuffer::Range range, FString text);
  qvEditBuffer::Range GetSelectionOrNext() const;
  void Erase(qvSeenTyping::Side side);
  bool IsPossible(Command command) const;
  void Copy();
  HRESULT Paste();
  void ToggleStyle(TextAttribute style);
  void OnChange();
  void ShowContextMenu(qvPoint place);

  qvReportViewWnd* view_ = nullptr;
  EditRef edit_;
};
