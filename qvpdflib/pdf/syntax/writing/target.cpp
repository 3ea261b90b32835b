/*
 * Numbers the objects of one new file and writes them. A reference asks GetNumber, which finds a
 * number or gives the next one and queues the object; WritePending empties the queue, which can
 * grow while it does so. BeginObject and EndObject belong together in pairs and share current_,
 * the stream that the open object goes to. At the end saveContainerObjects has to come before
 * saveXRefStream, because the rows are taken from xref_ as it stands and would miss an object
 * stream written later.
 */
#include "pdf/syntax/writing/target.h"

#include <algorithm>

#include "core/filters/filters.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/duplicates.h"
#include "pdf/syntax/xref/xref_stream.h"

namespace {
constexpr std::size_t most_in_object_stream = 256;
constexpr std::int64_t longest_in_object_stream = 1 << 16;  // of one object
// Of compression. The usual one takes twice the time to make object streams 3 % smaller.
constexpr int quick_level = 2;
constexpr int core_object = 2;  // what qvPDFCoreObject answers as its type

bool IsFont(const qvPDFObjBase* object) {
  const auto* const resource = dynamic_cast<const qvPDFResource*>(object);
  return resource && resource->GetResourceType() == ResourceType::Font;
}

bool WriteReadContent(const qvPDFContent& content, qvPDFSource* source, StreamWrapper& stream) {
  if (!content.body) {
    stream.WriteValue(content.value, source);
    return true;
  }
  // Relies on a body coming with a dictionary. That is left open here: the body adds its own keys,
  // closes it and writes the bytes.
  const qvDictionary& keys = *content.value.GetDictionary();
  stream.WriteString("<<\n");
  stream.WriteKeys(keys, source);
  return content.body->Write(stream, keys["Type"].Bytes());
}

}  // namespace

// Small objects that wait to be compressed together.
struct qvPDFTarget::ObjectStream {
  struct Entry {
    std::uint32_t number;
    // Counted from the beginning of the text, not of the file.
    std::int64_t offset;
  };

  std::uint32_t number;  // its own
  StreamWrapper text;
  std::vector<Entry> entries;
};

qvPDFTarget::qvPDFTarget(StreamWrapper& stream, XrefMode mode)
    : main_(stream), start_(stream.GetStream().GetPos()), mode_(mode) {
  // Lets the stream ask this target for numbers and for the cipher while it writes values.
  main_.target_ = this;
  // Number 0 is no object: in every PDF file it heads the list of free entries, with generation
  // 65535.
  xref_.SetXRef(0, 0, XrefManager::Type::Free, 65535);
}

qvPDFTarget::~qvPDFTarget() {
  // The stream outlives the target and must not keep pointing to it.
  main_.target_ = nullptr;
  main_.object_number_ = 0;
}

// ---- Numbers -----------------------------------------------------------------------

std::uint32_t& qvPDFTarget::NumberThere(qvPDFSource& source, std::uint32_t number) {
  return sources_[&source][number];
}

// An object that stands for a place in its file is known by that place, whoever asks.
std::uint32_t& qvPDFTarget::NumberOf(qvPDFObjBase& object) {
  if (object.GetObjectType() == core_object) {
    const auto& core = static_cast<qvPDFCoreObject&>(object);
    qvPDFSource* const source = core.GetSource();
    const std::uint32_t number = core.GetSourceNumber();
    // An object may name a place without being the one that the source holds for it. Such an
    // object is known by its address instead and gets a number of its own.
    if (source && number != 0 && source->GetObject(number) == &object)
      return NumberThere(*source, number);
  }
  Numbered& numbered = objects_[&object];
  // When the weak pointer is empty, the object that had this address is gone. A new one at the
  // same address must not inherit its number.
  if (!numbered.object) numbered = {0, qvWeak<qvPDFObjBase>(&object)};
  return numbered.number;
}

