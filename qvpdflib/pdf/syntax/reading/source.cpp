#include "pdf/syntax/reading/source.h"

#include <algorithm>
#include <typeinfo>

#include "core/streams/kept_stream.h"
#include "pdf/syntax/objects/class_table.h"
#include "platform/page_work.h"

namespace {

// References to references: nobody needs more, and a ring of them ends.
constexpr int most_hops = 32;

// Of the text of one object: it takes a while to read, and a file may refer to it many times.
constexpr std::size_t long_text = 1 << 14;

void DecryptStrings(qvVariant& value, IqvPDFCipher& cipher, qvPDFCipherPlace& place) {
  if (value.GetTag() == qvVariant::Tag::ByteString) {
    ++place.part;
    if (!value.Bytes().empty())
      value = qvVariant::ByteString(cipher.DecryptString(value.Bytes(), place));
  } else if (CVariantArray* array = value.GetArray()) {
    for (qvVariant& item : *array)
      DecryptStrings(item, cipher, place);
  } else if (qvDictionary* dictionary = value.GetDictionary()) {
    // The value of a signature stands in the clear: its bytes are not part of what was signed.
    const bool is_signature = dictionary->Find("ByteRange") != nullptr;
    for (auto& [name, item] : *dictionary) {
      if (!is_signature || name != "Contents") DecryptStrings(item, cipher, place);
    }
  }
}

// Dictionaries with a key that comes twice are common; from a damaged list, something is missing.
void ReportProblems(qvPDFSource& source, std::uint32_t number, const qvVariant& value) {
  source.GetOwner().SetParseErrorFlags(PDFWarning::KeyNotKept);
  if (!value.GetArray()) return;
  source.GetOwner().SetParseErrorFlags(PDFWarning::SomethingRepaired);
  source.ReportOnce(number, "", "", -5, "A list is damaged, and some of it may be missing");
}

}  // namespace

// A decoded object stream with its table of contents.
struct qvPDFSource::ObjectStream {
  struct Entry {
    std::uint32_t number;
    std::size_t offset;
    std::size_t end = 0;
    bool operator<(const Entry& other) const { return number < other.number; }
  };

  Bytes data;
  std::vector<Entry> entries;  // sorted
  bool is_ready = false;

  bool Read(const qvDictionary& dictionary);
  // The text from the object on; empty when it isn't here.
  ByteView Find(std::uint32_t number) const;

 private:
  void SetEnds();
};

bool qvPDFSource::ObjectStream::Read(const qvDictionary& dictionary) {
  const std::int64_t count =
      std::min<std::int64_t>(dictionary["N"].ToInteger64(-1), XrefManager::highest_number);
  const std::int64_t first = dictionary["First"].ToInteger64(-1);
  if (count < 0 || first < 0 || first > static_cast<std::int64_t>(data.size())) return false;
  qvPDFLexer lexer{ByteView(data)};
  for (std::int64_t i = 0; i < count; ++i) {
    if (lexer.NextToken() != PDFToken::Integer) break;
    const std::int64_t number = lexer.GetInteger();
    if (lexer.NextToken() != PDFToken::Integer) break;
    const std::int64_t offset = lexer.GetInteger();
    if (number <= 0 || number > XrefManager::highest_number || offset < 0 ||
        offset >= static_cast<std::int64_t>(data.size()) - first)
      continue;
    entries.push_back(
        {static_cast<std::uint32_t>(number), static_cast<std::size_t>(first + offset)});
  }
  SetEnds();
  std::stable_sort(entries.begin(), entries.end());
  return !entries.empty() || count == 0;
}

// A long object ends where the next one begins, or many could have the same text. Short ones may go
// beyond that: some places are wrong, and harm nobody.
void qvPDFSource::ObjectStream::SetEnds() {
  std::vector<Entry*> by_place;
  for (Entry& entry : entries)
    by_place.push_back(&entry);
  std::ranges::stable_sort(by_place, {}, &Entry::offset);
  std::size_t next = data.size();
  for (auto entry = by_place.rbegin(); entry != by_place.rend(); ++entry) {
    const std::size_t offset = (*entry)->offset;
    (*entry)->end = std::min(std::max(next, offset + long_text), data.size());
    next = offset;
  }
}

