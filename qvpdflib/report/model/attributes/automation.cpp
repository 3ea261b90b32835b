#include "report/model/attributes/automation.h"

#include <algorithm>

#include "platform/text.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/model/factory.h"
#include "report/objects/pdf_object.h"

// ---- Attributes ----

const Attribute* qvAttribute::GetRow() const {
  return object_ ? object_->FindAttribute(id_) : nullptr;
}

HRESULT qvAttribute::GetValue(VARIANT& value) const {
  return object_ ? object_->GetAttribute(id_, value) : E_POINTER;
}

HRESULT qvAttribute::SetValue(const VARIANT& value) const {
  return object_ ? object_->SetAttribute(id_, value) : E_POINTER;
}

namespace {

// Changes a row that belongs to its object alone.
template <class Change>
HRESULT ChangeOwn(const qvWeak<qvObject>& object, std::uint16_t id, Change change) {
  if (!object) return E_POINTER;
  DynamicAttribute* const row = object->FindDynamicAttribute(id);
  if (!row) return E_FAIL;
  change(*row);
  return S_OK;
}

bool CanBecome(AttributeType type) {
  constexpr AttributeType not_at_first[] = {
      AttributeType::PlainString, AttributeType::Object,    AttributeType::Data,
      AttributeType::CLSID,       AttributeType::Field,     AttributeType::Points,
      AttributeType::Array,       AttributeType::ObjArray,  AttributeType::TaggedFString,
      AttributeType::QVString,    AttributeType::EnumSingle};
  return qvObject::CanAddType(type) || std::ranges::count(not_at_first, type) != 0;
}

}  // namespace

HRESULT qvAttribute::SetName(std::u16string_view name) const {
  const Attribute* const other = object_ ? object_->FindAttribute(name) : nullptr;
  if (other && other->Id != id_) return E_INVALIDARG;
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) {
    row.SetTexts(std::u16string(name), std::u16string(row.HelpString), std::u16string(row.Values));
  });
}

HRESULT qvAttribute::SetHelpString(std::u16string_view text) const {
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) {
    row.SetTexts(std::u16string(row.Name), std::u16string(text), std::u16string(row.Values));
  });
}

HRESULT qvAttribute::SetValues(std::u16string_view values) const {
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) {
    row.SetTexts(std::u16string(row.Name), std::u16string(row.HelpString), std::u16string(values));
  });
}

HRESULT qvAttribute::SetCategory(char category) const {
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) { row.Category = category; });
}

HRESULT qvAttribute::SetType(AttributeType type) const {
  if (!CanBecome(type)) return E_FAIL;
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) {
    row.Type = type;
    if (!row.value.FitTo(type)) row.value = qvDefaultValue(row);
  });
}

HRESULT qvAttribute::SetOptions(std::uint32_t options) const {
  if (options < 1 || options > 4) return E_FAIL;
  return ChangeOwn(object_, id_, [&](DynamicAttribute& row) { row.Options = options; });
}

HRESULT qvAttribute::GetProperty(std::u16string_view name, VARIANT& value) {
  if (IsEqualIgnoringCase(name, u"Value")) return GetValue(value);
  const Attribute* const row = GetRow();
  if (!row) return E_POINTER;
  if (IsEqualIgnoringCase(name, u"Name")) {
    value.value = BSTR(row->Name);
  } else if (IsEqualIgnoringCase(name, u"HelpString")) {
    value.value = BSTR(row->HelpString);
  } else if (IsEqualIgnoringCase(name, u"Values")) {
    value.value = BSTR(row->Values);
  } else if (IsEqualIgnoringCase(name, u"Type")) {
    value.value = static_cast<std::int32_t>(row->Type);
  } else if (IsEqualIgnoringCase(name, u"Options")) {
    value.value = static_cast<std::int32_t>(row->GetOptions());
  } else if (IsEqualIgnoringCase(name, u"Id")) {
    value.value = std::int32_t{row->Id};
  } else {
    return E_FAIL;
  }
  return S_OK;
}

HRESULT qvAttribute::SetProperty(std::u16string_view name, const VARIANT& value) {
  if (IsEqualIgnoringCase(name, u"Value")) return SetValue(value);
  if (const auto* const text = std::get_if<BSTR>(&value.value)) {
    if (IsEqualIgnoringCase(name, u"Name")) return SetName(*text);
    if (IsEqualIgnoringCase(name, u"HelpString")) return SetHelpString(*text);
    if (IsEqualIgnoringCase(name, u"Values")) return SetValues(*text);
  } else if (const auto* const number = std::get_if<std::int32_t>(&value.value)) {
    if (IsEqualIgnoringCase(name, u"Type")) return SetType(AttributeType(*number));
    if (IsEqualIgnoringCase(name, u"Options")) {
      return SetOptions(static_cast<std::uint32_t>(*number));
    }
  }
  return E_FAIL;
}

