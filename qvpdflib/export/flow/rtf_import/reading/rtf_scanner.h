// Cuts RTF into braces, control words and text. It knows no meanings, but for "\bin", whose bytes
// may be anything. The tokens point into the file.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rtf_import {

struct RtfToken {
  enum class Kind {
    End,
    Open,
    Close,
    Word,  // also a sign behind a backslash; without that, and without its number
    Text,  // bytes in some code page, without line ends; an escaped one is a token by itself
    Binary,
  };

  Kind kind = Kind::End;
  std::string_view text = {};
  std::optional<std::int32_t> value = {};
};

class RtfScanner {
 public:
  explicit RtfScanner(std::string_view file) : rest_(file) {}

  // The text of an escaped byte is good until the next call.
  RtfToken Next();

 private:
  std::string_view Take(std::size_t count);
  RtfToken ReadControl();
  RtfToken ReadWord();
  RtfToken ReadEscapedByte();

  std::string_view rest_;
  char escaped_ = 0;
};

}  // namespace rtf_import
