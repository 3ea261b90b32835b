#include "report/wrappers/pdf_wrappers.h"

#include <utility>

#include "pdf/document/core_document.h"
#include "platform/text.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/wrappers/key_values.h"

qvRef<qvPDFObjectWrapper> qvReportDoc::GetCoreDocument() {
  std::shared_ptr<qvWrappedDocument>& wrapped = File().wrapped;
  if (!wrapped) wrapped = std::make_shared<qvWrappedDocument>(qvWeak<qvReportDoc>(this));
  return qvMakeRef<qvPDFObjectWrapper>(Pdf().GetCoreDocument(), wrapped);
}

// ---- Objects ----

HRESULT qvPDFObjectWrapper::GetTypeName(BSTR& name) const {
  if (!object_) return E_FAIL;
  name = Windows1252ToWide(object_->GetTypeName());
  return S_OK;
}

HRESULT qvPDFObjectWrapper::GetObjectNumber(std::uint32_t& number) const {
  if (!object_) return E_FAIL;
  number = object_->GetObjectNumber();
  return S_OK;
}

HRESULT qvPDFObjectWrapper::AttributeByIndex(std::uint32_t index,
                                             qvRef<qvPDFAttribute>& attribute) const {
  attribute = nullptr;
  if (!object_) return E_FAIL;
  if (index >= object_->CountKeys()) return E_INVALIDARG;
  attribute = qvMakeRef<qvPDFAttribute>(*object_.get(), static_cast<int>(index), document_);
  return S_OK;
}

HRESULT qvPDFObjectWrapper::AttributeByName(std::u16string_view name,
                                            qvRef<qvPDFAttribute>& attribute) const {
  if (!object_) return E_FAIL;
  const int index = object_->FindKey(WideToUTF8(name));
  return index < 0 ? E_INVALIDARG : AttributeByIndex(static_cast<std::uint32_t>(index), attribute);
}

HRESULT qvPDFObjectWrapper::GetAttributes(std::vector<qvRef<qvPDFAttribute>>& attributes) const {
  attributes.clear();
  if (!object_) return E_FAIL;
  for (std::uint32_t index = 0; index < object_->CountKeys(); ++index)
    AttributeByIndex(index, attributes.emplace_back());
  return S_OK;
}

HRESULT qvPDFObjectWrapper::GetAttribute(std::u16string_view name, VARIANT& value) const {
  qvRef<qvPDFAttribute> attribute;
  const HRESULT result = AttributeByName(name, attribute);
  return attribute ? attribute->GetValue(value) : result;
}

HRESULT qvPDFObjectWrapper::SetAttribute(std::u16string_view name, const VARIANT& value) const {
  qvRef<qvPDFAttribute> attribute;
  const HRESULT result = AttributeByName(name, attribute);
  return attribute ? attribute->SetValue(value) : result;
}

// ---- Keys ----

HRESULT qvPDFAttribute::GetIndex(std::int32_t& index) const {
  if (!object_) return E_FAIL;
  index = index_;
  return S_OK;
}

HRESULT qvPDFAttribute::GetValue(VARIANT& value) const {
  value = {};
  if (!object_) return E_FAIL;
  if (!row_.member) return S_FALSE;
  value = qvReadKey(*object_.get(), row_, [this](qvPDFCoreObject& other) {
    return qvRef<IUnknown>(qvMakeRef<qvPDFObjectWrapper>(other, document_));
  });
  return S_OK;
}

HRESULT qvPDFAttribute::SetValue(const VARIANT& value) const {
  if (!object_) return E_FAIL;
  const HRESULT result = qvWriteKey(*object_.get(), row_, value);
  if (qvReportDoc* const document = result == S_OK ? document_->document.get() : nullptr)
    document->ObjectChanged(*document);
  return result == S_FALSE ? S_OK : result;
}

