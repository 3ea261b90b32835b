/*
 * Holds the state of one PDF document and passes the work on to the parts that do it. ClearContent
 * defines the empty state, for the constructor as well as for later use, so a new member with
 * content of its own belongs there too. Calls about pages go to the page list. Names of resources
 * are looked up on the current page first, then in the document's own map, which AddPageResource
 * fills. The information dictionary and the lists for hosts are made when first asked for.
 */
#include "pdf/document/document.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/core_document.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/files_of_pages.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/metadata/saved_info.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "platform/system/settings.h"

// What it may hold beside its pictures; these are checked one by one.
static Limits::Settings ReadLimits() {
  constexpr int usual = 1024;
  const int mebibytes = qvGetSetting("Limits", "MemoryLimit", usual);
  Limits::Settings limits;
  // Zero and negative settings fall back to the usual 1024, which is 1073741824 bytes. The cast
  // comes before the shift, as 2048 << 20 no longer fits an int.
  limits.memory = static_cast<std::uint64_t>(mebibytes > 0 ? mebibytes : usual) << 20;
  return limits;
}

qvPDFDocument::qvPDFDocument(const qvPDFClassTable& classes)
    : IqvPDFOwner(classes), pages_(std::make_unique<qvPDFPageList>(*this)) {
  // Runs this class's version even when a subclass is being made, since the subclass doesn't exist
  // yet. It needs the page list, which the initializer above has made.
  ClearContent();
}

qvPDFDocument::~qvPDFDocument() {
  // Whatever goes now must not ask a document that is half gone.
  ForgetMe();
}

void qvPDFDocument::ClearContent() {
  // Read anew each time, so a changed setting counts from the next clearing on.
  GetLimits().Set(ReadLimits());
  pages_->RemoveAll();
  current_page_ = 0;
  resources_.RemoveAll();
  added_resources_ = {};
  core_document_.reset();
  info_.reset();
  encryption_.reset();
  // A fresh catalog rather than null: GetCatalog hands out a reference without checking.
  catalog_ = qvMakeRef<qvPDFCatalog>();
  trailer_.RemoveAll();
  sources_.clear();
  kept_.Clear();
  save_settings_ = qvPDFSaveSettings();
  signatures_.clear();
  received_.reset();
  received_page_ = 0;
  page_format_ = qvPageFormat();
  version_ = "1.4";
  warning_level_ = 0;
  MakeFileIdentifier();
}

void qvPDFDocument::MakeFileIdentifier() {
  std::uint8_t identifier[16];
  qvRandomBytes(identifier);
  // The length is given because random bytes may contain a zero, which would otherwise end the
  // text.
  const std::string_view bytes(reinterpret_cast<const char*>(identifier), sizeof identifier);
  // A new document has the same identifier twice.
  SetFileIdentifier(bytes, bytes);
}

void qvPDFDocument::SetFileIdentifier(std::string_view first, std::string_view second) {
  constexpr std::size_t longest = 64;
  // Counted in bytes; of 100 bytes the first 64 stay.
  identifier_[0] = first.substr(0, longest);
  identifier_[1] = second.substr(0, longest);
}

// An object of its own, whoever else the file leads to it: some have one object for this dictionary
// and the form.
qvPDFCoreObject& qvPDFDocument::GetInfo() {
  // One that its file has failed to give is asked for again.
  const bool is_complete = info_ && (info_->GetSource() || CountLostReads() == 0);
  if (is_complete) return *info_;
  if (!info_)
    info_ = GetClassTable().Create(GetClassTable().Knows("DocInfo") ? "DocInfo" : "PDFCoreObject");
  // Reads into the object that is there already, so references from earlier calls stay good when a
  // failed read is repeated.
  qvReadSavedInfo(*this, *info_);
  return *info_;
}

qvPDFCoreDocument& qvPDFDocument::GetCoreDocument() {
  if (!core_document_) core_document_ = qvMakeRef<qvPDFCoreDocument>();
  // Every call refills the same object, so whoever kept a reference from an earlier call sees its
  // lists change.
  core_document_->RebuildLists(*this);
  return *core_document_;
}

// ---- Pages -----------------------------------------------------------------------------

