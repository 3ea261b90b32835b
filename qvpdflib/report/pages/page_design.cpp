/*
 * Saves what the PDF part of a page can't say about its objects, as names, added attributes or
 * whole records, and gives it back when the page is read again. Objects of the content are known
 * by where they were drawn, counted from its end, or by how many operators lie below them;
 * annotations by index and rectangle. WriteContent and CopyTexts both rely on MakeEntries for one
 * order of entries. ReadContent has to run before the page is interpreted; if the fingerprint
 * fits, Apply interprets the page, has Match pair objects with entries, and puts the recorded ones
 * in place.
 */
#include "report/pages/page_design.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "pdf/document/annotations/annot.h"
#include "report/content/writing/editable_content.h"
#include "report/document/names/joined_ids.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"
#include "report/text/object/text.h"

namespace {

// By which a content is known again.
struct Fingerprint {
  // Both the length and the bytes in their order count; the sum is unsigned and may wrap. It is
  // saved with the design, so counting in another way would make designs that are already stored
  // no longer fit.
  explicit Fingerprint(ByteView content = {}) : length(static_cast<std::uint32_t>(content.size())) {
    for (const std::uint8_t byte : content)
      sum = (sum ^ byte) * 16777619;
  }
  // Records count in twips, so they fit only a page that was shrunk as theirs was.
  Fingerprint(ByteView content, const qvPDFPage& page) : Fingerprint(content) {
    // At a scale of 1 the difference is 0 and has no bits set, so such a page keeps the plain sum
    // of its content.
    sum ^= std::bit_cast<std::uint32_t>(1 - page.GetFitScale());
  }
  friend bool operator==(const Fingerprint&, const Fingerprint&) = default;

  std::uint32_t length;
  std::uint32_t sum = 2166136261;
};

// ---- The details of an object that comes back from the PDF part ----

bool HasDetails(const qvPDFObject& object) {
  return !object.GetName().IsEmpty() || object.GetDynAttribCount() > 0;
}

// What came from a content may have what no record holds. Groups come from nowhere else.
bool HasLookOfContent(const qvPDFObject& object) {
  // For these the object read from the content stays, and only its details are put back; a record
  // in its place would lose glyphs or transparency.
  const auto* const text = dynamic_cast<const qvText*>(&object);
  return object.GetTransparency() || (text && text->HasGlyphs()) ||
         object.GetType() == qvObjectTypeGroup;
}

// A flattened annotation or field shows what its dictionary says.
bool LooksLikeItsRecord(const qvPDFObject& object) {
  if (HasLookOfContent(object)) return false;
  const qvRef<qvPDFAnnot>& annotation = object.GetSourceAnnotation();
  return !annotation || (!annotation->GetSource() && annotation->Subtype != "Widget");
}

// An object that has nothing but these.
qvRef<qvObject> MakeDetails() {
  // Has the form of any other object, so saving and loading it needs no format of its own.
  return qvMakeRef<qvObject>(qvObjectTypeUnknown);
}

void CopyDetails(const qvObject& from, qvObject& to) {
  to.SetName(from.GetName());
  to.CopyAddedAttributes(from);
}

void WriteDetails(qvRecordWriter& writer, const qvObject& object) {
  const qvRef<qvObject> details = MakeDetails();
  CopyDetails(object, *details);
  details->Save(writer);
}

qvRef<qvObject> ReadDetails(qvRecordReader& reader) {
  qvRef<qvObject> details = MakeDetails();
  return details->Load(reader) ? details : nullptr;
}

// Null for what can't lie on a page.
qvRef<qvPDFObject> ReadPageObject(qvRecordReader& reader) {
  const qvRef<qvObject> object = reader.ReadObject();
  // Must come before the cast below, which checks nothing itself.
  if (!qvReportPage::CanHold(object.get())) return nullptr;
  object->ResolveSharedReferences();
  return qvRef<qvPDFObject>(static_cast<qvPDFObject*>(object.get()));
}

// By which an annotation is known again; files round its numbers.
qvRectF PlaceOnPage(const qvPDFAnnot& annotation, const qvPDFPage& page) {
  // Rectangles are compared in the scale of the page as it is shown, both when writing and when
  // reading.
  return qvMatrix::Scale(page.GetFitScale(), page.GetFitScale()).BoundsOf(annotation.GetRect());
}

bool IsSamePlace(const qvRectF& own, const qvRectF& rect) {
  return own.DistanceOfEdges(rect) < 0.1f;
}

std::unordered_set<const qvPDFObject*> SetOf(const qvReportPage::Objects& objects) {
  std::unordered_set<const qvPDFObject*> set;
  for (const qvRef<qvPDFObject>& object : objects)
    set.insert(object.get());
  return set;
}

}  // namespace