ByteView qvPDFSource::ObjectStream::Find(std::uint32_t number) const {
  const auto entry = std::lower_bound(entries.begin(), entries.end(), Entry{number, 0});
  if (entry == entries.end() || entry->number != number) return {};
  return ByteView(data).subspan(entry->offset, entry->end - entry->offset);
}

// ---- The file ----------------------------------------------------------------------

qvPDFSource::qvPDFSource(std::shared_ptr<qvIOBasic> stream, IqvPDFOwner& owner)
    : main_(std::move(stream)), owner_(&owner), reader_(owner.GetLimits()) {}

qvPDFSource::~qvPDFSource() {
  ForgetMe();
  ForgetObjectStreams();
  owner_->GetLimits().GiveBack(held_by_objects_);
}

void qvPDFSource::SetOwner(IqvPDFOwner& owner) {
  ForgetObjectStreams();
  owner_->GetLimits().GiveBack(std::exchange(held_by_objects_, 0));
  owner_ = &owner;
  reader_.SetLimits(owner.GetLimits());
}

void qvPDFSource::ForgetObjectStreams() {
  object_streams_.clear();
  unreadable_.clear();
  owner_->GetLimits().GiveBack(std::exchange(held_, 0));
}

void qvPDFSource::SetCipher(std::shared_ptr<IqvPDFCipher> cipher, std::uint32_t encrypt_number) {
  cipher_ = std::move(cipher);
  encrypt_number_ = encrypt_number;
  long_values_.clear();
  ForgetObjectStreams();
}

void qvPDFSource::ReportError(std::uint32_t number, std::string_view type_name,
                              std::string_view key_name, int code, std::string_view message) {
  owner_->OnParseError({number, type_name, key_name, code, message, main_.GetPos()});
}

void qvPDFSource::ReportOnce(std::uint32_t number, std::string_view type_name,
                             std::string_view key_name, int code, std::string_view message) {
  constexpr std::size_t most = 10'000;
  if (reported_.size() == most) return;
  std::string report = std::to_string(number);
  for (const std::string_view part : {type_name, key_name, message})
    report.append("\n").append(part);
  if (reported_.insert(std::move(report)).second)
    ReportError(number, type_name, key_name, code, message);
}

bool qvPDFSource::LeadsNowhere(const qvVariant& value) const {
  const std::uint32_t number = value.GetNumber();
  return number != 0 && !GetObject(number) &&
         (!xref_.hasOffsetEntry(number) || number == last_unreadable_);
}

// ---- Finding objects ---------------------------------------------------------------

// "12 0 obj"; the number 0 when something else stands here.
qvPDFSource::Header qvPDFSource::ReadHeader() {
  if (main_.NextToken() != PDFToken::Integer) return {};
  const std::int64_t number = main_.GetInteger();
  if (number <= 0 || number > XrefManager::highest_number) return {};
  if (main_.NextToken() != PDFToken::Integer) return {};
  const std::int64_t generation = std::clamp<std::int64_t>(main_.GetInteger(), 0, 65535);
  main_.NextToken();
  if (!main_.IsKeyword("obj")) return {};
  return {static_cast<std::uint32_t>(number), static_cast<std::uint16_t>(generation)};
}

// Leaves the main stream behind "n g obj". Some writers are one off in their tables.
bool qvPDFSource::SeekObject(std::uint32_t number, Header& header) {
  for (const std::uint32_t entry : {number, number - 1, number + 1}) {
    const XREF_ELEMENT& place = xref_.Get(entry);
    if (place.type != XrefManager::Type::InFile || !main_.SetPos(place.offset)) continue;
    header = ReadHeader();
    if (header.number == number) return true;
  }
  return false;
}

