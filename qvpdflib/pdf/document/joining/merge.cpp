/*
 * Makes one document out of two, by putting the other's pages behind the own ones or by drawing
 * the own ones on them. Both ways join the catalogs while the two documents still have their
 * pages, then move pages and sources, and empty the other at the end. AppendDocument keeps the own
 * catalog. MergeDocument works the other way round: it joins into the other's catalog and then
 * takes that over with its info, trailer and pages.
 */
#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/fdf.h"
#include "pdf/document/joining/catalog_join.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/metadata/doc_info.h"
#include "pdf/document/metadata/files_of_pages.h"
#include "pdf/document/metadata/metadata.h"
#include "pdf/document/metadata/print_sequence.h"
#include "pdf/document/navigation/places_on_pages.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/pages/page_overlay.h"
#include "pdf/syntax/reading/source.h"

namespace {

// How often, and on which sides of the paper, the pages are printed. What differs is said at the
// pages themselves.
void KeepPrintSettings(qvPDFDocument& own, qvPDFDocument& other) {
  auto* const own_info = dynamic_cast<qvPDFDocInfo*>(&own.GetInfo());
  auto* const other_info = dynamic_cast<qvPDFDocInfo*>(&other.GetInfo());
  if (!own_info || !other_info) return;
  const auto set = [](qvPDFDocument& document, const char* name, std::int32_t value) {
    for (std::size_t i = 0; i < document.GetPageCount(); ++i)
      document.GetPagePtr(i)->Set(name, qvVariant::Integer(value));
  };
  // With 2 and 3 copies, the pages of each document get their own number and the document's
  // becomes 1. This relies on the pages not having moved yet.
  if (own_info->Copies != other_info->Copies) {
    set(own, "Copies", own_info->Copies);
    set(other, "Copies", other_info->Copies);
    own_info->Copies = 1;
  }
  if (own_info->Duplex != other_info->Duplex) set(other, "Duplex", other_info->Duplex);
  const std::vector<std::int32_t> added = qvGetPrintSequence(other);
  if (added.empty()) return;
  std::vector<std::int32_t> sequence = qvGetPrintSequence(own);
  sequence.insert(sequence.end(), added.begin(), added.end());
  qvSetPrintSequence(own, sequence);
  qvSetPrintSequence(other, {});
}

// The document as a whole keeps a standard only when both parts claim it.
void JoinClaims(qvPDFDocument& document, const qvPDFClaim& other) {
  qvPDFCatalog& catalog = document.GetCatalog();
  const qvPDFClaim own = qvReadClaim(catalog);
  auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.GetInfo());
  // Nothing changes if this part claims nothing or both claim the same; a claim of the other alone
  // adds none. Otherwise the metadata is made anew from the info.
  if (own == qvPDFClaim() || own == other || !info) return;
  catalog.Metadata->MakePacket(*info);
}

// Which of the pages is drawn on the other document's page; none when they have run out.
std::size_t ChooseOverlay(std::size_t page, std::size_t count, std::uint32_t options) {
  // With 3 pages to draw, page 4 gets 1 if cyclic, 2 if the last repeats, else 4; a result not
  // below count means none. Asking for 0 first keeps the modulo and count - 1 from going wrong.
  if (page < count || count == 0) return page;
  if (options & MergeCyclic) return page % count;
  return options & MergeRepeatLast ? count - 1 : page;
}

// For each page the first one on which it is drawn.
qvPDFPagesInstead FindPagesInstead(qvPDFDocument& drawn, qvPDFDocument& below,
                                   std::uint32_t options) {
  qvPDFPagesInstead pages;
  for (std::size_t i = 0; i < below.GetPageCount(); ++i) {
    const std::size_t choice = ChooseOverlay(i, drawn.GetPageCount(), options);
    if (choice >= drawn.GetPageCount()) break;
    // An entry that is there already stays, so when pages are used again, links still lead to the
    // first page below.
    pages.emplace(drawn.GetPagePtr(choice), below.GetPagePtr(i));
  }
  return pages;
}

