// Two dialogs that a host may lend a view. What it doesn't override does nothing.
#pragma once

#include <string>

#include "core/vocabulary.h"
#include "managed/export.h"
#include "managed/object.h"

namespace Varkel::Folvane {

// A list of the attributes of one object.
class FOLVANE_API IqvPropertiesCtrl {
 public:
  virtual ~IqvPropertiesCtrl() = default;

  // Whenever the selection changes under the mouse, and before the list is opened.
  virtual void SetDocument(IqvDocument& /*document*/) {}
  virtual void SetObject(const IqvObject& /*object*/) {}
  // The names of the objects from which the user may choose.
  virtual void InitObjectList() {}
  virtual void AddObject(const std::string& /*name*/) {}

  // The user has asked for the list. It is told by which command, gets its object, and is opened:
  // with DoModeless when it is always visible, else with DoModal. Which of these holds is the
  // host's to set.
  virtual void AnnounceCommand(IqvCommandTool /*command*/) {}
  virtual bool AlwaysVisible() const { return false; }
  virtual void SetAlwaysVisible(bool /*visible*/) {}
  virtual void DoModal() {}
  virtual void DoModeless() {}
};

// Asks for the step of the grid to which the mouse snaps.
class FOLVANE_API IqvGridCtrl {
 public:
  virtual ~IqvGridCtrl() = default;

  virtual bool DoModal() { return false; }     // false: cancelled
  virtual int GridSteps() const { return 0; }  // twips
};

}  // namespace Varkel::Folvane
