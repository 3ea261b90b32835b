// Packages as zip archives: parts are read and written by their names, without the slash with
// which those begin.
#pragma once

#include <filesystem>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/packages/metro_part.h"
#include "platform/base.h"
#include "platform/formats/zip.h"
#include "platform/system/files.h"

class qvIOBasic;

namespace opc {

// Reads a package that may come from a stranger. What is damaged or made to harm (names that
// lead out of the package, parts that unpack without end) ends in a MetroException.
class ZipReader {
 public:
  explicit ZipReader(const std::filesystem::path& file, const Limits::Settings& limits = {});
  // From the stream's position to its end, all of it at once; the stream isn't needed later.
  explicit ZipReader(qvIOBasic& stream, const Limits::Settings& limits = {});

  // The bytes of a part, put together when the archive holds it in pieces. Empty when it
  // isn't there.
  MetroData ReadPart(const PartName& name);
  // No more than so many of them; perhaps fewer, though the part goes on.
  MetroData ReadBeginning(const PartName& name, std::size_t count) const;
  bool PartExists(const PartName& name) const;
  // All parts as they are, one at a time. The writer tells at its end whether they arrived.
  void CopyTo(ZipWriter& writer) const;

 private:
  void CheckArchive();
  // The name of the entry as the archive spells it.
  const MetroString& Spelled(const MetroString& name) const;
  // Adds the entry's bytes to those that are there; at most so many may be there then.
  bool ReadEntry(const MetroString& name, std::vector<std::uint8_t>& bytes,
                 std::uint64_t at_most) const;

  Limits::Settings limits_;
  std::uint64_t unpacked_ = 0;  // by all parts together
  qvZipArchive archive_;
  std::unordered_map<MetroString, MetroString> spellings_;  // by the folded names
};

// Writes a package. A file takes its name only when the package is complete, and a stream
// receives it in one piece then, so a save that fails leaves both as they were.
class ZipWriter {
 public:
  // Throws MetroException when the file can't be written.
  explicit ZipWriter(const std::filesystem::path& file);
  explicit ZipWriter(qvIOBasic& stream);
  // For who takes care of a failure himself: the sink gets each part as it is written.
  explicit ZipWriter(qvZipOutput::Sink sink) : output_(std::move(sink)) {}
  ZipWriter(const ZipWriter&) = delete;
  ZipWriter& operator=(const ZipWriter&) = delete;

  // False when nothing was written: the package has a part of that name already, or writing
  // failed, which Close tells at the end.
  bool WritePart(const PartName& name, const MetroData& data,
                 qvZipOutput::Packing packing = qvZipOutput::Packing::Usual);
  // The same for a part that is made piece by piece, and never held as a whole.
  bool WritePieces(const PartName& name, const qvZipOutput::Source& source,
                   qvZipOutput::Packing packing = qvZipOutput::Packing::Usual);
  // Completes the package; false when anything went wrong since the beginning. A file that can't be
  // written ends in a MetroException, which says why.
  bool Close();

 private:
  static void NeedFile(int error);

  std::unique_ptr<qvReplaceFile> file_;
  int file_error_ = 0;
  qvIOBasic* stream_ = nullptr;
  std::vector<std::uint8_t> archive_;  // what the stream will receive
  qvZipOutput output_;
  std::unordered_set<MetroString> written_;
};

}  // namespace opc
