// The interactive form of a document: its fields, and what they share. A field can have others
// below it and is then only a part of their names; at the ends stand those that have a value, with
// one or more widgets on the pages. A single widget and its field are one object.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/document/annotex.h"
#include "pdf/document/backlink.h"

class qvFDFDocument;
class qvPDFAcroFormDictionary;

class qvPDFAcroFormField : public qvPDFAnnot {
 public:
  explicit qvPDFAcroFormField(std::string_view subtype = {});
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // Its own keys, which are empty where it inherits them. T is its part of the name.
  qvName FT;  // Tx text, Btn button, Ch choice, Sig signature
  qvPDFBackLink<qvPDFAcroFormField> Parent;
  qvPDFObjArray<qvPDFAcroFormField> Kids;  // fields or widgets
  qvString TU;                             // its name for people
  qvString TM;                             // its name in exported data
  qvVariant Ff;                            // flags
  qvVariant V;                             // the value
  qvVariant DV;                            // the one that a reset sets
  CVariantArray Opt;                       // of a choice: texts, or pairs of export value and text
  CVariantArray I;                         // indices of those that are selected
  std::int32_t TI = 0;                     // the first one that is shown
  std::int32_t MaxLen = 0;                 // characters; 0 = any number
  qvPDFLink<qvPDFAppearanceMK> MK;
  qvName H;      // what a click looks like
  qvString DS;   // style of rich text
  qvVariant RV;  // the value as rich text

  // ---- What it has itself, or from those above and from the form ----
  std::string_view GetFieldType() const;
  std::uint32_t GetFieldFlags() const;
  qvVariant GetValue() const;
  std::int32_t GetJustification() const override;
  const std::string& GetDefaultAppearance() const override;

  // ---- The tree of fields ----
  // "order.address.street"
  qvString GetFullName() const;
  // The field itself or one below it; null when there is none of that name.
  qvPDFAcroFormField* FindByFullName(const qvString& full_name);
  void AddKid(qvRef<qvPDFAcroFormField> kid);
  // The places on pages where it shows: itself, or its nameless kids.
  std::vector<qvPDFAcroFormField*> GetWidgets();

  // Takes the value that form data has for it. Texts and choices lose their appearances, which
  // have to be made anew. False when there is no value.
  bool ImportValue(const qvPDFAcroFormField& data);

  void SetDefaults() override;
  void Clear() override;

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  template <class Question>
  const qvPDFAcroFormField* FindUpwards(const Question& question) const;
  qvVariant Resolve(const qvVariant& value) const;
  const qvPDFAcroFormDictionary* GetForm() const;
};

// Every named field among these and below them, by full name; of several with one name, the first.
// The name in front of theirs ends with a point.
using qvPDFFieldMap = std::unordered_map<std::string, qvPDFAcroFormField*>;
qvPDFFieldMap qvCollectFields(const qvPDFObjArray<qvPDFAcroFormField>& fields,
                              std::string_view name_before = {});

class qvPDFAcroFormDictionary : public qvPDFCoreObject {
 public:
  qvPDFAcroFormDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFObjArray<qvPDFAcroFormField> Fields;  // those without a parent
  bool NeedAppearances = false;              // viewers shall draw the fields themselves
  std::int32_t SigFlags = 0;                 // 1 has signatures, 2 only append to the file
  CVariantArray CO;                          // fields in the order in which they are calculated
  std::string DA;                            // for fields that have none
  std::int32_t Q = 0;
  qvVariant XFA;     // the form in another language
  qvResourceMap DR;  // fonts and the like of the fields' texts

  qvPDFAcroFormField* FindField(const qvString& full_name) const;
  // Fills in form data; answers how many fields took a value.
  std::size_t Import(const qvFDFDocument& data);

  void Clear() override;

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;
};