void qvPageDesign::Adopt(qvPDFObject& object) {
  object.SetPage(page_.GetPage());
  // Remembers that the object came from a design, not from the content. Without this the next
  // MakeEntries would take it for one that was read and save only its details.
  page_.designed_.emplace_back(&object);
  // There is a joiner only while ids are being joined, as when a page is copied.
  if (qvJoinedIds* const joined = page_.GetDocument()->GetNames().GetJoinedIds())
    joined->Adopt(object);
}

// ---- Content ----

qvPageDesign::Entries qvPageDesign::MakeEntries() {
  const auto designed = SetOf(page_.designed_);
  // A copy, because objects take their ranges out of it below; what is left at the end was drawn
  // by something else.
  auto drawn = page_.drawn_;
  qvReportPage::Objects objects = page_.objects_.All();
  std::erase_if(objects, [](const auto& object) { return object->IsAnnotation(); });

  Entries entries;
  std::uint32_t kept = 0;
  // Counts the objects of the content that lie above the current one; annotations have been taken
  // out and don't count.
  auto above = static_cast<std::uint32_t>(objects.size());
  for (const qvRef<qvPDFObject>& object : objects) {
    --above;
    const auto operators = static_cast<std::uint32_t>(page_.Content().CountOperators(*object));
    const bool is_read = operators > 0 && !designed.contains(object.get());
    const Use use = is_read || !LooksLikeItsRecord(*object) ? Use::Details : Use::Record;
    const auto found = drawn.extract(object.get());
    const auto [start, end] = found ? found.mapped() : qvPDFObject::SourceRange();
    if (start > end) {
      // Ranges count from the end of the content, so the start is the larger number. In 1000
      // bytes, what was drawn from 200 to 260 has start 800 and end 740, and gives first 740 and
      // count 60.
      entries.push_back({Place::Drawn, use, end, start - end, object});
    } else if (!found && operators > 0 && !object->IsWrittenAnew()) {
      // An object that would come back the same by itself gets no entry.
      if (use == Use::Record || HasDetails(*object) || designed.contains(object.get()))
        entries.push_back({Place::Kept, use, kept, operators, object});
      // Grows for objects without an entry too, since Match counts them all: kept objects with 3,
      // 5 and 2 operators start at 0, 3 and 8.
      kept += operators;
    } else {
      // Nothing in the content shows this one, so its record is the only trace, and its place is
      // the number of objects above it.
      entries.push_back({Place::Unseen, Use::Record, above, 0, object});
    }
  }
  // What was drawn without an object comes back as one and has to be taken off again. With page
  // numbers in the document it is marked Nothing, which Apply lets stay if the document then has
  // none; Blank goes in any case.
  const Use other = page_.GetDocument()->HasPageNumbers() ? Use::Nothing : Use::Blank;
  for (const auto& [object, range] : drawn)
    entries.push_back({Place::Drawn, other, range.end, range.start - range.end});
  return entries;
}

bool qvPageDesign::WriteContent(qvRecordWriter& writer) {
  if (!page_.released_names_.empty()) page_.Interpret();
  const Entries entries = MakeEntries();
  if (entries.empty()) return false;
  const qvReportDoc::PageReading reading(*page_.GetDocument(), page_.GetPage());
  // ReadContent takes the sum of the page's content as it then is, so this has to be the content
  // as it will be saved.
  writer.Write(Fingerprint(page_.Pdf()->GetPreparedContent(), *page_.Pdf()));
  writer.Write(static_cast<std::uint32_t>(entries.size()));
  for (const auto& [place, use, first, count, object] : entries) {
    // The order of these four and of the body after them is the format; ReadContent reads them in
    // the same way.
    writer.Write(place);
    writer.Write(use);
    writer.Write(first);
    writer.Write(count);
    if (use == Use::Details) WriteDetails(writer, *object);
    if (use == Use::Record) object->Save(writer);
  }
  return true;
}

