/*
 * Reads and changes one attribute through a handle that keeps just the object and the attribute's
 * id, so the row is looked up again on each call. Value and SetValue answer with an empty value or
 * false when the object is gone or has no such row, while the getters go through NeedRow and
 * throw. Most setters of the description share Describe; SetOptions and SetId write to a dynamic
 * row themselves.
 */
#include "managed/attribute.h"

#include "managed/inside/link.h"
#include "managed/inside/values.h"
#include "platform/text.h"
#include "report/model/attributes/automation.h"
#include "report/model/attributes/dynamic_attribute.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// Turns a missing row into an InvalidObject exception, so callers can use the result without a
// check. The reference leads to the object's own row; use it at once rather than keep it.
const ::Attribute& NeedRow(const IqvObject& object, std::uint16_t id) {
  const ::Attribute* const row = NeedObject(object).FindAttribute(id);
  if (!row) throw IqvException(IqvException::InvalidObject);
  return *row;
}

// Runs change(attribute), which refuses the rows of a class.
template <class Change>
bool Describe(const IqvObject& handle, std::uint16_t id, Change change) {
  // The two kinds of failure differ: a row that isn't there throws from NeedRow, while a change
  // that is refused comes back as false.
  return With(handle, [&](qvObject& object, Session&) {
    return SUCCEEDED(change(*qvMakeRef<qvAttribute>(object, NeedRow(handle, id))));
  });
}

}  // namespace

// ---- The value -------------------------------------------------------------------------

IqvValue IqvAttribute::Value() const {
  NeedAttached(object_);
  if (!object_.IsAlive()) return {};
  return With(object_, [id = id_](qvObject& object, Session& session) {
    const ::Attribute* const row = object.FindAttribute(id);
    AttributeValue value;
    if (!row || FAILED(object.GetAttribute(row, value))) return IqvValue();
    return ToHost(std::move(value), row->Type, session);
  });
}

bool IqvAttribute::SetValue(const IqvValue& value) const {
  NeedAttached(object_);
  if (!object_.IsAlive()) return false;
  return With(object_, [&](qvObject& object, Session& session) {
    const ::Attribute* const row = object.FindAttribute(id_);
    // Checked before the value is converted, so an attribute that can't be changed gives false
    // even for a value that ToEngine would not accept.
    if (!row || !qvPermitsChange(object, *row)) return false;
    std::optional<AttributeValue> taken = ToEngine(value, *row, session);
    // Only S_OK counts as a change. Any other success code gives false too, unlike in Describe,
    // where SUCCEEDED lets it pass.
    return taken && object.SetAttribute(row, *std::move(taken)) == S_OK;
  });
}

// ---- What describes it -----------------------------------------------------------------

std::string IqvAttribute::Name() const {
  return WideToUTF8(NeedRow(object_, id_).Name);
}

std::string IqvAttribute::HelpString() const {
  const auto row = NeedRow(object_, id_);
  std::string help = WideToUTF8(row.HelpString);
  if (!row.Is(AttributeIsGlobal)) return help;
  // A help text "Line width" becomes "Line width; counts for all documents of the process";
  // without a help text the sentence starts with the capital.
  return help + (help.empty() ? "Counts" : "; counts") + " for all documents of the process";
}

std::string IqvAttribute::Values() const {
  return WideToUTF8(NeedRow(object_, id_).Values);
}

IqvAttributeType IqvAttribute::Type() const {
  switch (const AttributeType type = NeedRow(object_, id_).Type) {
    case AttributeType::PlainString:
      return IqvAttributeType::String;
    case AttributeType::TaggedFString:
      return IqvAttributeType::FString;
    default:
      // Apart from the two string types, both enumerations share their numbers, so a cast will do.
      // Types above EnumSingle become AttributeType(), which is 0.
      return static_cast<IqvAttributeType>(type > AttributeType::EnumSingle ? AttributeType()
                                                                            : type);
  }
}

std::uint16_t IqvAttribute::Id() const {
  return NeedRow(object_, id_).Id;
}

// Looks for the row by its address, from the last index down, so GetAttributePtr has to give the
// same pointers as FindAttribute. Without a match the loop runs out and the answer is -1.
int IqvAttribute::Index() const {
  const ::Attribute* const row = &NeedRow(object_, id_);
  const qvObject& object = NeedObject(object_);
  int index = object_.AttributeCount();
  while (--index >= 0 && object.GetAttributePtr(static_cast<std::uint32_t>(index)) != row) {
  }
  return index;
}

char IqvAttribute::Category() const {
  return NeedRow(object_, id_).Category;
}

std::uint32_t IqvAttribute::Options() const {
  return NeedRow(object_, id_).GetOptions();
}

bool IqvAttribute::SetName(std::string_view name) const {
  return Describe(object_, id_, [&](qvAttribute& row) { return row.SetName(ToWide(name)); });
}

bool IqvAttribute::SetHelpString(std::string_view text) const {
  return Describe(object_, id_, [&](qvAttribute& row) { return row.SetHelpString(ToWide(text)); });
}

bool IqvAttribute::SetValues(std::string_view values) const {
  return Describe(object_, id_, [&](qvAttribute& row) { return row.SetValues(ToWide(values)); });
}

bool IqvAttribute::SetType(IqvAttributeType type) const {
  // The reverse of Type(): the strings are matched by name and all others keep their number. A
  // type that needs its own case there needs one here too.
  const AttributeType own = type == IqvAttributeType::String    ? AttributeType::PlainString
                            : type == IqvAttributeType::FString ? AttributeType::TaggedFString
                                                                : static_cast<AttributeType>(type);
  return Describe(object_, id_, [&](qvAttribute& row) { return row.SetType(own); });
}

bool IqvAttribute::SetCategory(char category) const {
  return Describe(object_, id_, [&](qvAttribute& row) { return row.SetCategory(category); });
}

bool IqvAttribute::SetOptions(std::uint32_t options) const {
  // Replaces the options as a whole; to add one, a caller has to combine it with what Options()
  // returns.
  DynamicAttribute* const row = NeedObject(object_).FindDynamicAttribute(id_);
  if (row) row->Options = options;
  return row != nullptr;
}

bool IqvAttribute::SetId(std::uint16_t id) {
  const qvObject& object = NeedObject(object_);
  DynamicAttribute* const row = object.FindDynamicAttribute(id_);
  if (!row || id < AttributeId::FirstDynamic || id > AttributeId::LastDynamic) return false;
  // An id counts as taken whichever kind of row has it. Setting the id that the attribute already
  // has is allowed.
  if (id != id_ && object.FindAttribute(id)) return false;
  // The row and this handle change together, or the handle would lose its attribute. Other handles
  // made earlier still hold the old id.
  row->Id = id_ = id;
  return true;
}

}  // namespace Varkel::Folvane