// Where they are drawn, a page may lie elsewhere than on its own paper.
void FollowPages(qvPDFDocument& drawn, const qvPDFPagesInstead& pages, std::uint32_t options) {
  std::optional<qvPDFPlacesOnPages> places;
  for (const auto& [page, below] : pages) {
    const qvMatrix move = qvPDFPageOverlay::GetPlace(*page, *below, options);
    if (move.IsIdentity()) continue;
    if (!places) places.emplace(drawn);
    places->Follow(*page, move);
  }
}

qvRef<qvPDFOptionalContentGroup> MakeLayer(qvPDFDocument& document, std::string_view otherwise) {
  auto layer = qvMakeRef<qvPDFOptionalContentGroup>();
  layer->Type = "OCG";
  document.GetInfo().GetTextValue("Title", layer->Name);
  if (layer->Name.IsEmpty()) layer->Name = qvString::FromBytes(otherwise);
  return layer;
}

std::size_t CountListed(qvPDFCatalog& catalog) {
  const auto* const properties = catalog.OCProperties.Get();
  return properties && properties->D.Get() ? properties->D->Order.GetCount() : 0;
}

// Lists both layers, each with those that its document had below it.
void ListLayers(qvPDFCatalog& catalog, const qvRef<qvPDFOptionalContentGroup> (&layers)[2],
                std::size_t first_count) {
  if (!catalog.OCProperties.Get())
    catalog.OCProperties.Set(qvMakeRef<qvPDFOptionalContentPropertiesDictionary>());
  qvPDFOptionalContentPropertiesDictionary& properties = *catalog.OCProperties.Get();
  if (!properties.D.Get()) {
    properties.GetConfiguration().Name = qvString::FromBytes("Cfg1");
    properties.GetConfiguration().Creator = qvString::FromBytes("Merge");
  }
  CVariantArray below[2];
  CVariantArray& order = properties.GetConfiguration().Order;
  // The entries that the catalog had itself must stand in front of those that joined it: with
  // first_count 2, entries 0 and 1 go below layer 0 and the rest below layer 1.
  for (std::size_t i = 0; i < order.GetCount(); ++i)
    below[i < first_count ? 0 : 1].Add(order[i]);
  order.RemoveAll();
  for (const int document : {1, 0}) {
    properties.OCGs.Add(layers[document]);
    order.Add(qvVariant::Object(layers[document]));
    if (!below[document].IsEmpty()) order.Add(qvVariant::Array(std::move(below[document])));
  }
  catalog.PageMode = "UseOC";
}

}  // namespace

// Moving leaves null pointers in the other list, hence the clear. From here on the sources name
// this document as their owner.
void qvPDFDocument::TakeSources(qvPDFDocument& other) {
  for (std::shared_ptr<qvPDFSource>& source : other.sources_) {
    source->SetOwner(*this);
    sources_.push_back(std::move(source));
  }
  other.sources_.clear();
  kept_.TakeAll(other.kept_);
}

bool qvPDFDocument::AppendDocument(qvPDFDocument& other, FieldNames names, std::string* log) {
  // Refused for the document itself, which would be emptied at the end.
  if (&other == this) return false;
  if (other.GetVersion() > GetVersion()) SetVersion(other.GetVersion());
  KeepPrintSettings(*this, other);
  JoinClaims(*this, qvReadClaim(other.GetCatalog()));
  if (GetSources().size() < 2) qvGiveFilesToPages(*this);
  qvGiveFilesToPages(other);

  const std::string losses = qvPDFCatalogJoin(*this, other).JoinAll({}, names);
  if (log) *log += losses;
  GetPageList().TakeAll(other.GetPageList());
  TakeSources(other);
  OnAppended(other);
  other.ClearContent();
  return true;
}

