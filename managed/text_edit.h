// An editor for the text of objects that stands where the host wants it, like the formula bar of a
// spreadsheet. (A view has an editor of its own, which opens over an object.) Lengths are pixels.
#pragma once

#include <functional>
#include <memory>

#include "managed/panel.h"

namespace Varkel::Folvane {

class FOLVANE_API IqvTextEdit {
 public:
  IqvTextEdit();
  ~IqvTextEdit();
  IqvTextEdit(const IqvTextEdit&) = delete;
  IqvTextEdit& operator=(const IqvTextEdit&) = delete;

  // Above the windows that the panel has; it is empty until it gets an object.
  void Create(IqvPanel& parent, const IqvRectangle& rect);
  void MoveWindow(int x, int y, int width, int height);
  void SetFocus();

  // It shows the object's text, at 12 points where that has one size, and takes the focus. False
  // before Create, and when that text can't be edited.
  bool SetObject(IqvDocument& document, const IqvObject& object);
  // The object gets what was typed, as one step of undo; until then it stays as it is. False when
  // it refuses that, or is gone.
  bool UpdateObjectText();

  // ---- What the user does in it ----
  // The text or its style has changed; the focus has gone elsewhere. Either may be empty. They are
  // called when the engine is done, so they may do everything: update the object, or dispose of the
  // editor.
  std::function<void()> on_change, on_focus_lost;

  // Positions lie between characters and count UTF-16 units; at two equal ones stands the caret.
  struct Range {
    int start = 0;
    int end = 0;
    friend bool operator==(const Range&, const Range&) = default;
  };
  Range Selection() const;
  // What lies beyond the text counts as its end. Nothing is told.
  void SetSelection(const Range& range);

 private:
  struct Parts;
  std::shared_ptr<Parts> parts_;
};

}  // namespace Varkel::Folvane
