// The document's front door to saving, and what it is told for the next saves.
#include <algorithm>

#include "fonts/appearance_fonts.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/doc_info.h"
#include "report/document/actions/document_actions.h"
#include "report/document/hand_over.h"
#include "report/document/navigation/web_address.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/document/saving/save_job.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"

// Null when the information is of another kind; the callers then use a default or do nothing.
static qvPDFDocInfo* GetInfo(const qvReportDoc& document) {
  return dynamic_cast<qvPDFDocInfo*>(&document.Pdf().GetInfo());
}

// ---- Settings ----

bool qvReportDoc::Encrypt(std::string_view owner_password, std::string_view user_password,
                          std::uint32_t permissions, int key_length) {
  // A user without owner access can't replace the passwords. The settings are changed after the
  // encryption has been accepted, so a refusal leaves them as they were.
  if (!HasOwnerAccess()) return false;
  if (!Pdf().EncryptInit(owner_password, user_password, permissions, key_length)) return false;
  SetModified(true);
  KeepSetting(u"OwnerPassword", qvString::FromBytes(owner_password));
  KeepSetting(u"UserPassword", qvString::FromBytes(user_password));
  if (Pdf().GetEncryption()) qvStopSavingArchives(*this);
  return true;
}

bool qvReportDoc::HasOwnerAccess() const {
  // A document without encryption belongs to everyone. The order also keeps GetEncryption from
  // being used where there is none.
  return !Pdf().IsEncrypted() || Pdf().GetEncryption()->HasOwnerAccess();
}

bool qvReportDoc::EmbedFont(const qvString& name, FontEmbedding embedding) {
  const qvUnreadParts unread(*this);
  qvDocumentSaver(*this).PreparePages();  // texts ask for their fonts when they are drawn
  // With unread parts the font isn't embedded, and Refuse is called instead. Without a font list,
  // no fonts count as asked for.
  const bool is_done = !unread && Pdf().EmbedFont(name, embedding,
                                                  fonts_ ? fonts_->FindAskedFor(name.ToWide())
                                                         : std::vector<qvRef<qvPDFFont>>());
  if (unread) unread.Refuse();
  if (is_done) SetModified(true);
  return is_done;
}

int qvReportDoc::GetCopies() const {
  const qvPDFDocInfo* const info = GetInfo(*this);
  return info ? info->Copies : 1;
}

void qvReportDoc::SetCopies(int copies) {
  // Zero and negative numbers become 1.
  if (qvPDFDocInfo* const info = GetInfo(*this)) info->Copies = std::max(copies, 1);
}

// ---- Saving ----

bool qvReportDoc::PrepareSave() {
  // The form comes first because it can refuse; nothing else has been prepared then.
  if (form_ && !form_->PrepareSave()) return false;
  qvPrepareVisibilityGroups(*this);
  if (layers_) layers_->Write();
  PrepareBookmarks();
  // Pages that nobody has asked for would go back as they came.
  for (std::size_t i = 0; HasPageNumbers() && i < GetPageCount(); ++i)
    GetPage(i);
  if (actions_) actions_->PrepareSave();
  // A document that was read from a source keeps its own creator and producer.
  qvPDFDocInfo* const info = Pdf().GetSource() ? nullptr : GetInfo(*this);
  if (!info) return true;
  info->Creator = GetSetting(u"Creator").ToString();
  info->Producer = GetSetting(u"Producer").ToString();
  return true;
}

qvPDFSaveResult qvReportDoc::SaveFile(const std::filesystem::path& path) {
  // Runs inside Save, after the document is prepared, so the address is judged and the HTTP
  // options are read at that time.
  const auto write = [&] {
    if (!qvIsWebAddress(*this, path)) return Pdf().Save(path);
    const qvHttpOptions options = qvGetHttpOptions(*this);
    return Pdf().Post(path.native(), options.user, options.password);
  };
  return qvDocumentSaver(*this).Save(write);
}

qvPDFSaveResult qvReportDoc::SaveToStream(std::shared_ptr<qvIOBasic> stream) {
  // The stream can be captured by reference, because the step runs before Save returns.
  return qvDocumentSaver(*this).Save([&] { return Pdf().SaveToStream(stream); });
}

std::unique_ptr<qvSaveJob> qvReportDoc::StartSave(std::shared_ptr<qvIOBasic> stream) {
  // Without a stream there is no job, so the caller has to check for null.
  return stream ? std::make_unique<qvSaveJob>(*this, std::move(stream)) : nullptr;
}
