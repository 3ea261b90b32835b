// What hosts and scripts do with the form as a whole.
#include "report/fields/form.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/fdf.h"
#include "platform/system/files.h"
#include "report/document/editing/text_editor.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form_data.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

struct NewValue {
  qvRef<qvFieldEx> field;
  qvString value;
};

// As one step of undo. No script is asked whether it agrees.
void StoreValues(qvReportDoc& document, const std::vector<NewValue>& values) {
  if (values.empty()) return;
  qvUndoManager::Objects fields;
  for (const NewValue& one : values)
    fields.push_back(one.field.get());
  qvUndoManager* const undo = document.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_totals(undo);
  if (undo) undo->RecordChange(fields);
  for (const NewValue& one : values)
    one.field->StoreValue(one.value);
  document.CalculateFields();
  for (const NewValue& one : values)
    one.field->Format();
}

// Beside the document's file, but never that itself.
std::filesystem::path ProposePath(const qvDocumentFile* file, const std::filesystem::path& usual) {
  if (!file || file->path.empty()) return usual;
  std::filesystem::path path = file->path;
  if (path.extension() == usual.extension()) return path += usual.extension();
  return path.replace_extension(usual.extension());
}

HRESULT WriteExport(qvReportDoc& document, std::filesystem::path& path,
                    const std::filesystem::path& proposal, std::string_view bytes) {
  if (path.empty()) {
    path = proposal;
    std::string chosen;
    const IqvControlContainer::FileDialog dialog{path.parent_path(), path.filename(), {}, false};
    if (document.GetContainer()->Fire_ChooseFileDialog(dialog, chosen, 1) < 1) return E_ABORT;
    if (!chosen.empty()) path = chosen;
  }
  qvReplaceFile file(path);
  const bool is_written = !file.Error() && file.File().Append(bytes.data(), bytes.size());
  return is_written && file.Commit() == 0 ? S_OK : E_FAIL;
}

// Readers go through what they can fill, and those who edit through what they can select.
bool IsTabStop(qvReportDoc& document, qvPDFObject& object) {
  if (object.IsHidden() || object.IsLocked()) return false;
  using enum qvReportDoc::ReportState;
  if (document.GetReportState() == qvReportStateDesign) return true;
  if (!object.IsAnnotation()) return false;
  if (document.GetReportState() == qvReportStateAnnotate) return true;
  auto* const widget = dynamic_cast<qvFieldWidget*>(&object);
  return widget && !widget->GetField().Has(PDFFieldFlag::ReadOnly);
}

void AddEditableCells(const qvTableGrid& grid, std::vector<qvPDFObject*>& stops) {
  for (const qvRef<qvReportRow>& row : grid.GetRows()) {
    for (const qvRef<qvReportCell>& cell : row->GetCells()) {
      if (cell->IsEditable() && grid.GetMergedCellOwner(*cell) == cell.get())
        stops.push_back(cell.get());
    }
  }
}

// The one on which the keys work.
qvPDFObject* FindFocus(qvReportDoc& document) {
  if (document.IsEditing()) return document.GetPrimarySelectedObject();
  // While a cell is typed into, its table is active as well.
  qvReportView* const view = document.ResolveView();
  const IqvTextEditor* const editor = view ? view->GetTextEditor() : nullptr;
  qvPDFObject* const edited = editor ? editor->GetEditedObject() : nullptr;
  return edited ? edited : document.GetActiveObject();
}

// In the order in which the Tab key goes through them.
std::vector<qvPDFObject*> ListTabStops(qvReportDoc& document, qvReportPage& page) {
  const bool designs = document.GetReportState() == qvReportDoc::ReportState::qvReportStateDesign;
  std::vector<qvPDFObject*> stops;
  for (const auto& object : designs ? page.GetObjects() : page.GetKnownObjects()) {
    if (IsTabStop(document, *object)) stops.push_back(object.get());
    const auto* const table = dynamic_cast<const qvTable*>(object.get());
    if (table && !table->IsHidden() && !document.IsEditing())
      AddEditableCells(table->GetGrid(), stops);
  }
  using enum Varkel::Folvane::IqvAutoTabOrder;
  auto order = Varkel::Folvane::IqvAutoTabOrder(document.GetSetting(u"AutoTabOrder").ToInteger());
  const qvVariant& of_page = page.Pdf()->Get("Tabs");
  if (order == qvAutoTabOrderNone && of_page.IsName("R")) order = qvAutoTabOrderHorizontal;
  if (order == qvAutoTabOrderNone && of_page.IsName("C")) order = qvAutoTabOrderVertical;
  if (order == qvAutoTabOrderNone) return stops;

  // A row (or column) takes in those that begin before the middle of its first one.
  const auto box = [&](const qvPDFObject* object) {
    const qvRectF r = object->GetBoundRect().Normalized();
    return order == qvAutoTabOrderHorizontal ? r : qvRectF{r.top, r.left, r.bottom, r.right};
  };
  std::ranges::stable_sort(stops, {}, [&](auto* object) { return box(object).top; });
  for (auto row = stops.begin(); row != stops.end();) {
    const float middle = (box(*row).top + box(*row).bottom) / 2;
    const auto next =
        std::find_if(row + 1, stops.end(), [&](auto* object) { return box(object).top > middle; });
    std::ranges::stable_sort(row, next, {}, [&](auto* object) { return box(object).left; });
    row = next;
  }
  return stops;
}

