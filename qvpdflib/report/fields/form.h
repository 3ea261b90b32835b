// The interactive form of a document: its fields by name, their order of calculation, and what it
// takes to keep the tree sound while widgets come and go. The document owns it.
//
// It reads as little as it can. A page's widgets need only the fields above them; a name needs
// the tree, but no page; only a name that the tree doesn't have, and the list of all fields, need
// the annotations of all pages, for those widgets that the tree forgot. What is wrong in a tree
// (rings, missing links) is mended when it is read.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/syntax/reading/made_once.h"
#include "report/fields/field.h"

class qvFDFDocument;
struct qvFieldChoice;
struct qvFontRecord;

class qvForm : public qvWeakTarget {
 public:
  using Keys = qvPDFAcroFormField;

  explicit qvForm(qvReportDoc& document) : document_(document) {}
  ~qvForm();

  // ---- Reading (form_tree.cpp) ----
  void ReadTree();
  // Null when there is none of that name.
  qvFieldEx* FindField(const qvString& full_name);
  // A name may also be "colour.1", a field's second widget.
  enum class Search { Tree, Pages };
  qvPDFObject* FindFieldOrWidget(const qvString& name, Search search);
  // The fields that have values, in the order of the tree.
  const std::vector<Keys*>& ListFields();
  std::vector<Keys*> ListTerminals(Keys& top);
  // The field of a dictionary in the tree; of a widget the one that it shows.
  qvFieldEx& GetField(Keys& keys);
  // Other fields of the same name and kind; a file may have thousands.
  std::vector<qvRef<qvFieldEx>> GetNamesakes(const qvFieldEx& field);
  bool HasNamesakes(const qvFieldEx& field) { return !ListNamesakes(field, 1).empty(); }
  // The field of a widget that a page lists; null when it is of no kind that we know.
  qvFieldEx* ReadFieldOf(Keys& widget);
  // Has the objects made of the pages on which the widgets lie.
  void ReadPagesOf(const std::vector<qvRef<Keys>>& widgets);
  // After other documents have joined this one.
  void ReadAgain();

  // ---- Changing the tree (form.cpp) ----
  static bool IsValidName(const qvString& full_name);
  // Whether a field could be renamed to that.
  bool IsFree(const qvString& full_name, const qvFieldEx& asking);
  // Whether the widgets of this field could have that name: it is free, or a field like it has it.
  bool CanTakeName(const qvFieldEx& field, const qvString& full_name);
  // Like the wanted one, or as fields of that kind are called.
  qvString MakeFreeName(const qvString& wanted, const qvFieldEx& asking);
  // False for a name that isn't free.
  bool Rename(qvFieldEx& field, const qvString& full_name);
  // The widget joins the field of its name, or brings its own. A field goes with its last widget.
  void Add(qvFieldWidget& widget);
  void Remove(qvFieldWidget& widget);
  // With the fields below it, once no page shows any of them.
  void Remove(qvFieldEx& field);
  // More widgets for those fields, each like one that lies on a page already.
  std::vector<qvRef<Keys>> CopyWidgets(const std::vector<const qvFieldWidget*>& widgets);
  // While many widgets come or go, their fields name them once, at the end.
  class ManyWidgets {
   public:
    explicit ManyWidgets(qvReportDoc& document);
    ~ManyWidgets();
    ManyWidgets(const ManyWidgets&) = delete;
    ManyWidgets& operator=(const ManyWidgets&) = delete;

   private:
    qvWeak<qvForm> form_;
  };
  bool NamesLater(qvFieldEx& field);
  // Back to the place among its siblings that it had with this rank.
  void Rerank(Keys& keys, std::uint32_t rank);

  // ---- Calculation ----
  std::vector<qvRef<qvFieldEx>> GetCalculationOrder();
  std::optional<std::size_t> GetCalculationIndex(const qvFieldEx& field) const;
  // Nothing takes it out of the order.
  static constexpr std::size_t last = static_cast<std::size_t>(-1);
  void SetCalculationIndex(const qvFieldEx& field, std::optional<std::size_t> index);
  // Only while the document is used, and not from within a calculation.
  void Calculate();
  bool IsCalculating() const { return is_calculating_; }
  bool is_calculation_suppressed = false;

