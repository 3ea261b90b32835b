// The interactive form of a document: its fields, and what they share. A field can have others
// below it and is then only a part of their names; at the ends stand those that have a value, with
// one or more widgets on the pages. A single widget and its field are one object.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/back_link.h"

class qvFDFDocument;
class qvPDFAcroFormDictionary;

// The bits of Ff.
enum class PDFFieldFlag : std::uint32_t {
  ReadOnly = 1 << 0,
  NoExport = 1 << 2,
  Multiline = 1 << 12,
  Password = 1 << 13,
  Radio = 1 << 15,
  PushButton = 1 << 16,
  Combo = 1 << 17,
  Edit = 1 << 18,
  MultiSelect = 1 << 21,
  DoNotScroll = 1 << 23,
  Comb = 1 << 24,
  RadiosInUnison = 1 << 25,
  CommitOnSelChange = 1 << 26,
};

class qvPDFAcroFormField : public qvPDFAnnot {
 public:
  explicit qvPDFAcroFormField(std::string_view subtype = {});
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // The field's own keys, which are empty where it inherits them. T is its part of the name.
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

  // ---- No keys: what the editor of the form notes ----
  // Of a widget: whether AP is as the file had it, no longer shows what the other keys
  // say, or was made from them.
  enum class Drawn : std::uint8_t { ByOthers, Outdated, ByUs };
  Drawn drawn = Drawn::ByOthers;
  // The field was taken out of the form, whether or not a page still lists it.
  bool is_removed = false;
  // No kid has a name or kids of its own, so its place in the list is its number as a widget. False
  // also for a list that nobody has looked at.
  bool has_only_widgets = false;
  // Ranks ascend among the kids of a field and in the order of calculation, so that those who were
  // taken out find their places again in whatever order they come back. 0 = none.
  std::uint32_t rank = 0;
  std::uint32_t calculation_rank = 0;

  // ---- What it has itself, or from those above and from the form ----
  std::string_view GetFieldType() const;
  std::uint32_t GetFieldFlags() const;
  // The next three answer without references: a stream has become a text.
  qvVariant GetValue() const;
  qvVariant GetDefaultValue() const;
  // Some files have one of several widgets show a value of its own; empty for all others.
  qvVariant GetWidgetValue() const;
  CVariantArray GetOptions() const;
  std::int32_t GetMaxLength() const;
  std::int32_t GetJustification() const override;
  const std::string& GetDefaultAppearance() const override;

  // Also 0 is written, where it would be inherited.
  void SetJustification(std::int32_t justification);
  // Becomes independent of the fields above it, before it leaves them.
  void TakeInherited();
  // Takes what the other one says as a field, but for its name and its actions. Keys that say the
  // same already stay as they are, and so does a signature.
  void CopyFieldKeys(const qvPDFAcroFormField& other);
  // For one that is field and widget: a new object takes what belongs to the field, and has this
  // one as its kid. The caller puts it in this one's place.
  qvRef<qvPDFAcroFormField> SplitOffField();
  // A widget like this one, without anything of its field and on no page.
  qvRef<qvPDFAcroFormField> CloneWidget();
  // Replaces AA by a copy with that change, because several fields may share one.
  void SetAdditionalAction(std::string_view event, qvRef<qvPDFAction> action);

  // ---- The tree of fields ----
  // "order.address.street"
  qvString GetFullName() const;
  // The field itself or one below it; null when there is none of that name.
  qvPDFAcroFormField* FindByFullName(const qvString& full_name);
  void AddKid(qvRef<qvPDFAcroFormField> kid);
  // The places on pages where it shows: itself, or its nameless kids.
  std::vector<qvPDFAcroFormField*> GetWidgets();
  // Whether there are so many of them.
  bool HasWidgets(std::size_t count) { return ListWidgets(count).size() == count; }
  // The named ones right below it.
  std::vector<qvPDFAcroFormField*> GetFields();
  // The nearest one with a name, from this one upwards; null without any.
  qvPDFAcroFormField* FindNamed();

  // Takes the value that form data has for it. Texts and choices lose their appearances, which
  // have to be made anew. False when there is no value.
  bool ImportValue(const qvPDFAcroFormField& data);

  void SetDefaults() override;
  void Clear() override;
  bool WriteContent(StreamWrapper& stream) override;

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  template <class Question>
  const qvPDFAcroFormField* FindUpwards(const Question& question) const;
  qvVariant Resolve(const qvVariant& value) const;
  qvVariant ResolveTexts(const qvVariant& value, int levels = 2) const;
  std::vector<qvPDFAcroFormField*> ListWidgets(std::size_t most);
  std::vector<qvPDFAcroFormField*> ListBelow(bool named, std::size_t most);
  const qvPDFAcroFormDictionary* GetForm() const;
};

// Every named field among these and below them, by full name; of several with one name, the first.
// The name in front of theirs ends with a point.
using qvPDFFieldMap = std::unordered_map<std::string, qvPDFAcroFormField*>;
qvPDFFieldMap qvCollectFields(const qvPDFObjArray<qvPDFAcroFormField>& fields,
                              std::string_view name_before = {});

// These fields and all that is below them, each once.
template <class Change>
void qvForEachField(const qvPDFObjArray<qvPDFAcroFormField>& fields, const Change& change) {
  std::unordered_set<const qvPDFAcroFormField*> known;
  std::vector<qvPDFAcroFormField*> open;
  const auto add = [&](const qvPDFObjArray<qvPDFAcroFormField>& kids) {
    for (std::size_t i = 0; i < kids.GetCount(); ++i) {
      if (kids.Get(i) && known.insert(kids.Get(i)).second) open.push_back(kids.Get(i));
    }
  };
  add(fields);
  while (!open.empty()) {
    qvPDFAcroFormField& field = *open.back();
    open.pop_back();
    change(field);
    add(field.Kids);
  }
}

class qvPDFAcroFormDictionary : public qvPDFCoreObject {
 public:
  qvPDFAcroFormDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFObjArray<qvPDFAcroFormField> Fields;  // those without a parent
  bool NeedAppearances = false;              // viewers shall draw the fields themselves
  std::int32_t SigFlags = 0;                 // 1 has signatures, 2 only append to the file
  qvPDFObjArray<qvPDFAcroFormField> CO;      // in the order in which they are calculated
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