qvPDFObject* FindTabStop(qvReportDoc& document, const qvPDFObject* active, bool backwards) {
  const std::size_t count = document.GetPageCount();
  const bool is_on_page = active && active->GetPage() != qvPDFObject::no_page;
  const std::size_t first =
      is_on_page ? static_cast<std::size_t>(active->GetPage()) : document.GetCurrentPageIndex();
  // The first page comes once more at the end, for those before the active one.
  for (std::size_t step = 0; count > 0 && step <= count; ++step) {
    qvReportPage* const page =
        document.GetPage((first + (backwards ? count - step : step)) % count);
    if (!page) continue;
    std::vector<qvPDFObject*> stops = ListTabStops(document, *page);
    if (backwards) std::ranges::reverse(stops);
    const auto here = step == 0 ? std::ranges::find(stops, active) : stops.end();
    const auto next = here == stops.end() ? stops.begin() : here + 1;
    if (next != stops.end()) return *next;
  }
  return nullptr;
}

}  // namespace

qvForm& qvReportDoc::GetForm() {
  if (!form_) form_ = std::make_unique<qvForm>(*this);
  return *form_;
}

// ---- Finding ----

qvFieldEx* qvReportDoc::FindFieldByFullName(const qvString& name) {
  return GetForm().FindField(name);
}

qvPDFObject* qvReportDoc::FindFieldOrWidget(const qvString& name) {
  return GetForm().FindFieldOrWidget(name, qvForm::Search::Pages);
}

std::size_t qvReportDoc::GetFieldCount() {
  return GetForm().ListFields().size();
}

HRESULT qvReportDoc::GetNthFieldName(qvString& name, std::size_t index) {
  if (index >= GetFieldCount()) return E_INVALIDARG;
  name = GetForm().ListFields()[index]->GetFullName();
  return S_OK;
}

std::vector<qvRef<qvObject>> qvReportDoc::GetFormFields() {
  std::vector<qvRef<qvObject>> fields;
  for (qvPDFAcroFormField* const keys : GetForm().ListFields())
    fields.emplace_back(&GetForm().GetField(*keys));
  return fields;
}

bool qvReportDoc::DeleteField(qvFieldEx& field, Undoable undoable) {
  if (!field.IsInDocument() || field.GetDocument() != this) return false;
  const qvRef<qvFieldEx> alive(&field);
  std::vector<qvFieldEx*> terminals;
  field.CollectTerminalFields(terminals);
  std::vector<qvRef<qvFieldWidget>> held;
  qvUndoManager::Objects widgets;
  for (qvFieldEx* const terminal : terminals) {
    for (const qvRef<qvFieldWidget>& widget : terminal->GetWidgets())
      widgets.push_back(held.emplace_back(widget).get());
  }
  qvUndoManager* const undo = undoable == Undoable::Yes ? GetUndoManager() : nullptr;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  if (undo) undo->DeleteObjectsAction(widgets);
  for (const qvRef<qvFieldWidget>& widget : held)
    DeleteObject(*widget);
  if (field.IsInDocument()) GetForm().Remove(field);
  ObjectChanged(*this);
  return true;
}

qvPDFObject* qvReportDoc::NextTabObject(bool backwards) {
  const qvRef<qvPDFObject> next(FindTabStop(*this, FindFocus(*this), backwards));
  if (!next) return nullptr;
  // An only field is left as well, and entered again: its value counts from now on. Scripts hear of
  // the focus, and may delete the widget.
  DisactivateAllObjects();
  if (next->GetPage() != no_page) next->EnsureVisible();
  // Everything else becomes active with its editor.
  const bool is_widget = dynamic_cast<const qvFieldWidget*>(next.get());
  if (next->GetPage() != no_page && !IsEditing() && is_widget) next->SetActive(true);
  return next->GetPage() != no_page ? next.get() : nullptr;
}