  // ---- The form as a whole, for hosts and scripts (document_form.cpp) ----
  // The fields that have values, in the order of their tree.
  std::vector<qvRef<qvObject>> GetFormFields();
  // By their names, in the order of calculation.
  std::vector<qvString> GetCalculationNames();
  void SetCalculationNames(std::span<const qvString> names);
  // The field's place in that order; the last one for a field that has none.
  int GetCalculationPlace(const qvString& name);
  void SetCalculationPlace(const qvString& name, int index);
  // Fields, with all below them, take their default values; without a name all do.
  void ResetForm(const qvString& name = {});
  void ResetForm(std::span<const qvString> names, bool all_but_these);
  // Values that no field can have are passed over.
  void ImportFormData(const qvFDFDocument& data);
  // An empty path becomes one beside the document, which the host may change or refuse (E_ABORT).
  HRESULT ExportToFDF(std::filesystem::path& path, const qvFieldChoice& choice,
                      const qvString& form_name = {});
  HRESULT ExportToText(std::filesystem::path& path, const qvFieldChoice& choice);
  // The form's description in XML, where it has one.
  qvString GetXFA();

  // ---- The file ----
  static constexpr std::string_view default_font = "Helv";
  void NeedDefaultFont();
  // Answers the name by which the form's resources know the font.
  std::string AddFont(const qvFontRecord& font);
  void SetChanged();
  // What is changed while it lives leaves the form's description in XML true.
  class Signing {
   public:
    explicit Signing(qvForm& form) : form_(&form), was_outdated_(form.is_xfa_outdated_) {}
    ~Signing() {
      if (form_) form_->is_xfa_outdated_ = was_outdated_;
    }

   private:
    qvWeak<qvForm> form_;
    bool was_outdated_;
  };
  // The file that the document goes by from now on lacks what earlier saves have left out.
  void ForgetOldDescription() { old_xfa_ = {}; }
  // Whether the pictures that the file came with can't be trusted.
  bool NeedsAppearances() const;
  // A form that was changed gets all the appearances that it lacks; others stay as they are.
  bool PrepareSave();  // false when the picture of a widget can't be made

 private:
  qvPDFAcroFormDictionary* FindDictionary() const;
  qvPDFAcroFormDictionary& NeedDictionary();
  void LeaveOutOldDescription(qvPDFAcroFormDictionary& form);
  qvPDFObjArray<Keys>& GetSiblings(const Keys& keys);

  std::vector<qvRef<qvFieldEx>> ListNamesakes(const qvFieldEx& field, std::size_t most);
  class Mending;
  void ReadPages();
  void ReportTooMuch();  // once for what is worked on
  void Adopt(Keys& keys);
  void Note(Keys& top);
  void Forget(Keys& top);
  qvFieldEx* FindInTree(const qvString& full_name);

  qvFieldEx* NeedParent(const qvString& full_name, qvRef<qvFieldEx> former);
  void Enter(qvFieldEx& field);
  void Leave(qvFieldEx& field);
  void Link(Keys& keys, Keys* parent);
  void Unlink(Keys& keys);
  void FormatForAppearances();
  void RankCalculations(std::size_t first);
  void Split(qvFieldEx& field);
  void Join(qvFieldWidget& widget, qvFieldEx& field);

  qvReportDoc& document_;
  // For widgets of a file without a form. It goes into the file only with a change.
  qvRef<qvPDFAcroFormDictionary> unlisted_;
  // The fields that somebody has asked for.
  std::unordered_map<const Keys*, qvRef<qvFieldEx>> fields_;
  // Once the tree is read: all that is in it, and what has a name by that.
  std::unordered_set<const Keys*> in_tree_;
  std::unordered_map<std::u16string, std::vector<Keys*>> names_;
  std::optional<std::vector<Keys*>> list_;
  // Fields that went with the last one below them, as long as a host or an undo holds them.
  std::unordered_map<std::u16string, qvWeak<qvFieldEx>> departed_;
  std::unordered_map<std::u16string, int> last_numbers_;  // of names that were made
  std::uint32_t last_rank_ = 0;
  int many_widgets_ = 0;
  std::unordered_map<qvFieldEx*, qvRef<qvFieldEx>> named_later_;
  bool is_tree_read_ = false;
  bool had_fields_ = false;  // when it was read
  qvMadeOnce are_pages_read_;
  bool is_calculating_ = false;
  bool is_changed_ = false;
  bool is_xfa_outdated_ = false;
  qvVariant old_xfa_;  // what the last save has left out of the form and the catalog
  qvVariant old_needs_rendering_;
  bool needed_appearances_ = false;  // before a save; an undo can bring those pictures back
};
