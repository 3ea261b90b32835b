/*
 * Reads entries through libzip, which is opened at run time, and writes archives with zlib and
 * headers put together by hand. For reading, the State keeps the open archive; the stated sizes
 * are weighed against the size of the archive before the content is fetched in pieces. For
 * writing, an entry is packed as a whole before its header and data go to the sink, while its row
 * for the directory stays in memory until Finish(). position_ counts the bytes given out and so
 * supplies the offsets.
 */
#include "platform/formats/zip.h"

#include <zip.h>
#include <zlib.h>

#include <algorithm>
#include <limits>
#include <new>

#include "platform/system/shared_library.h"

// ---- Reading -------------------------------------------------------------------

namespace {

// Deflate packs at most 1032 bytes into one, and only when they are all the same. Documents
// and pictures stay far below this; what is more and large besides, is made to fill memory.
constexpr std::uint64_t kHighestRatio = 200;
// An entry up to 64 MiB passes whatever its ratio; beyond that, 1 MiB of packed bytes may become
// 200 MiB at most.
constexpr std::uint64_t kAlwaysAllowed = 64 << 20;

// Memory is used as the bytes come, not as the archive says.
constexpr std::size_t kZipPiece = 256 * 1024;

// What is called of libzip, which is opened on first use: it brings ciphers.
class ZipLibrary {
 public:
  // Null when it isn't installed.
  static const ZipLibrary* Find() { return qvOpenOnce<ZipLibrary>(); }
  bool IsComplete() const { return library_.IsComplete(); }

 private:
  qvSharedLibrary library_{FOLVANE_LIB_ZIP};

 public:
  FOLVANE_FUNCTION(zip_error_init);
  FOLVANE_FUNCTION(zip_error_fini);
  FOLVANE_FUNCTION(zip_error_strerror);
  FOLVANE_FUNCTION(zip_source_file_create);
  FOLVANE_FUNCTION(zip_source_buffer_create);
  FOLVANE_FUNCTION(zip_source_stat);
  FOLVANE_FUNCTION(zip_source_free);
  FOLVANE_FUNCTION(zip_open_from_source);
  FOLVANE_FUNCTION(zip_discard);
  FOLVANE_FUNCTION(zip_get_num_entries);
  FOLVANE_FUNCTION(zip_get_name);
  FOLVANE_FUNCTION(zip_name_locate);
  FOLVANE_FUNCTION(zip_stat_index);
  FOLVANE_FUNCTION(zip_fopen);
  FOLVANE_FUNCTION(zip_fopen_index);
  FOLVANE_FUNCTION(zip_fread);
  FOLVANE_FUNCTION(zip_fclose);
};

// Where there is an open archive, there is the library.
const ZipLibrary& Zip() {
  // Find() isn't checked for null here, so call this only with an open archive or entry in hand.
  static const ZipLibrary& library = *ZipLibrary::Find();
  return library;
}

struct CloseFile {
  void operator()(zip_file_t* file) const { Zip().zip_fclose(file); }
};

}  // namespace

// The destructor's body runs before the members go, so libzip lets go of the archive while the
// bytes it reads from still exist.
struct qvZipArchive::State {
  std::vector<std::uint8_t> bytes;  // of an archive in memory
  // The ceiling for packed sizes in Read(). It stays 0 when libzip can't tell, and then only
  // kAlwaysAllowed applies.
  std::uint64_t size = 0;
  zip_t* zip = nullptr;

  ~State() {
    if (zip) Zip().zip_discard(zip);
  }

  // Opens what `make_source` gives; answers what is wrong.
  template <class MakeSource>
  std::string Open(MakeSource make_source) {
    const ZipLibrary* const library = ZipLibrary::Find();
    if (!library) return "libzip is not installed";
    zip_error_t error;
    library->zip_error_init(&error);
    zip_source_t* const source = make_source(*library, &error);
    zip_stat_t archive;
    // The size is asked for first, because the source belongs to the archive once that is open.
    // After a failed opening it is still ours and must be freed.
    if (source && library->zip_source_stat(source, &archive) == 0) size = archive.size;
    if (source) zip = library->zip_open_from_source(source, ZIP_RDONLY, &error);
    if (source && !zip) library->zip_source_free(source);
    // The text belongs to the error, so it is copied before zip_error_fini() releases it.
    const std::string message = zip ? "" : library->zip_error_strerror(&error);
    library->zip_error_fini(&error);
    return message;
  }
};

