#include "pdf/document/savepass.h"

#include <algorithm>

#include "core/dates.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption.h"
#include "pdf/document/pagelist.h"
#include "pdf/document/privatedata.h"
#include "pdf/document/xrefsection.h"
#include "pdf/syntax/source.h"

namespace {

constexpr std::size_t pages_per_node = 250;

// Where the class knows the key as a date, its member holds it.
void SetDate(qvPDFCoreObject& object, std::string_view name, std::int64_t moment) {
  const DictionaryEntries* key = object.GetKeyRow(object.FindKey(name));
  if (key && key->type == KeyType::Date)
    key->Member<std::int64_t>(object) = moment;
  else
    object.Set(name, qvVariant::ByteString(qvFormatPDFDate(moment)));
}

bool HasDate(qvPDFCoreObject& object, std::string_view name) {
  const DictionaryEntries* key = object.GetKeyRow(object.FindKey(name));
  if (key && key->type == KeyType::Date && key->Member<std::int64_t>(object) != 0) return true;
  return object.GetKeyState(name) || !object.Get(name).IsEmpty();
}

}  // namespace

qvPDFSavePass::qvPDFSavePass(qvPDFDocument& document, StreamWrapper& stream, XrefMode mode,
                             std::shared_ptr<IqvPDFCipher> cipher)
    : document_(document), target_(stream, mode), cipher_(std::move(cipher)) {}

PDFSaveError qvPDFSavePass::Run() {
  PrepareInfo();
  ChoosePages();
  if (!PreparePages()) return PDFSaveError::CannotRead;
  NumberPages();
  target_.GetMainStream().WriteString(GetHeader());
  const bool is_written = WriteEncryption() && WriteCatalog() && WritePages() && WriteInfo() &&
                          WritePrivateData() && WriteEnd();
  left_out_.reset();
  if (target_.GetMainStream().Failed()) return PDFSaveError::CannotWrite;
  // What is missing there may have been taken for the end of a damaged file.
  for (const auto& source : document_.GetSources()) {
    if (source->GetMainStream().Failed()) return PDFSaveError::CannotRead;
  }
  if (target_.GetMode() == XrefMode::Table && target_.GetPos() > qvLongestClassicFile)
    return PDFSaveError::TooLong;
  return is_written ? PDFSaveError::None : PDFSaveError::CannotRead;
}

// ---- Pages -----------------------------------------------------------------------------

void qvPDFSavePass::ChoosePages() {
  qvPDFPageList& list = document_.GetPageList();
  // From here on the list stays as it is.
  if (list.LookThrough("VP") && document_.GetVersion() < "1.7") document_.SetVersion("1.7");
  for (const qvPDFSaveSettings::Copy& copy : document_.GetSaveSettings().copies)
    pages_.push_back(list.Find(copy.original.get()));
  if (!pages_.empty()) return;
  using enum qvPDFDocument::PageChoice;
  const auto add = [&](std::size_t index) {
    if (index >= list.GetCount()) return true;
    const qvPDFDocument::PageChoice choice = document_.ChoosePage(index);
    if (choice == Save) pages_.push_back(index);
    return choice != Stop;
  };
  const std::vector<std::uint32_t>& selection = document_.GetSaveSettings().pages;
  for (const std::uint32_t number : selection) {
    if (number > 0 && !add(number - 1)) return;
  }
  if (!selection.empty()) return;
  for (std::size_t index = 0; index < list.GetCount(); ++index) {
    if (!add(index)) return;
  }
}

bool qvPDFSavePass::PreparePages() {
  const auto& copies = document_.GetSaveSettings().copies;
  if (!copies.empty())
    return std::ranges::all_of(copies,
                               [](const auto& copy) { return copy.page->PrepareContent(); });
  return std::ranges::all_of(
      pages_, [&](std::size_t index) { return document_.GetPageList().PrepareContent(index); });
}

// Links, fields and structure refer to pages, so these have their numbers before anything is
// written. What referred to a node of an old tree finds the new root.
void qvPDFSavePass::NumberPages() {
  qvPDFPageList& list = document_.GetPageList();
  const auto count = static_cast<std::uint32_t>(pages_.size());
  const std::uint32_t nodes =
      std::max<std::uint32_t>(1, (count + pages_per_node - 1) / pages_per_node);
  first_node_ = target_.GetCurrentXrefID() + 1;
  first_page_ = first_node_ + nodes;
  target_.SetCurrentXrefID(first_page_ + count - 1);

  const qvPDFSaveSettings& settings = document_.GetSaveSettings();
  if (count < list.GetCount() || !settings.pages.empty() || !settings.copies.empty())
    LeaveOutOtherPages();
  // Of a page that is saved twice, references mean the first copy.
  for (std::size_t place = pages_.size(); place-- > 0;) {
    if (pages_[place] != list.none) list.SetNumber(pages_[place], target_, PageNumber(place));
  }

  for (const qvPDFPageList::Node& node : list.GetNodes()) {
    if (node.number) target_.SetNumber(*node.source, node.number, first_node_);
  }
  // The catalog may have a root that no page was found under, or none.
  qvVariant& root = document_.GetCatalog().Pages;
  qvPDFSource* const source = document_.GetCatalog().GetSource();
  if (root.IsReference() && source)
    return target_.SetNumber(*source, root.GetNumber(), first_node_);
  if (!root.GetObject()) root = qvVariant::Object(qvMakeRef<qvPDFCoreObject>());
  target_.SetNumber(*root.GetObject(), first_node_);
}

