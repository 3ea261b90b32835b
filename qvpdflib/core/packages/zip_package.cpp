/*
 * Reads and writes packages whose parts are entries of a zip archive. A reader checks the entry
 * names once when it is made, then finds a part by its exact spelling, by its folded one or as a
 * run of numbered pieces, and holds what it unpacks against the limits. A writer sends its parts
 * through one zip output to a file, to memory for a stream or to a sink of the caller. Close has
 * to come last, because there the file is committed or the stream gets its bytes.
 */
#include "core/packages/zip_package.h"

#include <algorithm>
#include <cerrno>

#include "core/streams/stream.h"

namespace opc {

namespace {

// The name of the entry that holds a part.
std::string_view EntryName(std::string_view part) {
  // Repeats because the prefixes may be mixed: "/./a/b.xml" becomes "a/b.xml". A leading "../" is
  // left in place.
  while (part.starts_with('/') || part.starts_with("./")) {
    part.remove_prefix(part.find('/') + 1);
  }
  return part;
}

// Does a path with this name lead out of the folder where it begins?
bool LeadsOutside(std::string_view name) {
  // Both kinds of slash separate segments, and only a whole segment counts: "a\..\b" leads
  // outside, "a..b" doesn't.
  for (std::size_t begin = 0; begin <= name.size();) {
    const std::size_t end = std::min(name.find_first_of("/\\", begin), name.size());
    if (name.substr(begin, end - begin) == "..") return true;
    begin = end + 1;
  }
  return false;
}

}  // namespace

// ---- Reading -------------------------------------------------------------------

ZipReader::ZipReader(const std::filesystem::path& file, const Limits::Settings& limits)
    : limits_(limits), archive_(file) {
  CheckArchive();
}

ZipReader::ZipReader(qvIOBasic& stream, const Limits::Settings& limits)
    : limits_(limits), archive_(stream.ReadAll(limits.single)) {
  CheckArchive();
}

void ZipReader::CheckArchive() {
  if (!archive_.IsOpen()) {
    throw MetroException("Not a package: " + archive_.ErrorText(), ErrorType::ReadError);
  }
  for (const std::string& name : archive_.Names()) {
    if (LeadsOutside(name)) {
      throw MetroException("A name leads out of the package: " + name, ErrorType::ReadError);
    }
    // Where two names fold alike, emplace keeps the first; the other is still found by its exact
    // spelling.
    spellings_.emplace(FoldPartName(name), name);
  }
}

const MetroString& ZipReader::Spelled(const MetroString& name) const {
  // An exact match wins over a folded one. The result may refer to the argument itself, so it must
  // not outlive a temporary passed in.
  const auto other = archive_.Has(name) ? spellings_.end() : spellings_.find(FoldPartName(name));
  return other == spellings_.end() ? name : other->second;
}

bool ZipReader::ReadEntry(const MetroString& name, std::vector<std::uint8_t>& bytes,
                          std::uint64_t at_most) const {
  // The subtraction is unsigned, so bytes must not exceed at_most before the call. With 60 of 100
  // there, the next piece may add 40.
  switch (archive_.Read(Spelled(name), bytes, at_most - bytes.size())) {
    case qvZipArchive::Result::Done:
      return true;
    case qvZipArchive::Result::Missing:
      return false;
    case qvZipArchive::Result::TooLarge:
      throw MetroException("A part is too large: " + name, ErrorType::ReadError);
    default:
      throw MetroException("A part is damaged: " + name, ErrorType::ReadError);
  }
}

MetroData ZipReader::ReadPart(const PartName& name) {
  const MetroString entry(EntryName(name.GetValue()));
  std::vector<std::uint8_t> bytes;
  // What earlier calls unpacked lowers the bound, and a part that is read twice counts twice.
  const std::uint64_t at_most = std::min(limits_.single, limits_.memory - unpacked_);
  if (!ReadEntry(entry, bytes, at_most)) {
    int piece = 0;
    while (ReadEntry(MetroMakePieceName(entry, piece, false), bytes, at_most))
      ++piece;
    // With pieces 0 and 1 and a last piece 2, the loop stops at 2 and this call fetches it. If
    // there is no last piece, the bytes so far are the result.
    ReadEntry(MetroMakePieceName(entry, piece, true), bytes, at_most);
  }
  unpacked_ += bytes.size();
  return MetroData(std::move(bytes));
}

MetroData ZipReader::ReadBeginning(const PartName& name, std::size_t count) const {
  MetroString entry(EntryName(name.GetValue()));
  if (!archive_.Has(Spelled(entry))) entry = MetroMakePieceName(entry, 0, false);
  return MetroData(archive_.ReadBeginning(Spelled(entry), count));
}

bool ZipReader::PartExists(const PartName& name) const {
  const MetroString entry(EntryName(name.GetValue()));
  if (archive_.Has(Spelled(entry))) return true;
  int piece = 0;
  while (archive_.Has(Spelled(MetroMakePieceName(entry, piece, false))))
    ++piece;
  // Stricter than ReadPart: pieces 0 and 1 without a last one don't make a part.
  return archive_.Has(Spelled(MetroMakePieceName(entry, piece, true)));
}

void ZipReader::CopyTo(ZipWriter& writer) const {
  for (const std::string& name : archive_.Names()) {
    if (!PartName::IsValid(name)) continue;  // no part of the package
    std::vector<std::uint8_t> bytes;
    ReadEntry(name, bytes, limits_.single);
    writer.WritePart(PartName(name), MetroData(std::move(bytes)));
  }
}

// ---- Writing -------------------------------------------------------------------

ZipWriter::ZipWriter(const std::filesystem::path& file)
    : file_(std::make_unique<qvReplaceFile>(file)),
      output_([this](std::span<const std::uint8_t> bytes) {
        if (file_->File().Append(bytes.data(), bytes.size())) return true;
        // Taken at once, before another call can change errno; Close turns it into the exception.
        file_error_ = qvFileError(errno);
        return false;
      }) {
  NeedFile(file_->Error());
}

void ZipWriter::NeedFile(int error) {
  if (error != 0) throw MetroException(qvDescribeWriteError(error), ErrorType::WriteError);
}

ZipWriter::ZipWriter(qvIOBasic& stream)
    : stream_(&stream), output_([this](std::span<const std::uint8_t> bytes) {
        archive_.insert(archive_.end(), bytes.begin(), bytes.end());
        return true;
      }) {}

bool ZipWriter::WritePart(const PartName& name, const MetroData& data,
                          qvZipOutput::Packing packing) {
  return WritePieces(
      name, [&](const qvZipOutput::Sink& sink) { sink(data.Bytes()); }, packing);
}

bool ZipWriter::WritePieces(const PartName& name, const qvZipOutput::Source& source,
                            qvZipOutput::Packing packing) {
  if (LeadsOutside(name.GetValue())) {
    throw MetroException("A name leads out of the package: " + name.GetValue(),
                         ErrorType::IllegalArguments);
  }
  const std::string_view entry = EntryName(name.GetValue());
  // The name is taken before the data goes out, so a second try under it returns false even if the
  // first one failed.
  return written_.emplace(entry).second && output_.AddPieces(entry, source, packing);
}

bool ZipWriter::Close() {
  const bool is_complete = output_.Finish();
  // Comes before the test of is_complete, so that a failed file ends in an exception with its
  // reason instead of a plain false.
  NeedFile(file_error_);
  if (!is_complete) return false;
  if (file_) NeedFile(file_->Commit());
  if (!stream_) return true;
  stream_->Write(archive_.data(), archive_.size());
  return stream_->Flush();
}

}  // namespace opc
