// How a document is saved: its attributes become the settings of the PDF part, which writes it.
#include <algorithm>
#include <numeric>

#include "fonts/appearance_fonts.h"
#include "pdf/document/conformance/conformance.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/doc_info.h"
#include "pdf/document/saving/saver.h"
#include "report/document/files/document_file.h"
#include "report/document/saving/save_job.h"
#include "report/document/navigation/web_address.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/pages/report_page.h"
#include "report/signing/document_signatures.h"

using enum Varkel::Folvane::IqvFileSaveOption;

namespace {

qvPDFDocInfo* GetInfo(const qvReportDoc& document) {
  return dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
}

qvPDFSaveSettings MakeSettings(qvReportDoc& document) {
  const auto number = [&](std::u16string_view name) {
    return document.GetSetting(name).ToInteger();
  };
  qvPDFSaveSettings settings;
  settings.xref = static_cast<XrefMode>(std::clamp(number(u"SaveCompressedPDF"), 0, 2));
  // Who asks for an old version has a reader that knows no streams of objects.
  if (document.FindSetting(u"PdfVersion") && document.Pdf().GetVersion() < "1.5")
    settings.xref = XrefMode::Table;
  settings.linearized = number(u"Linearized") != 0;
  settings.shares_equal_resources = number(u"SaveDuplicateResources") == 0;
  settings.compresses_content = number(u"PageContentCompression") != 0;
  settings.extra_metadata = document.GetSetting(u"ExtraXMPMetadata").ToString().ToUTF8();
  if (document.FindSetting(u"Metadata")) {
    settings.conformance = static_cast<PDFConformance>(std::clamp(number(u"Metadata"), 0, 6));
  } else if (!settings.extra_metadata.empty()) {
    settings.conformance = PDFConformance::XMP;
  }
  settings.claim.part = number(u"PDFALevel");
  if (const int letter = number(u"PDFAConformance"))
    settings.claim.level.assign(1, static_cast<char>(letter));
  return settings;
}

}  // namespace

// ---- Settings ----

bool qvReportDoc::Encrypt(std::string_view owner_password, std::string_view user_password,
                          std::uint32_t permissions, int key_length) {
  if (!HasOwnerAccess()) return false;
  if (!Pdf().EncryptInit(owner_password, user_password, permissions, key_length)) return false;
  has_changes_ = true;
  KeepSetting(u"OwnerPassword", qvString::FromBytes(owner_password));
  KeepSetting(u"UserPassword", qvString::FromBytes(user_password));
  return true;
}

bool qvReportDoc::HasOwnerAccess() const {
  return !Pdf().IsEncrypted() || Pdf().GetEncryption()->HasOwnerAccess();
}

bool qvReportDoc::EmbedFont(const qvString& name, FontEmbedding embedding) {
  PreparePages();  // texts ask for their fonts when they are drawn
  has_changes_ = true;
  return Pdf().EmbedFont(
      name, embedding,
      fonts_ ? fonts_->FindAskedFor(name.ToWide()) : std::vector<qvRef<qvPDFFont>>());
}

int qvReportDoc::GetCopies() const {
  const qvPDFDocInfo* const info = GetInfo(*this);
  return info ? info->Copies : 1;
}

void qvReportDoc::SetCopies(int copies) {
  if (qvPDFDocInfo* const info = GetInfo(*this)) info->Copies = std::max(copies, 1);
}

// ---- The steps of a save ----

// What the strands hold goes into the PDF part.
bool qvReportDoc::PrepareSave() {
  if (form_ && !form_->PrepareSave()) return false;
  if (layers_) layers_->Write();
  PrepareBookmarks();
  // Pages that nobody has asked for would go back as they came.
  for (std::size_t i = 0; HasPageNumbers() && i < GetPageCount(); ++i)
    GetPage(i);
  PrepareActions();
  qvPDFDocInfo* const info = Pdf().GetSource() ? nullptr : GetInfo(*this);
  if (!info) return true;
  info->Creator = GetSetting(u"Creator").ToString();
  info->Producer = GetSetting(u"Producer").ToString();
  return true;
}

void qvReportDoc::PreparePages() {
  for (const qvRef<qvReportPage>& page : GetKnownPages())
    page->Pdf()->PrepareContent();
}

