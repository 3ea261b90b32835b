/*
 * Finds out which listed resources a content calls, then takes the others off the list or reports
 * them. ResourceCalls reads one content and, while a name is still missing, the contents behind
 * what that one calls. ResourceWalk goes from pages and annotations through all that they list and
 * visits each owner of content once; ResourceSweep strikes entries on the way, CallSearch crosses
 * off resources that prove to be called. In both walks, a list whose content can't be decoded
 * keeps its entries or counts as called in full.
 */
#include "pdf/document/pages/unused_resources.h"

#include <algorithm>
#include <optional>
#include <set>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/pages/unused_fonts.h"
#include "pdf/syntax/reading/content_lexer.h"

namespace {

// The types that qvRemoveUnusedResources may strike. Fonts are left to qvRemoveUnusedFonts, though
// ResourceWalk follows them too, as the glyphs of a Type 3 font are contents.
bool MayHoldContent(ResourceType type) {
  using enum ResourceType;
  return type == XObject || type == Pattern || type == ExtGState || type == Properties;
}

// Colour spaces have no operator here, so their names are never counted as called. The colour
// operators scn and SCN take a name only for a pattern; with plain numbers, Read has no name to
// count.
std::optional<ResourceType> TypeCalledBy(std::string_view word) {
  using enum ResourceType;
  constexpr std::pair<std::string_view, ResourceType> operators[] = {
      {"Do", XObject},     {"scn", Pattern},   {"SCN", Pattern}, {"gs", ExtGState},
      {"BDC", Properties}, {"DP", Properties}, {"Tf", Font},     {"sh", Shading}};
  for (const auto& [name, type] : operators) {
    if (name == word) return type;
  }
  return std::nullopt;
}

// Finds what a content calls of its resources: itself, or through forms that lack them in their
// own.
class ResourceCalls {
 public:
  ResourceCalls(const qvResourceMap& resources, ByteView content) : resources_(resources) {
    Read(content, nullptr);
  }

  // Inner contents are read only for a name that the outer one doesn't call.
  bool Has(const qvResourceMap::Key& key) {
    // Stops at the first content that calls the key, and leaves the rest of open_ for the next
    // question. The answer is no only when open_ has run empty.
    while (!names_.contains(key) && !open_.empty()) {
      qvPDFResource* const owner = open_.back();
      open_.pop_back();
      if (const std::optional<Bytes> inner = qvReadOwnContent(*owner))
        Read(*inner, &owner->GetResources());
    }
    return names_.contains(key);
  }
  const std::set<qvResourceMap::Key>& GetNames() const { return names_; }

 private:
  void Read(ByteView content, const qvResourceMap* own) {
    qvContentLexer lexer(content);
    std::string name;
    for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
      // The last name before the operator counts: "/OC /MC0 BDC" calls MC0, and "/F1 12 Tf" calls
      // F1, because numbers don't clear it.
      if (token == PDFToken::Name) name = lexer.GetText();
      if (token != PDFToken::Keyword || name.empty()) continue;
      if (const std::optional<ResourceType> type = TypeCalledBy(lexer.GetText())) {
        // A name that the form has in its own list means that resource and is no call on the outer
        // list. Any other name falls back to resources_, even when the form was reached through
        // another form.
        const bool is_own = own && own->Knows(name, *type);
        if (is_own || names_.insert({*type, name}).second) {
          qvPDFResource* const owner =
              qvFindContentOwner((is_own ? *own : resources_).Lookup(name, *type));
          // Forms that call each other in a circle would be read forever without known_.
          if (owner && known_.insert(owner).second) open_.push_back(owner);
        }
      }
      // Cleared after each operator, so that in "/Cs1 cs 1 0 0 scn" the name of the colour space
      // isn't taken for a pattern.
      name.clear();
    }
  }

  const qvResourceMap& resources_;
  std::set<qvResourceMap::Key> names_;
  std::unordered_set<const qvPDFResource*> known_;
  std::vector<qvPDFResource*> open_;
};

// Everything that pages show, and all that this may show in turn.
class ResourceWalk {
 public:
  virtual ~ResourceWalk() = default;

