// The editor in which a user changes the text of an object where that stands. A view has one;
// documents and objects reach it through this.
#pragma once

#include <optional>

#include "core/vocabulary.h"
#include "platform/base.h"

class qvPDFObject;

class IqvTextEditor {
 public:
  using Command = Varkel::Folvane::IqvCommandTool;
  using Status = Varkel::Folvane::IqvCommandToolStatus;

  virtual ~IqvTextEditor() = default;

  // Ends the edit that is going on first. False when the object's text can't be edited.
  virtual bool BeginEdit(qvPDFObject& object) = 0;
  // A text that was changed goes back into its object. Does nothing without an edit. False when
  // typing has left nothing to undo: the object refuses the text, or a form works out its own.
  virtual bool EndEdit() = 0;
  // The document loses its content: the edit ends, and nothing goes back.
  virtual void ClearDocument() = 0;
  virtual qvPDFObject* GetEditedObject() const = 0;

  // Where the user is in the text. What is selected reaches from the anchor to the caret. Both
  // count from the text's end, so that they stay right when what was typed before is taken back.
  struct Place {
    int anchor = 0;
    int caret = 0;
    bool overwrites = false;
  };
  virtual Place GetPlace() const = 0;
  virtual void ReturnTo(const Place& place) = 0;

  // Nothing for commands that aren't the editor's, and for all while nothing is edited.
  virtual std::optional<HRESULT> DoCommand(Command command) = 0;
  virtual std::optional<Status> GetCommandToolStatus(Command command) = 0;
};
