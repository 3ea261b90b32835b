/*
 * Shows the files embedded in a PDF as objects whose attributes hosts read and set. List makes an
 * object for each entry and Bind copies the file's descriptions into its members. Setting an
 * attribute changes the member first; OnAttributeChanged then writes it to the PDF, saves the file
 * to a path or reads a new one in. A locked document refuses removal, description and saving to a
 * named file. Remove leaves an undo step that can put the file back and take it out again.
 */
#include "report/document/files/attachment.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "pdf/document/catalog.h"
#include "pdf/document/joining/new_name.h"
#include "pdf/document/metadata/removed_attachment.h"
#include "pdf/document/tree.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/objects/pdf_object_rows.h"

namespace {

// The numbers of the rows that OnAttributeChanged, KeepsValue or Describe tell apart. Name and
// FileSize are read-only and stand in the table with plain 1 and 7.
enum AttachmentRow : std::uint16_t {
  FileName = 2,
  SaveToFile = 3,
  ReadFrom = 4,
  Description = 5,
  MimeType = 6,
  SaveToFolder = 8,
  Relationship = 9
};

std::filesystem::path PathOf(const qvString& text) {
  return std::filesystem::path(text.ToUTF8());
}

// A file that was taken out.
class AttachmentRemoval : public qvUndoManager::qvStackItem {
 public:
  AttachmentRemoval(qvReportDoc& document, const qvString& name, qvRemovedAttachment removed)
      : document_(&document), name_(name), removed_(std::move(removed)) {}

  // Undo and redo take turns: the step is made after the removal, so the first call puts the file
  // back, the second removes it and keeps it anew, and so on.
  void Replay() override {
    if (!document_) return;
    if (std::exchange(is_removed_, !is_removed_))
      removed_.PutBack(document_->Pdf());
    else
      removed_ = qvRemovedAttachment(document_->Pdf(), name_);
    document_->ObjectChanged(*document_.get());
  }
  bool Forget(qvUndoManager::Lost&) override { return false; }

 private:
  // Weak, so a step doesn't keep its document alive; once that is gone, Replay does nothing.
  qvWeak<qvReportDoc> document_;
  qvString name_;
  qvRemovedAttachment removed_;
  bool is_removed_ = true;
};

}  // namespace

qvReportAttachment::qvReportAttachment(qvReportDoc* document)
    : qvPDFObject(qvObjectTypeAttachment, document) {
  SetPage(0);
}

qvReportAttachment::~qvReportAttachment() = default;

// The objects are made anew at each call, so two lists hold different objects for the same file.
// Compare therefore goes by names.
AttributeValue::Objects qvReportAttachment::List(qvReportDoc& document) {
  AttributeValue::Objects attachments;
  if (!document.HasPdf()) return attachments;
  qvPDFNamesDict* const names = document.Pdf().GetCatalog().Names.Get();
  if (!names || !names->EmbeddedFiles.Get()) return attachments;
  qvPDFTree& files = names->GetEmbeddedFiles();
  std::vector<qvPDFTree::Key> keys;  // loading a file changes its entry
  for (const auto& [key, value] : files.GetEntries())
    keys.push_back(key);
  qvTakenNames taken;
  for (const qvPDFTree::Key& key : keys) {
    const qvRef<qvPDFCoreObject> object = files.Load(key);
    auto attachment = qvMakeRef<qvReportAttachment>(&document);
    attachment->SetName(qvString::FromPDFText(taken.TakeFile(key.name)));
    // An entry that isn't a file specification gives null here. It is still listed, by its name
    // and without a file.
    attachment->Bind(
        qvRef<qvPDFFileSpecification>(dynamic_cast<qvPDFFileSpecification*>(object.get())));
    attachments.emplace_back(std::move(attachment));
  }
  return attachments;
}

// An attachment that never had a file isn't gone; it may still be waiting for one.
bool qvReportAttachment::IsGone() const {
  return file_ && GetDocument() && !GetDocument()->Pdf().FindEmbeddedFile(GetName());
}

bool qvReportAttachment::Remove(qvUndoManager* undo) {
  qvReportDoc* const document = GetDocument();
  if (!document || document->Pdf().AreAttachmentsLocked()) return false;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Taking the file out and keeping it for undo is one step. An empty result means that there was
  // nothing to remove, so neither an undo step nor a change is reported.
  qvRemovedAttachment removed(document->Pdf(), GetName());
  if (!removed) return false;
  if (undo) undo->Record<AttachmentRemoval>(*document, GetName(), std::move(removed));
  document->ObjectChanged(*document);
  return true;
}