qvRef<qvPDFPage> qvPDFDocument::CreatePage() {
  return qvMakeRef<qvPDFPage>(*this);
}

std::size_t qvPDFDocument::GetPageCount() const {
  return pages_->GetCount();
}

qvPDFPage* qvPDFDocument::GetPagePtr(std::size_t index) {
  return pages_->Get(index);
}

std::size_t qvPDFDocument::GetPageIndex(const qvPDFPage* page) const {
  return pages_->Find(page);
}

std::size_t qvPDFDocument::GetPageIndexByObjectNumber(const qvPDFSource& source,
                                                      std::uint32_t number) const {
  return pages_->Find(&source, number);
}

// Takes the three forms in which a page can be named: a reference to its object, a number that
// counts places in the file, or the object itself. An object that is no page gives null.
qvPDFPage* qvPDFDocument::FindPage(qvPDFSource* source, const qvVariant& value) {
  if (value.IsReference() && source)
    return GetPagePtr(GetPageIndexByObjectNumber(*source, value.GetNumber()));
  if (value.IsNumber()) return GetPagePtr(pages_->FindByPlaceInFile(source, value.ToInteger64(-1)));
  return dynamic_cast<qvPDFPage*>(value.GetObject());
}

void qvPDFDocument::SetPageCount(std::size_t count) {
  // From 5 pages to 3, this removes two from index 3 on. Growing goes through the virtual
  // CreatePage, so that a subclass gets pages of its own kind.
  if (count < GetPageCount()) pages_->Remove(count, GetPageCount() - count);
  while (GetPageCount() < count)
    pages_->Insert(GetPageCount(), CreatePage());
}

void qvPDFDocument::InsertPage(std::size_t index, qvRef<qvPDFPage> page) {
  // The page may have been made for another document and has to know its new one before it enters
  // the list.
  page->SetDocument(this);
  pages_->Insert(index, std::move(page));
}

void qvPDFDocument::RemovePage(std::size_t index) {
  // Has to happen before the removal, while the index still leads to the page.
  qvNoteFilesOfLostPage(*this, index);
  pages_->Remove(index);
}

void qvPDFDocument::MovePage(std::size_t from, std::size_t to) {
  pages_->Move(from, to);
}

bool qvPDFDocument::SetCurrentPageIndex(std::size_t index) {
  if (index >= GetPageCount()) return false;
  current_page_ = index;
  return true;
}

// This is the width of the whole displayed page; the height below goes through GetPageDimensions
// and heeds the crop box.
std::int32_t qvPDFDocument::GetCurrentPageWidth() {
  const qvPDFPage* page = GetCurrentPage();
  return page ? page->GetPageFormat().GetDisplayedWidth() : 0;
}

std::int32_t qvPDFDocument::GetCurrentPageHeight() {
  return GetPageDimensions(current_page_).height;
}

// With a crop box, each length is the sum of the two edges, counted from the media box.
qvPDFDocument::PageDimensions qvPDFDocument::GetPageDimensions(std::size_t index) {
  const qvPDFPage* page = GetPagePtr(index);
  if (!page) return {};
  const qvPageFormat& format = page->GetPageFormat();
  PageDimensions size{format.GetDisplayedWidth(), format.GetDisplayedLength(),
                      format.Rotation * 10};
  if (const auto& crop = format.CropBox) {
    // With the origin at 100 and crop edges at 300 and 1100, the width is 300 + 1100 - 200 = 1200,
    // that is 200 + 1000 counted from the media box.
    size.width = crop->left + crop->right - 2 * format.Origin.x;
    size.height = crop->bottom + crop->top - 2 * format.Origin.y;
    // The crop box lies on the unturned page, while the displayed sizes above are turned already;
    // so only these two are swapped.
    if (format.IsQuarterTurn()) std::swap(size.width, size.height);
  }
  return size;
}

// ---- Resources -------------------------------------------------------------------------

qvPDFResource* qvPDFDocument::FindResource(std::string_view name, ResourceType type,
                                           bool only_page) {
  qvPDFPage* const page = GetCurrentPage();
  if (page) {
    if (qvPDFResource* resource = page->GetResourceMap().Lookup(name, type)) return resource;
  }
  return only_page ? nullptr : resources_.Lookup(name, type);
}