std::vector<qvRef<qvObject>> qvPageDesign::CopyTexts() {
  const auto designed = SetOf(page_.designed_);
  std::vector<qvRef<qvObject>> copies;
  for (const Entry& entry : MakeEntries()) {
    // Each entry gets a slot, null where its own record will do, because ReadContent finds the
    // copies by index.
    qvRef<qvObject>& copy = copies.emplace_back();
    const auto* const text = dynamic_cast<const qvText*>(entry.object.get());
    // Leaves out texts that were kept from the content and not designed: they are read from the
    // copied content again.
    if (!text || entry.use != Use::Details ||
        (entry.place == Place::Kept && !designed.contains(text)))
      continue;
    copy = page_.GetDocument()->CreateObject(text->GetType(), entry.object.get());
    if (!copy) continue;
    copy->SetName(text->GetName());
    static_cast<qvText&>(*copy).SetOptimized(text->GetOptimized());
    copy->SetModified(false);
  }
  return copies;
}

bool qvPageDesign::ReadContent(qvRecordReader& reader, std::span<const qvRef<qvObject>> copies) {
  Fingerprint fingerprint;
  std::uint32_t left = 0;
  if (!reader.Read(fingerprint) || !reader.Read(left)) return false;
  Entries entries;
  for (; left > 0; --left) {
    auto& [place, use, first, count, object] = entries.emplace_back();
    // All entries are read even if none will be used, so that the reader then stands behind them.
    if (!reader.Read(place) || !reader.Read(use) || !reader.Read(first) || !reader.Read(count))
      return false;
    if (use == Use::Details) object = ReadDetails(reader);
    if (use == Use::Record) object = ReadPageObject(reader);
    // Only Nothing and Blank go without a body. Any other use without an object means a damaged
    // record, and the page stays as it was.
    if (!object && use != Use::Nothing && use != Use::Blank) return false;
    // A copied text replaces the details just read and from here on counts as a record. Without
    // copies the span is empty and nothing changes.
    if (entries.size() <= copies.size() && copies[entries.size() - 1]) {
      use = Use::Record;
      object = copies[entries.size() - 1];
    }
  }
  // A content that was changed elsewhere, or a page interpreted already, drops the design without
  // an error; the page then shows what its content says.
  if (!page_.IsInterpreted() && Fingerprint(page_.Pdf()->GetContent(), *page_.Pdf()) == fingerprint)
    Apply(entries, fingerprint.length);
  return true;
}

// For each object of the page the entry that it belongs to, or null.
std::vector<const qvPageDesign::Entry*> qvPageDesign::Match(const Entries& entries,
                                                            std::uint32_t length) {
  using Starts = std::map<std::uint32_t, const Entry*>;
  Starts kept, drawn;
  for (const Entry& entry : entries) {
    // An empty range can't hold any number, but in the map it could push out a real one with the
    // same start.
    if (entry.count > 0 && entry.place == Place::Kept) kept[entry.first] = &entry;
    if (entry.count > 0 && entry.place == Place::Drawn) drawn[entry.first] = &entry;
  }
  const auto find = [](const Starts& starts, std::uint32_t number) -> const Entry* {
    // Takes the last range that starts at or below the number, then checks that it reaches that
    // far. With ranges 0 to 3 and 8 to 10, the number 5 finds the first and is refused.
    const auto next = starts.upper_bound(number);
    const Entry* const entry = next == starts.begin() ? nullptr : std::prev(next)->second;
    return entry && number - entry->first < entry->count ? entry : nullptr;
  };
  std::vector<const Entry*> matches;
  std::uint32_t kept_below = 0;
  for (const qvRef<qvPDFObject>& object : page_.objects_.All()) {
    const std::uint32_t end = object->GetSourceRange().end;
    // Turns the end of the object into a distance from the end of the content, as MakeEntries has
    // it: an end at 260 of 1000 gives 740. Without an end there is nothing to match by.
    const Entry* const entry = end ? find(drawn, length - end) : nullptr;
    matches.push_back(entry || !end ? entry : find(kept, kept_below));
    // Objects outside the drawn ranges count as kept, with or without an entry. If 5 operators
    // after the first 3 come back as two objects of 2 and 3, they have 3 and 5 below them, and
    // both fall into the entry from 3 to 8.
    if (!entry && end)
      kept_below += static_cast<std::uint32_t>(page_.Content().CountOperators(*object));
  }
  return matches;
}