bool qvPDFSource::ReadContent(std::uint32_t number, qvPDFContent& content) {
  content = {};
  last_length_ = 0;
  const qvLostReads lost(*this);
  const auto read = [&] {
    if (!xref_.hasOffsetEntry(number)) return true;  // null
    return xref_.isObjectInCompressedStream(number) ? ReadFromObjectStream(number, content)
                                                    : ReadFromFile(number, content);
  };
  const bool is_read = !unreadable_.contains(number) && read();
  if (lost) {
    // No damage that a new table could mend, and nothing to be kept.
    content = {};
    ForgetObjectStreams();
  } else if (is_read) {
    return true;
  } else if (repair_) {
    const auto repair = std::exchange(repair_, nullptr);
    const bool is_repaired = repair(*this);
    ForgetObjectStreams();  // those that could not be found may be found now
    if (is_repaired && read()) return true;
  }
  if (last_length_ > long_text && !lost) unreadable_.insert(number);
  last_unreadable_ = number;
  ReportError(number, "", "", -8,
              "Object not found in XRef table or object has an incorrect offset in the XRef table");
  return false;
}

bool qvPDFSource::ReadFromFile(std::uint32_t number, qvPDFContent& content) {
  Header header;
  return SeekObject(number, header) && ReadBehind(header, content);
}

std::uint32_t qvPDFSource::ReadHere(qvPDFContent& content) {
  content = {};
  const Header header = ReadHeader();
  return header.number != 0 && ReadBehind(header, content) ? header.number : 0;
}

bool qvPDFSource::ReadBehind(const Header& header, qvPDFContent& content) {
  const std::int64_t start = main_.GetPos();
  const bool is_read = reader_.ReadNext(main_, content.value);
  last_length_ = static_cast<std::size_t>(std::max<std::int64_t>(main_.GetPos() - start, 0));
  if (!is_read) return main_.IsKeyword("endobj");  // null
  if (reader_.HadProblems()) ReportProblems(*this, header.number, content.value);
  if (content.value.GetDictionary()) TakeStream(content, header);
  if (IqvPDFCipher* cipher = GetCipherOf(header.number)) {
    qvPDFCipherPlace place{.number = header.number, .generation = header.generation};
    DecryptStrings(content.value, *cipher, place);
  }
  return true;
}

// Behind a dictionary: is it that of a stream, and where does the stream begin?
void qvPDFSource::TakeStream(qvPDFContent& content, const Header& header) {
  main_.NextToken();
  if (!main_.IsKeyword("stream")) return;
  // The data begins behind the line end: LF or CR LF, a blank before it, or just one of them.
  const std::string_view next = main_.Peek(3);
  std::int64_t position = main_.GetPos();
  std::size_t blanks = next.find_first_not_of(' ');
  if (blanks == next.npos) blanks = next.size();
  const std::string_view line_end = next.substr(blanks);
  if (line_end.starts_with("\r\n"))
    position += static_cast<std::int64_t>(blanks) + 2;
  else if (line_end.starts_with('\n') || line_end.starts_with('\r'))
    position += static_cast<std::int64_t>(blanks) + 1;
  else if (blanks > 0)
    position += 1;
  content.body = std::make_unique<qvPDFStreamBody>(
      *this, qvPDFStreamBody::Place{header.number, header.generation, position, {}},
      *content.value.GetDictionary());
}

bool qvPDFSource::ReadFromObjectStream(std::uint32_t number, qvPDFContent& content) {
  const ObjectStream* stream =
      GetObjectStream(static_cast<std::uint32_t>(xref_.Get(number).offset));
  const ByteView text = stream ? stream->Find(number) : ByteView();
  if (text.empty()) return false;
  qvPDFLexer lexer(text);
  const bool is_read = reader_.ReadNext(lexer, content.value);
  last_length_ = static_cast<std::size_t>(lexer.GetPos());
  if (!is_read) return false;
  if (reader_.HadProblems()) ReportProblems(*this, number, content.value);
  return true;
}