qvKeyDescription qvPDFAttribute::GetDescription() const {
  const auto changed = document_->descriptions.find(&row_);
  if (changed != document_->descriptions.end()) return changed->second;
  const int flags = row_.member ? 0 : qvKeyDescription::has_no_member;
  return {.id = row_.id,
          .name = std::string(row_.name),
          .type = static_cast<std::uint16_t>(static_cast<int>(row_.type) | flags),
          .values = std::string(row_.options.values),
          .options = row_.options.since,
          .help = row_.options.help};
}

template <class T>
HRESULT qvPDFAttribute::Describe(T qvKeyDescription::*part, T value) const {
  qvKeyDescription description = GetDescription();
  description.*part = std::move(value);
  document_->descriptions[&row_] = std::move(description);
  return S_OK;
}

HRESULT qvPDFAttribute::SetName(std::u16string_view name) const {
  return Describe(&qvKeyDescription::name, WideToWindows1252(name, '?'));
}

HRESULT qvPDFAttribute::SetHelpString(std::u16string_view text) const {
  return Describe(&qvKeyDescription::help, std::u16string(text));
}

HRESULT qvPDFAttribute::SetValues(std::u16string_view values) const {
  return Describe(&qvKeyDescription::values, WideToWindows1252(values, '?'));
}

HRESULT qvPDFAttribute::SetCategory(std::uint8_t category) const {
  return Describe(&qvKeyDescription::category, category);
}

HRESULT qvPDFAttribute::SetOptions(std::uint16_t options) const {
  return Describe(&qvKeyDescription::options, options);
}

HRESULT qvPDFAttribute::SetType(std::uint16_t type) const {
  using enum KeyType;
  const auto member_of = [](KeyType kind) { return kind == Bytes || kind == Block ? Text : kind; };
  const auto kind = static_cast<KeyType>(type & 0xFF);
  if (kind < Name || kind > String || member_of(kind) != member_of(row_.type)) return E_FAIL;
  return Describe(&qvKeyDescription::type, type);
}

HRESULT qvPDFAttribute::GetProperty(std::u16string_view name, VARIANT& value) {
  if (IsEqualIgnoringCase(name, u"Value")) return GetValue(value);
  if (IsEqualIgnoringCase(name, u"Index")) return GetIndex(value.value.emplace<std::int32_t>());
  const qvKeyDescription row = GetDescription();
  const std::pair<std::u16string_view, VARIANT> properties[] = {
      {u"Name", VARIANT(Windows1252ToWide(row.name))},
      {u"HelpString", VARIANT(row.help)},
      {u"Values", VARIANT(Windows1252ToWide(row.values))},
      {u"Type", VARIANT(std::int32_t{row.type})},
      {u"Options", VARIANT(std::int32_t{row.options})},
      {u"Category", VARIANT(std::int32_t{row.category})},
      {u"Id", VARIANT(std::int32_t{row.id})}};
  for (const auto& [known, property] : properties) {
    if (!IsEqualIgnoringCase(name, known)) continue;
    value = property;
    return S_OK;
  }
  return E_FAIL;
}

HRESULT qvPDFAttribute::SetProperty(std::u16string_view name, const VARIANT& value) {
  if (IsEqualIgnoringCase(name, u"Value")) return SetValue(value);
  if (const auto* const text = std::get_if<BSTR>(&value.value)) {
    if (IsEqualIgnoringCase(name, u"Name")) return SetName(*text);
    if (IsEqualIgnoringCase(name, u"HelpString")) return SetHelpString(*text);
    if (IsEqualIgnoringCase(name, u"Values")) return SetValues(*text);
  }
  const auto* const number = std::get_if<std::int32_t>(&value.value);
  if (!number || !std::in_range<std::uint16_t>(*number)) return E_FAIL;
  if (IsEqualIgnoringCase(name, u"Type")) return SetType(static_cast<std::uint16_t>(*number));
  if (IsEqualIgnoringCase(name, u"Options")) return SetOptions(static_cast<std::uint16_t>(*number));
  if (IsEqualIgnoringCase(name, u"Category") && std::in_range<std::uint8_t>(*number))
    return SetCategory(static_cast<std::uint8_t>(*number));
  return E_FAIL;
}