// The other document's catalog becomes that of this one, and what this one had joins it.
bool qvPDFDocument::MergeDocument(qvPDFDocument& other, std::uint32_t options, FieldNames names,
                                  std::string* log) {
  if (&other == this) return false;
  // Form data has no pages to draw: it fills the form, if there is one, and the other document
  // isn't cleared. Without a form the answer is still true.
  if (const qvFDFDocument* const data = other.GetCatalog().FDF.Get()) {
    if (GetCatalog().AcroForm.Get()) GetCatalog().AcroForm->Import(*data);
    return true;
  }

  // The first one is the other document's.
  qvRef<qvPDFOptionalContentGroup> layers[2];
  if (options & MergeLayers) {
    layers[0] = MakeLayer(other, "Document-2");
    layers[1] = MakeLayer(*this, "Document-1");
  }
  // Counted before the join, which may add entries to this same list; ListLayers needs the old
  // number to split it.
  const std::size_t other_layers = CountListed(other.GetCatalog());
  // Before they are drawn: the copies of links lead to the same places.
  const qvPDFPagesInstead pages = FindPagesInstead(*this, other, options);
  FollowPages(*this, pages, options);
  const std::string losses = qvPDFCatalogJoin(other, *this).JoinAll(pages, names);
  if (log) *log += losses;

  std::vector<std::unique_ptr<qvPDFPageOverlay>> overlays(GetPageCount());
  for (std::size_t i = 0; i < other.GetPageCount(); ++i) {
    const std::size_t choice = ChooseOverlay(i, overlays.size(), options);
    // Without layers nothing is left to do once the own pages run out. With layers the remaining
    // pages must still be wrapped, or their content would be in neither layer.
    if (choice >= overlays.size() && !layers[0]) break;
    qvPDFPage& page = *other.GetPagePtr(i);
    // Wrapped first, so that this layer holds the page's own content and not what is drawn on it
    // next.
    if (layers[0]) qvWrapContentInLayer(page, layers[0]);
    if (choice >= overlays.size()) continue;
    std::unique_ptr<qvPDFPageOverlay>& overlay = overlays[choice];
    if (!overlay)
      overlay = std::make_unique<qvPDFPageOverlay>(qvRef<qvPDFPage>(GetPagePtr(choice)));
    overlay->MergePage(page, options, layers[1]);
  }

  if (other.GetVersion() > GetVersion()) SetVersion(other.GetVersion());
  if ((options & MergeLayers) && GetVersion() < "1.5") SetVersion("1.5");
  // The old catalog is kept for JoinClaims further down, which compares its claim with that of the
  // new one.
  const qvRef<qvPDFCatalog> old_catalog = std::exchange(catalog_, other.catalog_);
  info_ = qvRef<qvPDFCoreObject>(&other.GetInfo());
  trailer_ = other.trailer_;
  pages_->Remove(0, GetPageCount());
  current_page_ = 0;
  pages_->TakeAll(other.GetPageList());
  const auto own_sources = static_cast<std::ptrdiff_t>(sources_.size());
  TakeSources(other);
  // Puts the other document's sources in front, as its catalog and trailer are now in use: with
  // own_sources 2, the order A, B, C becomes C, A, B.
  std::rotate(sources_.begin(), sources_.begin() + own_sources, sources_.end());

  if (layers[0]) ListLayers(GetCatalog(), layers, other_layers);
  JoinClaims(*this, qvReadClaim(*old_catalog));
  OnMerged(other);
  other.ClearContent();
  return true;
}

bool qvPDFConcatenateFiles(const qvPDFClassTable& classes, const std::filesystem::path& first,
                           const std::filesystem::path& second,
                           const std::filesystem::path& output) {
  qvPDFDocument document(classes);
  qvPDFDocument other(classes);
  // Each step runs only if the one before succeeded, so nothing is saved after a failed opening or
  // joining. What the join would log isn't asked for.
  return document.OpenFile(first) == PDFOpenResult::Opened &&
         other.OpenFile(second) == PDFOpenResult::Opened && document.AppendDocument(other) &&
         document.Save(output);
}
