/*
 * Keeps beside a page what its PDF content and annotations can't say about its objects, and puts
 * it back when the page is read. For the content, each object is sorted by what became of it in
 * the prepared bytes; on reading, Apply matches these entries by byte range with the objects that
 * the content gives. Annotations are matched by their index instead. WriteContent needs the
 * content to be prepared first, and ReadContent changes a page only while it is uninterpreted and
 * its bytes have the same fingerprint. Readers take the fields in exactly the order in which the
 * writers put them.
 */
#include "report/pages/pagedesign.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "pdf/document/annot.h"
#include "report/document/reportdoc.h"
#include "report/model/dynamicattribute.h"
#include "report/model/record.h"
#include "report/pages/editablecontent.h"

namespace {

// By which a content is known again.
struct Fingerprint {
  // An FNV-1a hash, meant to wrap around at 32 bits. The sum has its starting value before this
  // body runs, since member initializers come first. The length serves Apply as well, which turns
  // positions in the content into distances from its end.
  explicit Fingerprint(ByteView content = {}) : length(static_cast<std::uint32_t>(content.size())) {
    for (const std::uint8_t byte : content)
      sum = (sum ^ byte) * 16777619;
  }
  friend bool operator==(const Fingerprint&, const Fingerprint&) = default;

  std::uint32_t length;
  std::uint32_t sum = 2166136261;
};

// ---- The details of an object that comes back from the PDF part ----

bool HasDetails(const qvPDFObject& object) {
  return !object.GetName().IsEmpty() || object.GetDynAttribCount() > 0;
}

// An object that has nothing but these.
qvRef<qvObject> MakeDetails() {
  return qvMakeRef<qvObject>(qvObjectTypeUnknown);
}

// The name is replaced even by an empty one, while attributes that the target already has stay.
void CopyDetails(const qvObject& from, qvObject& to) {
  to.SetName(from.GetName());
  qvCopyAddedAttributes(from, to);
}

// Saving a bare object that has taken over only the details keeps everything else about the real
// object out of the record.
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
  // CanHold is false for null and for what isn't a qvPDFObject, so the cast below rests on it.
  const qvRef<qvObject> object = reader.ReadObject();
  if (!qvReportPage::CanHold(object.get())) return nullptr;
  object->ResolveSharedReferences();
  return qvRef<qvPDFObject>(static_cast<qvPDFObject*>(object.get()));
}

std::unordered_set<const qvPDFObject*> SetOf(const qvReportPage::Objects& objects) {
  std::unordered_set<const qvPDFObject*> set;
  for (const qvRef<qvPDFObject>& object : objects)
    set.insert(object.get());
  return set;
}

}  // namespace

void qvCopyAddedAttributes(const qvObject& from, qvObject& to) {
  for (std::uint32_t i = 0; i < from.GetDynAttribCount(); ++i) {
    // Added attributes come after the object's ordinary keys, hence the index CountKeys() + i.
    const DynamicAttribute& row =
        *from.FindDynamicAttribute(from.GetAttributePtr(from.CountKeys() + i)->Id);
    if (to.FindAttribute(row.Id)) continue;
    DynamicAttribute copy;
    // The assignment takes over the Attribute part only; the texts, as strings of their own, and
    // the value follow one by one.
    static_cast<Attribute&>(copy) = row;
    copy.SetTexts(std::u16string(row.Name), std::u16string(row.HelpString),
                  std::u16string(row.Values));
    copy.value = row.value;
    to.AddToDynamicAttributeList(std::move(copy));
  }
}

// Being in designed_ marks an object as restored from a record. Later writes need that: its source
// range or source annotation alone would make it look like one that the PDF part can give back by
// itself.
void qvPageDesign::Adopt(qvPDFObject& object) {
  object.SetPage(page_.GetPage());
  page_.designed_.emplace_back(&object);
  if (!object.GetName().IsEmpty()) page_.GetDocument()->MakeUniqueObjectName(object);
}