std::uint32_t qvPDFTarget::GetNumber(qvPDFObjBase& object) {
  if (object.GetObjectType() != core_object) {  // a page has the number that the save gave it
    const auto place = objects_.find(&object);
    return place != objects_.end() && place->second.object ? place->second.number : 0;
  }
  if (IsLeftOut(&object)) return 0;
  qvPDFObjBase& written = static_cast<qvPDFCoreObject&>(object).GetAlternate();
  std::uint32_t& number = NumberOf(written);
  // The number is kept for the alternate, so an object and what is written in its place are one
  // thing to all who refer to them.
  return number != 0 ? number : Enqueue({0, qvRef<qvPDFObjBase>(&written)}, number);
}

std::uint32_t qvPDFTarget::GetNumber(qvPDFSource& source, std::uint32_t old_number) {
  if (!unlisted_.empty() && IsLeftOut(source.GetObject(old_number))) return 0;
  std::uint32_t& number = NumberThere(source, old_number);
  if (number != 0) return number;
  // What is in memory is written from there, since it may have been changed. What nobody has read
  // is queued by its place, and what the source has no entry for gives 0.
  if (qvPDFObjBase* object = source.GetObject(old_number)) return GetNumber(*object);
  if (!source.GetXref().hasOffsetEntry(old_number)) return 0;
  return Enqueue({0, {}, &source, old_number}, number);
}

std::uint32_t qvPDFTarget::Enqueue(Pending pending, std::uint32_t& number) {
  constexpr std::size_t deepest_comparison = 24;
  // Comparing an object means writing it as text, which asks for the numbers of what it refers to
  // and so comes back here. The list of those being compared ends circles, and its limit of 24
  // ends long chains. Its entries are addresses of numbers, so these must stay where they are
  // while other numbers are added.
  std::uint32_t* equal = nullptr;
  if (duplicates_ && resource_scopes_ > 0 && being_compared_.size() < deepest_comparison &&
      std::ranges::find(being_compared_, &number) == being_compared_.end()) {
    being_compared_.push_back(&number);
    equal = FindEqual(pending);
    being_compared_.pop_back();
    // Say A refers to B and B to A. Comparing A asks for B, and comparing B asks for A, which is
    // in the list and so gets 7 at once and is queued. Back here A has its 7 and must not be
    // queued again.
    if (number != 0) return number;  // it leads back to itself
    // Takes the number of the equal object and is not queued, so it is never written.
    if (equal && *equal != 0) return number = *equal;
  }
  number = pending.number = AddObject();
  // Fills the place that FindEqual returned, so that the next equal object finds this one.
  if (equal) *equal = number;
  pending_.push_back(std::move(pending));
  return number;
}

void qvPDFTarget::ForgetDeadObjects() {
  // Sweeps only after much growth, to keep the cost per object low: when 5000 objects were left,
  // the next sweep comes at 11024. It removes entries, so no reference to a number in objects_ may
  // be in use meanwhile; WritePending calls it after its loop.
  if (objects_.size() < 2 * living_objects_ + 1024) return;
  std::erase_if(objects_, [](const auto& entry) { return !entry.second.object; });
  living_objects_ = objects_.size();
}

void qvPDFTarget::SetNumber(qvPDFObjBase& object, std::uint32_t number) {
  NumberOf(object) = number;
}

void qvPDFTarget::SetNumber(qvPDFSource& source, std::uint32_t old_number, std::uint32_t number) {
  NumberThere(source, old_number) = number;
}

// ---- Equal resources ---------------------------------------------------------------

void qvPDFTarget::ShareEqualResources() {
  // Until this is called there is nothing to compare with, and each object gets a number of its
  // own.
  duplicates_ = std::make_unique<qvPDFDuplicates>();
}

