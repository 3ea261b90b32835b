/*
 * Gathers a picture from its control words and hexadecimal digits and decodes it at the end. Words
 * settle the kind of data and the size wanted in each direction, while digits are joined to bytes
 * as they arrive. Finish needs both complete; it returns null for an unknown kind, an empty side
 * or data that can't be read.
 */
#include "export/flow/rtf_import/reading/picture_reader.h"

#include "platform/text.h"

namespace rtf_import {

void PictureReader::TakeWord(std::string_view word, Number number) {
  // clang-format off
  static const WordTable<PictureReader> words{
      {"pngblip", [](auto& p, Number) { p.kind_ = Kind::File; }},
      {"jpegblip", [](auto& p, Number) { p.kind_ = Kind::File; }},
      {"dibitmap", [](auto& p, Number) { p.kind_ = Kind::Bitmap; }},
      {"picw", [](auto& p, Number n) { p.across_.is_empty = n.Length() == 0; }},
      {"pich", [](auto& p, Number n) { p.down_.is_empty = n.Length() == 0; }},
      {"picwgoal", [](auto& p, Number n) { p.across_.goal = n.Length(); }},
      {"pichgoal", [](auto& p, Number n) { p.down_.goal = n.Length(); }},
      {"picscalex", [](auto& p, Number n) { p.across_.scale = n.Length(); }},
      {"picscaley", [](auto& p, Number n) { p.down_.scale = n.Length(); }},
  };
  // clang-format on
  Apply(words, word, *this, number);
}

void PictureReader::TakeDigits(std::string_view hexadecimal) {
  for (const char character : hexadecimal) {
    const int digit = HexDigitValue(character);
    // Line breaks and blanks between the digits are passed over.
    if (digit < 0) continue;
    // A digit that waits is kept between calls, so a byte may be split over two parts: 4, then D,
    // gives 77.
    if (high_digit_ >= 0) data_.push_back(static_cast<std::uint8_t>(high_digit_ * 16 + digit));
    high_digit_ = high_digit_ < 0 ? digit : -1;
  }
}

std::int32_t PictureReader::Extent::GetShown(double natural) const {
  // The goal takes the place of the natural size, and the scale applies to either: 1440 at 50
  // percent gives 720.
  if (goal > 0) natural = goal;
  const double shown = scale > 0 ? natural * scale / 100 : natural;
  // Limited while still a double, as casting one that is out of range is undefined; the least is
  // 1, so no side vanishes.
  return static_cast<std::int32_t>(std::clamp<double>(shown, 1, Number::longest));
}

std::shared_ptr<const Picture> PictureReader::Finish(Allowance& allowance) const {
  if (kind_ == Kind::Unknown || across_.is_empty || down_.is_empty) return nullptr;
  const Limits& limits = allowance.GetLimits();
  const std::optional<qvPictureFromFile> file = kind_ == Kind::Bitmap
                                                    ? qvReadPackedBitmap(data_, limits)
                                                    : qvReadPictureFile(data_, 0, limits);
  if (!file) return nullptr;
  allowance.Take(file->size);
  // Writers who don't heed the camera's turn tell the size of what is stored.
  const auto [across, down] =
      TellsStoredSize(*file) ? std::pair(down_, across_) : std::pair(across_, down_);
  const qvPointF natural = file->GetNaturalSize();
  return std::make_shared<Picture>(
      Picture{*file, across.GetShown(natural.x), down.GetShown(natural.y)});
}

bool PictureReader::TellsStoredSize(const qvPictureFromFile& file) const {
  if (!file.turn.swaps_sides || across_.goal <= 0 || down_.goal <= 0) return false;
  // Compares which side is longer. A goal of 4000 by 3000 for a picture that stands 3000 by 4000
  // once turned was given for the stored form, so Finish swaps the two directions, scales
  // included.
  return (across_.goal > down_.goal) != (file.GetNaturalSize().x > file.GetNaturalSize().y);
}

}  // namespace rtf_import
