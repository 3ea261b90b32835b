// The host's list of attributes, as the view knows it.
#pragma once

#include "core/text/string.h"
#include "core/vocabulary.h"

class qvObject;

class IqvProperties {
 public:
  virtual ~IqvProperties() = default;

  virtual void SetObject(qvObject& object) = 0;
  virtual bool GetAlwaysVisible() = 0;
  virtual void DoModal() = 0;
  virtual void DoModeless() = 0;
  // The names from which the user may choose another object.
  virtual void InitObjectList() = 0;
  virtual void AddObject(const qvString& name) = 0;
  // The user has asked for the list by this command.
  virtual void AnnounceCommand(Varkel::Folvane::IqvCommandTool command) = 0;
};
