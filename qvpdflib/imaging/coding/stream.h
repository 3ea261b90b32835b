// The byte streams of the codecs' callers: memory or a file, with filters that see the bytes on
// their way. The codecs themselves work on spans; a stream is for data that comes piece by piece.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

#include "imaging/image.h"
#include "platform/system/files.h"

class vgl_stream;

// Changes bytes between a stream's users and its storage. Filters read and write through the
// one below them, which the stream passes on as `below`.
class vgl_filter {
 public:
  virtual ~vgl_filter() = default;
  virtual img_status Read(vgl_stream& stream, std::size_t below, std::span<std::uint8_t> bytes,
                          std::size_t& count);
  virtual img_status Write(vgl_stream& stream, std::size_t below,
                           std::span<const std::uint8_t> bytes);
};

class vgl_stream {
 public:
  enum class Origin { Start, Current, End };  // offsets from the end are distances, not negative

  virtual ~vgl_stream() = default;
  virtual img_status Open(bool /*for_writing*/) { return IMG_OK; }
  // Fewer bytes than asked for only at the end, none behind it.
  img_status Read(std::span<std::uint8_t> bytes, std::size_t& count) {
    return ReadThrough(0, bytes, count);
  }
  img_status Write(std::span<const std::uint8_t> bytes) { return WriteThrough(0, bytes); }
  // IMG_SEEK outside the data.
  img_status Seek(Origin origin, std::int64_t offset);
  std::uint64_t Tell() const { return position_; }
  virtual std::uint64_t Size() const = 0;
  virtual img_status Close() = 0;

  // The first filter is the nearest to the users; each later one goes below the others.
  void PushFilter(std::unique_ptr<vgl_filter> filter) { filters_.push_back(std::move(filter)); }
  // The lowest one; null when there is none.
  std::unique_ptr<vgl_filter> PopFilter();

  // For filters: through the filters from this one on, then the storage.
  img_status ReadThrough(std::size_t filter, std::span<std::uint8_t> bytes, std::size_t& count);
  img_status WriteThrough(std::size_t filter, std::span<const std::uint8_t> bytes);

 protected:
  virtual img_status ReadStored(std::span<std::uint8_t> bytes, std::size_t& count) = 0;
  virtual img_status WriteStored(std::span<const std::uint8_t> bytes) = 0;

  std::uint64_t position_ = 0;

 private:
  std::vector<std::unique_ptr<vgl_filter>> filters_;
};

class vgl_memstream : public vgl_stream {
 public:
  vgl_memstream() = default;
  // Reads the caller's bytes in place; they can't be written to.
  explicit vgl_memstream(std::span<const std::uint8_t> borrowed)
      : borrowed_(borrowed), is_borrowed_(true) {}

  std::span<const std::uint8_t> Data() const {
    return is_borrowed_ ? borrowed_ : std::span<const std::uint8_t>(own_);
  }
  std::uint64_t Size() const override { return Data().size(); }
  img_status Close() override;

 protected:
  img_status ReadStored(std::span<std::uint8_t> bytes, std::size_t& count) override;
  img_status WriteStored(std::span<const std::uint8_t> bytes) override;

 private:
  std::vector<std::uint8_t> own_;
  std::span<const std::uint8_t> borrowed_;
  bool is_borrowed_ = false;
};

class vgl_filestream : public vgl_stream {
 public:
  explicit vgl_filestream(std::filesystem::path path) : path_(std::move(path)) {}

  // Writing makes the file anew.
  img_status Open(bool for_writing) override;
  std::uint64_t Size() const override;
  img_status Close() override;

 protected:
  img_status ReadStored(std::span<std::uint8_t> bytes, std::size_t& count) override;
  img_status WriteStored(std::span<const std::uint8_t> bytes) override;

 private:
  std::filesystem::path path_;
  qvFile file_;
};