// Where the number of an object like this one is kept; null for one that is like no other.
std::uint32_t* qvPDFTarget::FindEqual(const Pending& pending) {
  qvPDFStreamMark mark;
  StreamWrapper text;
  // The text goes to memory, but its references get real numbers from this target, and what they
  // lead to is queued. The mark makes a stream body describe itself instead of writing its bytes.
  text.target_ = this;
  text.stream_mark_ = &mark;
  if (auto* const object = static_cast<qvPDFCoreObject*>(pending.object.get())) {
    // A font of our own makes its program when it is written.
    if (IsFont(object) && (holds_back_fonts_ || !object->GetSource())) return nullptr;
    const auto type = object->Type.IsEmpty() ? object->Get("Type").Bytes() : object->Type.View();
    if (!qvPDFDuplicates::CanServeMany(type) || !object->WriteContent(text)) return nullptr;
  } else {
    qvPDFContent content;
    if (!pending.source->ReadContent(pending.source_number, content)) return nullptr;
    const qvDictionary* const keys = content.value.GetDictionary();
    // A value that is no dictionary has no type to look at and is compared by its text alone.
    if (keys && !qvPDFDuplicates::CanServeMany((*keys)["Type"].Bytes())) return nullptr;
    if (!WriteReadContent(content, pending.source, text)) return nullptr;
  }
  return &duplicates_->NumberOf(static_cast<qvBasicStream&>(text.GetStream()).Data(), mark);
}

// ---- Objects -----------------------------------------------------------------------

StreamWrapper& qvPDFTarget::BeginObject(std::uint32_t number, bool only_main_stream) {
  if (only_main_stream || mode_ != XrefMode::ObjectStreams) {
    if (!xref_.SetXRef(number, GetPos())) Fail();
    // Set before the content comes, because a stream body gives this number to the cipher.
    main_.object_number_ = number;
    main_.strings_written_ = 0;
    main_.WriteInt(number);
    main_.WriteString(" 0 obj\n");
    current_ = &main_;
    return main_;
  }
  // Writing the full stream goes through BeginObject and EndObject too and changes current_, so it
  // has to be over before this object begins.
  if (object_stream_ && object_stream_->entries.size() == most_in_object_stream)
    saveContainerObjects();
  if (!object_stream_) {
    object_stream_ = std::make_unique<ObjectStream>();
    // The number is taken when the stream is opened, not when it is written, because the entries
    // of its objects name it right away.
    object_stream_->number = AddObject();
    object_stream_->text.target_ = this;
  }
  ObjectStream& stream = *object_stream_;
  // The entry holds the stream and the index in it: the third object in stream 40 is listed as 40
  // and 2.
  xref_.SetXRef(number, stream.number, XrefManager::Type::InStream,
                static_cast<std::uint32_t>(stream.entries.size()));
  stream.entries.push_back({number, stream.text.GetStream().GetPos()});
  current_ = &stream.text;
  return stream.text;
}

void qvPDFTarget::EndObject() {
  // What turned out to be long is no matter for an object stream: mostly data that compression
  // only delays.
  if (current_ != &main_ && !cipher_) {
    // With a cipher a long object stays where it is: strings in an object stream are encrypted
    // only together with the whole stream, so the text would not be right outside it.
    auto& stream = static_cast<qvBasicStream&>(current_->GetStream());
    const auto [number, start] = object_stream_->entries.back();
    if (stream.GetPos() - start > longest_in_object_stream) {
      const auto object = stream.Data().subspan(static_cast<std::size_t>(start));
      // Gives the object a new entry in xref_ and makes the main stream current, which is why
      // "endobj" follows below. The bytes are a view of the text, so they are written before it is
      // cut. An object from 5000 to 80000 is longer than 65536: it moves out, and the text ends at
      // 5000 again.
      BeginObject(number).GetStream().Write(object.data(), object.size());
      stream.SetPos(start);
      stream.SetLength(start);
      object_stream_->entries.pop_back();
    }
  }
  current_->WriteString(current_ == &main_ ? "\nendobj\n" : "\n");
  // No object is open any more.
  main_.object_number_ = 0;
}