  virtual void Visit(qvPDFPage& page) {
    // These are there only once the page was prepared; the derived classes queue the page's other
    // list themselves.
    if (page.GetPreparedResources()) Queue(*page.GetPreparedResources());
    for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
      if (const qvPDFAnnot* const annotation = page.GetAnnot(i)) Queue(*annotation);
    }
    Finish();
  }
  bool HasMet(const qvPDFResource& resource) const { return known_.contains(&resource); }

 protected:
  virtual void Visit(qvPDFResource& owner) = 0;

  void Queue(qvPDFResource* resource) {
    qvPDFResource* const owner = qvFindContentOwner(resource);
    // open_ holds references, so no owner dies during the walk and no new object can turn up at an
    // address that known_ already has.
    if (owner && known_.insert(owner).second) open_.emplace_back(owner);
  }
  void Queue(const qvResourceMap& resources) {
    for (const auto& [key, link] : resources.GetLinks()) {
      if (MayHoldContent(key.type) || key.type == ResourceType::Font) Queue(link.Get());
    }
  }
  void Queue(const qvPDFAnnot& annotation) {
    using enum PDFAppearance;
    for (const PDFAppearance kind : {Normal, Rollover, Down}) {
      for (const qvPDFAnnot::Appearance& appearance : annotation.GetAppearances(kind))
        Queue(appearance.form.get());
    }
  }
  void Finish() {
    // Goes by index because Queue appends to open_ meanwhile. done_ stays between pages, so a form
    // shared by many pages is visited once.
    for (; done_ < open_.size(); ++done_) {
      qvPDFResource& owner = *open_[done_];
      // The visit comes first: what a sweep strikes from this list is then not queued through it.
      Visit(owner);
      Queue(owner.GetResources());
    }
  }

 private:
  std::unordered_set<const qvPDFResource*> known_;
  qvResourceList open_;
  std::size_t done_ = 0;
};

using ResourceSet = std::unordered_set<const qvPDFResource*>;

bool IsListed(const ResourceSet& wanted, const qvResourceMap::Key& key,
              const qvPDFLink<qvPDFResource>& link) {
  // The type is asked first, so links of other categories aren't followed.
  return MayHoldContent(key.type) && wanted.contains(link.Get());
}

bool ListsAny(const ResourceSet& wanted, const qvResourceMap& resources) {
  return std::ranges::any_of(resources.GetLinks(), [&](const auto& one) {
    return IsListed(wanted, one.first, one.second);
  });
}

ResourceSet SetOf(const qvResourceList& resources) {
  ResourceSet set;
  for (const qvRef<qvPDFResource>& resource : resources)
    set.insert(resource.get());
  return set;
}

class ResourceSweep : public ResourceWalk {
 public:
  explicit ResourceSweep(const qvResourceList& resources) : unwanted_(SetOf(resources)) {}

  void Visit(qvPDFPage& page) override {
    qvResourceMap& resources = page.GetResourceMap();
    // Nobody knows what a stream calls that can't be decoded.
    if (ListsAny(unwanted_, resources) && page.IsContentReadable()) {
      // unwanted_ only decides whether the list is looked at; then every uncalled entry that may
      // hold content goes, wanted or not. An unwanted one that is still called stays.
      qvRemoveUnusedResources(qvJoinCallers(page, page.GetContent()), resources);
      page.DropPreparedContent();
    }
    Queue(resources);
    ResourceWalk::Visit(page);
  }

  // Of a list that belongs to no content.
  void Strike(qvResourceMap& resources) {
    // Runs over a copy of the links, as RemoveResource changes the map. With no content to ask,
    // the entries go without a check for calls.
    for (const auto& [key, link] : qvResourceMap::Links(resources.GetLinks())) {
      if (IsListed(unwanted_, key, link)) resources.RemoveResource(key.name, key.type);
    }
    Queue(resources);
    Finish();
  }

 private:
  void Visit(qvPDFResource& owner) override {
    const auto content =
        ListsAny(unwanted_, owner.GetResources()) ? qvReadOwnContent(owner) : std::nullopt;
    if (content) qvRemoveUnusedResources(*content, owner.GetResources());
  }

  ResourceSet unwanted_;
};

// Looks at pages as they will be written.
class CallSearch : public ResourceWalk {
 public:
  explicit CallSearch(const qvResourceList& resources) : uncalled_(SetOf(resources)) {}

  void Visit(qvPDFPage& page) override {
    // Once every resource has been found called, further pages can't change the answer.
    if (uncalled_.empty()) return;
    const qvResourceMap* const prepared = page.GetPreparedResources();
    const qvResourceMap& resources = prepared ? *prepared : page.GetResourceMap();
    if (ListsAny(uncalled_, resources)) {
      Look(resources, page.IsContentReadable()
                          ? std::optional(qvJoinCallers(page, page.GetPreparedContent()))
                          : std::nullopt);
    }
    // Prepared resources are queued by ResourceWalk::Visit.
    if (!prepared) Queue(resources);
    ResourceWalk::Visit(page);
  }

  const ResourceSet& GetUncalled() const { return uncalled_; }

