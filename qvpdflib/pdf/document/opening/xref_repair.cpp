#include "pdf/document/opening/xref_repair.h"

#include <algorithm>

#include "pdf/syntax/reading/source.h"
#include "platform/other_page_work.h"
#include "platform/text.h"

namespace {

// A string or dictionary that is longer may have lost its end and taken in what follows.
constexpr std::int64_t long_value = 4096;
// So much may be read again because of such values: a few times the file, and in a small one
// more often.
constexpr std::int64_t most_times = 8;
constexpr std::int64_t always_allowed = 64 << 20;

}  // namespace

qvPDFXrefRepair::qvPDFXrefRepair(qvPDFSource& source)
    : source_(source),
      reader_(source.GetOwner().GetLimits()),
      file_length_(source.GetMainStream().GetStream().GetLength()) {}

void qvPDFXrefRepair::Scan() {
  StreamWrapper& main = source_.GetMainStream();
  source_.GetXref().ClearXref();
  main.SetPos(source_.GetXref().GetFileOffset());
  for (;;) {
    const PDFToken token = main.NextToken();
    if (token == PDFToken::End) {
      if (!SkipUnreadable()) return;
    } else if (token != PDFToken::Keyword) {
      // A bracket among rubbish: the next object counts.
      if (GoBack(main.GetTokenPos()) && main.SkipPast("obj")) main.SetPos(main.GetPos() - 3);
    } else if (main.GetText().ends_with("obj")) {
      TakeObject();
    } else if (main.IsKeyword("trailer")) {
      qvVariant value;
      if (ReadValue(value) && value.GetDictionary()) TakeTrailer(*value.GetDictionary());
    } else if (main.IsKeyword("startxref")) {
      // Some programs write an update right behind this mark, where it would pass for a comment.
      constexpr std::string_view mark = "%%EOF";
      constexpr std::size_t farthest = 32;
      const std::size_t place = main.Peek(farthest).find(mark);
      if (place != std::string_view::npos)
        main.SetPos(main.GetPos() + static_cast<std::int64_t>(place + mark.size()));
    }
  }
}

// To what a disk still gives behind blocks that can't be read. The steps get longer, because a file
// that has lost its whole end would be asked for each block.
bool qvPDFXrefRepair::SkipUnreadable() {
  StreamWrapper& main = source_.GetMainStream();
  std::int64_t position = main.GetPos();
  for (std::int64_t step = 4096; position < file_length_; step *= 2) {
    position = (position / step + 1) * step;
    if (main.SetPos(position) && !main.Peek(1).empty()) return true;
  }
  return false;
}

// The numbers before the word "obj", which was just read, whatever stands in front of them; false
// when there are none ("endobj").
bool qvPDFXrefRepair::ReadNumbersBefore(std::int64_t& position, std::int64_t& number,
                                        std::int64_t& generation) {
  constexpr std::int64_t longest = 32;
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t behind = main.GetPos();
  const std::int64_t start = std::max<std::int64_t>(0, behind - longest);
  main.SetPos(start);
  std::string_view text = main.Peek(static_cast<std::size_t>(behind - start));
  text.remove_suffix(3);
  const auto take = [&text](std::int64_t& value) {
    constexpr std::string_view white("\0\t\n\f\r ", 6);
    text = text.substr(0, text.find_last_not_of(white) + 1);
    const std::size_t digits = text.find_last_not_of("0123456789") + 1;
    if (digits == text.size()) return false;
    value = ReadInteger(text.substr(digits));
    text = text.substr(0, digits);
    return true;
  };
  const bool found = take(generation) && take(number);
  position = start + static_cast<std::int64_t>(text.size());
  main.SetPos(behind);
  return found;
}