// Pages that are written get their own numbers afterwards.
void qvPDFSavePass::LeaveOutOtherPages() {
  qvPDFPageList& list = document_.GetPageList();
  const auto& copies = document_.GetSaveSettings().copies;
  std::vector<qvPDFPage*> written;
  for (std::size_t place = 0; place < pages_.size(); ++place)
    written.push_back(copies.empty() ? list.Get(pages_[place]) : copies[place].page.get());
  left_out_.emplace(document_, written);

  missing_page_ = target_.AddObject();
  for (std::size_t index = 0; index < list.GetCount(); ++index)
    list.SetNumber(index, target_, missing_page_);
  for (const qvRef<qvPDFAnnot>& object : left_out_->GetObjects())
    target_.SetNumber(*object, missing_page_);
}

std::vector<std::uint32_t> qvPDFSavePass::GetPageNumbers() const {
  std::vector<std::uint32_t> numbers;
  for (std::size_t place = 0; place < pages_.size(); ++place)
    numbers.push_back(PageNumber(place));
  return numbers;
}

bool qvPDFSavePass::WritePages() {
  qvPDFPageList& list = document_.GetPageList();
  for (std::size_t place = 0; place < pages_.size(); ++place) {
    const auto node = first_node_ + static_cast<std::uint32_t>(place / pages_per_node);
    const auto& copies = document_.GetSaveSettings().copies;
    const bool is_written = copies.empty()
                                ? list.Write(pages_[place], target_, PageNumber(place), node)
                                : copies[place].page->Write(target_, PageNumber(place), node);
    if (!is_written || !target_.WritePending()) return false;
  }
  if (missing_page_) {
    // In a stream of objects, some readers take it for one that is lost.
    target_.BeginObject(missing_page_).WriteString("null");
    target_.EndObject();
  }
  return !target_.Failed();
}

// Each node has its pages and, as its last kid, the node that goes on.
void qvPDFSavePass::WritePageTree() {
  const std::int32_t rotation = document_.GetPageFormat().Rotation;
  std::uint32_t node = first_node_;
  std::size_t place = 0;
  do {
    const std::size_t end = std::min(place + pages_per_node, pages_.size());
    std::string text = "<<\n/Type /Pages\n/Count " + std::to_string(pages_.size() - place) + "\n";
    if (rotation != 0) text += "/Rotate " + std::to_string(rotation) + "\n";
    if (node != first_node_) text += "/Parent " + std::to_string(node - 1) + " 0 R\n";
    text += "/Kids [";
    for (; place < end; ++place)
      text += std::to_string(PageNumber(place)) + " 0 R ";
    if (place < pages_.size()) text += std::to_string(node + 1) + " 0 R";
    text += "]\n>>";
    target_.BeginObject(node++, false).WriteString(text);
    target_.EndObject();
  } while (place < pages_.size());
}

// ---- The document's own objects --------------------------------------------------------

// The second line says to those who copy files that these are no text.
std::string qvPDFSavePass::GetHeader() const {
  return "%PDF-" + document_.GetVersion() + "\r\n%\xFF\xFF\xFF\xFF\r\n";
}

// Everything behind this object is encrypted.
bool qvPDFSavePass::WriteEncryption() {
  if (!cipher_) return true;
  section_.encrypt = target_.AddObject();
  const bool is_written =
      document_.GetEncryption()->WriteContent(target_.BeginObject(section_.encrypt));
  target_.EndObject();
  target_.SetCipher(cipher_);
  return is_written;
}

bool qvPDFSavePass::WriteCatalog() {
  qvPDFCatalog& catalog = document_.GetCatalog();
  if (!target_.WriteObject(catalog)) return false;
  section_.root = target_.GetNumber(catalog);
  return true;
}

// Metadata that vouches for a standard says the same as the dates: where it stays, they do.
void qvPDFSavePass::PrepareInfo() {
  const qvPDFSaveSettings& settings = document_.GetSaveSettings();
  const bool is_kept = settings.conformance == PDFConformance::External;
  if (is_kept && qvReadClaim(document_.GetCatalog()).part != 0) return;
  const std::int64_t now = document_.GetSaveTime();
  qvPDFCoreObject& info = document_.GetInfo();
  SetDate(info, "ModDate", now);
  if (!HasDate(info, "CreationDate")) SetDate(info, "CreationDate", now);
  qvPrepareMetadata(document_, settings.conformance, settings.claim);
}

bool qvPDFSavePass::WriteInfo() {
  section_.info = target_.GetNumber(document_.GetInfo());
  return target_.WritePending();
}

// ---- The end of the file ---------------------------------------------------------------

bool qvPDFSavePass::WritePrivateData() {
  const std::optional<qvPDFPrivateData> data = document_.MakePrivateData();
  if (!data) return true;
  section_.private_data = target_.AddObject();
  return qvWritePrivateData(*data, target_, section_.private_data);
}

bool qvPDFSavePass::WriteEnd() {
  WritePageTree();
  section_.id[0] = document_.GetFileIdentifier(0);
  section_.id[1] = document_.GetFileIdentifier(1);
  return target_.saveContainerObjects() && qvWriteXrefSection(target_, section_);
}