bool qvPDFTarget::WriteNumbered(qvPDFCoreObject& object, std::uint32_t number) {
  StreamWrapper& stream = BeginObject(number, object.saveOnlyToMainStream());
  // What was written of the object so far can't be taken back, so the whole file counts as failed.
  if (!object.WriteContent(stream)) return Fail();
  EndObject();
  object.SetObjectNumber(number);
  return !Failed();
}

bool qvPDFTarget::WriteObject(qvPDFCoreObject& object) {
  qvPDFCoreObject& written = object.GetAlternate();
  std::uint32_t& number = NumberOf(written);
  // Stored before the content is written, so that an object that refers to itself finds its number
  // and is not queued a second time.
  if (number == 0) number = AddObject();
  return WriteNumbered(written, number);
}

// An object that nobody read goes from file to file.
bool qvPDFTarget::WriteCopy(const Pending& pending) {
  qvPDFContent content;
  // One that can't be read was reported; it reads as null, as it did before.
  pending.source->ReadContent(pending.source_number, content);
  // A stream can't stand inside an object stream, so one with a body goes to the main stream.
  StreamWrapper& stream = BeginObject(pending.number, content.body != nullptr);
  if (!WriteReadContent(content, pending.source, stream)) return Fail();
  EndObject();
  return !Failed();
}

bool qvPDFTarget::WritePending() {
  while (!pending_.empty() && !Failed()) {
    // Taken off the queue before it is written, since writing may add others at the end.
    Pending next = std::move(pending_.front());
    pending_.pop_front();
    // Somebody may have read it since it was queued.
    if (next.source) {
      // What is in memory now counts instead of the copy in the file, but under the number that
      // references already use.
      if (qvPDFObjBase* object = next.source->GetObject(next.source_number))
        next.object = qvRef<qvPDFObjBase>(object);
    }
    if (!next.object)
      WriteCopy(next);
    else if (holds_back_fonts_ && IsFont(next.object.get()))
      fonts_.push_back(std::move(next));
    else if (auto* object = dynamic_cast<qvPDFCoreObject*>(next.object.get()))
      WriteNumbered(object->GetAlternate(), next.number);
  }
  ForgetDeadObjects();
  return !Failed();
}

void qvPDFTarget::HoldBackFonts(bool holds_back) {
  // In both directions the fonts collected so far return to the queue with their old numbers, and
  // it takes another WritePending to write them. If fonts are still held back, that call collects
  // them again.
  holds_back_fonts_ = holds_back;
  for (Pending& font : std::exchange(fonts_, {})) {
    // What is written in its place may be another object by now.
    if (auto* const object = dynamic_cast<qvPDFCoreObject*>(font.object.get()))
      NumberOf(object->GetAlternate()) = font.number;
    pending_.push_back(std::move(font));
  }
}

// ---- Object streams ----------------------------------------------------------------

bool qvPDFTarget::saveContainerObjects() {
  if (!object_stream_) return !Failed();
  // Moved out first, so that nothing written from here on is added to it.
  const std::unique_ptr<ObjectStream> stream = std::move(object_stream_);
  if (stream->entries.empty()) return !Failed();
  std::string header;
  // Pairs of number and offset stand before the objects: 12 at 0 and 15 at 34 make "12 0 15 34 ",
  // which is 11 characters long, so First is 11 and object 15 begins at 11 + 34 = 45.
  for (const ObjectStream::Entry& entry : stream->entries)
    header += std::to_string(entry.number) + ' ' + std::to_string(entry.offset) + ' ';

  const auto text = static_cast<qvBasicStream&>(stream->text.GetStream()).Data();
  Bytes data;
  data.reserve(header.size() + text.size());
  data.assign(header.begin(), header.end());
  data.insert(data.end(), text.begin(), text.end());

  qvPDFCoreObject object;
  object.Set("Type", qvVariant::Name("ObjStm"));
  object.Set("N", qvVariant::Integer(static_cast<std::int64_t>(stream->entries.size())));
  object.Set("First", qvVariant::Integer(static_cast<std::int64_t>(header.size())));
  object.GetBody().SetEncodedData(qvFlateEncodeBuffer(data, quick_level),
                                  qvVariant::Name("FlateDecode"));
  return WriteNumbered(object, stream->number);
}