void qvPageDesign::Apply(const Entries& entries, std::uint32_t length) {
  page_.Interpret();
  // They lie above all that comes back.
  const auto is_content = [](const auto& object) { return !object->IsAnnotation(); };
  qvReportPage::Objects& all = page_.objects_.All();
  // Both groups keep their order. Only the content stays in the list for Match, whose result then
  // has the same indexes as the loop below.
  const auto first_annotation = std::stable_partition(all.begin(), all.end(), is_content);
  const qvReportPage::Objects annotations(first_annotation, all.end());
  all.erase(first_annotation, all.end());
  const std::vector<const Entry*> matches = Match(entries, length);
  qvReportPage::Objects objects;
  qvEditableContent::Joins joins;
  std::unordered_set<const Entry*> used;
  for (std::size_t i = 0; i < matches.size(); ++i) {
    const qvRef<qvPDFObject>& read = page_.objects_.All()[i];
    const Entry* const entry = matches[i];
    // One entry may fit several objects that were read. Only the first takes its details or makes
    // room for the recorded object, so nothing appears twice.
    const bool is_first = entry && used.insert(entry).second;
    // A page number gives way only to another one.
    const bool stays =
        entry && entry->use == Use::Nothing && !page_.GetDocument()->HasPageNumbers();
    if (!entry || stays || entry->use == Use::Details) {
      if (is_first && !stays) CopyDetails(*entry->object, *read);
      objects.push_back(read);
      continue;
    }
    read->SetPage(qvPDFObject::no_page);
    // Nothing and Blank leave the place empty.
    if (entry->use != Use::Record) continue;
    const qvRef<qvPDFObject> made(static_cast<qvPDFObject*>(entry->object.get()));
    // Every part that was read is noted with the object that replaces it, also those after the
    // first.
    joins.emplace(read.get(), made);
    if (is_first) objects.push_back(made);
  }
  page_.Content().Join(joins);

  // From the top down, so that those above are there to be counted.
  for (const Entry& entry : entries | std::views::reverse) {
    if (entry.use != Use::Record) continue;
    auto& made = static_cast<qvPDFObject&>(*entry.object);
    // With A, B and C in the list, an unseen object that had one above it goes between B and C. A
    // drawn one that no object matched goes on top.
    const std::size_t above = entry.place == Place::Unseen ? entry.first : 0;
    // The list may have become shorter than it was, so the count is cut to its size.
    const auto place = objects.end() - static_cast<std::ptrdiff_t>(std::min(above, objects.size()));
    if (!used.contains(&entry)) objects.emplace(place, &made);
    Adopt(made);
  }
  objects.insert(objects.end(), annotations.begin(), annotations.end());
  page_.objects_.All() = std::move(objects);
  for (const qvRef<qvPDFObject>& object : page_.objects_.All()) {
    // Waits until the list is complete. Annotations are left out here; ReadAnnotations sees to the
    // names of those it replaces.
    if (!object->GetName().IsEmpty() && !object->IsAnnotation())
      page_.GetDocument()->MakeUniqueObjectName(*object);
  }
}

// ---- Annotations ----

