#include "pdf/document/saving/save_pass.h"

#include <algorithm>

#include "core/streams/kept_stream.h"
#include "core/text/dates.h"
#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/navigation/page_labels.h"
#include "pdf/document/navigation/places_on_pages.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/saving/lost_layers.h"
#include "pdf/document/saving/lost_structure.h"
#include "pdf/document/saving/second_copies.h"
#include "pdf/document/saving/xref_section.h"
#include "pdf/document/structure/structure.h"
#include "pdf/document/structure/tag_order.h"
#include "pdf/syntax/reading/source.h"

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

// From here on the list of pages stays as it is. The file says at least the version that knows what
// is in it.
void LookThroughPages(qvPDFDocument& document) {
  const auto need = [&](std::string_view version) {
    if (document.GetSavedVersion() < version) document.GetSaveSettings().version = version;
  };
  const auto& written = static_cast<qvPDFCatalog&>(document.GetCatalog().GetAlternate());
  if (!written.OCProperties.IsEmpty()) need("1.5");
  if (document.GetPageList().LookThrough("VP")) need("1.7");
}

// An annotation belongs to one page. Fields are the same ones on both, so that they can still be
// filled there.
qvPDFPage::AnnotCopies CopyWrittenAnnots(qvPDFPage& page, qvPDFPage& copy) {
  qvPDFPage::AnnotCopies copies = copy.CopyAnnots(
      page, [](const qvPDFAnnot& annotation) { return annotation.Subtype != "Widget"; });
  qvVariant written = page.ListWrittenAnnots();
  for (qvVariant& entry : *written.GetArray()) {
    const qvRef<qvPDFAnnot> annotation(qvLoadAnnot(entry, page.GetSource()));
    if (!annotation) continue;
    const auto [known, is_new] = copies.try_emplace(annotation.get(), annotation);
    // Links of objects are made for this save.
    if (is_new && annotation->Subtype == "Link")
      known->second = qvCopyAnnot(*annotation, page.GetDocument()->GetClassTable());
    if (known->second) entry = qvVariant::Object(known->second);
  }
  copy.Remove("Annots");
  if (!written.GetArray()->IsEmpty()) copy.Set("Annots", std::move(written));
  return copies;
}

}  // namespace

qvPDFClaim qvFindSavedClaim(qvPDFDocument& document) {
  const qvPDFSaveSettings& settings = document.GetSaveSettings();
  const bool is_kept = settings.conformance == PDFConformance::External;
  return is_kept ? qvReadClaim(document.GetCatalog()) : settings.claim;
}

qvPDFSavePass::qvPDFSavePass(qvPDFDocument& document, StreamWrapper& stream, XrefMode mode,
                             std::shared_ptr<IqvPDFCipher> cipher)
    : document_(document), target_(stream, mode), cipher_(std::move(cipher)) {
  if (document.GetSaveSettings().shares_equal_resources) target_.ShareEqualResources();
  node_numbers_.push_back(target_.AddObject());
}

PDFSaveError qvPDFSavePass::Run() {
  PrepareInfo();
  LookThroughPages(document_);
  ChoosePages();
  ReferToMovedPages();
  if (!PreparePages()) return PDFSaveError::CannotRead;
  while (page_numbers_.size() < pages_.size())
    AddPlace();
  CopyRepeatedPages();
  LeadToPages();
  qvPDFAlternates added;
  SettleTags(added);
  const auto& catalog = static_cast<qvPDFCatalog&>(document_.GetCatalog().GetAlternate());
  // Which layers a part of the document has is known when its pages are written.
  const auto write_body = [&] {
    return !lost_places_->IsEmpty() && catalog.PageMode == "UseOC"
               ? WritePages() && WriteCatalog() && target_.WritePending()
               : WriteCatalog() && WritePages();
  };
  return Judge(WriteBeginning() && write_body() && WriteEnd());
}

PDFSaveError qvPDFSavePass::Begin() {
  LookThroughPages(document_);
  // Whatever a content refers to must not bring pages along.
  LeaveOutAllPages();
  LeadToNewTree();
  target_.HoldBackFonts(true);
  return Judge(WriteBeginning());
}