// ---- Content ----

std::vector<qvPageDesign::Entry> qvPageDesign::MakeEntries() {
  // Goes through the objects from bottom to top, without annotations. Ranges count back from the
  // end of the content, so one that holds bytes has a start greater than its end: bytes 700 to 800
  // of 1000 are start 300 and end 200.
  const auto designed = SetOf(page_.designed_);
  auto drawn = page_.drawn_;
  qvReportPage::Objects objects = page_.objects_;
  std::erase_if(objects, [](const auto& object) { return object->IsAnnotation(); });

  std::vector<Entry> entries;
  std::uint32_t kept = 0;
  for (std::size_t i = 0; i < objects.size(); ++i) {
    const qvPDFObject& object = *objects[i];
    const bool is_read = object.GetSourceRange().end != 0 && !designed.contains(&object);
    // Taking the object out of the copy leaves in it, after the loop, only what was drawn without
    // being an object of the page.
    const auto found = drawn.extract(&object);
    const Range range = found ? found.mapped() : Range();
    if (range.start > range.end && !is_read) {
      entries.push_back({Fate::Made, 0, range, objects[i]});
    } else if (range.start > range.end) {
      entries.push_back({Fate::Redrawn, 0, range, objects[i]});
    } else if (!found && is_read && !object.IsModified()) {
      if (HasDetails(object)) entries.push_back({Fate::Kept, kept, {}, objects[i]});
      // Counts objects without details too, though they get no entry. When only the third of three
      // kept objects has a name, its entry says 2, and Apply finds it by counting the same way.
      ++kept;
    } else {
      const auto above = static_cast<std::uint32_t>(objects.size() - i - 1);
      entries.push_back({Fate::Unseen, above, {}, objects[i]});
    }
  }
  for (const auto& [object, range] : drawn)
    entries.push_back({Fate::Passing, 0, range, nullptr});
  return entries;
}

// An entry that is Passing has no object, so nothing follows its three numbers. Kept and Redrawn
// ones need only their details, because the content gives back the rest.
bool qvPageDesign::WriteContent(qvRecordWriter& writer) {
  const std::vector<Entry> entries = MakeEntries();
  if (entries.empty()) return false;
  writer.Write(Fingerprint(page_.Pdf()->GetPreparedContent()));
  writer.Write(static_cast<std::uint32_t>(entries.size()));
  for (const auto& [fate, number, range, object] : entries) {
    writer.Write(fate);
    writer.Write(number);
    writer.Write(range);
    if (fate == Fate::Kept || fate == Fate::Redrawn) WriteDetails(writer, *object);
    if (fate == Fate::Made || fate == Fate::Unseen) object->Save(writer);
  }
  return true;
}

// All entries are read even if they turn out not to fit the page, so that the reader ends up
// behind them. A different fingerprint is no error: the result is true and the page stays as it
// is.
bool qvPageDesign::ReadContent(qvRecordReader& reader) {
  Fingerprint fingerprint;
  std::uint32_t count = 0;
  if (!reader.Read(fingerprint) || !reader.Read(count)) return false;
  std::vector<Entry> entries;
  for (; count > 0; --count) {
    Entry& entry = entries.emplace_back();
    if (!reader.Read(entry.fate) || !reader.Read(entry.number) || !reader.Read(entry.range))
      return false;
    if (entry.fate == Fate::Passing) continue;
    const bool has_record = entry.fate == Fate::Made || entry.fate == Fate::Unseen;
    entry.object = has_record ? qvRef<qvObject>(ReadPageObject(reader)) : ReadDetails(reader);
    // Values beyond the last fate come from bytes that make no sense.
    if (!entry.object || entry.fate > Fate::Passing) return false;
  }
  if (!page_.IsInterpreted() && Fingerprint(page_.Pdf()->GetContent()) == fingerprint)
    Apply(std::move(entries), fingerprint.length);
  return true;
}