qvZipArchive::qvZipArchive(const std::filesystem::path& file) : state_(std::make_unique<State>()) {
  error_ = state_->Open([&](const ZipLibrary& library, zip_error_t* error) {
    return library.zip_source_file_create(file.c_str(), 0, -1, error);
  });
}

qvZipArchive::qvZipArchive(std::vector<std::uint8_t> archive) : state_(std::make_unique<State>()) {
  state_->bytes = std::move(archive);
  if (state_->bytes.empty()) {  // for the library, an archive without entries
    error_ = "Not a zip archive";
    return;
  }
  // The 0 tells libzip not to free the buffer. It reads straight from state_->bytes, which must
  // not change from here on.
  error_ = state_->Open([&](const ZipLibrary& library, zip_error_t* error) {
    return library.zip_source_buffer_create(state_->bytes.data(), state_->bytes.size(), 0, error);
  });
}

qvZipArchive::~qvZipArchive() = default;

bool qvZipArchive::IsOpen() const {
  return state_->zip != nullptr;
}

std::vector<std::string> qvZipArchive::Names() const {
  std::vector<std::string> names;
  const zip_int64_t count = IsOpen() ? Zip().zip_get_num_entries(state_->zip, 0) : 0;
  for (zip_int64_t i = 0; i < count; ++i) {
    if (const char* name = Zip().zip_get_name(state_->zip, static_cast<zip_uint64_t>(i), 0)) {
      names.emplace_back(name);
    }
  }
  return names;
}

bool qvZipArchive::Has(std::string_view name) const {
  return IsOpen() && Zip().zip_name_locate(state_->zip, std::string(name).c_str(), 0) >= 0;
}

qvZipArchive::Result qvZipArchive::Read(std::string_view name, std::vector<std::uint8_t>& bytes,
                                        std::uint64_t at_most) const {
  if (!IsOpen()) return Result::Damaged;
  const zip_int64_t index = Zip().zip_name_locate(state_->zip, std::string(name).c_str(), 0);
  if (index < 0) return Result::Missing;
  zip_stat_t entry;
  // Both sizes must be known: the ratio below rests on them, and the loop needs the stated size to
  // find the end.
  constexpr zip_uint64_t kSizes = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE;
  if (Zip().zip_stat_index(state_->zip, static_cast<zip_uint64_t>(index), 0, &entry) != 0 ||
      (entry.valid & kSizes) != kSizes) {
    return Result::Damaged;
  }
  // An entry can't take up more than the archive does. Should one in an archive of 1 MiB claim 1
  // GiB packed, it counts as 1 MiB, and more than 200 MiB of content is refused.
  const std::uint64_t packed = std::min<std::uint64_t>(entry.comp_size, state_->size);
  if (entry.size > at_most || entry.size > std::max(kAlwaysAllowed, packed * kHighestRatio)) {
    return Result::TooLarge;
  }
  const std::unique_ptr<zip_file_t, CloseFile> file(
      Zip().zip_fopen_index(state_->zip, static_cast<zip_uint64_t>(index), 0));
  if (!file) return Result::Damaged;

  const std::size_t before = bytes.size();
  std::size_t end = before;
  const std::size_t stated_end = before + entry.size;
  bytes.reserve(stated_end + 1);
  while (true) {
    // One byte more than stated is asked for: the last read also checks the sum of all bytes.
    bytes.resize(std::min(end + kZipPiece, stated_end + 1));
    // For a stated 600,000 bytes, full reads bring 262,144 twice and then 75,712 of the 75,713
    // asked for. The next asks for one byte more: 0 means complete, while a byte that does come
    // means the stated size was wrong.
    const zip_int64_t got = Zip().zip_fread(file.get(), bytes.data() + end, bytes.size() - end);
    if (got <= 0 || end + static_cast<std::size_t>(got) > stated_end) {
      const bool complete = got == 0 && end == stated_end;
      bytes.resize(complete ? end : before);
      return complete ? Result::Done : Result::Damaged;
    }
    end += static_cast<std::size_t>(got);
  }
}