qvReportAttachment::Choice qvReportAttachment::Compare(qvReportDoc& document,
                                                       const AttributeValue::Objects& chosen) {
  // Names are collected in a set, so choosing a file twice counts once. A null entry, another type
  // or another document ends the comparison at once, with nothing listed as missing.
  std::set<std::string> names;
  for (const qvRef<qvObject>& one : chosen) {
    if (!one || one->GetType() != qvObjectTypeAttachment || one->GetDocument() != &document)
      return {.has_others = true};
    names.insert(one->GetName().ToUTF8());
  }
  Choice choice;
  for (const qvRef<qvObject>& one : List(document)) {
    // Each match is struck off, and what remains is unknown to the document. With files a and b
    // and the choice b and c, a is missing and c is left over, so has_others is true.
    if (names.erase(one->GetName().ToUTF8()) == 0) choice.missing.push_back(one);
  }
  choice.has_others = !names.empty();
  return choice;
}

// SaveToFile and SaveToFolder share the member save_path_; only the number of the row tells
// OnAttributeChanged which was meant.
const AttributeTable& qvReportAttachment::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using This = qvReportAttachment;
  constexpr auto text = AttributeType::QVString;
  constexpr std::uint32_t not_saved = AttributeIsNotSaved;
  constexpr std::uint32_t fixed = AttributeIsNotSaved | AttributeIsReadOnly;
  constexpr std::uint32_t reads = AttributeIsNotSaved | AttributeKeepsUnmodified;
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::ObjectTypeOf(qvObjectTypeAttachment),
      {.Id = 1, .Category = '*', .Name = u"Name", .Type = AttributeType::String, .Options = fixed, .Access = Rows::Name.Access},
      {.Id = FileName, .Category = '*', .Name = u"FileName", .Type = text, .Options = not_saved, .HelpString = u"Its name in the document", .Access = qvAccessMember<&This::file_name_>()},
      {.Id = SaveToFile, .Category = '*', .Name = u"SaveToFile", .Type = text, .Options = reads | AttributeIsHidden, .HelpString = u"Set to the path of a file or a folder, it is written there", .Access = qvAccessMember<&This::save_path_>()},
      {.Id = ReadFrom, .Category = '*', .Name = u"ReadFromFile", .Type = text, .Options = not_saved, .HelpString = u"Set to the path of a file, it takes that in", .Access = qvAccessMember<&This::read_path_>()},
      {.Id = Description, .Category = '*', .Name = u"Description", .Type = text, .Options = not_saved, .HelpString = u"What it is, for readers", .Access = qvAccessMember<&This::description_>()},
      {.Id = MimeType, .Category = '*', .Name = u"Type", .Type = AttributeType::NarrowString, .Options = not_saved, .HelpString = u"Such as text/xml", .Access = qvAccessMember<&This::mime_type_>()},
      {.Id = 7, .Category = '*', .Name = u"FileSize", .Type = AttributeType::Int32, .Options = fixed, .Access = qvAccess<This>([](const This& attachment) { return attachment.GetFileSize(); })},
      {.Id = SaveToFolder, .Category = '*', .Name = u"SaveToFolder", .Type = text, .Options = reads, .HelpString = u"Set to a folder, it is written there by its name", .Access = qvAccessMember<&This::save_path_>()},
      {.Id = Relationship, .Category = '*', .Name = u"Relationship", .Type = text, .Options = not_saved, .HelpString = u"To the document: Source, Data, Alternative, Supplement or Unspecified", .Access = qvAccessMember<&This::relationship_>()}};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// Null drops the file but leaves the descriptions as they were. With a file, all of them are
// overwritten, so values to be kept must be written to it beforehand.
void qvReportAttachment::Bind(qvRef<qvPDFFileSpecification> file) {
  file_ = std::move(file);
  if (!file_) return;
  file_name_ = file_->GetFileName();
  description_ = file_->Desc;
  relationship_ = qvString::FromBytes(std::string_view(file_->AFRelationship));
  const qvPDFEmbeddedFile* const data = file_->GetEmbeddedFile();
  mime_type_ = data ? qvString::FromBytes(std::string_view(data->Subtype)) : qvString();
}