qvPDFSaveResult qvReportDoc::ApplySaveOptions() {
  qvPDFSaveSettings& settings = Pdf().GetSaveSettings();
  std::string log;
  bool is_done = true;
  const auto option = Varkel::Folvane::IqvFileSaveOption{GetSetting(u"FileSaveOption").ToInteger()};
  File().saves_design = option == qvFileSaveAll || option == qvFileSaveDesign;
  switch (option) {
    case qvFileSavePDFA:
    case qvFileSavePDFA_7: {
      PreparePages();  // for their fonts
      for (const qvRef<qvPDFFont>& font : CollectFonts()) {
        if (font->TakesText()) font->EmbedSubstitute();
      }
      const std::uint32_t options = (HasOwnerAccess() ? ConvertAnyway : 0u) |
                                    (option == qvFileSavePDFA_7 ? ConvertToNewerForm : 0u);
      // Fonts that were embedded before count as an error there, and are all right here.
      is_done = (Pdf().ConvertToPdfA(options, log) & ~ConvertFontFailed) == 0 &&
                std::ranges::all_of(qvCollectFonts(Pdf()),
                                    [](const auto& font) { return font->IsEmbedded(); });
      break;
    }
    case qvFileSavePDF14:
      Pdf().ConvertToPdf14(log);
      break;
    case qvFileSavePDFUA:
      settings.conformance = PDFConformance::PDFUA;
      break;
    default:
      break;
  }
  if (!log.empty()) KeepSetting(u"Log", qvString::FromUTF8(log));
  return {is_done ? PDFSaveError::None : PDFSaveError::NotConverted};
}

// The host hears of each page before a byte is written, and may leave it out or end there.
qvPDFSaveResult qvReportDoc::ChoosePages() {
  auto wanted = GetSetting(u"PageSequence").Take<AttributeValue::Integers>();
  const bool wants_all = wanted.empty();
  if (wants_all) {
    wanted.resize(GetPageCount());
    std::iota(wanted.begin(), wanted.end(), 1);
  }
  std::vector<std::uint32_t> chosen;
  for (std::size_t done = 0; done < wanted.size(); ++done) {
    if (!container_->Fire_ProcessingProgress(nullptr, std::ssize(wanted), std::int64_t(done) + 1))
      return {PDFSaveError::Cancelled};
    const std::int32_t number = wanted[done];
    if (number < 1 || static_cast<std::size_t>(number) > GetPageCount()) continue;
    const int answer = container_->Fire_SavePage(number);
    if (answer < 0) break;
    if (answer > 0) chosen.push_back(static_cast<std::uint32_t>(number));
  }
  const bool goes_on = container_->Fire_ProcessingProgress(nullptr, -1, 0);
  if (!goes_on || chosen.empty()) return {PDFSaveError::Cancelled};
  if (!wants_all || chosen.size() < wanted.size()) Pdf().GetSaveSettings().pages = chosen;
  return {};
}

template <class Choose, class Write>
qvPDFSaveResult qvReportDoc::SaveWith(const Choose& choose, const Write& write) {
  const qvRef<qvReportDoc> alive(this);
  DisactivateAllObjects();
  FireDocumentEvent(qvDocumentEvent::WillSave);
  Pdf().GetSaveSettings() = MakeSettings(*this);
  qvPDFSaveResult result = choose();
  if (result && !GetSignatures().BeginSave(Pdf().GetSaveSettings()))
    result = {PDFSaveError::NotSigned};
  if (result && !Pdf().GetSaveSettings().finished_file)
    result = PrepareSave() ? ApplySaveOptions() : qvPDFSaveResult{PDFSaveError::CannotWrite};
  if (result) result = write();
  GetSignatures().EndSave(Pdf().GetSaveSettings(), bool(result));
  Pdf().GetSaveSettings() = {};
  if (!result) return result;
  SetModified(false);
  FireDocumentEvent(qvDocumentEvent::DidSave);
  return result;
}

// ---- Where to ----

qvPDFSaveResult qvReportDoc::SaveFile(const std::filesystem::path& path) {
  const auto write = [&] {
    if (!qvIsWebAddress(*this, path)) return Pdf().Save(path);
    const qvHttpOptions options = qvGetHttpOptions(*this);
    return Pdf().Post(path.native(), options.user, options.password);
  };
  return SaveWith([&] { return ChoosePages(); }, write);
}

