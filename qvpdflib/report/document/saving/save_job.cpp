/*
 * Writes a file from pages that the host hands over one by one. The first SavePage that gets far
 * enough makes the settings and begins the file; each page then goes out as a snapshot, while its
 * annotations and tags wait in `pages_`. EndSave turns that list into the copies of the save
 * settings and has the saver write the rest. A failure in `result_` or a stream that was given up
 * ends all further work.
 */
#include "report/document/saving/save_job.h"

#include <set>
#include <unordered_set>
#include <utility>

#include "pdf/document/catalog.h"
#include "pdf/document/saving/saver.h"
#include "pdf/document/structure/copied_tags.h"
#include "pdf/document/structure/structure.h"
#include "report/document/hand_over.h"
#include "report/document/saving/document_saver.h"
#include "report/document/saving/stand_in_tags.h"
#include "report/pages/report_page.h"
#include "report/signing/document_signatures.h"

qvSaveJob::qvSaveJob(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream)
    : document_(&document),
      document_id_(document.GetDocumentId()),
      stream_(std::move(stream)),
      lock_(document) {}

// Stands here because the header only declares qvPDFSaver, and a unique_ptr needs the whole type
// to delete it.
qvSaveJob::~qvSaveJob() = default;

// Of the standards for archives, only the third part has attachments.
static bool ForbidsAttachments(const qvPDFSaveSettings& settings) {
  return (settings.conformance == PDFConformance::PDFA ||
          settings.conformance == PDFConformance::PDFA_7) &&
         settings.claim.part != 3;
}

// What a standard asks of the whole file is settled before its first byte.
qvPDFSaveResult qvSaveJob::Begin(qvReportDoc& document) {
  qvPDFSaveResult result = qvDocumentSaver(document).ApplySaveOptions();
  if (!result) return result;
  // The saver is made after the options are applied, so that it begins the file with the settings
  // they leave.
  saver_ = std::make_unique<qvPDFSaver>(document.Pdf(), stream_);
  result = saver_->Begin(document.GetSignatures().TakePartInSave());
  // The fonts and the document's own objects follow with the end, as they are then.
  document.Pdf().GetSaveSettings().alternates = {};
  return result;
}

bool qvSaveJob::SavePage(int number) {
  const qvRef<qvReportDoc> document(document_.get());
  // Asked again after the event, since scripts may have removed pages or loaded other content
  // meanwhile.
  const auto is_there = [&] {
    return document && stream_ && result_ && document->GetDocumentId() == document_id_ &&
           number >= 1 && static_cast<std::size_t>(number) <= document->GetPageCount();
  };
  if (!is_there()) return false;
  // The event goes out once, even if this first call fails further down.
  const bool is_first = !std::exchange(is_announced_, true);
  const qvHandOver hand_over(*document,
                             is_first ? std::optional(qvDocumentEvent::WillSave) : std::nullopt);
  // A page that the host holds back leaves `result_` alone, so the next one can still be saved.
  if (!is_there() || document->GetContainer()->Fire_SavePage(number) < 1) return false;
  const qvRef<qvReportPage> page(document->GetPage(static_cast<std::size_t>(number) - 1));
  if (!page || !document->PrepareSave()) return false;
  // Made after the event, so that what a script has set there still counts, and kept for all later
  // pages.
  if (!saver_) request_ = qvDocumentSaver(*document).MakeSettings();
  // Begin and the saver read the settings of the document, so the request has to lie there before
  // either runs.
  const qvLaidRequest laid(*document, request_);
  if (!saver_) result_ = Begin(*document);
  const qvRef<qvPDFPage> copy = result_ ? page->MakeSnapshot() : nullptr;
  if (copy && ForbidsAttachments(document->Pdf().GetSaveSettings())) copy->Remove("AF");
  if (copy) result_ = Write(*page, *copy);
  return copy && result_;
}

qvPDFSaveResult qvSaveJob::Write(qvReportPage& original, qvPDFPage& copy) {
  // The annotations are taken from the original, at the same moment as the content of the
  // snapshot.
  Page& page = pages_.emplace_back(Page{{}, qvFrozenAnnotations(original)});
  qvPDFPage& pdf = *original.Pdf();
  qvPDFStructTreeRoot* const structure = pdf.GetDocument()->GetCatalog().StructTreeRoot.Get();
  const qvLostTags* const lost = structure ? structure->lost_tags.Find(&pdf) : nullptr;
  if (lost) page.lost_tags = *lost;
  // A page that is gone may have had the same address.
  std::size_t& first = first_copies_.try_emplace(&pdf, pages_.size() - 1).first->second;
  if (!pages_[first].original) {
    first = pages_.size() - 1;
    page.original = qvWeak<qvPDFPage>(&pdf);
    // The first copy keeps the key of the page, under which the structure finds its content.
    if (const std::int32_t key = pdf.GetInteger("StructParents"); key >= 0)
      copy.Set("StructParents", qvVariant::Integer(key));
  } else if (structure) {
    // Further copies need keys of their own, or two pages would lead to the same tags.
    page.tags = std::make_shared<qvCopiedTags>(pdf, copy);
    page.tags->ReserveKeys();
  }
  const qvPDFSaveResult result = saver_->AddPage(copy, !page.annotations.IsEmpty(), page.tags);
  // Its content is in the file; the tags need only know which page they are on.
  if (page.tags) copy.CopyFrom(*qvMakeRef<qvPDFPage>(*pdf.GetDocument()));
  return result;
}

