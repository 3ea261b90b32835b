// A field of a form: a name, a value, and the scripts that watch over it. It lies on no page; its
// widgets (widget.h) show it there. This class itself serves the fields that only hold others.
//
// All that a file knows of the field stays in its dictionary, and is read and changed there: so a
// field that nobody changed goes back as it came, and a value is set without reading any page.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/document/forms/acro_form.h"
#include "report/fields/field_event.h"
#include "report/fields/widgets/widget_look.h"
#include "report/objects/pdf_object.h"

class qvFieldWidget;
class qvForm;
class qvUndoManager;

// Several texts as attributes have them: with "\r\n" between them.
qvString qvJoinLines(const std::vector<qvString>& lines);
std::vector<qvString> qvSplitLines(const qvString& text);
// Hosts may end lines with either character alone. Where both stand together, only that ends one:
// the items of a file may have the others inside.
std::vector<qvString> qvSplitGivenLines(const qvString& text);

// Ids of the rows whose change can be refused.
namespace FieldAttributeId {
constexpr std::uint16_t Value = 300, FieldName = 309, EnteredValue = 310;
}

class qvFieldEx : public qvPDFObject {
 public:
  using Keys = qvPDFAcroFormField;
  using Trigger = qvFieldEvent::Kind;

  explicit qvFieldEx(qvReportDoc* document = nullptr);
  // A field of the class that the dictionary asks for; without a name yet.
  static qvRef<qvFieldEx> Make(qvReportDoc* document, Keys& keys);

  Keys& GetKeys() const { return *keys_; }
  // False for the fields of widgets that lie on no page, and for copies.
  bool IsInDocument() const override { return is_in_form_; }
  // "text", "checkbox", "listbox" ...
  virtual std::string_view GetKindName() const { return {}; }

  bool Has(PDFFieldFlag flag) const;
  virtual void Set(PDFFieldFlag flag, bool on);

  // ---- The tree. The object's name is the full one: "order.address.street" ----
  // With all that is below it. E_INVALIDARG for a name that is taken or has an empty part.
  HRESULT Rename(const qvString& full_name);
  bool CanBeRenamed(const qvString& full_name) const;
  bool HasFieldWidgets() const { return !keys_->GetWidgets().empty(); }
  std::size_t GetWidgetCount() const { return keys_->GetWidgets().size(); }
  // Reads the annotations of its page. Null beyond the last one, and for one that no page has.
  qvFieldWidget* GetWidget(std::size_t index);
  std::vector<qvRef<qvFieldWidget>> GetWidgets();
  // -1 when it is none of its own.
  int FindWidgetIndex(const qvFieldWidget& widget) const;
  // The last one of three or more. When it comes or goes, the others keep their numbers.
  bool IsLastOfMany(const Keys& widget) const;
  // Appends itself, or the fields with values below it.
  void CollectTerminalFields(std::vector<qvFieldEx*>& fields);
  // Whose widgets show it: itself, or for one that only holds others, those below it.
  std::vector<qvRef<qvFieldEx>> GetShownFields() const;