// ---- The cross-reference stream ----------------------------------------------------

bool qvPDFTarget::saveXRefStream(const qvPDFXrefSection& section) {
  // Worked out before the stream takes its own number: with 20 as the last number, end and
  // own_number are both 21.
  const std::uint32_t end = section.end ? section.end : last_number_ + 1;
  const std::uint32_t own_number = AddObject();
  const std::int64_t position = GetPos();
  // Entered ahead of writing, because the rows are made first and one of them describes this very
  // stream. Nothing is written in between, so the position holds.
  xref_.SetXRef(own_number, position);

  // Its own entry follows the section's, and joins them where the numbers do.
  std::vector<XREF_ELEMENT> rows;
  const auto add = [&](std::uint32_t number) {
    XREF_ELEMENT row = xref_.Get(number);
    // A number that was given but never written is listed as free, such as that of an object
    // stream that stayed empty.
    if (row.type == XrefManager::Type::Unknown) row = {0, 0, XrefManager::Type::Free};
    rows.push_back(row);
  };
  for (std::uint32_t number = section.first; number < end; ++number)
    add(number);
  CVariantArray index;
  const auto add_index = [&](std::uint32_t first, std::uint32_t count) {
    index.Add(qvVariant::Integer(first));
    index.Add(qvVariant::Integer(count));
  };
  // In the usual case the numbers join: from 0 with end 21, Index is [0 22]. For a section from 30
  // to 50 and own number 60 it is [30 20 60 1]. A number inside the section has its row already.
  if (own_number == end) {
    add(own_number);
    add_index(section.first, end + 1 - section.first);
  } else {
    add_index(section.first, end - section.first);
    if (own_number < section.first || own_number > end) {
      add(own_number);
      add_index(own_number, 1);
    }
  }

  qvPDFCoreObject object;
  CVariantArray widths;
  // Fills in the widths as well, so it has to run before W is set.
  Bytes data = qvEncodeXrefRows(rows, widths);
  object.Set("Type", qvVariant::Name("XRef"));
  object.Set("Size", qvVariant::Integer(xref_.GetXrefSize()));
  object.Set("W", qvVariant::Array(std::move(widths)));
  object.Set("Index", qvVariant::Array(std::move(index)));
  if (section.prev) object.Set("Prev", qvVariant::Integer(section.prev));
  const auto add_reference = [&](std::string_view name, std::uint32_t number) {
    if (number) object.Set(name, qvVariant::Reference(number));
  };
  add_reference("Root", section.root);
  add_reference("Info", section.info);
  add_reference("Encrypt", section.encrypt);
  add_reference("Folvanex", section.private_data);
  if (!section.id[0].empty()) {
    object.Set("ID", qvVariant::Array({qvVariant::ByteString(section.id[0]),
                                       qvVariant::ByteString(section.id[1])}));
  }
  object.GetBody().SetData(std::move(data));

  // Neither its strings nor its rows are ever encrypted.
  const auto cipher = std::exchange(cipher_, nullptr);
  const bool written = WriteNumbered(object, own_number);
  // Put back before the result is looked at, so that a failure does not leave the target without
  // its cipher.
  cipher_ = cipher;
  if (!written) return false;
  main_.WriteString("startxref\n");
  main_.WriteInt(section.startxref ? section.startxref : position);
  main_.WriteString("\n%%EOF\n");
  return !Failed();
}