// Behind the word "obj".
void qvPDFXrefRepair::TakeObject() {
  std::int64_t position = 0;
  std::int64_t said_number = 0;
  std::int64_t generation = 0;
  if (!ReadNumbersBefore(position, said_number, generation) || said_number <= 0 ||
      said_number > XrefManager::highest_number)
    return;
  const auto number = static_cast<std::uint32_t>(said_number);
  source_.GetXref().SetXRef(number, position, XrefManager::Type::InFile,
                            static_cast<std::uint32_t>(std::min<std::int64_t>(generation, 65535)));
  qvVariant value;
  if (!ReadValue(value)) return;
  static const qvDictionary none;
  const qvDictionary* keys = value.GetDictionary() ? value.GetDictionary() : &none;
  const std::string_view type = (*keys)["Type"].Bytes();
  if (type == "Catalog")
    catalog_ = number;
  else if (type == "Page")
    pages_.push_back(number);
  else if (type == "XRef")
    TakeTrailer(*keys);
  else if (type == "ObjStm")
    streams_.push_back({number, position});
  if (keys->Find("Linearized")) said_page_count_ = (*keys)["N"].ToInteger64();

  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t behind = main.GetPos();
  main.NextToken();
  if (main.IsKeyword("stream"))
    SkipStream((*keys)["Length"]);
  else
    main.SetPos(behind);
}

bool qvPDFXrefRepair::ReadValue(qvVariant& value) {
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t start = main.GetPos();
  const bool done = reader_.ReadNext(main, value);
  const std::int64_t end = main.GetPos();
  if (GoBack(start) && (!main.SkipPast("endobj") || main.GetPos() > end)) main.SetPos(end);
  return done;
}

// To a place from where to look at a suspiciously long value again; false when there is no need,
// or when that has been done so often that the file must be meant to keep us busy.
bool qvPDFXrefRepair::GoBack(std::int64_t position) {
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t length = main.GetPos() - position;
  if (length <= long_value || read_again_ > always_allowed + most_times * file_length_)
    return false;
  read_again_ += length;
  return main.SetPos(position);
}

// Behind the data, which may hold the text of objects itself (a PDF file inside this one). The
// length is believed where the right word follows; else the data ends with the next such word.
void qvPDFXrefRepair::SkipStream(const qvVariant& length) {
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t start = main.GetPos();
  const std::int64_t said = length.ToInteger64(-1);
  if (said >= 0 && said < file_length_ - start && main.SetPos(start + said)) {
    const std::string_view next = main.Peek(16);  // the data began up to two bytes behind start
    if (next.find("endst") != next.npos && main.SkipPast("endstream")) return;
  }
  main.SetPos(start);
  while (main.SkipPast("end")) {
    const std::string_view next = main.Peek(6);
    if (next != "stream" && !next.starts_with("obj")) continue;
    main.SetPos(main.GetPos() + (next == "stream" ? 6 : 3));
    return;
  }
}

void qvPDFXrefRepair::TakeTrailer(const qvDictionary& trailer) {
  for (const char* key : {"Root", "Info", "Encrypt", "ID", "Folvanex"}) {
    if (const qvVariant* value = trailer.Find(key)) trailer_.Set(key, *value);
  }
}

// ---- Object streams ------------------------------------------------------------------

void qvPDFXrefRepair::AddObjectStreams() {
  const qvOtherPageWork work;
  for (const ObjectStream& stream : streams_) {
    if (qvPageWork::IsOver()) return;
    if (source_.GetXref().Get(stream.number).offset == stream.position) AddMembers(stream);
  }
}

void qvPDFXrefRepair::AddMembers(const ObjectStream& stream) {
  qvPDFContent content;
  if (!source_.ReadContent(stream.number, content) || !content.body) return;
  const std::int64_t count = source_.Resolve((*content.value.GetDictionary())["N"]).ToInteger64();
  const std::optional<Bytes> data = content.body->GetObjectData();
  if (!data) return;
  XrefManager& xref = source_.GetXref();
  qvPDFLexer lexer{ByteView(*data)};
  for (std::int64_t i = 0; i < count && lexer.NextToken() == PDFToken::Integer; ++i) {
    const std::int64_t number = lexer.GetInteger();
    lexer.NextToken();  // where it stands
    if (number <= 0 || number > XrefManager::highest_number) continue;
    const auto member = static_cast<std::uint32_t>(number);
    const XREF_ELEMENT& known = xref.Get(member);
    if (known.type == XrefManager::Type::InFile && known.offset > stream.position) continue;
    xref.SetXRef(member, stream.number, XrefManager::Type::InStream, static_cast<std::uint32_t>(i));
  }
}
