/*
 * Takes what an archive standard forbids out of the next saved file, and names what would still
 * break it. Attachments, actions, annotations and layers are dealt with in turn, by changing the
 * alternates that are written in place of the document's objects. Where an object can't be copied,
 * it is changed itself and its old value is handed to PutBackLater. ForbiddenSearch then walks the
 * resources of pages and appearances and returns its reasons as text, passing over annotations
 * that were left out before. What is left out is reported in the log, apart from a few silent
 * removals.
 */
#include "pdf/document/conformance/forbidden.h"

#include <algorithm>
#include <set>
#include <unordered_set>
#include <vector>

#include "colorspace/ext_gstate.h"
#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/conformance/archive_content.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "pdf/document/conformance/output_intent.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/layers/optional_content.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/tree.h"
#include "pdf/syntax/reading/source.h"

namespace {

void Say(std::string& log, std::string_view line) {
  log.append("Info: ").append(line).append("\r\n");
}

// A list of what may stay, so a type that is unknown or absent is refused like a script.
bool IsAllowed(std::string_view type) {
  constexpr std::string_view allowed[] = {"GoTo", "GoToR", "Thread", "URI", "SubmitForm"};
  return std::ranges::count(allowed, type) != 0;
}

// A named action is judged by its name and not by its type, which is not in the other list:
// NextPage stays, Print doesn't.
bool IsAllowed(const qvPDFAction& action) {
  constexpr std::string_view names[] = {"NextPage", "PrevPage", "FirstPage", "LastPage"};
  if (const auto* const named = dynamic_cast<const qvPDFActionNamed*>(&action))
    return std::ranges::count(names, named->N.View()) != 0;
  return IsAllowed(action.S.View());
}

bool HasForbidden(const qvPDFLink<qvPDFAction>& first) {
  if (qvPDFAction* const action = first.Get()) {
    // One forbidden action condemns the whole chain, as the link to its first action is what gets
    // cleared.
    return !std::ranges::all_of(action->GetChain(),
                                [](const qvPDFAction* one) { return IsAllowed(*one); });
  }
  // One that was made of a host's text is no more than its keys.
  const auto* const keys = dynamic_cast<const qvPDFCoreObject*>(first.GetValue().GetObject());
  // The chain behind such keys is not followed, so any Next is refused, whatever it leads to. A
  // link with neither an action nor keys has nothing to forbid.
  return keys && (!IsAllowed(keys->Get("S").Bytes()) || !keys->Get("Next").IsEmpty());
}

// A key of an object that can't be copied, because others lead back to it.
template <class Link>
void ClearForNow(qvPDFAlternates& alternates, qvPDFCoreObject& owner, Link& link) {
  // The value is copied before the link is cleared. The link is captured by reference and must be
  // a member of the owner, which the captured reference keeps alive until the value is put back.
  alternates.PutBackLater([owner = qvRef<qvPDFCoreObject>(&owner), &link, value = link.GetValue()] {
    link.SetValue(value);
  });
  link.Clear();
}

// Of the document's pages, and of those that were handed in one by one; with those that only the
// file has.
template <class Visit>
void ForEachAnnotation(qvPDFDocument& document, const Visit& visit) {
  const qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  const auto visit_all = [&](qvPDFPage& page) {
    for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
      if (qvPDFAnnot* const annotation = page.GetAnnot(i)) visit(*annotation);
    }
    // Annotations added for the save are not in the page's own list, so they would be missed by
    // the loop above.
    for (const qvRef<qvPDFCoreObject>& added : alternates.GetAdded(page)) {
      if (auto* const annotation = dynamic_cast<qvPDFAnnot*>(added.get())) visit(*annotation);
    }
  };
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index)
    visit_all(*page);
  for (const qvPDFSaveSettings::Copy& copy : document.GetSaveSettings().copies) {
    if (copy.annotated) visit_all(*copy.annotated);
  }
}