// Counted when somebody asks: what a file says about its size need not be true.
std::int32_t qvReportAttachment::GetFileSize() const {
  qvPDFEmbeddedFile* const file = file_ ? file_->GetEmbeddedFile() : nullptr;
  const bool is_locked = GetDocument() && GetDocument()->Pdf().AreAttachmentsLocked();
  const auto data = file && !is_locked ? file->GetBody().GetData() : std::nullopt;
  // Locked, missing or unreadable data counts as 0, and sizes beyond 32 bits stop at the limit:
  // 3000000000 bytes show as 2147483647.
  return data ? static_cast<std::int32_t>(std::min<std::size_t>(data->size(), INT32_MAX)) : 0;
}

// Files are read and written each time that somebody names one.
bool qvReportAttachment::KeepsValue(const Attribute& row, const AttributeValue& value) {
  const bool acts = row.Id == SaveToFile || row.Id == SaveToFolder || row.Id == ReadFrom;
  // A path that is set again must not pass for unchanged, or a second save to the same place would
  // be skipped. An empty path starts nothing and is compared as usual.
  return (!acts || value.ToString().IsEmpty()) && qvPDFObject::KeepsValue(row, value);
}

// The members hold the new value by now. An empty path succeeds without doing anything, so hosts
// can clear these attributes.
HRESULT qvReportAttachment::OnAttributeChanged(const Attribute& attribute) {
  switch (attribute.Id) {
    case SaveToFile:
      return save_path_.IsEmpty() || SaveAs(PathOf(save_path_)) ? S_OK : E_FAIL;
    case SaveToFolder:
      return save_path_.IsEmpty() || SaveTo(PathOf(save_path_)) ? S_OK : E_FAIL;
    case ReadFrom:
      return read_path_.IsEmpty() ? S_OK : ReadFromFile();
    case FileName:
    case Description:
    case MimeType:
    case Relationship:
      return Describe(attribute.Id);
    default:
      return qvPDFObject::OnAttributeChanged(attribute);
  }
}

bool qvReportAttachment::SaveTo(const std::filesystem::path& folder) {
  return GetDocument() && GetDocument()->Pdf().ExtractAttachment(GetName(), folder);
}

// Hosts may also name a folder here.
bool qvReportAttachment::SaveAs(const std::filesystem::path& path) {
  std::error_code ignored;
  // "out/" has no file name and goes to SaveTo, as does an existing folder. The overload with an
  // error code doesn't throw; a path that doesn't exist yet is taken for a file.
  if (!path.has_filename() || std::filesystem::is_directory(path, ignored)) return SaveTo(path);
  return file_ && GetDocument() && !GetDocument()->Pdf().AreAttachmentsLocked() &&
         file_->SaveEmbeddedFile(path);
}

// Until there is one, the attributes wait for it.
HRESULT qvReportAttachment::Describe(std::uint16_t row) {
  // The value stays in its member, and ReadFromFile hands it over once a file is read.
  if (!file_) return S_OK;
  if (GetDocument() && GetDocument()->Pdf().AreAttachmentsLocked()) return E_ACCESSDENIED;
  qvPDFEmbeddedFile* const data = file_->GetEmbeddedFile();
  if (row == FileName) file_->SetFileName(file_name_);
  if (row == Description) file_->Desc = description_;
  if (row == MimeType && data) data->Subtype = std::string_view(mime_type_.ToUTF8());
  if (row == Relationship) SetRelationship();
  return S_OK;
}

// As a name, which hosts may write with its slash: "/Data".
void qvReportAttachment::SetRelationship() {
  if (relationship_.GetAt(0) == u'/') relationship_ = relationship_.Mid(1);
  file_->AFRelationship = std::string_view(relationship_.ToUTF8());
}

// The former file stays when the new one can't be read.
HRESULT qvReportAttachment::ReadFromFile() {
  // AddEmbeddedFile gets the name, description, file name and type that were set so far, but not
  // the relationship.
  qvReportDoc* const document = GetDocument();
  if (!document) return E_FAIL;
  qvRef<qvPDFFileSpecification> file = document->Pdf().AddEmbeddedFile(
      GetName(), PathOf(read_path_), description_, file_name_, mime_type_.ToUTF8());
  if (!file) return E_FAIL;
  file_ = file;
  // Has to come before Bind, which reads the relationship back from the file and would otherwise
  // replace the one that the host has set. It writes to file_, so that must be the new file
  // already.
  SetRelationship();
  Bind(std::move(file));
  return S_OK;
}