// Rebuilds the page's list in one pass over the objects that the content gives. Entries and
// objects are both walked in content order, so one step forward in either is enough. The pointers
// in `drawn` lead into `entries`, which must not be rearranged after the partition.
void qvPageDesign::Apply(std::vector<Entry> entries, std::uint32_t length) {
  const auto unseen = std::ranges::stable_partition(
      entries, [](const Entry& entry) { return entry.fate != Fate::Unseen; });
  std::unordered_map<std::uint32_t, const qvObject*> kept_details;
  std::vector<const Entry*> drawn;
  for (const Entry& entry : std::span(entries.begin(), unseen.begin())) {
    if (entry.fate == Fate::Kept) kept_details[entry.number] = entry.object.get();
    // A range that starts further from the end than the content is long can't belong to it.
    if (entry.fate != Fate::Kept && entry.range.start <= length) drawn.push_back(&entry);
  }
  // Distances from the end fall as the content goes on, so the greatest start comes first.
  std::ranges::sort(drawn, std::greater(), [](const Entry* entry) { return entry->range.start; });

  page_.Interpret();
  qvReportPage::Objects objects;
  qvEditableContent::Joins joins;
  auto next = drawn.begin();
  const Entry* begun = nullptr;
  std::uint32_t kept = 0;
  for (const qvRef<qvPDFObject>& object : page_.objects_) {
    // How far the object's end is from the end of the content. With an entry from 300 to 200, an
    // object that ends at byte 750 of 1000 has place 250 and belongs to it; so does one at 800
    // with place 200, but not one at 700 with place 300. At 850, place 150 is past the entry, and
    // the next one is tried.
    const std::uint32_t place = length - object->GetSourceRange().end;
    const bool is_read = object->GetSourceRange().end != 0;
    while (is_read && next != drawn.end() && place < (*next)->range.end)
      ++next;
    const Entry* const entry =
        is_read && next != drawn.end() && place < (*next)->range.start ? *next : nullptr;
    // Several objects may fall into one range. Only the first brings in the made object or takes
    // the details; otherwise a made object would be listed twice or a name given to several
    // pieces.
    const bool is_first = entry != std::exchange(begun, entry);
    if (entry && (entry->fate == Fate::Made || entry->fate == Fate::Passing)) {
      // What the content gives here leaves the page, either for the object made from its record
      // or, when passing, for nothing.
      object->SetPage(qvPDFObject::no_page);
      if (entry->fate == Fate::Passing) continue;
      const qvRef<qvPDFObject> made(static_cast<qvPDFObject*>(entry->object.get()));
      joins.emplace(object.get(), made);
      if (is_first) objects.push_back(made);
      continue;
    }
    // The counter moves for each kept object, with or without details; numbers that have no entry
    // yield null. Objects that don't come from the content at all stay without details.
    const qvObject* const details = !is_read   ? nullptr
                                    : !entry   ? kept_details[kept++]
                                    : is_first ? entry->object.get()
                                               : nullptr;
    if (details) CopyDetails(*details, *object);
    if (details && !object->GetName().IsEmpty()) page_.GetDocument()->MakeUniqueObjectName(*object);
    objects.push_back(object);
  }
  page_.Content().Join(joins);

  // An object that drew nothing which the content gives back lies on top.
  for (const Entry* const entry : drawn) {
    if (entry->fate != Fate::Made) continue;
    auto& made = static_cast<qvPDFObject&>(*entry->object);
    if (made.GetSourceRange().end == 0) objects.emplace_back(&made);
    Adopt(made);
  }
  // From the topmost down, so that those which lay above are already back when they are counted.
  // With A, B, U, V from the bottom up, V has 0 above it and goes to the end; U has 1 and goes in
  // just below V. A number larger than the list puts the object at the bottom.
  for (const Entry& entry : unseen | std::views::reverse) {
    auto& object = static_cast<qvPDFObject&>(*entry.object);
    objects.emplace(objects.end() - std::min<std::ptrdiff_t>(entry.number, std::ssize(objects)),
                    &object);
    Adopt(object);
  }
  // Only now, since the loop above still walked the old list.
  page_.objects_ = std::move(objects);
}

