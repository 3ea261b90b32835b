// Colours that lead to other colours: an index into a table, or inks of which a function knows
// how they look.
#include <algorithm>
#include <array>
#include <cstring>

#include "colorspace/spaces/color_converter.h"
#include "platform/page_work.h"

namespace {

// Looks up pixels that were converted beforehand. The table has at least one entry, as
// qvIndexedConverter sees to, so size() - 1 can't wrap around.
class IndexedConverter : public qvColorConverter {
 public:
  explicit IndexedConverter(std::vector<std::uint32_t> colors)
      : qvColorConverter(1), colors_(std::move(colors)) {}
  // So a byte is the index itself.
  qvInterval GetRange(std::size_t) const override { return {0, 255}; }
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    const qvInterval range{0, static_cast<float>(colors_.size() - 1)};
    for (std::uint32_t& pixel : pixels)
      pixel = colors_[static_cast<std::size_t>(range.Hold(*colors++))];
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    // An index past the end takes the last colour: with 4 colours, 9 reads entry 3.
    for (std::uint32_t& pixel : pixels)
      pixel = colors_[std::min<std::size_t>(*samples++, colors_.size() - 1)];
  }

 private:
  std::vector<std::uint32_t> colors_;
};

// Runs inks through the tint function into the base space, then through the base converter. The
// buffer steps rely on matching component counts, which qvInkConverter checks first.
class InkConverter : public qvColorConverter {
 public:
  InkConverter(std::size_t ink_count, qvColorConverterRef base, qvFunctionRef tints)
      : qvColorConverter(ink_count), base_(std::move(base)), tints_(std::move(tints)) {}

  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    constexpr std::size_t batch = 32;
    std::array<float, batch * most_components> looks;
    while (!pixels.empty()) {
      const std::size_t now = std::min(pixels.size(), batch);
      tints_->Evaluate(colors, looks.data(), now);
      base_->ConvertColors(looks.data(), pixels.first(now));
      colors += now * GetCount();
      pixels = pixels.subspan(now);
      // Asked only after a batch and with pixels left, so a row of up to 32 is converted whole.
      if (!pixels.empty() && qvPageWork::IsOver()) return LeaveWhite(pixels);
    }
  }

  // Functions cost more than looking up what they answered a few pixels ago.
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    // The key holds one byte for each ink, so more than 8 inks don't fit and go without the
    // lookup.
    if (GetCount() > longest_key) return qvColorConverter::ConvertBytes(samples, pixels);
    struct Known {
      std::uint64_t inks = 0;
      std::uint32_t pixel = 0;  // real ones are opaque
    };
    // Lives for this call only. A new colour replaces whatever was in its slot, and pixel 0 marks
    // a slot as empty, so that inks of all zeros aren't taken for known.
    std::array<Known, 1024> all{};
    std::size_t computed = 0;
    for (std::uint32_t& pixel : pixels) {
      std::uint64_t inks = 0;
      std::memcpy(&inks, samples, GetCount());
      // The product's top 64 - 54 = 10 bits choose the slot, 0 to 1023, which is tied to the
      // table's size.
      Known& known = all[inks * 0x9E3779B97F4A7C15 >> 54];
      if (known.pixel == 0 || known.inks != inks) {
        // Asks at every 1024th miss. The current pixel has no colour yet, so the white begins with
        // it.
        if (++computed % all.size() == 0 && qvPageWork::IsOver())
          return LeaveWhite(pixels.subspan(static_cast<std::size_t>(&pixel - pixels.data())));
        known.inks = inks;
        // Named with its class on purpose: it leads to ConvertColors for one pixel, while a
        // virtual call would come back here without end.
        qvColorConverter::ConvertBytes(samples, {&known.pixel, 1});
      }
      pixel = known.pixel;
      samples += GetCount();
    }
  }

 private:
  static constexpr std::size_t longest_key = sizeof(std::uint64_t);

  // A function can have thousands of steps, and a row millions of pixels.
  static void LeaveWhite(std::span<std::uint32_t> pixels) {
    std::ranges::fill(pixels, 0xFFFFFFFF);
  }

  qvColorConverterRef base_;
  qvFunctionRef tints_;
};

}  // namespace

qvColorConverterRef qvIndexedConverter(const qvColorConverter& base,
                                       std::span<const std::uint8_t> table, int highest) {
  // highest is the last index, not a count: 3 makes 4 colours, and anything above 255 makes 256.
  const auto count = static_cast<std::size_t>(std::clamp(highest, 0, 255)) + 1;
  std::vector<std::uint8_t> bytes(table.begin(), table.end());
  // This also cuts a table that is too long.
  bytes.resize(count * base.GetCount());  // missing colours are 0
  std::vector<std::uint32_t> colors(count);
  // All colours are converted here, so the result doesn't need the base any more.
  base.ConvertBytes(bytes.data(), colors);
  return std::make_shared<IndexedConverter>(std::move(colors));
}

qvColorConverterRef qvInkConverter(std::size_t ink_count, qvColorConverterRef base,
                                   qvFunctionRef tints) {
  if (!base || !tints || tints->GetInputCount() != ink_count ||
      tints->GetOutputCount() != base->GetCount())
    return {};
  return std::make_shared<InkConverter>(ink_count, std::move(base), std::move(tints));
}