qvPDFSaveResult qvReportDoc::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  return SaveWith([&] { return ChoosePages(); }, [&] { return Pdf().SaveToStream(stream); });
}

// ---- Page by page ----

std::unique_ptr<qvSaveJob> qvReportDoc::StartSave(std::shared_ptr<qvIOBasic> stream) {
  return stream ? std::make_unique<qvSaveJob>(*this, std::move(stream)) : nullptr;
}

qvSaveJob::qvSaveJob(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream)
    : document_(&document),
      document_id_(document.GetDocumentId()),
      stream_(std::move(stream)),
      lock_(document) {}

qvSaveJob::~qvSaveJob() = default;

// What a standard asks of the whole file is settled before its first byte.
qvPDFSaveResult qvSaveJob::Begin(qvReportDoc& document) {
  qvPDFSaveResult result = document.ApplySaveOptions();
  if (!result) return result;
  saver_ = std::make_unique<qvPDFSaver>(document.Pdf(), stream_);
  return saver_->Begin(document.GetSignatures().TakePartInSave());
}

bool qvSaveJob::SavePage(int number) {
  const qvRef<qvReportDoc> document(document_.get());
  if (!document || !stream_ || !result_ || number < 1 || document->GetDocumentId() != document_id_)
    return false;
  if (document->GetContainer()->Fire_SavePage(number) < 1) return false;
  const qvRef<qvReportPage> page(document->GetPage(static_cast<std::size_t>(number) - 1));
  if (!page || !document->PrepareSave()) return false;
  document->Pdf().GetSaveSettings() = MakeSettings(*document);
  if (!saver_) result_ = Begin(*document);
  const qvRef<qvPDFPage> copy = result_ ? page->MakeSnapshot() : nullptr;
  if (copy) result_ = Write(*document, *page->Pdf(), *copy);
  document->Pdf().GetSaveSettings() = {};
  return copy && result_;
}

qvPDFSaveResult qvSaveJob::Write(qvReportDoc& document, qvPDFPage& original, qvPDFPage& copy) {
  Page& page = pages_.emplace_back(Page{{}, nullptr, document.GetChangeCount()});
  // A page that is gone may have had the same address.
  std::size_t& first = first_copies_.try_emplace(&original, pages_.size() - 1).first->second;
  if (!pages_[first].original) {
    first = pages_.size() - 1;
    page.original = qvWeak<qvPDFPage>(&original);
    if (const std::int32_t key = original.GetInteger("StructParents"); key >= 0)
      copy.Set("StructParents", qvVariant::Integer(key));
  }
  if (copy.GetAnnotCount() > 0 || original.GetAnnotCount() > 0) {
    page.annotated = qvMakeRef<qvPDFPage>(document.Pdf());
    page.annotated->Set("Annots", copy.Get("Annots"));
  }
  return saver_->AddPage(copy, page.annotated != nullptr);
}

// Where nothing has changed since, a page gets its own annotations: its fields can still be filled.
std::vector<qvPDFSaveSettings::Copy> qvSaveJob::TakePages(qvReportDoc& document) {
  std::vector<qvPDFSaveSettings::Copy> copies;
  for (Page& page : std::exchange(pages_, {})) {
    qvPDFPage* const original = page.original.get();
    qvReportPage* const unchanged = original && page.changes == document.GetChangeCount()
                                        ? document.GetPage(document.Pdf().GetPageIndex(original))
                                        : nullptr;
    if (unchanged && page.annotated) page.annotated = unchanged->MakeTwin();
    copies.push_back({qvRef<qvPDFPage>(original), std::move(page.annotated), unchanged != nullptr});
  }
  return copies;
}

qvPDFSaveResult qvSaveJob::EndSave() {
  const std::unique_ptr<qvPDFSaver> saver = std::move(saver_);
  qvReportDoc* const document = document_.get();
  if (!std::exchange(stream_, nullptr)) return {PDFSaveError::Cancelled};
  if (!result_) return result_;
  if (pages_.empty()) return {PDFSaveError::Cancelled};
  const auto choose = [&]() -> qvPDFSaveResult {
    if (document->GetDocumentId() != document_id_) return {PDFSaveError::CannotRead};
    document->Pdf().GetSaveSettings().copies = TakePages(*document);
    return {};
  };
  if (!document) return {PDFSaveError::CannotRead};
  return document->SaveWith(choose, [&] { return saver->End(); });
}