// Annotations lead to pages and fields, of which nobody knows yet whether they will be in the file.
PDFSaveError qvPDFSavePass::AddPage(qvPDFPage& copy, bool has_annotations,
                                    std::shared_ptr<qvCopiedTags> tags) {
  const auto annotations = qvMakeRef<qvPDFCoreObject>();
  copy.Remove("Annots");
  if (has_annotations) {
    target_.SetNumber(*annotations, annotation_numbers_.emplace_back(target_.AddObject()));
    copy.Set("Annots", qvVariant::Object(annotations));
  }
  if (tags) repeated_tags_.emplace(page_numbers_.size(), std::move(tags));
  const std::uint32_t number = AddPlace();
  return Judge(copy.Write(target_, number, node_numbers_.back()) && target_.WritePending());
}

PDFSaveError qvPDFSavePass::End() {
  PrepareInfo();
  LookThroughPages(document_);
  if (document_.GetSavedVersion() > version_)
    NeedOwnCatalog().Version = std::string_view(document_.GetSavedVersion());
  for (const qvPDFSaveSettings::Copy& copy : document_.GetSaveSettings().copies)
    pages_.push_back(copy.original ? document_.GetPageIndex(copy.original.get())
                                   : document_.no_page);
  ReferToMovedPages();
  LeadToPages();
  qvPDFAlternates added;
  SettleTags(added);
  target_.HoldBackFonts(false);
  return Judge(WriteCatalog() && WriteAnnotationsOfCopies() && WriteEnd());
}

PDFSaveError qvPDFSavePass::Judge(bool is_written) {
  left_out_.reset();
  if (target_.GetMainStream().Failed()) return PDFSaveError::CannotWrite;
  // What is missing there may have been taken for the end of a damaged file.
  for (const auto& source : document_.GetSources()) {
    qvIOBasic& stream = source->GetMainStream().GetStream();
    if (stream.Failed() || qvKeptStream::IsOverwritten(stream)) return PDFSaveError::CannotRead;
  }
  if (target_.GetMode() == XrefMode::Table && target_.GetPos() > qvLongestClassicFile)
    return PDFSaveError::TooLong;
  return is_written ? PDFSaveError::None : PDFSaveError::CannotRead;
}

// ---- Pages -----------------------------------------------------------------------------

void qvPDFSavePass::ChoosePages() {
  qvPDFPageList& list = document_.GetPageList();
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
  qvPDFPageList& list = document_.GetPageList();
  if (!std::ranges::all_of(pages_, [&](std::size_t index) { return list.PrepareContent(index); }))
    return false;
  qvResourceList lost;
  for (const std::size_t index : pages_) {
    const qvPDFPage* const page = list.Peek(index);
    if (!page) continue;
    std::ranges::copy_if(page->GetLostResources(), std::back_inserter(lost), [](const auto& one) {
      return one->GetResourceType() == ResourceType::XObject;
    });
  }
  // Pages often share a list: what was deleted from one must not stay in the file by another.
  uncalled_ = qvFindUncalled(document_, pages_, lost);
  for (const qvRef<qvPDFResource>& resource : uncalled_)
    target_.LeaveOutOfLists(*resource);
  return true;
}

// The structure leads to the first of equal pages only, and an annotation belongs to one page. So
// the others are written as copies with tags and annotations of their own.
void qvPDFSavePass::CopyRepeatedPages() {
  std::unordered_set<std::size_t> known;
  for (std::size_t place = 0; place < pages_.size(); ++place) {
    if (known.insert(pages_[place]).second) continue;
    qvPDFPage& page = *document_.GetPagePtr(pages_[place]);
    const auto copy = qvMakeRef<qvPDFPage>(document_);
    copy->CopyFrom(page);
    if (qvPDFStructTreeRoot* const structure = document_.GetCatalog().StructTreeRoot.Get())
      structure->lost_tags.Copy(page, *copy);
    const auto tags = std::make_shared<qvCopiedTags>(page, *copy);
    const qvPDFPage::AnnotCopies annotations = CopyWrittenAnnots(page, *copy);
    tags->annotations.insert(annotations.begin(), annotations.end());
    repeated_tags_.emplace(place, tags);
  }
}

// For as long as `added` lives. What the file lacks has to be gone from the structure by then.
void qvPDFSavePass::AddRepeatedTags(qvPDFAlternates& added) {
  qvTagsBefore before;
  std::size_t next = 0;
  for (const auto& [place, tags] : repeated_tags_) {
    target_.SetNumber(tags->GetCopy(), page_numbers_[place]);
    for (std::size_t other = place; other-- > next;) {
      const qvPDFPage* const page = document_.GetPagePtr(pages_[other]);
      const std::int32_t key = page ? page->GetInteger("StructParents") : -1;
      if (key < 0) continue;
      before.key = key;
      break;
    }
    next = place + 1;
    added.PutBackLater(tags->Write(before));
  }
}