  // ---- The value ----
  virtual qvString GetValue() const { return {}; }
  qvString GetDefaultValue() const { return ReadValue(keys_->GetDefaultValue()); }
  virtual void SetDefaultValue(const qvString& /*value*/) {}
  // To and from what files have: export values of choices, names of states.
  virtual qvVariant GetExportValue() const { return keys_->GetValue(); }
  virtual qvString ReadValue(const qvVariant& stored) const { return stored.PDFText(); }
  bool CanHave(qvString value) const { return FitValue(value, nullptr); }
  bool WouldChange(qvString value) const {
    return FitValue(value, nullptr) && !HasValue(value, nullptr);
  }
  // Also "yes" for a box that is on: the same value in other words.
  bool HasAlready(qvString value, const Keys* widget) const {
    return FitValue(value, widget) && HasValue(value, widget);
  }
  // Has it validated, the form calculated and the text formatted, all as one level of undo, which
  // is recorded only when the field takes the value. The widget is the one that was clicked.
  // E_INVALIDARG for a value that the field can't have, E_ABORT when its script refuses; S_FALSE
  // for "undefined", which is how a script says that it has no value, and when a calculation has
  // put its own result in place of the value.
  HRESULT SetValue(const qvString& value, qvFieldWidget* widget = nullptr);
  // Does what a user does who types the text over the old one, and leaves the field. E_ACCESSDENIED
  // for a field that users can't change.
  HRESULT EnterValue(const qvString& text, qvFieldWidget* widget = nullptr);
  // Other fields of its name, which take each value that it gets.
  std::vector<qvRef<qvFieldEx>> GetNamesakes() const;
  // Asks no script and calculates nothing; false when it can't have the value.
  bool StoreValue(const qvString& value, const Keys* widget = nullptr);
  // What the widgets show: the value as the field's script has formatted it.
  qvString GetShownText() const { return formatted_ ? *formatted_ : GetValue(); }

  // ---- Scripts ----
  qvSharedReference& GetActionReference(Trigger trigger);
  // "Keystroke", "Format", "Validate" or "Calculate"; false for other names. Null takes it away.
  bool SetAction(std::string_view trigger, qvRef<qvAction> action);
  // Runs the action of that kind, unless it is running already. False, and the event as it was,
  // when no script ran.
  bool Dispatch(qvFieldEvent& event);
  void Calculate();
  void Format();
  // Before the widget is drawn or saved: a value that came with the file is formatted only when it
  // gets a new picture. That is no change.
  void FormatForAppearance(const Keys& widget);
  // After the references to the actions were changed.
  void WriteActions();

  // For an undo, before a change that goes through no attribute.
  void RecordChange();
  // After a change to the dictionaries: the form is modified, the widgets are drawn anew.
  void Changed();

  const AttributeTable& GetAttributeTable() const override;
  bool CopyFrom(qvObject& source) override;
  void SetDocument(qvReportDoc* document) override;
  virtual bool RefusesChangeOf(const Attribute& /*attribute*/) { return false; }
  // While a field is copied whole, the rows of a record have nothing to add: not even the original
  // is asked for them.
  bool IsBeingCopied() const { return is_being_copied_; }
  struct Copying {
    Copying(bool& one, bool& other) : one_(one), other_(other) { one_ = other_ = true; }
    ~Copying() { one_ = other_ = false; }

   private:
    bool& one_;
    bool& other_;
  };

  // A copy of a widget, taken for an undo, tells how that one looks. While this lives it tells that
  // of all widgets of its field, because the field itself is going to change.
  class AllLooks {
   public:
    explicit AllLooks(qvFieldEx* field) : field_(field) {
      if (field_) ++field_->all_looks_;
    }
    ~AllLooks() {
      if (field_) --field_->all_looks_;
    }
    AllLooks(const AllLooks&) = delete;
    AllLooks& operator=(const AllLooks&) = delete;

   private:
    qvRef<qvFieldEx> field_;
  };
  // Of a field that such a copy has.
  bool KnowsAllLooks() const { return original_.has_all_looks; }

 protected:
  qvFieldEx(ObjectTypeConstants type, qvReportDoc* document, std::string_view field_type);
  ~qvFieldEx() override;

  // Of what a user types, leaves out what neither that widget nor, without one, any would show.
  virtual void CutToRoom(qvFieldEvent& /*typed*/, Keys* /*widget*/) const {}
  // Makes the value what GetValue would give; false when the field can't have it.
  virtual bool FitValue(qvString& /*value*/, const Keys* /*widget*/) const { return false; }
  virtual bool HasValue(const qvString& value, const Keys* /*widget*/) const {
    return GetValue().IsEqual(value);
  }
  virtual void WriteValue(const qvString& /*value*/, const Keys* /*widget*/) {}
  // The widget that has the value, be it one of a namesake.
  virtual const Keys* FindChosen(const qvString& /*value*/, const Keys* clicked) const {
    return clicked;
  }
  // Called before a widget comes or goes. In a copy of a field, `first_widget` says which number
  // its first widget has in the original.
  virtual void PrepareWidgetChange(std::size_t /*first_widget*/) {}
  // Called after a widget came.
  virtual void WidgetAdded(Keys& widget);
  // Takes all of a field but its name and widgets.
  virtual void CopyState(qvFieldEx& source);
  void OutdateWidgets();