// ---- Annotations ----

// Of widgets the form says all but the details.
bool qvPageDesign::WriteAnnotations(qvRecordWriter& writer) {
  // Writes the number of annotations, then for each one with something to say its index, a flag
  // and its record, and at last the number again as the end mark, which no index can equal. With
  // three annotations of which only the second counts, that is 3, 1, flag, record, 3.
  const auto designed = SetOf(page_.designed_);
  // A full record is for annotations that have no source in the file or were restored from a
  // record before. Others write their details alone, and only if attributes were added.
  const auto needs_record = [&](const qvPDFObject& object) {
    const qvPDFAnnot& annotation = *object.GetSourceAnnotation();
    return annotation.Subtype != "Widget" &&
           (!annotation.GetSource() || designed.contains(&object));
  };
  std::unordered_map<const qvPDFAnnot*, qvPDFObject*> objects;
  for (const qvRef<qvPDFObject>& object : page_.objects_) {
    if (!object->IsAnnotation() || !object->GetSourceAnnotation()) continue;
    if (needs_record(*object) || object->GetDynAttribCount() > 0)
      objects.emplace(object->GetSourceAnnotation().get(), object.get());
  }
  if (objects.empty()) return false;

  const auto count = static_cast<std::uint32_t>(page_.Pdf()->GetAnnotCount());
  writer.Write(count);
  for (std::uint32_t index = 0; index < count; ++index) {
    const auto found = objects.find(page_.Pdf()->GetAnnot(index));
    if (found == objects.end()) continue;
    qvPDFObject& object = *found->second;
    writer.Write(index);
    writer.Write(std::uint8_t{needs_record(object)});
    needs_record(object) ? object.Save(writer) : WriteDetails(writer, object);
  }
  writer.Write(count);
  return true;
}

bool qvPageDesign::ReadAnnotations(qvRecordReader& reader) {
  std::uint32_t count = 0;
  if (!reader.Read(count)) return false;
  // Has the objects of the annotations read before they are looked up.
  page_.GetKnownObjects();
  std::unordered_map<const qvPDFAnnot*, std::size_t> places;
  // With another number of annotations the indexes prove nothing, so no places are noted; the
  // records are then read through without effect.
  for (std::size_t i = 0; i < page_.objects_.size() && count == page_.Pdf()->GetAnnotCount(); ++i) {
    if (const auto& annotation = page_.objects_[i]->GetSourceAnnotation())
      places.emplace(annotation.get(), i);
  }
  for (std::uint32_t index = 0; reader.Read(index);) {
    if (index == count) return true;
    std::uint8_t has_record = 0;
    if (!reader.Read(has_record)) return false;
    // Remembers where the record begins, because it is loaded a second time below, over what the
    // annotation has set.
    qvRecordReader again = reader;
    const qvRef<qvObject> read =
        has_record ? qvRef<qvObject>(ReadPageObject(reader)) : ReadDetails(reader);
    if (!read) return false;
    const auto place = places.find(page_.Pdf()->GetAnnot(index));
    if (place == places.end()) continue;
    qvRef<qvPDFObject>& object = page_.objects_[place->second];
    if (!has_record) {
      qvCopyAddedAttributes(*read, *object);
      continue;
    }
    // It takes its annotation in first; the record then says what that can't.
    const qvRef<qvPDFObject> made(static_cast<qvPDFObject*>(read.get()));
    made->SetPage(page_.GetPage());
    made->ReadFromPDFAnnotation(*object->GetSourceAnnotation());
    made->Load(again);
    made->ResolveSharedReferences();
    made->SetModified(false);
    // The new object takes the same place in the list, so the order of the annotations stays.
    std::exchange(object, made)->SetPage(qvPDFObject::no_page);
    Adopt(*made);
  }
  // The bytes ran out before the end mark.
  return false;
}