// Answers whether LookThrough found the key, which callers use to tell whether something was
// removed.
bool RemoveFromPages(qvPDFDocument& document, const char* key) {
  if (!document.GetPageList().LookThrough(key)) return false;
  for (std::size_t index = 0; index < document.GetPageCount(); ++index) {
    const qvRef<qvPDFPage> page(document.GetPagePtr(index));
    // Nothing is noted for a page without the key, or putting back would give it an empty one.
    if (page->Get(key).IsEmpty()) continue;
    // The lambda holds the page and a copy of the value, but only the pointer of the key, which
    // must therefore outlive the save; the callers pass literals.
    document.GetSaveSettings().alternates.PutBackLater(
        [page, key, value = page->Get(key)] { page->Set(key, value); });
    page->Remove(key);
  }
  return true;
}

// With its window, which leads back to it.
void LeaveOut(qvPDFAlternates& alternates, qvPDFAnnot& annotation) {
  // A window left behind would still refer to an annotation that is not in the file.
  alternates.LeaveOut(annotation);
  if (qvPDFAnnot* const window = annotation.Popup.Get()) alternates.LeaveOut(*window);
}

void LeaveOutAttachments(qvPDFDocument& document, std::string& log) {
  qvPDFNamesDict* const names = document.GetCatalog().Names.Get();
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  if (names && names->EmbeddedFiles.Get()) {
    // Each name is logged from the document's own tree, which stays as it is; only the alternate
    // loses its entries.
    for (const auto& [key, value] : names->GetEmbeddedFiles().GetEntries())
      Say(log, "Left out the attachment " + qvString::FromPDFText(key.name).ToUTF8());
    alternates.Of(*names).EmbeddedFiles.Clear();
  }
  if (!document.GetCatalog().Get("AF").IsEmpty()) alternates.Of(document.GetCatalog()).Remove("AF");
  RemoveFromPages(document, "AF");
}

void LeaveOutActions(qvPDFDocument& document, std::string& log) {
  qvPDFCatalog& catalog = document.GetCatalog();
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  // Every step below only adds to this flag, so that the log gets a single line however many
  // actions go.
  bool has_any = RemoveFromPages(document, "AA");
  if (qvPDFNamesDict* const names = catalog.Names.Get(); names && names->JavaScript.Get()) {
    alternates.Of(*names).JavaScript.Clear();
    has_any = true;
  }
  if (catalog.AA.Get()) {
    alternates.Of(catalog).AA.Clear();
    has_any = true;
  }
  // Objects that are no actions, such as plain destinations, fail the cast and are allowed.
  const auto is_forbidden = [](const qvRef<qvPDFCoreObject>& object) {
    const auto* const action = dynamic_cast<const qvPDFAction*>(object.get());
    return action && !IsAllowed(*action);
  };
  // A single forbidden action takes the whole OpenAction with it, allowed ones included.
  if (std::ranges::any_of(document.CollectOpenActions(), is_forbidden)) {
    alternates.Of(catalog).OpenAction = {};
    has_any = true;
  }
  const auto look_at = [&](qvPDFAnnot& annotation) {
    // AA goes whatever it holds, while A goes only if something in its chain is forbidden.
    if (annotation.AA.Get()) {
      ClearForNow(alternates, annotation, annotation.AA);
      has_any = true;
    }
    if (!HasForbidden(annotation.A)) return;
    ClearForNow(alternates, annotation, annotation.A);
    has_any = true;
  };
  ForEachAnnotation(document, look_at);
  if (const qvPDFAcroFormDictionary* const form = catalog.AcroForm.Get()) {
    // Fields are looked at apart from the pages, since one need not be an annotation on any page.
    // One that was met there already has its links cleared and adds nothing.
    for (const auto& [name, field] : qvCollectFields(form->Fields))
      look_at(*field);
  }
  std::vector<qvRef<qvPDFBookmark>> bookmarks;
  if (qvPDFBookmark* const root = catalog.Outlines.Get()) bookmarks = root->GetChildren();
  // A list of open entries takes the place of recursion, so that a deeply nested outline can't use
  // up the call stack. The order of the visits doesn't matter.
  while (!bookmarks.empty()) {
    // The reference is moved out before the entry is popped, and it keeps the bookmark alive while
    // its children are appended to the same vector.
    const qvRef<qvPDFBookmark> bookmark = std::move(bookmarks.back());
    bookmarks.pop_back();
    bookmarks.insert(bookmarks.end(), bookmark->GetChildren().begin(),
                     bookmark->GetChildren().end());
    if (!HasForbidden(bookmark->A)) continue;
    ClearForNow(alternates, *bookmark, bookmark->A);
    has_any = true;
  }
  if (has_any) Say(log, "Left out scripts and other actions that the standard forbids");
}

