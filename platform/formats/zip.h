// Zip archives: reading the entries of one that is there, and writing a new one from its first
// entry to its last. Both know entries by their names only; nothing is ever unpacked to a file.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Reads an archive that may come from a stranger: what its directory says about sizes is
// believed only as far as the bytes bear it out.
class qvZipArchive {
 public:
  enum class Result { Done, Missing, TooLarge, Damaged };

  explicit qvZipArchive(const std::filesystem::path& file);
  explicit qvZipArchive(std::vector<std::uint8_t> archive);
  ~qvZipArchive();
  qvZipArchive(const qvZipArchive&) = delete;
  qvZipArchive& operator=(const qvZipArchive&) = delete;

  bool IsOpen() const;
  // Why it is not open.
  const std::string& ErrorText() const { return error_; }

  // Names of all entries as UTF-8, in the order of the archive.
  std::vector<std::string> Names() const;
  bool Has(std::string_view name) const;
  // Adds the content of the entry to the bytes, at most so many; on failure they keep what
  // they had.
  Result Read(std::string_view name, std::vector<std::uint8_t>& bytes, std::uint64_t at_most) const;
  // The first bytes of the entry, unchecked; fewer where it ends or is damaged.
  std::vector<std::uint8_t> ReadBeginning(std::string_view name, std::size_t count) const;

 private:
  struct State;
  std::unique_ptr<State> state_;
  std::string error_;
};

// Writes an archive without going back in it, so it can go to a file, a pipe or a block of
// memory alike, and holds no more than one entry at a time.
class qvZipOutput {
 public:
  // Takes the next bytes of the archive; false when they can't be written.
  using Sink = std::function<bool(std::span<const std::uint8_t>)>;

  explicit qvZipOutput(Sink sink) : sink_(std::move(sink)) {}

  enum class Packing { Usual, None };  // the last for what is compressed already
  // One compressed entry; the name is UTF-8. Once something failed (the sink, or the format's
  // limits of 4 GB and 65,535 entries), every further call answers false.
  bool Add(std::string_view name, std::span<const std::uint8_t> content,
           Packing packing = Packing::Usual);
  // The same for content that is made piece by piece, and never held as a whole.
  using Source = std::function<void(const Sink&)>;
  bool AddPieces(std::string_view name, const Source& source, Packing packing = Packing::Usual);
  // The archive is complete only after this.
  bool Finish();

 private:
  bool Put(std::span<const std::uint8_t> bytes);

  Sink sink_;
  bool failed_ = false;
  std::uint64_t position_ = 0;
  std::uint32_t entries_ = 0;
  std::string directory_;
};