void qvPDFSavePass::SettleTags(qvPDFAlternates& added) {
  qvOrderTags(document_, pages_, added);
  AddRepeatedTags(added);
  if (qvPDFStructTreeRoot* const structure = document_.GetCatalog().StructTreeRoot.Get())
    qvLeaveOutLostTexts(*structure, added);
}

// For one more page; answers the number of its object.
std::uint32_t qvPDFSavePass::AddPlace() {
  if (page_numbers_.size() == node_numbers_.size() * pages_per_node)
    node_numbers_.push_back(target_.AddObject());
  return page_numbers_.emplace_back(target_.AddObject());
}

void qvPDFSavePass::ReferToMovedPages() {
  const qvPDFPageList& list = document_.GetPageList();
  std::size_t place = 0;
  const bool is_as_in_file =
      list.IsAsInFile() && pages_.size() == list.GetCount() &&
      std::ranges::all_of(pages_, [&](std::size_t i) { return i == place++; });
  if (is_as_in_file) return;
  const auto refer = [](qvPDFDestination& each) { each.ReferToPage(); };
  qvForEachPlace(document_, refer, qvPlaceLinks::CountingPages);
}

// Links, fields and structure refer to pages, so these have their numbers before any of them is
// written.
void qvPDFSavePass::LeadToPages() {
  qvPDFPageList& list = document_.GetPageList();
  const qvPDFSaveSettings& settings = document_.GetSaveSettings();
  if (pages_.size() < list.GetCount() || !settings.pages.empty() || !settings.copies.empty())
    LeaveOutOtherPages();
  // Of a page that is saved twice, references mean the first copy.
  for (std::size_t place = pages_.size(); place-- > 0;) {
    if (pages_[place] != list.none) list.SetNumber(pages_[place], target_, page_numbers_[place]);
  }
  LeadToNewTree();
  qvLeaveOutSecondCopies(document_, pages_, uncalled_);
  LeaveOutLostPlaces();
}

void qvPDFSavePass::LeaveOutLostPlaces() {
  lost_places_.emplace(document_, pages_, lost_names);
  if (lost_places_->IsEmpty()) return;
  lost_places_->LeaveOutNames();
  lost_names = lost_places_->GetLostNames();
  target_.LeaveOutKeys([this](std::string_view key, const qvVariant& value, qvPDFSource* source) {
    const auto is_here = [&](const auto& repeated) {
      return &repeated.second->GetCopy() == value.GetObject();
    };
    return lost_places_->IsLost(key, value, source) &&
           std::ranges::none_of(repeated_tags_, is_here);
  });
}

// What referred to a node of an old tree finds the new root.
void qvPDFSavePass::LeadToNewTree() {
  const std::uint32_t new_root = node_numbers_.front();
  for (const qvPDFPageList::Node& node : document_.GetPageList().GetNodes()) {
    if (node.number) target_.SetNumber(*node.source, node.number, new_root);
  }
  // The catalog may have a root that no page was found under, or none. A damaged one may name
  // itself there, and must keep its own number.
  qvPDFSource* const source = document_.GetCatalog().GetSource();
  const qvVariant& own_root = document_.GetCatalog().Pages;
  const bool is_itself =
      own_root.IsReference() && own_root.GetNumber() == document_.GetCatalog().GetSourceNumber();
  if (own_root.IsReference() && source && !is_itself)
    return target_.SetNumber(*source, own_root.GetNumber(), new_root);
  qvVariant& root = NeedOwnCatalog().Pages;
  if (is_itself || !root.GetObject()) root = qvVariant::Object(qvMakeRef<qvPDFCoreObject>());
  target_.SetNumber(*root.GetObject(), new_root);
}

void qvPDFSavePass::LeaveOutAllPages() {
  qvPDFPageList& list = document_.GetPageList();
  if (!missing_page_) missing_page_ = target_.AddObject();
  for (std::size_t index = 0; index < list.GetCount(); ++index)
    list.SetNumber(index, target_, missing_page_);
}

// Pages that are written get their own numbers afterwards.
void qvPDFSavePass::LeaveOutOtherPages() {
  const auto& copies = document_.GetSaveSettings().copies;
  std::vector<qvPDFPage*> written;
  for (std::size_t place = 0; place < pages_.size(); ++place) {
    qvPDFPage* const page =
        copies.empty() ? document_.GetPagePtr(pages_[place]) : copies[place].annotated.get();
    if (page) written.push_back(page);
  }
  left_out_.emplace(document_, written);
  LeaveOutAllPages();
  for (const qvRef<qvPDFAnnot>& object : left_out_->GetObjects())
    target_.SetNumber(*object, missing_page_);
}