// Archives show each annotation, or have none.
void LeaveOutAnnotations(qvPDFDocument& document, int part, std::string& log) {
  constexpr std::string_view forbidden[] = {"Sound", "Movie", "Screen", "3D", "RichMedia"};
  // One of these bits is enough. Flags of 4 share none with 35 and the annotation may stay; flags
  // of 6 contain the 2 and it goes.
  constexpr int unseen = 1 | 2 | 32;
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  std::size_t count = 0;
  ForEachAnnotation(document, [&](qvPDFAnnot& annotation) {
    // A popup goes with the annotation that owns it, in LeaveOut, and is not counted. Those left
    // out earlier are skipped, so that none is counted twice.
    if (annotation.Subtype == "Popup" || alternates.LeavesOut(&annotation)) return;
    // To stay, an annotation must pass all three tests: its kind is not in the list, it is no
    // FileAttachment unless the part is 3, and none of the unseen bits is set.
    if (std::ranges::count(forbidden, annotation.Subtype.View()) == 0 &&
        (part == 3 || annotation.Subtype != "FileAttachment") && !(annotation.F & unseen))
      return;
    LeaveOut(alternates, annotation);
    ++count;
  });
  if (count)
    Say(log, "Left out " + std::to_string(count) +
                 " annotations that are hidden or of a kind that the standard forbids");
}

// Readers of archives don't switch layers by themselves.
void LeaveOutUsage(qvPDFDocument& document) {
  auto* const layers = document.GetCatalog().OCProperties.Get();
  if (!layers) return;
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  // Accepts null, as the default configuration or an entry of Configs may be absent. An alternate
  // is asked for only when there is something to remove from it.
  const auto clear = [&](qvPDFOptionalContentConfigurationDictionary* configuration) {
    if (configuration && !configuration->AS.IsEmpty()) alternates.Of(*configuration).AS.RemoveAll();
  };
  clear(layers->D.Get());
  for (std::size_t i = 0; i < layers->Configs.GetCount(); ++i)
    clear(layers->Configs.Get(i));
}

// ---- What stays --------------------------------------------------------------------------

class ForbiddenSearch {
 public:
  // With only_new, the search reports only what was added since the document's file was opened;
  // otherwise it reports on everything that it meets.
  ForbiddenSearch(qvPDFDocument& document, int part, bool only_new)
      : document_(document), part_(part), only_new_(only_new) {}

  std::string Run() {
    qvPDFPageList& pages = document_.GetPageList();
    // With one source at most, new things can only be on pages that Peek gives, and the others are
    // passed over. Pages of a second file count as new too, so with two sources every page is
    // fetched.
    const bool looks_at_known = only_new_ && document_.GetSources().size() < 2;
    for (std::size_t i = 0; i < pages.GetCount(); ++i) {
      if (qvPDFPage* const page = looks_at_known ? pages.Peek(i) : pages.Get(i)) LookAt(*page);
    }
    // The list grows while it is walked, because Add appends what each content uses. known_ brings
    // this to an end when forms refer to each other.
    for (std::size_t i = 0; i < resources_.size(); ++i) {
      if (const qvPDFResource* const owner = qvFindContentOwner(resources_[i].get()))
        Add(owner->GetResources());
    }
    std::string text;
    // The set has dropped repeats, so two fonts of the same name and fault give one reason. An
    // empty text means that nothing was found.
    for (const std::string& reason : reasons_)
      text.append(text.empty() ? "" : ", ").append(reason);
    return text;
  }