 private:
  void Visit(qvPDFResource& owner) override {
    if (ListsAny(uncalled_, owner.GetResources()))
      Look(owner.GetResources(), qvReadOwnContent(owner));
  }

  void Look(const qvResourceMap& resources, const std::optional<Bytes>& content) {
    // One reader serves all keys of the list, so inner contents read for one key aren't read again
    // for the next. Without content, each listed resource counts as called.
    std::optional<ResourceCalls> calls;
    if (content) calls.emplace(resources, *content);
    for (const auto& [key, link] : resources.GetLinks()) {
      if (IsListed(uncalled_, key, link) && (!calls || calls->Has(key)))
        uncalled_.erase(link.Get());
    }
  }

  ResourceSet uncalled_;
};

}  // namespace

static void RemoveUncalled(ByteView content, qvResourceMap& resources,
                           bool (*is_meant)(ResourceType), qvResourceList* removed) {
  // Keys are copied because the loop below removes entries from the map that it would otherwise
  // run over.
  std::vector<qvResourceMap::Key> listed;
  for (const auto& [key, link] : resources.GetLinks()) {
    if (is_meant(key.type)) listed.push_back(key);
  }
  if (listed.empty()) return;
  const qvResourceMap all = resources;  // keeps alive what is still to be read
  ResourceCalls calls(all, content);
  for (const qvResourceMap::Key& key : listed) {
    // With Fm0 and Fm1 listed and "/Fm0 Do" as content, Fm1 goes, unless Fm0 calls that name and
    // lacks it in its own list.
    if (calls.Has(key)) continue;
    // Looked up before the entry goes, so that the caller gets a reference to it.
    qvPDFResource* const resource = removed ? resources.Lookup(key.name, key.type) : nullptr;
    if (resource) removed->emplace_back(resource);
    resources.RemoveResource(key.name, key.type);
  }
}

void qvRemoveUnusedResources(ByteView content, qvResourceMap& resources, qvResourceList* removed) {
  RemoveUncalled(content, resources, MayHoldContent, removed);
}

void qvRemoveUnusedFonts(ByteView contents, qvResourceMap& resources) {
  RemoveUncalled(
      contents, resources, [](ResourceType type) { return type == ResourceType::Font; }, nullptr);
}

qvResourceList qvFindUncalled(qvPDFDocument& document, std::span<const std::size_t> pages,
                              const qvResourceList& resources) {
  if (resources.empty()) return {};
  CallSearch search(resources);
  for (const std::size_t index : pages) {
    if (qvPDFPage* const page = document.GetPagePtr(index)) search.Visit(*page);
  }
  // Filtering a copy keeps the caller's order. With no pages, all resources come back as uncalled.
  qvResourceList uncalled = resources;
  std::erase_if(uncalled, [&](const qvRef<qvPDFResource>& resource) {
    return !search.GetUncalled().contains(resource.get());
  });
  return uncalled;
}

void qvReserveCalledNames(ByteView content, qvResourceMap& resources) {
  // Only what the content calls itself is known here, since inner contents are read by Has alone.
  const ResourceCalls calls(resources, content);
  for (const qvResourceMap::Key& key : calls.GetNames()) {
    // If a new resource got a name that is called but not listed, the old call would suddenly show
    // it.
    if (!resources.Knows(key.name, key.type)) resources.Reserve(key);
  }
}

void qvForgetResources(qvPDFDocument& document, const qvResourceList& resources) {
  if (resources.empty()) return;
  // One sweep serves all pages, so that it remembers the forms they share.
  ResourceSweep sweep(resources);
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    if (qvPDFPage* const page = document.GetPagePtr(i)) sweep.Visit(*page);
  }
  if (qvPDFAcroFormDictionary* const form = document.GetCatalog().AcroForm.Get())
    sweep.Strike(form->DR);
}

void qvEmptyUnshownForms(qvPDFDocument& document, const qvResourceList& forms) {
  if (forms.empty()) return;
  // With nothing unwanted, the sweep strikes no entry and only records what it meets.
  ResourceSweep sweep({});
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    if (qvPDFPage* const page = document.GetPagePtr(i)) {
      page->PrepareContent();  // a copy that was not saved yet may show one
      sweep.Visit(*page);
    }
  }
  for (const qvRef<qvPDFResource>& form : forms) {
    // Being listed is enough to be met, even where no content calls the form. The answer holds
    // only after all pages were visited.
    if (sweep.HasMet(*form)) continue;
    // The object itself stays, so references to it still lead to a form, now an empty one.
    form->GetBody().SetData({});
    form->GetResources().RemoveAll();
  }
}
