// The annotations of a page as objects, and back. Windows and replies are no objects: they belong
// to the annotation that they are about, and stand in the page's list as long as that does.
#include <algorithm>
#include <limits>
#include <unordered_map>
#include <unordered_set>

#include "core/streams/kept_stream.h"
#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/document.h"
#include "pdf/document/navigation/hyperlink.h"
#include "pdf/syntax/reading/source.h"
#include "platform/lasting_work.h"
#include "platform/page_work.h"
#include "report/model/factory.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/pages/report_page.h"

namespace {

using Annotations = std::vector<qvRef<qvPDFAnnot>>;
using AnnotationSet = std::unordered_set<const qvPDFAnnot*>;

// A page may have any number of annotations: now and then the clock is asked.
bool IsTimeOver(std::size_t annotations_read) {
  return annotations_read % 64 == 0 && qvPageWork::IsOver();
}

Annotations ListOf(qvPDFPage& page) {
  Annotations list;
  for (std::size_t i = 0; i < page.GetAnnotCount() && !IsTimeOver(i); ++i) {
    if (qvPDFAnnot* const annotation = page.GetAnnot(i)) list.emplace_back(annotation);
  }
  return list;
}

AnnotationSet SetOf(const Annotations& list) {
  AnnotationSet set;
  for (const qvRef<qvPDFAnnot>& annotation : list)
    set.insert(annotation.get());
  return set;
}

// The first comment of the page's thread in which this one is a reply; null when it is none.
qvPDFAnnot* FindThread(qvPDFAnnot& annotation, const AnnotationSet& on_page) {
  constexpr int longest_thread = 256;  // replies may answer each other in a ring
  qvPDFAnnot* first = &annotation;
  for (int i = 0; i < longest_thread; ++i) {
    const auto* const markup = dynamic_cast<qvPDFAnnotEx*>(first);
    qvPDFAnnot* const answered =
        markup && markup->comment->RT != "Group" ? markup->comment->IRT.Get() : nullptr;
    if (!on_page.contains(answered) || answered->Subtype == "Popup")
      return i == 0 ? nullptr : first;
    first = answered;
  }
  return nullptr;
}

// A file may leave a window out of the list, which then stays so.
void AddWithWindow(const qvRef<qvPDFAnnot>& annotation, const AnnotationSet& listed,
                   Annotations& list) {
  list.push_back(annotation);
  qvPDFAnnot* const popup = annotation->Popup.Get();
  if (!popup || popup->Subtype != "Popup") return;
  const bool was_left_out =
      listed.contains(annotation.get()) && !listed.contains(popup) && popup->GetSource();
  if (!was_left_out) list.emplace_back(popup);
}

// Windows of the file whose parents don't name them.
void AddOtherWindows(const Annotations& listed, Annotations& list) {
  const AnnotationSet wanted = SetOf(list);
  for (const qvRef<qvPDFAnnot>& annotation : listed) {
    const auto* const window = dynamic_cast<qvPDFAnnotEx*>(annotation.get());
    if (!window || window->Subtype != "Popup" || wanted.contains(window)) continue;
    const qvPDFAnnot* const parent = window->comment->Parent.Get();
    if (parent && wanted.contains(parent) && parent->Popup.IsEmpty() && window->GetSource()) {
      list.push_back(annotation);
    }
  }
}

// Whether a page's list is good as it is: it has all that is wanted and nothing else but windows of
// the file, and those that are objects in their order.
bool Holds(const Annotations& listed, const Annotations& wanted, const Annotations& of_objects) {
  AnnotationSet missing = SetOf(wanted);
  const AnnotationSet all = missing;
  const AnnotationSet ordered = SetOf(of_objects);
  Annotations order;
  for (const qvRef<qvPDFAnnot>& annotation : listed) {
    const bool is_stray_window = annotation->Subtype == "Popup" && annotation->GetSource();
    if (!all.contains(annotation.get()) && !is_stray_window) return false;
    const bool is_first = missing.erase(annotation.get()) != 0;
    if (is_first && ordered.contains(annotation.get())) order.push_back(annotation);
  }
  return missing.empty() && order == of_objects;
}

// Puts those that were missing among the others, as the page lists them.
qvReportPage::Objects Merge(const qvReportPage::Objects& known,
                            const qvReportPage::Objects& missing, const Annotations& list) {
  std::unordered_map<const qvPDFAnnot*, std::size_t> places;
  for (std::size_t i = 0; i < list.size(); ++i)
    places.emplace(list[i].get(), i);
  const auto place_of = [&](const qvRef<qvPDFObject>& object) {
    const auto place = places.find(object->GetSourceAnnotation().get());
    return object->IsAnnotation() && place != places.end() ? place->second : 0;
  };
  qvReportPage::Objects merged;
  auto next = missing.begin();
  for (const qvRef<qvPDFObject>& object : known) {
    for (const std::size_t place = place_of(object);
         next != missing.end() && place_of(*next) < place; ++next)
      merged.push_back(*next);
    merged.push_back(object);
  }
  merged.insert(merged.end(), next, missing.end());
  return merged;
}

constexpr std::size_t not_whole = std::numeric_limits<std::size_t>::max();  // which no page has

}  // namespace