// ---- Objects ----

namespace {

// The object stays alive for it: the host may hear of what happens, and let go.
template <class Kind, class Use>
HRESULT With(const qvRef<qvObject>& object, Use use) {
  if (!object) return E_POINTER;
  if (auto* const of_kind = dynamic_cast<Kind*>(object.get())) use(*of_kind);
  return S_OK;
}

}  // namespace

HRESULT qvObjectWrapper::GetName(BSTR& name) const {
  return With<qvObject>(getObject(), [&](auto& object) { name = BSTR(object.GetName().ToWide()); });
}

HRESULT qvObjectWrapper::GetUndoEnabled(bool& enabled) const {
  return With<qvObject>(getObject(), [&](auto& object) { enabled = object.GetUndoEnabled(); });
}

HRESULT qvObjectWrapper::SetUndoEnabled(bool enabled) const {
  return With<qvObject>(getObject(), [&](auto& object) { object.SetUndoEnabled(enabled); });
}

HRESULT qvObjectWrapper::GetCoordinates(qvRect& place) const {
  place = {};
  return With<qvPDFObject>(getObject(), [&](auto& object) { place = object.GetIntegerRect(); });
}

HRESULT qvObjectWrapper::GetSelected(bool& selected) const {
  selected = false;
  return With<qvPDFObject>(getObject(), [&](auto& object) { selected = object.GetSelected(); });
}

HRESULT qvObjectWrapper::SetSelected(bool selected) const {
  return With<qvPDFObject>(getObject(), [&](auto& object) { object.SetSelected(selected); });
}

HRESULT qvObjectWrapper::Invalidate() const {
  using enum Varkel::Folvane::qvRefreshEventReasons;
  return With<qvPDFObject>(getObject(),
                           [](auto& object) { object.Invalidate(qvRefreshReasonUnknown); });
}

HRESULT qvObjectWrapper::EnsureVisible() const {
  return With<qvPDFObject>(getObject(), [](auto& object) { object.EnsureVisible(); });
}

qvRef<qvAttribute> qvObjectWrapper::AttributeByIndex(std::uint32_t index) const {
  const Attribute* const row = object_ ? object_->GetAttributePtr(index) : nullptr;
  return row ? qvMakeRef<qvAttribute>(*object_.get(), *row) : nullptr;
}

qvRef<qvAttribute> qvObjectWrapper::AttributeByName(std::u16string_view name) const {
  const Attribute* const row = object_ ? object_->FindAttribute(name) : nullptr;
  return row ? qvMakeRef<qvAttribute>(*object_.get(), *row) : nullptr;
}

std::vector<qvRef<qvAttribute>> qvObjectWrapper::GetAttributes() const {
  std::vector<qvRef<qvAttribute>> attributes;
  if (!object_) return attributes;
  while (const Attribute* const row =
             object_->GetAttributePtr(static_cast<std::uint32_t>(attributes.size()))) {
    attributes.push_back(qvMakeRef<qvAttribute>(*object_.get(), *row));
  }
  return attributes;
}

HRESULT qvObjectWrapper::AddAttribute(std::u16string_view name, AttributeType type) const {
  if (!object_) return E_POINTER;
  return object_->AddAttribute(name, type) ? S_OK : E_FAIL;
}

HRESULT qvObjectWrapper::GetProperty(std::u16string_view name, VARIANT& value) {
  if (!object_) return E_POINTER;
  const Attribute* const row = object_->FindAttribute(name);
  if (!row) return E_FAIL;
  if (row->Type != AttributeType::Object) return object_->GetAttribute(row, value);
  AttributeValue held;
  const HRESULT result = object_->GetAttribute(row, held);
  const auto* const object = held.As<qvRef<qvObject>>();
  value = {};
  if (object && *object) value.value = qvRef<IUnknown>(qvMakeRef<qvObjectWrapper>(**object));
  return result;
}

HRESULT qvObjectWrapper::SetProperty(std::u16string_view name, const VARIANT& value) {
  if (!object_) return E_POINTER;
  const auto* const held = std::get_if<qvRef<IUnknown>>(&value.value);
  if (!held) return object_->SetAttribute(name, value);
  const auto* const other = dynamic_cast<qvObjectWrapper*>(held->get());
  return other ? object_->SetAttribute(name, other->getObject()) : DISP_E_TYPEMISMATCH;
}