// ---- Calculation ----

void qvReportDoc::CalculateFields() {
  GetForm().Calculate();
}

std::vector<qvString> qvReportDoc::GetCalculationOrder() {
  std::vector<qvString> names;
  for (const qvRef<qvFieldEx>& field : GetForm().GetCalculationOrder())
    names.push_back(field->GetName());
  return names;
}

// Calculated fields that aren't named follow the others.
void qvReportDoc::SetCalculationOrder(std::span<const qvString> names) {
  std::size_t index = 0;
  for (const qvString& name : names) {
    const qvFieldEx* const field = FindFieldByFullName(name);
    if (field) GetForm().SetCalculationIndex(*field, index++);
  }
}

int qvReportDoc::GetCalculationIndex(const qvString& name) {
  const std::vector<qvString> names = GetCalculationOrder();
  const auto found = std::ranges::find_if(names, [&](auto& one) { return one.IsEqual(name); });
  return static_cast<int>(found - names.begin()) - (found == names.end());
}

void qvReportDoc::SetCalculationIndex(const qvString& name, int index) {
  const qvFieldEx* const field = index < 0 ? nullptr : FindFieldByFullName(name);
  if (!field || !GetForm().GetCalculationIndex(*field)) return;
  GetForm().SetCalculationIndex(*field, static_cast<std::size_t>(index));
  ObjectChanged(*this);
}

// ---- All values ----

void qvReportDoc::ResetForm(std::span<const qvString> names, bool all_but_these) {
  const qvNamedFields named(names);
  std::vector<NewValue> values;
  for (qvPDFAcroFormField* const keys : GetForm().ListFields()) {
    qvFieldEx& field = GetForm().GetField(*keys);
    if (!names.empty() && named.Hold(field) == all_but_these) continue;
    // A default that the field can't have leaves it empty.
    qvString value = field.GetDefaultValue();
    if (!field.CanHave(value)) value = {};
    if (field.WouldChange(value)) values.push_back({qvRef<qvFieldEx>(&field), value});
  }
  StoreValues(*this, values);
}

void qvReportDoc::ResetForm(const qvString& name) {
  ResetForm({&name, name.IsEmpty() ? 0u : 1u}, false);
}

void qvReportDoc::ImportFormData(const qvFDFDocument& data) {
  std::vector<NewValue> values;
  for (const auto& [name, given] : qvCollectFields(data.Fields)) {
    qvFieldEx* const field =
        given->V.IsEmpty() ? nullptr : FindFieldByFullName(qvString::FromUTF8(name));
    if (!field) continue;
    const qvString value = field->ReadValue(given->GetValue());
    if (field->WouldChange(value)) values.push_back({qvRef<qvFieldEx>(field), value});
  }
  StoreValues(*this, values);
}

HRESULT qvReportDoc::ExportToFDF(std::filesystem::path& path, const qvFieldChoice& choice,
                                 const qvString& form_name) {
  qvString name = form_name;
  if (name.IsEmpty() && file_) name = qvString::FromUTF8(file_->path.filename().native());
  const std::string bytes = qvWriteFDF(qvChooseFields(GetForm(), choice), name);
  return WriteExport(*this, path, ProposePath(file_.get(), "_exportAsFDF_.fdf"), bytes);
}

HRESULT qvReportDoc::ExportToText(std::filesystem::path& path, const qvFieldChoice& choice) {
  const std::string bytes = qvWriteFieldTable(qvChooseFields(GetForm(), choice));
  return WriteExport(*this, path, ProposePath(file_.get(), "_exportAsText_.txt"), bytes);
}

// One stream, or its parts, each behind its name.
qvString qvReportDoc::GetXFA() {
  const qvPDFAcroFormDictionary* const form = Pdf().GetCatalog().AcroForm.Get();
  if (!form || !form->GetSource()) return {};
  qvPDFSource& source = *form->GetSource();
  const qvVariant parts = source.Resolve(form->XFA);
  std::string text;
  for (const qvVariant& part : parts.GetArray() ? *parts.GetArray() : CVariantArray{form->XFA}) {
    qvPDFContent content;
    if (!part.IsReference() || !source.ReadContent(part.GetNumber(), content) || !content.body)
      continue;
    const Bytes bytes = content.body->GetData().value_or(Bytes());
    if (!Pdf().GetLimits().Allows(text.size() + bytes.size())) break;
    text.append(bytes.begin(), bytes.end());
  }
  return qvString::FromUTF8(text);
}