 private:
  bool Counts(const qvPDFCoreObject& object) const {
    // An object came with the file if it has the document's own source and either a number there
    // or a place inside another object. Anything made since, or taken from another source, is new.
    const bool came_with_file = object.GetSource() && object.GetSource() == document_.GetSource() &&
                                (object.GetSourceNumber() != 0 || object.StandsInPlace());
    return !only_new_ || !came_with_file;
  }

  // Those of the device that the colours are made for; 0 when no profile describes one.
  int CountIntentComponents() const {
    const auto& intents = document_.GetCatalog().OutputIntents;
    // Only the first intent is asked; a later one with a profile makes no difference.
    const qvPDFOutputIntent* const intent = intents.IsEmpty() ? nullptr : intents.Get(0);
    const auto* const profile = intent ? intent->DestOutputProfile.Get() : nullptr;
    return profile ? profile->N : 0;
  }

  // The page must have prepared resources, which LookAt checks before it calls this.
  void LookAtNewColors(qvPDFPage& page) {
    const int described = CountIntentComponents();
    // A device space needs a profile with as many components, or a default space in the page's
    // resources. With a profile of 3 components, RGB is described, but CMYK is reported unless
    // there is a DefaultCMYK, as 3 is not 4.
    const auto lacks = [&](std::string_view default_space, int components) {
      return described != components &&
             !page.GetPreparedResources()->Lookup(default_space, ResourceType::ColorSpace);
    };
    qvDeviceColors used;
    // Called for what it notes in used; the content that it returns is not needed here.
    qvCleanPictures(page.GetPreparedContent(), used);
    if ((used.rgb && lacks("DefaultRGB", 3)) || (used.cmyk && lacks("DefaultCMYK", 4)))
      reasons_.insert("colours that it doesn't describe");
  }

  void LookAt(qvPDFPage& page) {
    if (only_new_ && page.GetPreparedResources()) LookAtNewColors(page);
    // The prepared resources take the place of the page's own, so what only the old content used
    // is not reported.
    Add(page.GetPreparedResources() ? *page.GetPreparedResources() : page.GetResourceMap());
    for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
      const qvPDFAnnot* const annotation = page.GetAnnot(i);
      if (!annotation || document_.GetSaveSettings().alternates.LeavesOut(annotation)) continue;
      // Only the normal appearance is searched, unlike in the collecting of fonts, which takes the
      // rollover and down ones as well.
      for (const auto& appearance : annotation->GetAppearances(PDFAppearance::Normal))
        Add(appearance.form.get());
    }
  }

  void Add(const qvResourceMap& resources) {
    for (const auto& [key, link] : resources.GetLinks()) {
      using enum ResourceType;
      if (key.type == Font || key.type == XObject || key.type == Pattern || key.type == ExtGState)
        Add(link.Get());
    }
  }

  void Add(qvPDFResource* resource) {
    if (!resource || !known_.insert(resource).second) return;
    // Queued before Counts is asked: a form that came with the file is not reported itself, but it
    // may lead to something new.
    resources_.emplace_back(resource);
    if (!Counts(*resource)) return;
    if (auto* const font = dynamic_cast<qvPDFFont*>(resource)) {
      if (!qvIsEmbeddedInSave(*font))
        reasons_.insert("the font " + font->GetBaseName() + " without its program");
    } else if (part_ == 1 && only_new_ && IsTranslucent(*resource)) {
      // That of a converted file is looked for, and partly mended, as it is written.
      reasons_.insert("opacity");
    }
  }

  // For a graphics state, any one departure is enough: an opacity other than 1, a soft mask, or a
  // blend mode other than Normal. Other resources count only by a mask or group of their own.
  bool IsTranslucent(const qvPDFResource& resource) const {
    if (const auto* const state = dynamic_cast<const qvPDFExtGState*>(&resource))
      return state->CA != 1 || state->ca != 1 || state->GetSoftMask() ||
             state->GetBlendMode() != BlendMode::Normal;
    const auto* const image = dynamic_cast<const qvPDFImage*>(&resource);
    return image && (image->SMask.Get() || image->GetGroup());
  }

  qvPDFDocument& document_;
  int part_;
  bool only_new_;
  std::unordered_set<const qvPDFResource*> known_;
  // Both the queue of the search and what keeps the bare pointers in known_ valid.
  std::vector<qvRef<qvPDFResource>> resources_;
  // Sorted, so the text doesn't depend on the order in which pages and resources were met.
  std::set<std::string> reasons_;
};

}  // namespace

