// Two documents become one. The PDF parts do that; what was made of objects goes into them first.
#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/forms/fdf.h"
#include "pdf/document/tree.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/design_data.h"
#include "report/document/files/document_file.h"
#include "report/document/files/file_kinds.h"
#include "report/document/files/rights.h"
#include "report/document/names/joined_ids.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/layers/document_layers.h"
#include "report/objects/actions/action.h"
#include "report/pages/report_page.h"
#include "report/signing/unasked_changes.h"

static qvPDFDocument::FieldNames GetFieldNames(qvReportDoc& document) {
  const int last = static_cast<int>(qvPDFDocument::FieldNames::RenameOther);
  const int names = std::clamp(document.GetSetting(u"AppendMergeOptions").ToInteger(), 0, last);
  return static_cast<qvPDFDocument::FieldNames>(names);
}

// A file can only ask readers to draw ALL of its fields anew, which spoils those that brought their
// own look. So the form that asks for it gets its appearances here.
static bool SettleAppearances(qvReportDoc& own, qvReportDoc& other) {
  const auto form_of = [](qvReportDoc& document) {
    return document.Pdf().GetCatalog().AcroForm.Get();
  };
  if (!form_of(own) || !form_of(other)) return true;
  if (form_of(own)->NeedAppearances == form_of(other)->NeedAppearances) return true;
  qvForm& asking = (form_of(own)->NeedAppearances ? own : other).GetForm();
  asking.SetChanged();
  return asking.PrepareSave();
}

namespace {

// A level of undo holds the name of its field too, and would bring back one that a join has
// changed.
class RenamedFields {
 public:
  explicit RenamedFields(qvReportDoc& document) : undo_(document.GetUndoManager()) {
    if (!undo_ || undo_->GetUndoLevels() + undo_->GetRedoLevels() == 0) return;
    using enum qvPDFDocument::FieldNames;
    const auto names = GetFieldNames(document);
    if (names != PrefixOwn && names != PrefixBoth && names != RenameOwn) return;
    for (const qvRef<qvObject>& field : document.GetForm().GetFormFields())
      before_.emplace_back(field, field->GetName());
  }

  void ForgetLevels() const {
    qvUndoManager::Lost lost;
    for (const auto& [object, name] : before_) {
      auto* const field = dynamic_cast<qvFieldEx*>(object.get());
      if (!field || field->GetName().IsEqual(name)) continue;
      lost.objects.insert(field);
      for (const qvRef<qvFieldWidget>& widget : field->GetWidgets())
        lost.objects.insert(widget.get());
    }
    if (!lost.objects.empty()) undo_->Forget(std::move(lost));
  }

 private:
  qvUndoManager* undo_;
  std::vector<std::pair<qvRef<qvObject>, qvString>> before_;
};

// Fields call functions that the scripts of their document define when it is opened.
class JoinedScripts {
 public:
  explicit JoinedScripts(qvReportDoc& document) : document_(document) {
    ForEach([&](qvPDFActionJavascript& script) { known_.insert(script.GetScript().ToUTF8()); });
  }

  void RunNewOnes() {
    std::vector<qvRef<qvPDFActionJavascript>> scripts;
    ForEach([&](qvPDFActionJavascript& script) {
      if (!known_.contains(script.GetScript().ToUTF8())) scripts.emplace_back(&script);
    });
    const qvUnaskedChanges unasked(document_);
    for (const qvRef<qvPDFActionJavascript>& script : scripts) {
      qvAction::CreateFromPDFAction(script.get(), &document_)
          ->Run(&document_, "Document Names JavaScript");
    }
  }

 private:
  // Each once: many names may lead to one.
  template <class Visit>
  void ForEach(const Visit& visit) {
    qvPDFNamesDict* const names = document_.Pdf().GetCatalog().Names.Get();
    if (!names || !names->JavaScript.Get()) return;
    std::unordered_set<const qvPDFCoreObject*> visited;
    for (const qvPDFTree::Key& key : names->GetJavaScript().GetKeys()) {
      const qvRef<qvPDFCoreObject> object = names->GetJavaScript().Load(key);
      auto* const script = dynamic_cast<qvPDFActionJavascript*>(object.get());
      if (script && visited.insert(script).second) visit(*script);
    }
  }

