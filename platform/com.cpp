/*
 * Implements a stream over a growable byte vector held in memory. Reads and writes start at the
 * stream's own position and move it on, while the vector belongs jointly to a stream and its
 * clones, so a write or a change of size through one shows in the others. A position may therefore
 * lie beyond the end, and the methods allow for that.
 */
#include "platform/com.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <memory>
#include <vector>

namespace {

// One block of bytes that clones share, each with a position of its own.
class MemoryStream : public qvComObject<IStream, ISequentialStream> {
 public:
  explicit MemoryStream(std::shared_ptr<std::vector<std::uint8_t>> bytes, std::uint64_t position)
      : bytes_(std::move(bytes)), position_(position) {}

  HRESULT Read(void* buffer, std::uint32_t count, std::uint32_t* got) override {
    // Beyond the end nothing is left; a plain subtraction would wrap around to a huge count.
    const std::uint64_t left = bytes_->size() > position_ ? bytes_->size() - position_ : 0;
    const std::uint32_t part = static_cast<std::uint32_t>(std::min<std::uint64_t>(count, left));
    if (part) std::memcpy(buffer, bytes_->data() + position_, part);
    position_ += part;
    if (got) *got = part;
    return part == count ? S_OK : S_FALSE;
  }

  HRESULT Write(const void* data, std::uint32_t count, std::uint32_t* written) override {
    if (written) *written = 0;
    // Returns before any growth, so writing nothing beyond the end doesn't lengthen the stream.
    if (count == 0) return S_OK;
    // Grows only when the write passes the end. After a seek beyond it, resize fills the gap with
    // zeros: size 4, position 10 and 2 bytes give size 12, with bytes 4 to 9 zero.
    if (position_ + count > bytes_->size() && FAILED(SetSize(position_ + count))) {
      return E_OUTOFMEMORY;
    }
    std::memcpy(bytes_->data() + position_, data, count);
    position_ += count;
    if (written) *written = count;
    return S_OK;
  }

  HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) override {
    std::int64_t base = 0;
    if (origin == STREAM_SEEK_CUR)
      base = static_cast<std::int64_t>(position_);
    else if (origin == STREAM_SEEK_END)
      base = static_cast<std::int64_t>(bytes_->size());
    else if (origin != STREAM_SEEK_SET)
      return STG_E_INVALIDFUNCTION;
    std::int64_t target = 0;
    // Only overflow and places before the start are refused, and the position then stays as it
    // was. With 10 bytes, -4 from the end gives 6, while -11 fails.
    if (__builtin_add_overflow(base, move, &target) || target < 0) return STG_E_INVALIDFUNCTION;
    position_ = static_cast<std::uint64_t>(target);
    if (position) *position = position_;
    return S_OK;
  }

  HRESULT SetSize(std::uint64_t size) override {
    try {
      // Throws when the size is too large or memory runs out; the exception must not reach the
      // caller, who expects an HRESULT.
      bytes_->resize(size);
    } catch (const std::exception&) {
      return E_OUTOFMEMORY;
    }
    return S_OK;
  }

  HRESULT CopyTo(IStream* target, std::uint64_t count, std::uint64_t* got,
                 std::uint64_t* written) override {
    if (!target) return E_POINTER;
    std::uint64_t read_total = 0;
    std::uint64_t written_total = 0;
    HRESULT result = S_OK;
    std::uint8_t block[16384];
    while (read_total < count && SUCCEEDED(result)) {
      // Read's result isn't needed, as a part of 0 marks the end. A count of 40000 goes in blocks
      // of 16384, 16384 and 7232 bytes.
      std::uint32_t part = 0;
      Read(block,
           static_cast<std::uint32_t>(std::min<std::uint64_t>(count - read_total, sizeof block)),
           &part);
      if (part == 0) break;
      read_total += part;
      std::uint32_t done = 0;
      // When this fails, the position is already past the block, so the two totals can differ.
      result = target->Write(block, part, &done);
      written_total += done;
    }
    if (got) *got = read_total;
    if (written) *written = written_total;
    return result;
  }

  // Writes go straight into the shared bytes, which leaves nothing to commit.
  HRESULT Commit(std::uint32_t) override { return S_OK; }
  HRESULT Revert() override { return S_OK; }
  HRESULT LockRegion(std::uint64_t, std::uint64_t, std::uint32_t) override {
    return STG_E_INVALIDFUNCTION;
  }
  HRESULT UnlockRegion(std::uint64_t, std::uint64_t, std::uint32_t) override {
    return STG_E_INVALIDFUNCTION;
  }
  HRESULT Stat(STATSTG* statistics, std::uint32_t) override {
    if (!statistics) return E_POINTER;
    *statistics = STATSTG();
    statistics->cbSize = bytes_->size();
    return S_OK;
  }
  HRESULT Clone(IStream** copy) override {
    if (!copy) return E_POINTER;
    *copy = new MemoryStream(bytes_, position_);
    return S_OK;
  }

 private:
  std::shared_ptr<std::vector<std::uint8_t>> bytes_;
  std::uint64_t position_;
};

}  // namespace

IStream* qvCreateMemoryStream(std::span<const std::uint8_t> content) {
  return new MemoryStream(
      std::make_shared<std::vector<std::uint8_t>>(content.begin(), content.end()), 0);
}
