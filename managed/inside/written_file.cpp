#include "managed/inside/written_file.h"

#include <algorithm>

#include "managed/inside/host_stream.h"

namespace Varkel::Folvane::Inside {

// Remembers the last lines, which say where a PDF file has its table of objects.
class WrittenFile::Watched final : public IqvStream {
 public:
  explicit Watched(std::shared_ptr<IqvStream> stream) : stream_(std::move(stream)) {}

  bool CanWrite() const override { return stream_->CanWrite(); }
  bool Write(std::span<const std::uint8_t> bytes) override {
    const std::size_t kept = std::min(bytes.size(), most_kept);
    last_.append(reinterpret_cast<const char*>(bytes.last(kept).data()), kept);
    if (last_.size() > most_kept) last_.erase(0, last_.size() - most_kept);
    return stream_->Write(bytes);
  }
  bool End() {
    const std::int64_t behind = stream_->LengthBehind();
    return (behind <= 0 || stream_->CutOff() || Cover(behind)) && stream_->Flush();
  }

 private:
  static constexpr std::size_t most_kept = 64;

  // With blanks, and the last lines once more at the new end.
  bool Cover(std::int64_t length) {
    const std::size_t place = last_.rfind("startxref");
    const std::string lines = place == last_.npos ? "" : last_.substr(place);
    constexpr std::int64_t block = 1 << 16;
    for (std::int64_t left = length - static_cast<std::int64_t>(lines.size()); left > 0;
         left -= block) {
      if (!WriteText(std::string(static_cast<std::size_t>(std::min(left, block)), ' ')))
        return false;
    }
    return WriteText(lines);
  }
  bool WriteText(const std::string& text) {
    return stream_->Write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  }

  std::shared_ptr<IqvStream> stream_;
  std::string last_;
};

WrittenFile::WrittenFile(std::shared_ptr<IqvStream> stream)
    : stream_(std::make_shared<Watched>(std::move(stream))),
      target_(Adapt(stream_, StreamAccess::Write)) {}

WrittenFile::WrittenFile(IqvStream& stream) : WrittenFile(Borrow(stream)) {}

bool WrittenFile::End() {
  return target_->Flush() && stream_->End();
}

}  // namespace Varkel::Folvane::Inside