bool qvPDFSavePass::WritePages() {
  for (std::size_t place = 0; place < pages_.size(); ++place) {
    const std::uint32_t number = page_numbers_[place];
    const std::uint32_t parent = node_numbers_[place / pages_per_node];
    const auto repeated = repeated_tags_.find(place);
    const bool is_written =
        repeated == repeated_tags_.end()
            ? document_.GetPageList().Write(pages_[place], target_, number, parent)
            : repeated->second->GetCopy().Write(target_, number, parent);
    if (!is_written || !target_.WritePending()) return false;
  }
  return true;
}

bool qvPDFSavePass::WriteAnnotationsOfCopies() {
  auto number = annotation_numbers_.begin();
  for (const qvPDFSaveSettings::Copy& copy : document_.GetSaveSettings().copies) {
    if (!copy.annotated) continue;
    target_.BeginObject(*number++, false).WriteValue(copy.annotated->ListWrittenAnnots());
    target_.EndObject();
  }
  return target_.WritePending();
}

// What the root of the document's own tree says beside its pages. Other keys may lead there for it.
qvDictionary qvPDFSavePass::GetOwnKeysOfRoot() const {
  qvPDFSource* const source = document_.GetSource();
  const std::uint32_t root = source ? document_.GetPageList().FindRoot(*source) : 0;
  const qvVariant value = root ? source->Resolve(qvVariant::Reference(root)) : qvVariant();
  qvDictionary keys = value.GetDictionary() ? *value.GetDictionary() : qvDictionary();
  // The pages have what they inherit.
  for (const char* const key :
       {"Type", "Count", "Kids", "Parent", "Rotate", "Resources", "MediaBox", "CropBox"})
    keys.Remove(key);
  return keys;
}

// Each node has its pages and, as its last kid, the node that goes on.
bool qvPDFSavePass::WritePageTree() {
  const qvDictionary own_keys = GetOwnKeysOfRoot();
  const std::int32_t rotation = document_.GetPageFormat().Rotation;
  const auto reference = [](std::uint32_t number) { return std::to_string(number) + " 0 R"; };
  std::size_t place = 0;
  for (std::size_t node = 0; node < node_numbers_.size(); ++node) {
    const std::size_t end = std::min(place + pages_per_node, pages_.size());
    std::string text = "<<\n/Type /Pages\n/Count " + std::to_string(pages_.size() - place) + "\n";
    if (rotation != 0) text += "/Rotate " + std::to_string(rotation) + "\n";
    if (node > 0) text += "/Parent " + reference(node_numbers_[node - 1]) + "\n";
    text += "/Kids [";
    for (; place < end; ++place)
      text += reference(page_numbers_[place]) + " ";
    if (place < pages_.size()) text += reference(node_numbers_[node + 1]);
    text += "]\n";
    StreamWrapper& stream = target_.BeginObject(node_numbers_[node], false);
    stream.WriteString(text);
    if (node == 0) stream.WriteKeys(own_keys, document_.GetSource());
    stream.WriteString(">>");
    target_.EndObject();
  }
  return target_.WritePending();
}

// ---- The document's own objects --------------------------------------------------------

// That of this file only.
qvPDFCatalog& qvPDFSavePass::NeedOwnCatalog() {
  return document_.GetSaveSettings().alternates.Of(document_.GetCatalog());
}

// The second line says to those who copy files that these are no text.
std::string qvPDFSavePass::GetHeader() const {
  return "%PDF-" + version_ + "\r\n%\xFF\xFF\xFF\xFF\r\n";
}

bool qvPDFSavePass::WriteBeginning() {
  version_ = document_.GetSavedVersion();
  target_.GetMainStream().WriteString(GetHeader());
  return WriteEncryption();
}