// Of widgets the form says all but the details.
bool qvPageDesign::WriteAnnotations(qvRecordWriter& writer) {
  const auto designed = SetOf(page_.designed_);
  const auto needs_record = [&](const qvPDFObject& object) {
    // Needs an annotation to look at, so the loop below skips objects without one before it asks.
    const qvPDFAnnot& annotation = *object.GetSourceAnnotation();
    return annotation.Subtype != "Widget" && !HasLookOfContent(object) &&
           (!annotation.GetSource() || designed.contains(&object));
  };
  std::unordered_map<const qvPDFAnnot*, qvPDFObject*> objects;
  for (const qvRef<qvPDFObject>& object : page_.objects_.All()) {
    if (!object->IsAnnotation() || !object->GetSourceAnnotation()) continue;
    if (needs_record(*object) || object->GetDynAttribCount() > 0)
      objects.emplace(object->GetSourceAnnotation().get(), object.get());
  }
  if (objects.empty()) return false;

  const auto count = static_cast<std::uint32_t>(page_.Pdf()->GetAnnotCount());
  // The count also ends the list: indexes stay below it, so when it comes again no more entries
  // follow.
  writer.Write(count);
  for (std::uint32_t index = 0; index < count; ++index) {
    const auto found = objects.find(page_.Pdf()->GetAnnot(index));
    if (found == objects.end()) continue;
    qvPDFObject& object = *found->second;
    writer.Write(index);
    writer.Write(PlaceOnPage(*found->first, *page_.Pdf()));
    writer.Write(std::uint8_t{needs_record(object)});
    // The record is loaded over an object that has already read its annotation. A default left out
    // would let the annotation's value stand.
    if (needs_record(object)) writer.IncludeDefaultsOnce();
    needs_record(object) ? object.Save(writer) : WriteDetails(writer, object);
  }
  writer.Write(count);
  return true;
}

bool qvPageDesign::ReadAnnotations(qvRecordReader& reader) {
  std::uint32_t count = 0;
  if (!reader.Read(count)) return false;
  // Has the annotations made into objects first; the places below are indexes into that list.
  page_.GetKnownObjects();
  std::unordered_map<const qvPDFAnnot*, std::size_t> places;
  for (std::size_t i = 0; i < page_.objects_.All().size(); ++i) {
    if (const auto& annotation = page_.objects_.All()[i]->GetSourceAnnotation())
      places.emplace(annotation.get(), i);
  }
  for (std::uint32_t index = 0; reader.Read(index);) {
    if (index == count) return true;
    std::uint8_t has_record = 0;
    qvRectF rect;
    if (!reader.Read(rect) || !reader.Read(has_record)) return false;
    // The record is needed twice, and reading moves on, so a copy of the reader keeps its
    // beginning for the second load.
    qvRecordReader again = reader;
    const qvRef<qvObject> read =
        has_record ? qvRef<qvObject>(ReadPageObject(reader)) : ReadDetails(reader);
    if (!read) return false;
    const auto place = places.find(page_.Pdf()->GetAnnot(index));
    // An annotation that is gone or has moved since is passed over; its entry has been read by
    // then, so the next one starts in the right place.
    if (place == places.end() || !IsSamePlace(PlaceOnPage(*place->first, *page_.Pdf()), rect))
      continue;
    qvRef<qvPDFObject>& object = page_.objects_.All()[place->second];
    if (!has_record) {
      object->CopyAddedAttributes(*read);
      continue;
    }
    // It takes its annotation in first; the record then says what that can't.
    const qvRef<qvPDFObject> made(static_cast<qvPDFObject*>(read.get()));
    made->SetPage(page_.GetPage());
    made->ReadFromPDFAnnotation(*object->GetSourceAnnotation());
    made->Load(again);
    made->ResolveSharedReferences();
    made->SetModified(false);
    // The new object takes the exact slot of the old one, so the order of annotations and the
    // indexes in the map stay valid.
    std::exchange(object, made)->SetPage(qvPDFObject::no_page);
    Adopt(*made);
    // A name made now might be that of an object on a later page.
    if (!made->GetName().IsEmpty()) page_.GetDocument()->MakeUniqueObjectName(*made);
  }
  // The records ended before the closing count. What was put back up to then stays on the page.
  return false;
}