// The part decides what may stay: only part 3 keeps attachments, and only part 1 loses its layers
// altogether, while the others lose just the automatic switching. Layers come last, so annotations
// that go because of them are not in the count that LeaveOutAnnotations logs.
void qvLeaveOutForbidden(qvPDFDocument& document, int part, std::string& log) {
  if (part != 3) LeaveOutAttachments(document, log);
  LeaveOutActions(document, log);
  LeaveOutAnnotations(document, part, log);
  part == 1 ? qvLeaveOutLayers(document, log) : LeaveOutUsage(document);
}

void qvLeaveOutLayers(qvPDFDocument& document, std::string& log) {
  const auto* const layers = document.GetCatalog().OCProperties.Get();
  if (!layers) return;
  std::string hidden, not_printed;
  for (std::size_t i = 0; i < layers->OCGs.GetCount(); ++i) {
    const qvPDFProperties* const group = layers->OCGs.Get(i);
    if (!group) continue;
    const auto* const usage = group->Usage.Get();
    const auto* const print = usage ? usage->Print.Get() : nullptr;
    const bool is_visible = layers->IsVisible(*group);
    // Only layers whose look changes are named. One that is visible but has a PrintState of OFF
    // will now be printed; one that is not visible is named as hidden, whatever it says of
    // printing.
    if (is_visible && !(print && print->PrintState == "OFF")) continue;
    std::string& names = is_visible ? not_printed : hidden;
    names.append(names.empty() ? "" : ", ").append(group->Name.ToUTF8());
  }
  Say(log, "Left out the layers" +
               (hidden.empty() ? hidden : ", and what is hidden in them: " + hidden));
  if (!not_printed.empty())
    Say(log, "What was for the screen only is printed from this file: " + not_printed);
  qvPDFAlternates& alternates = document.GetSaveSettings().alternates;
  // Only the alternate is cleared. The document's own layers must stay readable, because IsVisible
  // is still asked about annotations below.
  alternates.Of(document.GetCatalog()).OCProperties.Clear();
  // A layer may also hide something by being on.
  document.GetSaveSettings().has_layers = false;
  ForEachAnnotation(document, [&](qvPDFAnnot& annotation) {
    const qvRef<qvPDFProperties> layer =
        qvLoadOptionalContent(annotation.Get("OC"), annotation.GetSource());
    // An annotation on a hidden layer would show up once the layers are gone, so it is left out.
    // One without a layer stays.
    if (layer && !layers->IsVisible(*layer)) LeaveOut(alternates, annotation);
  });
}

// Belongs after qvLeaveOutForbidden when both are used, since annotations that are still to be
// left out would be searched too.
std::string qvFindForbidden(qvPDFDocument& document, int part, bool only_new) {
  return ForbiddenSearch(document, part, only_new).Run();
}

void qvDropArchiveClaim(qvPDFDocument& document) {
  qvPDFSaveSettings& settings = document.GetSaveSettings();
  // The claim is dropped in either case. External metadata keeps its setting and loses the claim
  // in its alternate; if the catalog has no metadata, there is nothing more to do.
  settings.claim = {};
  if (settings.conformance != PDFConformance::External)
    settings.conformance = PDFConformance::XMP;
  else if (qvPDFMetadata* const metadata = document.GetCatalog().Metadata.Get())
    settings.alternates.Of(*metadata).DropArchiveClaim();
}