qvRef<qvPDFCoreObject> qvPDFDocument::FindNamedObject(std::string_view category,
                                                      std::string_view name) {
  // What the name stands for may be a name again, and in the end the first one.
  const Limits::Level level(GetLimits());
  // Nested too deeply: null ends a chain of names that leads back to itself.
  if (!level) return {};
  if (category == "Destination") return qvFindDestination(*this, name);
  ResourceType type{};
  if (!qvFindResourceType(category, type)) return {};
  return qvRef<qvPDFCoreObject>(FindResource(name, type));
}

std::uint32_t qvPDFDocument::CountLostReads() const {
  std::uint32_t count = 0;
  for (const auto& source : sources_)
    count += source->GetMainStream().CountLostReads();
  return count;
}

// The name by which a page knows the very object; empty when it doesn't.
static std::string FindNameOf(const qvPDFResource& resource, const qvResourceMap& names) {
  const ResourceType type = resource.GetResourceType();
  // The resource's own name is tried first, but the page may use it for something else, so the
  // objects themselves are compared and not just the names.
  if (names.Lookup(resource.GetId(), type) == &resource) return std::string(resource.GetId());
  for (const auto& [key, link] : names.GetLinks()) {
    if (key.type != type) continue;
    const qvVariant& value = link.GetValue();
    const qvPDFObjBase* const object = value.IsReference() && link.GetSource()
                                           ? link.GetSource()->GetObject(value.GetNumber())
                                           : value.GetObject();
    if (object == &resource) return key.name;
  }
  return {};
}

qvRef<qvPDFResource> qvPDFDocument::AddPageResource(qvRef<qvPDFResource> resource,
                                                    std::string& name) {
  qvPDFPage* const page = GetCurrentPage();
  if (!page) throw qvResultException(E_UNEXPECTED);
  const ResourceType type = resource->GetResourceType();
  qvResourceMap& names = page->GetResourceMap();
  // Each category has its own list and its own counter.
  AddedResources& added = added_resources_[static_cast<std::size_t>(type)];
  name.clear();

  // What the page has keeps its name.
  if (resource->GetSource()) name = FindNameOf(*resource, names);
  if (!name.empty()) return resource;
  // An equal resource from an earlier call takes the place of the given one, so the document keeps
  // one of them. Callers must go on with the returned object.
  const auto known = std::find_if(added.list.begin(), added.list.end(), [&](const auto& other) {
    return other == resource || other->IsSameResource(*resource);
  });
  const bool is_added = known != added.list.end();
  if (is_added) {
    resource = *known;
    name = FindNameOf(*resource, names);
    if (!name.empty()) return resource;
  }

  // The page may know something else by the name that the resource has.
  name = is_added ? resource->GetId() : std::string_view();
  // With the prefix F and a last number of 3 this tries F4, then F5 if the page knows F4 already.
  // The counter belongs to the document and goes on rising across pages.
  while (name.empty() || names.Knows(name, type))
    name = std::string(resource->GetKeyPrefix()) + std::to_string(++added.last_number);
  // One that was added before keeps its own name in the document, even if this page has to call it
  // by another.
  if (!is_added) {
    resource->SetId(name);
    resources_.SetAt(name, resource);
    added.list.push_back(resource);
  }
  names.SetAt(name, resource);
  return resource;
}

std::vector<qvRef<qvPDFResource>> qvPDFDocument::CollectResources() {
  std::vector<qvRef<qvPDFResource>> resources;
  std::unordered_set<const qvPDFResource*> known;
  for (std::size_t i = 0; i < GetPageCount(); ++i) {
    for (const auto& [key, link] : GetPagePtr(i)->GetResourceMap().GetLinks()) {
      qvPDFResource* const resource = link.Get();
      // Pages often share a resource; the address decides, and the first page that calls it sets
      // its place in the order. Links that lead to nothing are skipped.
      if (resource && known.insert(resource).second)
        resources.push_back(qvRef<qvPDFResource>(resource));
    }
  }
  return resources;
}