// Links and merged pages come and go in the list itself; every such change alters its length or
// its end.
bool qvReportPage::KnowsAnnotations() const {
  const std::size_t count = pdf_->GetAnnotCount();
  return count == listed_count_ && (count == 0 || pdf_->GetAnnot(count - 1) == last_listed_.get());
}

void qvReportPage::NoteAnnotations(Annotations list) {
  const AnnotationSet now = SetOf(list);
  for (const qvRef<qvPDFAnnot>& annotation : listed_) {
    const bool has_left =
        !now.contains(annotation.get()) && !annotation->Get("StructParent").IsEmpty();
    if (has_left && std::ranges::find(former_, annotation) == former_.end())
      former_.push_back(annotation);
  }
  listed_ = std::move(list);
  listed_count_ = pdf_->GetAnnotCount();
  last_listed_ = qvRef<qvPDFAnnot>(listed_count_ ? pdf_->GetAnnot(listed_count_ - 1) : nullptr);
}

// When the time of the page ends, or its file fails to give some, the rest is read by whoever asks
// next.
void qvReportPage::ReadAnnotations() {
  if (!pdf_ || !pdf_->GetDocument() || !GetDocument() || KnowsAnnotations()) return;
  const qvLostReads lost(pdf_->GetSource());
  const bool was_whole = listed_count_ != not_whole;
  const Annotations list = ListOf(*pdf_.get());
  if (qvPageWork::IsOver()) return;
  const AnnotationSet before = SetOf(listed_);
  const AnnotationSet now = SetOf(list);
  NoteAnnotations(list);

  std::erase_if(objects_.All(), [&](const qvRef<qvPDFObject>& object) {
    const qvPDFAnnot* const annotation = object->GetSourceAnnotation().get();
    const bool goes =
        object->IsAnnotation() && before.contains(annotation) && !now.contains(annotation);
    if (goes) object->SetPage(no_page);
    return goes;
  });
  std::unordered_map<const qvPDFAnnot*, qvAnnotationSource*> sources;
  for (const qvRef<qvPDFObject>& object : objects_.All()) {
    if (qvAnnotationSource* const source = object->GetAnnotationSource()) {
      sources.emplace(source->Get().get(), source);
    }
  }

  const auto index = static_cast<std::int32_t>(pdf_->GetDocument()->GetPageIndex(pdf_.get()));
  Objects made;
  Annotations replies;
  Annotations read;
  for (const qvRef<qvPDFAnnot>& annotation : list) {
    if (IsTimeOver(read.size() + replies.size())) break;
    const bool is_known = before.contains(annotation.get()) || sources.contains(annotation.get());
    const bool is_done = is_known || annotation->Subtype == "Popup";
    if (!is_done && FindThread(*annotation, now)) {
      replies.push_back(annotation);
      continue;
    }
    const qvLostReads lost_field(pdf_->GetSource());
    const qvRef<qvPDFObject> object =
        is_done ? nullptr : qvMakeAnnotationObject(*annotation, *pdf_.get(), *GetDocument());
    if (lost_field && !qvKeptStream::StaysFailed(pdf_->GetSource()->GetMainStream().GetStream()))
      continue;
    read.push_back(annotation);
    if (is_done) continue;
    object->SetPage(index);
    object->ReadFromPDFAnnotation(*annotation);
    sources.emplace(annotation.get(), object->GetAnnotationSource());
    has_new_links_ |= annotation->Subtype == "Link";
    made.push_back(object);
  }
  const bool is_whole = read.size() + replies.size() == list.size() && !lost;
  for (const qvRef<qvPDFAnnot>& reply : replies) {
    const auto thread = sources.find(FindThread(*reply, now));
    if (thread == sources.end()) continue;
    read.push_back(reply);
    if (thread->second) thread->second->replies.push_back(reply);
  }
  if (!is_whole) {
    listed_ = std::move(read);
    listed_count_ = not_whole;
  }
  // What the file had lies below the annotations that were put on the page before it was read.
  Objects& all = objects_.All();
  if (!was_whole && !before.empty()) {
    all = Merge(all, made, list);
    return;
  }
  const auto place =
      before.empty() ? std::ranges::find_if(all, &qvPDFObject::IsAnnotation) : all.end();
  all.insert(place, made.begin(), made.end());
}

