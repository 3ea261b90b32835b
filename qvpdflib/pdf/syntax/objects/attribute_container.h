// What can be listed as numbered, named attributes: PDF objects by their key tables, objects of
// the report by their own.
#pragma once

#include <cstdint>

#include "platform/base.h"

struct IDispatch;

class IqvAttributeContainer {
 public:
  // Attributes that every object of the class has.
  virtual std::uint32_t CountKeys() const = 0;
  // One attribute as an object for scripts and hosts, with a reference for the caller.
  virtual HRESULT GetAttribute(std::uint32_t /*index*/, IDispatch** /*attribute*/) {
    return E_FAIL;
  }
  // Further ones that only this object has.
  virtual std::uint32_t GetDynAttribCount() const { return 0; }

 protected:
  ~IqvAttributeContainer() = default;
};