// What a further copy of a page has in place of those annotations that the structure names when the
// first one is in the file.
static qvCopiedTags::Annotations FollowFirstCopy(const qvLinkStandIns& first,
                                                 const qvLinkStandIns& further) {
  // If the first copy shows S1 for the link L and this one S2, the result leads from S1 to S2. If
  // the first copy kept L itself, it leads from L to S2.
  qvCopiedTags::Annotations copies;
  for (const auto& [original, stand_ins] : further) {
    const auto known = first.find(original);
    const qvPDFAnnot* const named = known == first.end() ? original : known->second.front().get();
    for (const qvRef<qvPDFAnnot>& stand_in : stand_ins)
      copies.emplace(named, stand_in);
  }
  return copies;
}

std::vector<qvPDFSaveSettings::Copy> qvSaveJob::TakePages(qvReportDoc& document) {
  std::vector<qvPDFSaveSettings::Copy> copies;
  std::unordered_set<const qvPDFAnnot*> written;
  qvLinkStandIns stand_ins;  // in the first copies
  std::set<std::string> pictures;
  qvPDFStructTreeRoot* const structure = document.Pdf().GetCatalog().StructTreeRoot.Get();
  for (const Page& page : std::exchange(pages_, {})) {
    qvPDFPage* const original = page.original.get();
    qvReportPage* const present =
        original ? document.GetPage(document.Pdf().GetPageIndex(original)) : nullptr;
    if (const qvPDFPage* const tagged = page.tags ? &page.tags->GetCopy() : original;
        structure && tagged)
      structure->lost_tags.SetPrepared(*tagged, page.lost_tags);
    qvFrozenAnnotations::Thawed annotations = page.annotations.Thaw(present);
    pictures.insert(annotations.pictures.begin(), annotations.pictures.end());
    if (page.tags)
      page.tags->annotations = FollowFirstCopy(stand_ins, annotations.stand_ins);
    else
      stand_ins.merge(annotations.stand_ins);
    // Tells qvTagStandIns which annotations reach the file, so that the tags of the rest can be
    // led elsewhere.
    for (std::size_t i = 0; annotations.page && i < annotations.page->GetAnnotCount(); ++i)
      written.insert(annotations.page->GetAnnot(i));
    copies.push_back({qvRef<qvPDFPage>(original), std::move(annotations.page),
                      present && annotations.is_unchanged});
  }
  qvTagStandIns(document, stand_ins, &written);
  std::string names;
  for (const std::string& name : pictures)
    names.append(names.empty() ? "" : ", ").append(name);
  if (!names.empty()) {
    qvAddToLog(document,
               "Info: Fields that lie on a page that was saved twice, or in several places and "
               "changed after one of them was saved, are pictures there: " +
                   names + "\r\n");
  }
  return copies;
}

qvPDFSaveResult qvSaveJob::EndSave() {
  // Taken out of the job first, so the saver goes away on every return below.
  const std::unique_ptr<qvPDFSaver> saver = std::move(saver_);
  qvReportDoc* const document = document_.get();
  // A second call finds no stream and is cancelled.
  if (!std::exchange(stream_, nullptr)) return {PDFSaveError::Cancelled};
  if (!result_) return result_;
  if (pages_.empty()) return {PDFSaveError::Cancelled};
  const auto choose = [&]() -> qvPDFSaveResult {
    if (document->GetDocumentId() != document_id_) return {PDFSaveError::CannotRead};
    qvAddToLog(*document, std::exchange(request_.log, {}));
    document->Pdf().GetSaveSettings().copies = TakePages(*document);
    return {};
  };
  if (!document) return {PDFSaveError::CannotRead};
  // The event is left out because the first page has already announced the save. A page in the
  // list also means that the saver exists, as Write runs after Begin.
  return qvDocumentSaver(*document).SaveWith(choose, [&] { return saver->End(); }, {});
}
