#include "managed/inside/written_file.h"

#include <algorithm>
#include <string_view>

#include "managed/inside/host_stream.h"

namespace Varkel::Folvane::Inside {

namespace {

constexpr std::size_t record_size = 22;

std::uint32_t ReadNumber(std::string_view bytes) {
  std::uint32_t number = 0;
  for (std::size_t i = 4; i-- > 0;)
    number = number << 8 | static_cast<std::uint8_t>(bytes[i]);
  return number;
}

void WriteNumber(std::string& bytes, std::size_t place, std::uint64_t number) {
  for (std::size_t i = 0; i < 4; ++i)
    bytes[place + i] = static_cast<char>(number >> 8 * i);
}

// The list of a package's parts, with the record that ends it; empty for another file, or when
// there is more of it than that.
std::string FindPartsList(std::string_view end) {
  const std::size_t record = end.size() - std::min(end.size(), record_size);
  if (!end.substr(record).starts_with("PK\5\6")) return {};
  const std::size_t length = ReadNumber(end.substr(record + 12));
  return length <= record ? std::string(end.substr(record - length)) : std::string();
}

}  // namespace

// Remembers the end, which says where a PDF file has its table of objects, and a package its parts.
class WrittenFile::Watched final : public IqvStream {
 public:
  explicit Watched(std::shared_ptr<IqvStream> stream) : stream_(std::move(stream)) {}

  bool CanWrite() const override { return stream_->CanWrite(); }
  bool Write(std::span<const std::uint8_t> bytes) override {
    const std::size_t kept = std::min(bytes.size(), most_kept);
    last_.append(reinterpret_cast<const char*>(bytes.last(kept).data()), kept);
    if (last_.size() > 2 * most_kept) last_.erase(0, last_.size() - most_kept);
    length_ += bytes.size();
    return stream_->Write(bytes);
  }
  bool End() {
    const std::int64_t behind = stream_->LengthBehind();
    return (behind <= 0 || stream_->CutOff() || Cover(behind)) && stream_->Flush();
  }

 private:
  static constexpr std::size_t most_kept = 1 << 18;

  // With blanks, and once more at the new end what readers look for there.
  bool Cover(std::int64_t length) {
    std::string end = FindPartsList(last_);
    constexpr std::size_t last_lines = 64;
    const std::size_t place =
        last_.find("startxref", last_.size() - std::min(last_.size(), last_lines));
    const bool is_package = !end.empty();
    if (!is_package && place != last_.npos) end = last_.substr(place);
    const std::int64_t blanks = std::max<std::int64_t>(length - std::ssize(end), 0);
    if (is_package) WriteNumber(end, end.size() - 6, length_ + static_cast<std::uint64_t>(blanks));
    constexpr std::int64_t block = 1 << 16;
    for (std::int64_t left = blanks; left > 0; left -= block) {
      if (!WriteText(std::string(static_cast<std::size_t>(std::min(left, block)), ' ')))
        return false;
    }
    return WriteText(end);
  }
  bool WriteText(const std::string& text) {
    return stream_->Write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  }

  std::shared_ptr<IqvStream> stream_;
  std::string last_;
  std::uint64_t length_ = 0;
};

WrittenFile::WrittenFile(std::shared_ptr<IqvStream> stream)
    : stream_(std::make_shared<Watched>(std::move(stream))),
      target_(Adapt(stream_, StreamAccess::Write)) {}

WrittenFile::WrittenFile(IqvStream& stream) : WrittenFile(Borrow(stream)) {}

bool WrittenFile::End() {
  return target_->Flush() && stream_->End();
}

}  // namespace Varkel::Folvane::Inside