  // Records the undo too: only the row tells whether the field or its widgets change.
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;
  void postLoad() override { WriteActions(); }

 private:
  friend class qvFieldWidget;
  friend class qvForm;
  using Actions = std::array<qvSharedReference, qvFieldEvent::kind_count>;
  // Of each widget. Levels of undo share those that haven't changed between them.
  using SavedLooks = std::vector<std::shared_ptr<const qvSavedLook>>;
  // What a copy knows of the field that it was taken from, so that an undo brings that back.
  struct Original {
    qvRef<qvFieldEx> field;
    qvString name;
    std::uint32_t revision = 0;
    std::vector<std::uint32_t> ranks;  // its own, and those of the fields above it
    std::shared_ptr<const SavedLooks> looks;
    bool has_all_looks = true;
    std::optional<std::size_t> calculation_index;
  };

  qvForm* GetForm() const;
  qvUndoManager* GetUndoManager() const;
  bool Shows(const qvFieldWidget& known) const;
  // The rest of SetValue, with a value that fits.
  HRESULT GiveValue(qvFieldEvent& validation, const Keys* widget);
  void Store(const qvString& value, const Keys* widget);
  HRESULT SetValueAttribute(const Attribute& row, const qvString& text, qvFieldWidget* widget);
  static bool IsValueRow(const Attribute& row);
  void RunFormat();
  // The places of its widgets, listed once for as long as the document stays as it is.
  using WidgetPlaces = std::unordered_map<const Keys*, int>;
  const WidgetPlaces& PlaceWidgets() const;
  void NameWidgets();
  // Fields out of the form: the widget becomes the only one, or goes to another field.
  void KeepOnly(const qvFieldWidget& widget);
  void GiveUp(Keys& widget);
  std::shared_ptr<const SavedLooks> SaveLooks();
  void RestoreLook(const qvSavedLook& look);
  // Takes the field of that widget, of which one of its own becomes a copy.
  void CopyFor(const qvFieldWidget& original);
  void RememberOriginal(qvFieldEx& source);
  void Restore(const Original& original);
  static bool BelongsToWidgets(const Attribute& row);
  static bool IsLook(const Attribute& row);
  static bool IsDrawn(const Attribute& row);  // into the pictures of widgets, of which it is a part

  qvRef<Keys> keys_;
  std::vector<qvFieldWidget*> known_widgets_;  // which hold the field, and leave when they go
  mutable WidgetPlaces widget_places_;
  mutable std::size_t kids_when_placed_ = 0;
  mutable std::uint32_t change_when_placed_ = 0;  // of the document
  std::weak_ptr<const SavedLooks> saved_looks_;
  std::weak_ptr<const SavedLooks> restored_looks_;
  std::uint32_t change_when_saved_ = 0;  // of the document
  std::optional<qvString> formatted_;
  std::unique_ptr<Actions> actions_;  // read when somebody asks
  std::uint32_t revision_ = 0;        // of what widgets show; an undo brings the former one back
  std::uint32_t last_revision_ = 0;
  std::uint8_t running_ = 0;  // a bit for each trigger
  int all_looks_ = 0;
  qvRef<Keys> only_look_;  // of the widget for which the field is being copied
  bool is_in_form_ = false;
  bool is_being_copied_ = false;

  // Out of the form: whether it comes back, and below which field.
  bool was_in_form_ = false;
  bool had_namesake_ = false;  // then it stands beside that again, instead of joining it
  qvRef<qvFieldEx> former_parent_;
  Original original_;
};