bool qvReportPage::WriteAnnotations() {
  if (!pdf_) return true;
  WritePageActions();
  if (listed_.empty() && objects_.All().empty()) return true;
  {
    const qvLastingWork lasting;  // a list without the rest would take it away from the page
    ReadAnnotations();
  }
  SettleLinks();

  const AnnotationSet listed = SetOf(listed_);
  Annotations of_objects;
  Annotations list;
  for (std::size_t i = 0; i < objects_.All().size(); ++i) {
    const qvRef<qvPDFObject> object = objects_.All()[i];
    if (!object->IsAnnotation() || FindLinkPlaces(*object)) continue;
    const qvRef<qvPDFAnnot> annotation = object->WriteToPDFAnnotation();
    if (!annotation && object->GetAnnotationSource()) return false;
    if (!annotation) continue;
    of_objects.push_back(annotation);
    AddWithWindow(annotation, listed, list);
    for (const qvRef<qvPDFAnnot>& reply : object->GetAnnotationSource()->replies)
      AddWithWindow(reply, listed, list);
  }

  if (Holds(listed_, list, of_objects)) return true;

  AddOtherWindows(listed_, list);
  CVariantArray entries;
  for (const qvRef<qvPDFAnnot>& annotation : list) {
    if (!listed.contains(annotation.get())) annotation->Remove("P");  // may name another page
    entries.Add(qvVariant::Object(annotation));
  }
  if (entries.IsEmpty()) {
    pdf_->Remove("Annots");
  } else {
    pdf_->Set("Annots", qvVariant::Array(std::move(entries)));
  }
  NoteAnnotations(std::move(list));
  return true;
}

// ---- Links ----

void qvReportPage::NoteLinks(const Objects& words) {
  if (!interpreted_ || !std::exchange(has_new_links_, false)) return;
  Objects links;
  Objects made;  // not by the file, so they may lie on anything
  for (const qvRef<qvPDFObject>& object : objects_.All()) {
    const auto* const annotation = dynamic_cast<const qvPDFHyperLink*>(
        object->IsAnnotation() ? object->GetSourceAnnotation().get() : nullptr);
    if (annotation) (annotation->GetSource() ? links : made).push_back(object);
  }
  if (links.empty() && made.empty()) return;
  if (!links_) links_ = std::make_unique<qvPageLinks>();
  links_->Note(links, words);
  links_->Note(made, objects_.All());
}

qvPageLinks* qvReportPage::GetLinks() {
  if (!interpreted_) return nullptr;
  ReadAnnotations();
  if (has_new_links_) NoteLinks(Objects(objects_.All()));
  return links_.get();
}

void qvReportPage::NoteLinksAnew() {
  links_ = nullptr;
  has_new_links_ = true;
  GetLinks();
}

std::optional<std::vector<qvLinkPlace>> qvReportPage::FindLinkPlaces(const qvPDFObject& object) {
  return links_ ? links_->FindPlaces(object) : std::nullopt;
}

qvPDFObject* qvReportPage::FindWordsOf(const qvPDFObject& link) const {
  return link.IsAnnotation() && links_ ? links_->FindWords(link) : nullptr;
}

void qvReportPage::SettleLinks() {
  qvPageLinks* const links = GetLinks();
  if (!links || links->Settle()) return;
  has_new_links_ = true;
  GetLinks();
}

void qvReportPage::WhereShown(qvPDFObject& object, const std::function<void()>& visit) {
  const auto places = object.IsAnnotation() ? FindLinkPlaces(object) : std::nullopt;
  if (!places) return visit();
  for (const qvLinkPlace& place : *places) {
    const qvPlacedLink there(object, place);
    visit();
  }
}
