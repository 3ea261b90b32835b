// A character map: cuts a string into codes, and leads from a code to a glyph's number in its
// character collection (CID) or to Unicode text. Maps never change once they are read; those that
// documents only name stand in a folder of the machine (setting "CMapFolder" of the section
// "Fonts"), or at an address ("CMapAddress"), and are read once for the whole process.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The text of a map from codes to characters, as fonts have it under ToUnicode.
std::string qvWriteToUnicode(const std::map<std::uint32_t, std::u16string>& texts, int code_length);

class qvCMap {
 public:
  using Ref = std::shared_ptr<const qvCMap>;

  // `base` serves for what the map itself doesn't say. Damaged text gives what could be read.
  static Ref Parse(std::string_view text, Ref base = nullptr);
  // "90ms-RKSJ-V", "Adobe-Japan1-UCS2"; null when nobody has it.
  static Ref Find(std::string_view name);
  // Codes of two bytes that are CIDs.
  static Ref Identity(bool vertical);

  // Takes the next code off the front of the bytes, which are not empty.
  struct Code {
    std::uint32_t value = 0;
    int length = 1;  // bytes
  };
  Code Next(std::string_view bytes) const;

  // Bytes of a code, where only its value is known.
  int GetLength(std::uint32_t code) const;

  // 0 for a code that stands for nothing.
  std::uint32_t GetCID(std::uint32_t code) const;
  // Appends the text of a code; false when the map doesn't know it.
  bool AppendText(std::uint32_t code, std::u16string& text) const;

  bool IsVertical() const { return vertical_; }
  // False when a map on which it is made is missing.
  bool IsComplete() const { return !lacks_base_ && (!base_ || base_->IsComplete()); }
  // "Japan1"; empty when it isn't said.
  const std::string& GetOrdering() const { return ordering_; }

  // Calls f(code, text) for every code with a text; for the first million where damaged text says
  // that there are more.
  template <class F>
  void ForEachText(const F& f) const {
    if (base_) base_->ForEachText(f);
    std::uint32_t left = 1 << 20;
    for (const Range& range : texts_) {
      const std::uint32_t count = std::min(range.high - range.low, left - 1) + 1;
      left -= count;
      if (left == 0) return;
      for (std::uint32_t step = 0; step < count; ++step) {
        std::u16string text;
        AppendRange(range, range.low + step, text);
        f(range.low + step, text);
      }
    }
  }
  template <class F>
  void ForEachCID(const F& f) const {
    if (base_) base_->ForEachCID(f);
    for (const Range& range : cids_)
      f(range.low, range.high, range.value);
  }

 private:
  friend class CMapReader;

  // Codes from low to high have the values from `value` on.
  struct Range {
    std::uint32_t low;
    std::uint32_t high;
    std::uint32_t value;
  };
  using Ranges = std::vector<Range>;
  struct CodeSpace {
    int length;
    std::uint32_t low;
    std::uint32_t high;
    bool Contains(std::uint32_t code) const;
  };

  // Maps that are made on other maps come with how many there are already.
  static Ref Parse(std::string_view text, Ref base, int nesting);
  static Ref Find(std::string_view name, int nesting);
  static void Sort(Ranges& ranges);
  static const Range* Look(const Ranges& ranges, std::uint32_t code);
  void AppendRange(const Range& range, std::uint32_t code, std::u16string& text) const;
  void Finish();

  Ref base_;
  std::vector<CodeSpace> code_spaces_;
  // How many bytes a code has that begins with this one; 0 = the others decide too.
  std::array<std::uint8_t, 256> lengths_{};
  Ranges cids_;
  // Values are characters, or, with the highest bit, places and lengths in the long texts.
  Ranges texts_;
  std::u16string long_texts_;
  std::string ordering_;
  bool vertical_ = false;
  bool lacks_base_ = false;
};