// The standard has the longest keys since version 2.0; before that, they are an extension.
void qvPDFSavePass::NameExtension() {
  constexpr int level = 8;
  if (document_.GetEncryption()->R < 6 || version_ >= "2.0") return;
  const qvPDFCatalog& own = document_.GetCatalog();
  const qvVariant known =
      own.GetSource() ? own.GetSource()->Resolve(own.Get("Extensions")) : own.Get("Extensions");
  qvDictionary extensions = known.GetDictionary() ? *known.GetDictionary() : qvDictionary();
  const qvVariant adbe =
      own.GetSource() ? own.GetSource()->Resolve(extensions["ADBE"]) : extensions["ADBE"];
  if (adbe.GetDictionary() && (*adbe.GetDictionary())["ExtensionLevel"].ToInteger() >= level)
    return;
  extensions.Set("ADBE", qvVariant::Dictionary({{"BaseVersion", qvVariant::Name("1.7")},
                                                {"ExtensionLevel", qvVariant::Integer(level)}}));
  NeedOwnCatalog().Set("Extensions", qvVariant::Dictionary(std::move(extensions)));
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
  if (qvFindSavedClaim(document_).part == 3) document_.AssociateAttachments();
  if (cipher_) NameExtension();
  DropModeWithoutLayers();
  if (!lost_places_->IsEmpty()) HoldBackLayers();
  if (const qvRef<qvPDFTree> labels = qvMakePageLabels(document_, pages_))
    NeedOwnCatalog().Set("PageLabels", qvVariant::Object(labels));
  const bool is_written = target_.WriteObject(catalog);
  section_.root = target_.GetNumber(catalog);
  return is_written;
}

// Readers would open the file with an empty list of them.
void qvPDFSavePass::DropModeWithoutLayers() {
  const auto& written = static_cast<qvPDFCatalog&>(document_.GetCatalog().GetAlternate());
  if (written.PageMode != "UseOC") return;
  const auto* const layers = written.OCProperties.Get();
  for (std::size_t i = 0; layers && i < layers->OCGs.GetCount(); ++i) {
    qvPDFOptionalContentGroup* const group = layers->OCGs.Get(i);
    if (group && (lost_places_->IsEmpty() || IsLayerOfFile(*group))) return;
  }
  NeedOwnCatalog().PageMode = {};
}

// One that was made since waits for its first content.
bool qvPDFSavePass::IsLayerOfFile(qvPDFOptionalContentGroup& group) {
  return !group.GetSource() || target_.HasNumber(group);
}

void qvPDFSavePass::HoldBackLayers() {
  const auto& written = static_cast<qvPDFCatalog&>(document_.GetCatalog().GetAlternate());
  qvPDFOptionalContentPropertiesDictionary* const layers = written.OCProperties.Get();
  if (!layers) return;
  // Another pass finds it in the catalog of this save, whole.
  all_layers_ = qvMakeRef<qvPDFOptionalContentPropertiesDictionary>();
  all_layers_->CopyFrom(*layers);
  NeedOwnCatalog().OCProperties.Set(all_layers_);
  layers_number_ = target_.AddObject();
  target_.SetNumber(*all_layers_, layers_number_);
}

bool qvPDFSavePass::WriteLayers() {
  if (!all_layers_) return true;
  const auto layers =
      qvKeepLayers(*all_layers_, [this](auto& group) { return IsLayerOfFile(group); });
  target_.SetNumber(*layers, layers_number_);
  return target_.WriteObject(*layers) && target_.WritePending();
}

// Metadata that vouches for a standard says the same as the dates: where it stays, they do.
void qvPDFSavePass::PrepareInfo() {
  const qvPDFSaveSettings& settings = document_.GetSaveSettings();
  const bool is_kept = settings.conformance == PDFConformance::External;
  // A new file that is to have no identifier is compared with its equals.
  const bool is_compared = !document_.GetSource() && document_.GetFileIdentifier(0).empty();
  if (!is_compared && (!is_kept || qvReadClaim(document_.GetCatalog()).part == 0)) {
    const std::int64_t now = document_.GetSaveTime();
    qvPDFCoreObject& info = document_.GetInfo();
    SetDate(info, "ModDate", now);
    // One that came without a date was made some time before.
    if (!document_.GetSource() && !HasDate(info, "CreationDate"))
      SetDate(info, "CreationDate", now);
  }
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
  if (missing_page_) {
    // In a stream of objects, some readers take it for one that is lost.
    target_.BeginObject(missing_page_).WriteString("null");
    target_.EndObject();
  }
  if (!WriteLayers() || !WriteInfo() || !WritePrivateData()) return false;
  if (!WritePageTree()) return false;
  section_.id[0] = document_.GetFileIdentifier(0);
  section_.id[1] = document_.GetFileIdentifier(1);
  return target_.saveContainerObjects() && qvWriteXrefSection(target_, section_);
}