std::vector<std::uint8_t> qvZipArchive::ReadBeginning(std::string_view name,
                                                      std::size_t count) const {
  const std::unique_ptr<zip_file_t, CloseFile> file(
      IsOpen() ? Zip().zip_fopen(state_->zip, std::string(name).c_str(), 0) : nullptr);
  std::vector<std::uint8_t> bytes(count);
  const zip_int64_t got = file ? Zip().zip_fread(file.get(), bytes.data(), count) : 0;
  // An error gives -1, which becomes an empty result.
  bytes.resize(static_cast<std::size_t>(std::max<zip_int64_t>(got, 0)));
  return bytes;
}

// ---- Writing -------------------------------------------------------------------

namespace {

constexpr std::uint64_t kFormatLimit = std::numeric_limits<std::uint32_t>::max();

// Numbers and texts one after the other, as the headers of the format have them.
class Record {
 public:
  Record& Put16(std::uint32_t value) { return Put(value, 2); }
  Record& Put32(std::uint64_t value) { return Put(value, 4); }
  Record& PutText(std::string_view text) {
    text_ += text;
    return *this;
  }
  const std::string& Text() const { return text_; }

 private:
  // Lowest byte first: 0x0800 in two bytes becomes 00 08. Bits beyond the count are dropped, so
  // callers must keep to the range.
  Record& Put(std::uint64_t value, int count) {
    for (; count > 0; --count, value >>= 8)
      text_ += static_cast<char>(value);
    return *this;
  }
  std::string text_;
};

std::span<const std::uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Raw deflate data without a header.
class Deflater {
 public:
  explicit Deflater(qvZipOutput::Packing packing) {
    constexpr int levels[] = {Z_DEFAULT_COMPRESSION, Z_NO_COMPRESSION};
    // Negative window bits make zlib leave out its own header and checksum, as zip has its own.
    is_open_ = deflateInit2(&stream_, levels[static_cast<int>(packing)], Z_DEFLATED, -MAX_WBITS, 8,
                            Z_DEFAULT_STRATEGY) == Z_OK;
  }
  ~Deflater() {
    if (is_open_) deflateEnd(&stream_);
  }
  Deflater(const Deflater&) = delete;
  Deflater& operator=(const Deflater&) = delete;

  bool Put(std::span<const std::uint8_t> content) {
    size_ += content.size();
    // One failure sticks for all later pieces. The total must stay below 2,147,483,647 bytes, so a
    // piece also fits into avail_in.
    is_sound_ = is_sound_ && is_open_ && size_ < kFormatLimit / 2;
    if (!is_sound_ || content.empty()) return is_sound_;
    checksum_ = crc32_z(checksum_, content.data(), content.size());
    stream_.next_in = const_cast<Bytef*>(content.data());
    stream_.avail_in = static_cast<uInt>(content.size());
    // zlib stops when the output is full, so it is called with fresh room until the input is used
    // up. Some output may stay inside zlib until Finish().
    while (stream_.avail_in > 0 && is_sound_)
      is_sound_ = Pack(Z_NO_FLUSH) == Z_OK;
    return is_sound_;
  }
  // Empty when anything failed.
  std::vector<std::uint8_t> Finish() {
    // Content of no bytes still packs into a few, so an empty result can mean nothing but failure.
    // AddPieces() relies on this.
    int result = is_sound_ && is_open_ ? Z_OK : Z_STREAM_ERROR;
    while (result == Z_OK)
      result = Pack(Z_FINISH);
    packed_.resize(result == Z_STREAM_END ? stream_.total_out : 0);
    return std::move(packed_);
  }
  std::uint64_t Size() const { return size_; }
  std::uint64_t Checksum() const { return checksum_; }