  qvReportDoc& document_;
  std::unordered_set<std::string> known_;
};

}  // namespace

// Null when the stream holds no document.
qvRef<qvReportDoc> qvReportDoc::OpenBeside(std::shared_ptr<qvIOBasic> stream,
                                           qvDesignReading design) {
  auto other = qvMakeRef<qvReportDoc>(classes_);
  other->SetServices(GetServices());
  if (qvReadFile(*other, std::move(stream), {}, design) != PDFOpenResult::Opened) return nullptr;
  if (other->Pdf().AreAttachmentsLocked() || !qvPermits(*other, qvRight::Copy)) return nullptr;
  // A picture came as objects.
  for (const qvRef<qvReportPage>& page : other->GetKnownPages()) {
    if (!page->CommitContent()) return nullptr;
    page->ForgetObjects();
  }
  return other;
}

void qvReportDoc::Joined(const std::string& log) {
  KeepSetting(u"Log", qvString::FromUTF8(log));
  // Pages that were made for the other document become this one's.
  for (const qvRef<qvReportPage>& page : GetKnownPages())
    page->SetDocument(this);
  qvEditSteps(*this).NumberPages(0);
  ForgetStrands();
  if (layers_) layers_->Read();
}

bool qvReportDoc::AppendOpened(const qvRef<qvReportDoc>& other) {
  if (!other || other->Pdf().GetCatalog().FDF.Get()) return false;
  if (!PrepareSave() || !SettleAppearances(*this, *other)) return false;
  qvDocumentSaver(*this).PreparePages();
  const std::size_t first = GetPageCount();
  const RenamedFields renamed(*this);
  JoinedScripts scripts(*this);
  qvJoinedIds ids(*this);
  ids.Expect(*other, first);
  std::string log;
  if (!Pdf().AppendDocument(other->Pdf(), GetFieldNames(*this), &log)) return false;
  Joined(log);
  renamed.ForgetLevels();
  qvReadDesign(*this, other->File().design, first);
  ids.Translate();
  scripts.RunNewOnes();
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPageAdded);
  return true;
}

bool qvReportDoc::Append(qvReportDoc& other) {
  return other.GetPageCount() > 0 &&
         AppendOpened(OpenBeside(qvDocumentSaver(other).WriteCopy(), qvDesignReading::Wanted));
}

bool qvReportDoc::Append(std::shared_ptr<qvIOBasic> stream) {
  return AppendOpened(OpenBeside(std::move(stream), qvDesignReading::AsSet));
}

bool qvReportDoc::Merge(qvReportDoc& other, std::uint32_t options) {
  return other.GetPageCount() > 0 && Merge(qvDocumentSaver(other).WriteCopy(), options);
}

bool qvReportDoc::Merge(std::shared_ptr<qvIOBasic> stream, std::uint32_t options) {
  const qvRef<qvReportDoc> other = OpenBeside(std::move(stream), qvDesignReading::AsSet);
  if (!other) return false;
  if (const qvFDFDocument* const data = other->Pdf().GetCatalog().FDF.Get()) {
    GetForm().ImportFormData(*data);
    return true;
  }
  // Those that have no page to be drawn on go, and take their fields along.
  while (GetPageCount() > std::max<std::size_t>(other->GetPageCount(), 1))
    qvEditSteps(*this).RemovePage(GetPageCount() - 1);
  if (!PrepareSave() || !SettleAppearances(*this, *other)) return false;
  qvDocumentSaver(*this).PreparePages();
  // The pages of the other document take the place of these.
  const std::vector<qvRef<qvReportPage>> pages = GetKnownPages();
  if (!std::ranges::all_of(pages, &qvReportPage::CommitContent)) return false;
  for (const qvRef<qvReportPage>& page : pages) {
    page->ForgetObjects();
    page->SetNumber(no_page);
  }
  JoinedScripts scripts(*this);
  std::string log;
  if (!Pdf().MergeDocument(other->Pdf(), options, GetFieldNames(*this), &log)) return false;
  if (qvUndoManager* const undo = GetUndoManager()) undo->Clear();
  Joined(log);
  scripts.RunNewOnes();
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPageAdded);
  return true;
}
