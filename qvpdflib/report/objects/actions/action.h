// What happens when somebody clicks, a page opens, a document is saved: an action of the file as an
// object with attributes, which several others may share. The attributes read and change the
// file's action itself, so all else that it says is kept. The document carries it out.
#pragma once

#include <functional>

#include "core/vocabulary.h"
#include "pdf/document/navigation/actions.h"
#include "report/model/attributes/attribute_value.h"

class qvAction : public qvObject {
 public:
  using Categories = Varkel::Folvane::IqvActionCategoriesConstants;

  // New actions are known to the document's shared objects. Hosts make go-to, show/hide, script and
  // form actions; other types give null, and so does no action.
  static qvRef<qvAction> CreateByType(ObjectTypeConstants type, qvReportDoc* document);
  static qvRef<qvAction> CreateFromPDFAction(qvPDFAction* action, qvReportDoc* document);
  qvAction(qvReportDoc* document, qvRef<qvPDFAction> action);

  const qvRef<qvPDFAction>& CreatePDFAction() const { return action_; }

  // Not while the document is designed, and only what the document allows.
  bool CanRun() const { return CanRun(*action_); }
  // Does this action and those that follow it, for an object and an event, whose names scripts get.
  // False when any of them was refused or failed. A caller that tells scripts more runs them
  // itself.
  enum class Refresh { No, Yes };
  using ScriptRunner = std::function<bool(qvReportDoc& document, const qvString& script)>;
  bool Run(qvObject* target, const char* event, Refresh refresh = Refresh::No,
           const ScriptRunner& run_script = {});

  // The actions that are done after this one. One that leads back here is left out.
  AttributeValue::Objects GetNext() const;
  void SetNext(const AttributeValue::Objects& actions);

  std::string_view GetTypeName() const override { return "action"; }
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  template <class Action>
  Action& As() const {
    return static_cast<Action&>(*action_);
  }

 private:
  bool CanRun(const qvPDFAction& action) const;
  void TellUnsentForm(const std::vector<qvRef<qvPDFAction>>& chain) const;

  qvRef<qvPDFAction> action_;
  int running_ = 0;
};

// Shows a page of the document.
class qvGotoAction : public qvAction {
 public:
  using qvAction::qvAction;
  const AttributeTable& GetAttributeTable() const override;

  // From 0; -1 when it leads to none here.
  std::int32_t GetPage() const;
  void SetPage(std::int32_t page);
  // How the page is shown, as files say it: "XYZ 30 200 null". Empty when it leads to none.
  qvString GetView() const;
  void SetView(const qvString& view);
};

class qvShowHideAnnotationAction : public qvAction {
 public:
  using qvAction::qvAction;
  const AttributeTable& GetAttributeTable() const override;
};

class qvJavaScriptAction : public qvAction {
 public:
  using qvAction::qvAction;
  const AttributeTable& GetAttributeTable() const override;

  qvString GetScript() const { return As<qvPDFActionJavascript>().GetScript(); }
  void SetScript(const qvString& script) { As<qvPDFActionJavascript>().SetScript(script); }
};

// Sets the values of a form back, or asks for them to be sent.
class qvFormAction : public qvAction {
 public:
  using qvAction::qvAction;
  const AttributeTable& GetAttributeTable() const override;
};

// What actions say they are for: fields by their full names, other annotations as they are.
struct qvActionTargets {
  enum class Widgets { ByName, AsTheyAre };
  qvActionTargets(const qvVariant& value, qvPDFSource* source, Widgets widgets = Widgets::ByName);

  std::vector<qvString> fields;
  std::vector<qvRef<qvPDFAnnot>> annotations;
};

// A copy that can be changed without those noticing who share the original; that may be null.
qvRef<qvPDFAdditionalActions> qvCopyAdditionalActions(qvPDFAdditionalActions* actions);