 private:
  // total_out is both the number of bytes written and the place to go on. The buffer grows from
  // 4,096 to 8,192 and so on, and may move, so next_out is set anew each time.
  int Pack(int flush) {
    if (packed_.size() == stream_.total_out)
      packed_.resize(std::max<std::size_t>(2 * packed_.size(), kFirstPiece));
    stream_.next_out = packed_.data() + stream_.total_out;
    stream_.avail_out = static_cast<uInt>(packed_.size() - stream_.total_out);
    return deflate(&stream_, flush);
  }

  static constexpr std::size_t kFirstPiece = 4096;
  // Zeroed before deflateInit2(), which then takes zlib's own memory functions.
  z_stream stream_ = {};
  bool is_open_ = false;
  bool is_sound_ = true;
  std::uint64_t size_ = 0;
  std::uint64_t checksum_ = 0;
  std::vector<std::uint8_t> packed_;
};

}  // namespace

bool qvZipOutput::Put(std::span<const std::uint8_t> bytes) {
  if (!failed_) failed_ = position_ + bytes.size() > kFormatLimit || !sink_(bytes);
  position_ += bytes.size();
  return !failed_;
}

bool qvZipOutput::Add(std::string_view name, std::span<const std::uint8_t> content,
                      Packing packing) {
  return AddPieces(
      name, [&](const Sink& sink) { sink(content); }, packing);
}

bool qvZipOutput::AddPieces(std::string_view name, const Source& source, Packing packing) {
  constexpr std::uint32_t kMost = std::numeric_limits<std::uint16_t>::max();
  Deflater deflater(packing);
  std::vector<std::uint8_t> packed;
  if (!failed_ && name.size() <= kMost && entries_ < kMost) {
    // Nothing reaches sink_ yet: the header goes in front of the data but holds the checksum and
    // the packed size, known only at the end.
    source([&](std::span<const std::uint8_t> content) { return deflater.Put(content); });
    packed = deflater.Finish();
  }
  // This one test covers an earlier failure, a name over 65,535 bytes, a full directory and failed
  // packing, since packed is empty in all of them.
  failed_ = packed.empty();
  if (failed_) return false;
  // The part that an entry's own header and its row in the directory share. The date is always
  // the first that the format knows: the same document gives the same file.
  constexpr std::uint32_t kDeflated = 8, kFirstOfJanuary1980 = 0x21, kNameIsUtf8 = 0x800;
  Record shared;
  // These 26 bytes follow the mark in the entry's header, making 30 before the name; the row adds
  // fields of its own and has 46.
  shared.Put16(20).Put16(kNameIsUtf8).Put16(kDeflated).Put16(0).Put16(kFirstOfJanuary1980);
  shared.Put32(deflater.Checksum());
  shared.Put32(packed.size()).Put32(deflater.Size());
  shared.Put16(static_cast<std::uint32_t>(name.size())).Put16(0);

  Record row;
  row.PutText("PK\1\2").Put16(20).PutText(shared.Text());
  // position_ is still where the header will begin, so the row has to be made before Put() moves
  // it.
  row.Put16(0).Put16(0).Put16(0).Put32(0).Put32(position_).PutText(name);
  directory_ += row.Text();
  ++entries_;

  Record header;
  header.PutText("PK\3\4").PutText(shared.Text()).PutText(name);
  return Put(Bytes(header.Text())) && Put(packed);
}

bool qvZipOutput::Finish() {
  Record end;
  end.PutText("PK\5\6").Put16(0).Put16(0).Put16(entries_).Put16(entries_);
  // The length of the directory and the place where it begins, so position_ has to be taken before
  // the directory is written.
  end.Put32(directory_.size()).Put32(position_).Put16(0);
  return Put(Bytes(directory_)) && Put(Bytes(end.Text()));
}
