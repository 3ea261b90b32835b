// Reads the members of one automation object for the evaluator, through whose parser nothing may be
// thrown.
#pragma once

#include <exception>
#include <optional>
#include <string_view>

#include "platform/com.h"

class qvDispatchDriver {
 public:
  explicit qvDispatchDriver(qvRef<IDispatch> object) : object_(std::move(object)) {}

  // Nothing when the object doesn't know it, refuses or fails.
  std::optional<VARIANT> GetProperty(std::u16string_view member) const {
    try {
      VARIANT value;
      if (SUCCEEDED(object_->GetProperty(member, value))) return value;
    } catch (const std::exception&) {
    }
    return std::nullopt;
  }

 private:
  qvRef<IDispatch> object_;
};
