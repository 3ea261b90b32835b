// Objects and attributes as scripts and hosts hold them: counted, and without keeping the object.
// When that is gone, everything but IsAlive answers E_POINTER.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/com.h"
#include "platform/geometry.h"
#include "report/model/attributes/attribute.h"
#include "report/model/object.h"

// One attribute. Its own properties: "Value", "Name", "Type", "Id", "HelpString", "Options",
// "Values". Attributes that only one object has can be changed in all but the id.
class qvAttribute final : public qvComObject<IDispatch> {
 public:
  qvAttribute(qvObject& object, const Attribute& row) : object_(&object), id_(row.Id) {}

  // Null when the object is gone, or has no such attribute any more.
  const Attribute* GetRow() const;

  HRESULT GetValue(VARIANT& value) const;
  HRESULT SetValue(const VARIANT& value) const;

  // E_FAIL for attributes of a class.
  HRESULT SetName(std::u16string_view name) const;
  HRESULT SetHelpString(std::u16string_view text) const;
  HRESULT SetValues(std::u16string_view values) const;
  HRESULT SetCategory(char category) const;
  // The value becomes one of that type: converted where that is possible, else the type's own.
  HRESULT SetType(AttributeType type) const;
  HRESULT SetOptions(std::uint32_t options) const;  // 1 to 4

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override;
  HRESULT SetProperty(std::u16string_view name, const VARIANT& value) override;

 private:
  qvWeak<qvObject> object_;
  std::uint16_t id_;
};

// An object. Its properties are its attributes.
class qvObjectWrapper final : public qvComObject<IDispatch> {
 public:
  explicit qvObjectWrapper(qvObject& object) : object_(&object) {}

  bool IsAlive() const { return object_.get() != nullptr; }
  bool IsEqual(const qvObjectWrapper& other) const { return object_ == other.object_; }
  qvRef<qvObject> getObject() const { return qvRef<qvObject>(object_.get()); }
  void Detach() { object_.reset(); }

  HRESULT GetName(BSTR& name) const;
  HRESULT GetUndoEnabled(bool& enabled) const;
  HRESULT SetUndoEnabled(bool enabled) const;

  // What isn't drawn has an empty place, is never selected, and lets the rest pass.
  HRESULT GetCoordinates(qvRect& place) const;
  HRESULT GetSelected(bool& selected) const;
  HRESULT SetSelected(bool selected) const;
  HRESULT Invalidate() const;
  HRESULT EnsureVisible() const;

  // Null when there is none.
  qvRef<qvAttribute> AttributeByName(std::u16string_view name) const;
  qvRef<qvAttribute> AttributeByIndex(std::uint32_t index) const;
  std::vector<qvRef<qvAttribute>> GetAttributes() const;
  HRESULT AddAttribute(std::u16string_view name, AttributeType type) const;

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override;
  HRESULT SetProperty(std::u16string_view name, const VARIANT& value) override;

 private:
  qvWeak<qvObject> object_;
};