// Object streams stay decoded while the file is open, so that each is inflated once.
qvPDFSource::ObjectStream* qvPDFSource::GetObjectStream(std::uint32_t number) {
  const auto [place, is_new] = object_streams_.try_emplace(number);
  if (!is_new) return place->second && place->second->is_ready ? place->second.get() : nullptr;
  // An object stream inside an object stream, or one that needs itself, is none.
  if (xref_.Get(number).type != XrefManager::Type::InFile) return nullptr;
  auto stream = std::make_unique<ObjectStream>();
  qvPDFContent content;
  if (!ReadFromFile(number, content) || !content.body) return nullptr;
  std::optional<Bytes> data;
  const auto begun = std::chrono::steady_clock::now();
  if (lost_time_ < qvPageWork::GetLimit()) data = content.body->GetObjectData();
  if (!data || !owner_->GetLimits().Take(data->size())) {
    lost_time_ += std::chrono::steady_clock::now() - begun;
    ReportOnce(number, "Document", "Objects", -4,
               "An object stream can't be read, and what it holds is missing");
    return nullptr;
  }
  held_ += data->size();
  stream->data = std::move(*data);
  qvDictionary numbers;
  for (const char* key : {"N", "First"})
    numbers.Append(key, Resolve((*content.value.GetDictionary())[key]));
  if (!stream->Read(numbers)) return nullptr;
  stream->is_ready = true;
  return (object_streams_[number] = std::move(stream)).get();
}

// ---- Streams -----------------------------------------------------------------------

std::int64_t qvPDFSource::MeasureStream(std::uint32_t number, std::int64_t position,
                                        std::int64_t length) {
  const std::int64_t size = main_.GetStream().GetLength();
  if (length >= 0 && length <= size - position && main_.SetPos(position + length)) {
    // Between the data and the word stands a line end, or nothing.
    const std::string_view next = main_.Peek(12);
    const std::size_t word = next.find_first_not_of("\r\n ");
    if (word != next.npos && next.substr(word).starts_with("endstream")) return length;
  }
  const std::int64_t found = FindEndOfStream(position);
  if (found != length) {
    ReportError(number, "", "", -10, "The size of the input stream data seems to be wrong");
    owner_->SetParseErrorFlags(PDFWarning::SomethingRepaired);
  }
  return found;
}

// The length up to the next "endstream" without the line end before it; without any, up to the
// end of the file. Damaged files have many streams without an end: one look serves them all.
std::int64_t qvPDFSource::FindEndOfStream(std::int64_t position) {
  constexpr std::string_view word = "endstream";
  const qvLostReads lost(*this);
  if (stream_ends_.empty()) {
    main_.SetPos(0);
    while (main_.SkipPast(word))
      stream_ends_.push_back(main_.GetPos() - static_cast<std::int64_t>(word.size()));
    stream_ends_.push_back(main_.GetPos());
  }
  std::int64_t end =
      *std::lower_bound(stream_ends_.begin(), std::prev(stream_ends_.end()), position);
  if (lost) stream_ends_.clear();
  main_.SetPos(std::max(end - 2, position));
  const std::string_view last = main_.Peek(static_cast<std::size_t>(end - main_.GetPos()));
  if (last.ends_with("\r\n"))
    end -= 2;
  else if (last.ends_with('\n') || last.ends_with('\r'))
    end -= 1;
  return end - position;
}

// ---- Values ------------------------------------------------------------------------

// What the object holds: read into `room`, or kept, when it took long and is asked for again. Null
// when it can't be read.
const qvVariant* qvPDFSource::FindValue(std::uint32_t number, qvVariant& room) {
  const auto known = long_values_.find(number);
  if (known != long_values_.end() && known->second) return &*known->second;
  qvPDFContent content;
  if (!ReadContent(number, content)) return nullptr;
  room = std::move(content.value);
  if (last_length_ <= long_text) return &room;
  if (known == long_values_.end()) {
    long_values_.try_emplace(number);
    return &room;
  }
  return MayKeepLastValue(number) ? &known->second.emplace(std::move(room)) : nullptr;
}

