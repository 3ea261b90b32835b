// PDF objects and their keys as scripts and tools hold them: counted, and without keeping the
// object. When that is gone, all that needs it answers E_FAIL. The way in is
// qvReportDoc::GetCoreDocument; key_values.h says how values cross.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "pdf/syntax/objects/core_object.h"
#include "platform/com.h"

class qvReportDoc;

// What a row of a key table says about its key.
struct qvKeyDescription {
  static constexpr std::uint16_t has_no_member = 0x8000;  // beside the KeyType

  std::uint16_t id = 0;
  std::string name;
  std::uint16_t type = 0;
  std::string values;
  std::uint8_t category = 0;
  std::uint16_t options = 0;  // the version that brought the key: 17 = 1.7
  std::u16string help;
};

// What all wrappers of one document share.
struct qvWrappedDocument {
  qvWeak<qvReportDoc> document;
  // The tables are constant and serve all documents, so what is changed of a row stands here. No
  // file is read or written by it.
  std::map<const DictionaryEntries*, qvKeyDescription> descriptions = {};
};

class qvPDFAttribute;

// An object. Its properties are the keys of its table, by their exact names.
class qvPDFObjectWrapper final : public qvComObject<IDispatch> {
 public:
  qvPDFObjectWrapper(qvPDFCoreObject& object, std::shared_ptr<qvWrappedDocument> document)
      : object_(&object), document_(std::move(document)) {}

  qvRef<qvPDFCoreObject> getObject() const { return qvRef<qvPDFCoreObject>(object_.get()); }

  HRESULT GetTypeName(BSTR& name) const;
  HRESULT GetObjectNumber(std::uint32_t& number) const;

  // E_INVALIDARG for a key that the table doesn't have.
  HRESULT AttributeByIndex(std::uint32_t index, qvRef<qvPDFAttribute>& attribute) const;
  HRESULT GetAttributes(std::vector<qvRef<qvPDFAttribute>>& attributes) const;
  HRESULT GetAttribute(std::u16string_view name, VARIANT& value) const;
  HRESULT SetAttribute(std::u16string_view name, const VARIANT& value) const;

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override {
    return GetAttribute(name, value);
  }
  HRESULT SetProperty(std::u16string_view name, const VARIANT& value) override {
    return SetAttribute(name, value);
  }

 private:
  HRESULT AttributeByName(std::u16string_view name, qvRef<qvPDFAttribute>& attribute) const;

  qvWeak<qvPDFCoreObject> object_;
  std::shared_ptr<qvWrappedDocument> document_;
};

// One key of an object. Its own properties: "Value", "Name", "Type", "Id", "Index", "Category",
// "HelpString", "Options", "Values". What is set of its description holds for that key in all
// objects of the class, in this document.
class qvPDFAttribute final : public qvComObject<IDispatch> {
 public:
  // The index is that of a row.
  qvPDFAttribute(qvPDFCoreObject& object, int index, std::shared_ptr<qvWrappedDocument> document)
      : object_(&object),
        row_(*object.GetKeyRow(index)),
        index_(index),
        document_(std::move(document)) {}

  qvKeyDescription GetDescription() const;
  HRESULT GetIndex(std::int32_t& index) const;

  // S_FALSE, and empty, for a key whose value the class doesn't keep in a member.
  HRESULT GetValue(VARIANT& value) const;
  // The document is modified by it.
  HRESULT SetValue(const VARIANT& value) const;

  HRESULT SetName(std::u16string_view name) const;
  HRESULT SetHelpString(std::u16string_view text) const;
  HRESULT SetValues(std::u16string_view values) const;
  HRESULT SetCategory(std::uint8_t category) const;
  HRESULT SetOptions(std::uint16_t options) const;
  // E_FAIL for a type that has another kind of member.
  HRESULT SetType(std::uint16_t type) const;

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override;
  HRESULT SetProperty(std::u16string_view name, const VARIANT& value) override;

 private:
  template <class T>
  HRESULT Describe(T qvKeyDescription::*part, T value) const;

  qvWeak<qvPDFCoreObject> object_;
  const DictionaryEntries& row_;
  int index_;
  std::shared_ptr<qvWrappedDocument> document_;
};
