// A handle on one attribute of one object: its value, and what describes it. It is empty where the
// object has no such attribute, and follows the rules of all handles (object.h).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/vocabulary.h"
#include "managed/export.h"
#include "managed/object.h"
#include "managed/value.h"

namespace Varkel::Folvane {

class FOLVANE_API IqvAttribute {
 public:
  IqvAttribute() = default;
  explicit operator bool() const { return bool(object_); }
  const IqvObject& GetObject() const { return object_; }

  // Empty when the object isn't alive.
  IqvValue Value() const;
  // Numbers and colours also take texts, read as a user would type them; texts take no numbers.
  // False when the attribute can't be changed or can't take the value, and when the object isn't
  // alive. An action or other object takes only an object, or nothing, which takes it away; a list
  // of objects takes only such a list. Both throw ArgumentException for all else.
  bool SetValue(const IqvValue& value) const;

  std::string Name() const;
  std::string HelpString() const;
  // The numbers of an enumeration with their names: "/1Left/2Center/3Right".
  std::string Values() const;
  IqvAttributeType Type() const;  // 0 for types that have no name here
  std::uint16_t Id() const;
  int Index() const;      // for AttributeByIndex
  char Category() const;  // its group in a list of properties
  std::uint32_t Options() const;

  // For attributes that a host has added; false for those that all objects of a kind share.
  bool SetName(std::string_view name) const;
  bool SetHelpString(std::string_view text) const;
  bool SetValues(std::string_view values) const;
  bool SetType(IqvAttributeType type) const;
  bool SetId(std::uint16_t id);  // a free one from 4096 to 32767
  bool SetCategory(char category) const;
  bool SetOptions(std::uint32_t options) const;

 private:
  friend class Inside::Link;
  IqvObject object_;
  std::uint16_t id_ = 0;
};

}  // namespace Varkel::Folvane
