// What hosts and scripts do with the form as a whole.
#include "report/fields/form.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/fdf.h"
#include "platform/system/files.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/fields/form_data.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"

namespace {

// Values are worked out for all fields first and stored afterwards, so each one waits here with
// its field. The reference keeps the field alive while scripts run in between.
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
  // Both guards last until the final Format, so that the totals from Calculate belong to the same
  // step of undo as the values.
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvUndoManager::Step with_totals(undo);
  if (undo) undo->RecordChange(fields);
  // All values go in before Calculate runs, since a calculation script may read several of these
  // fields and would otherwise see a mix of old and new. Formatting comes last, when the totals
  // are there too.
  for (const NewValue& one : values)
    one.field->StoreValue(one.value);
  document.GetForm().Calculate();
  for (const NewValue& one : values)
    one.field->Format();
}

// Beside the document's file, but never that itself.
std::filesystem::path ProposePath(std::filesystem::path path, const std::filesystem::path& usual) {
  // For the usual name _exportAsFDF_.fdf, the document a/form.pdf leads to a/form.fdf, while
  // a/form.fdf leads to a/form.fdf.fdf, as a plain replacement would name the document itself. A
  // document without a path gets the usual name alone.
  if (path.empty()) return usual;
  if (path.extension() == usual.extension()) return path += usual.extension();
  return path.replace_extension(usual.extension());
}

// An empty path asks the user, and path then tells the caller which file was meant. It is set to
// the proposal before the dialog opens, so it is filled after E_ABORT too.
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

}  // namespace

// ---- The document's side ----

qvForm& qvReportDoc::GetForm() {
  if (!form_) form_ = std::make_unique<qvForm>(*this);
  return *form_;
}

qvFieldEx* qvReportDoc::FindFieldByFullName(const qvString& name) {
  return GetForm().FindField(name);
}

bool qvReportDoc::DeleteField(qvFieldEx& field, Undoable undoable) {
  if (!field.IsInDocument() || field.GetDocument() != this) return false;
  // Deleting the widgets may take the last reference to the field, or the field itself out of the
  // document. Hence this reference, those in held, and the second look at IsInDocument before
  // Remove.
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

// ---- All of them ----

std::vector<qvRef<qvObject>> qvForm::GetFormFields() {
  std::vector<qvRef<qvObject>> fields;
  for (qvPDFAcroFormField* const keys : ListFields())
    fields.emplace_back(&GetField(*keys));
  return fields;
}

// ---- Calculation ----

std::vector<qvString> qvForm::GetCalculationNames() {
  std::vector<qvString> names;
  for (const qvRef<qvFieldEx>& field : GetCalculationOrder())
    names.push_back(field->GetName());
  return names;
}

// Calculated fields that aren't named follow the others.
void qvForm::SetCalculationNames(std::span<const qvString> names) {
  std::size_t index = 0;
  for (const qvString& name : names) {
    const qvFieldEx* const field = FindField(name);
    // Names without a field use up no place: for A, missing, B the places are 0 for A and 1 for B.
    if (field) SetCalculationIndex(*field, index++);
  }
}

int qvForm::GetCalculationPlace(const qvString& name) {
  const std::vector<qvString> names = GetCalculationNames();
  const auto found = std::ranges::find_if(names, [&](auto& one) { return one.IsEqual(name); });
  return static_cast<int>(found - names.begin()) - (found == names.end());
}

void qvForm::SetCalculationPlace(const qvString& name, int index) {
  // Moves a field only within the order: a negative index, an unknown name or a field that has no
  // place there yet changes nothing.
  const qvFieldEx* const field = index < 0 ? nullptr : FindField(name);
  if (!field || !GetCalculationIndex(*field)) return;
  SetCalculationIndex(*field, static_cast<std::size_t>(index));
  document_.ObjectChanged(document_);
}

// ---- All values ----

void qvForm::ResetForm(std::span<const qvString> names, bool all_but_these) {
  const qvNamedFields named(names);
  std::vector<NewValue> values;
  for (qvPDFAcroFormField* const keys : ListFields()) {
    qvFieldEx& field = GetField(*keys);
    // No names at all means every field. Otherwise, for the name a, false resets a and skips the
    // rest, while true skips a and resets the rest.
    if (!names.empty() && named.Hold(field) == all_but_these) continue;
    // A default that the field can't have leaves it empty.
    qvString value = field.GetDefaultValue();
    if (!field.CanHave(value)) value = {};
    // Fields that already have the value stay out, so resetting an untouched form records nothing.
    if (field.WouldChange(value)) values.push_back({qvRef<qvFieldEx>(&field), value});
  }
  StoreValues(document_, values);
}

void qvForm::ResetForm(const qvString& name) {
  // A span over the one argument, or an empty one for an empty name, which resets the whole form.
  ResetForm({&name, name.IsEmpty() ? 0u : 1u}, false);
}

void qvForm::ImportFormData(const qvFDFDocument& data) {
  std::vector<NewValue> values;
  for (const auto& [name, given] : qvCollectFields(data.Fields)) {
    // Entries without a value and names that no field has are passed over.
    qvFieldEx* const field = given->V.IsEmpty() ? nullptr : FindField(qvString::FromUTF8(name));
    if (!field) continue;
    const qvString value = field->ReadValue(given->GetValue());
    if (field->WouldChange(value)) values.push_back({qvRef<qvFieldEx>(field), value});
  }
  StoreValues(document_, values);
}

HRESULT qvForm::ExportToFDF(std::filesystem::path& path, const qvFieldChoice& choice,
                            const qvString& form_name) {
  qvString name = form_name;
  if (name.IsEmpty()) name = qvString::FromUTF8(document_.GetFilePath().filename().native());
  const std::string bytes = qvWriteFDF(qvChooseFields(*this, choice), name);
  return WriteExport(document_, path, ProposePath(document_.GetFilePath(), "_exportAsFDF_.fdf"),
                     bytes);
}

HRESULT qvForm::ExportToText(std::filesystem::path& path, const qvFieldChoice& choice) {
  const std::string bytes = qvWriteFieldTable(qvChooseFields(*this, choice));
  return WriteExport(document_, path, ProposePath(document_.GetFilePath(), "_exportAsText_.txt"),
                     bytes);
}

// One stream, or its parts, each behind its name.
qvString qvForm::GetXFA() {
  const qvPDFAcroFormDictionary* const form = document_.Pdf().GetCatalog().AcroForm.Get();
  if (!form || !form->GetSource()) return {};
  qvPDFSource& source = *form->GetSource();
  const qvVariant parts = source.Resolve(form->XFA);
  std::string text;
  // XFA is either one stream or an array of names and stream references by turns. The single case
  // wraps the unresolved entry, because the loop needs a reference to read from; the names in an
  // array aren't references and drop out there.
  for (const qvVariant& part : parts.GetArray() ? *parts.GetArray() : CVariantArray{form->XFA}) {
    qvPDFContent content;
    if (!part.IsReference() || !source.ReadContent(part.GetNumber(), content) || !content.body)
      continue;
    const Bytes bytes = content.body->GetData().value_or(Bytes());
    // Asked before the text grows, with the size it would reach. Reading stops at the first stream
    // that goes beyond the limit, and what was gathered so far is returned.
    if (!document_.Pdf().GetLimits().Allows(text.size() + bytes.size())) break;
    text.append(bytes.begin(), bytes.end());
  }
  return qvString::FromUTF8(text);
}