const qvVariant& qvPDFSource::Resolve(const qvVariant& value, qvVariant& room) {
  if (!value.IsReference()) return value;
  std::uint32_t number = value.GetNumber();
  for (int hop = 0; hop < most_hops; ++hop) {
    const qvVariant* found = nullptr;
    qvPDFObjBase* const object = GetObject(number);
    if (object && typeid(*object) == typeid(qvPDFCoreObject)) {
      found = &static_cast<qvPDFCoreObject*>(object)->GetContent();
    } else {
      found = FindValue(number, room);
    }
    if (!found) break;
    if (!found->IsReference()) return *found;
    number = found->GetNumber();
  }
  room = {};
  return room;
}

qvVariant qvPDFSource::Resolve(const qvVariant& value) {
  qvVariant room;
  const qvVariant& result = Resolve(value, room);
  if (&result == &room) return room;
  return result;
}

// ---- Objects -----------------------------------------------------------------------

qvPDFObjBase* qvPDFSource::GetObject(std::uint32_t number) const {
  const qvRef<qvPDFObjBase>* const object = objects_.Find(number);
  return object ? object->get() : nullptr;
}

void qvPDFSource::AddObject(std::uint32_t number, qvRef<qvPDFObjBase> object) {
  if (number != 0 && number <= XrefManager::highest_number) objects_[number] = std::move(object);
}

void qvPDFSource::RemoveObject(std::uint32_t number) {
  if (qvRef<qvPDFObjBase>* object = objects_.Find(number)) object->reset();
}

bool qvPDFSource::Hold(std::uint64_t bytes) {
  if (!owner_->GetLimits().Take(bytes)) return false;
  held_by_objects_ += bytes;
  return true;
}

// Objects stay. There may be millions of small ones, but only so much in large ones.
bool qvPDFSource::MayKeepLastValue(std::uint32_t number) {
  constexpr std::uint64_t small = 4096;
  const std::uint64_t memory = reader_.GetMemory();
  if (memory <= small || large_objects_.contains(number)) return true;
  if (!Hold(memory)) {
    owner_->SetParseErrorFlags(PDFWarning::SomethingRepaired);
    ReportOnce(number, "Document", "Objects", -4, "An object needs more memory than is allowed");
    return false;
  }
  large_objects_.insert(number);
  return true;
}

qvRef<qvPDFObjBase> qvPDFSource::LoadObject(std::uint32_t number, std::string_view type_name) {
  qvRef<qvPDFObjBase> old(GetObject(number));
  const bool is_plain = old && typeid(*old) == typeid(qvPDFCoreObject);
  if (old && (!is_plain || type_name == "PDFCoreObject")) return old;
  // An object whose class can't be made without the object itself.
  if (std::ranges::find(being_loaded_, number) != being_loaded_.end()) return {};

  const qvLostReads lost(*this);
  qvPDFContent content;
  if (is_plain) {
    content = static_cast<qvPDFCoreObject*>(old.get())->CopyContent();
  } else if (!xref_.hasOffsetEntry(number) || !ReadContent(number, content) ||
             !MayKeepLastValue(number)) {
    return {};
  }
  // Wrong parents lead to the pictures of other fields, which would then be none any more.
  if (content.body && type_name == "AcroFormField") return {};
  qvRef<qvPDFCoreObject> object =
      owner_->GetClassTable().CreateFor(type_name, content.value, number);
  being_loaded_.push_back(number);
  const bool is_read = object && object->Read(std::move(content), *this, number);
  being_loaded_.pop_back();
  if (!is_read) return {};
  // Without a part of it, the object would stay as it is now when the file can be read again.
  if (lost && !qvKeptStream::StaysFailed(main_.GetStream())) return {};
  if (is_plain) static_cast<qvPDFCoreObject*>(old.get())->SetAlternate(object);
  AddObject(number, object);
  return object;
}
