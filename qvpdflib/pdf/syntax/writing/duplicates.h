// Finds, among the resources that a save writes, those that it has written already.
//
// An object is known by its text as it would stand in the new file. What it refers to has been
// looked up before, so equal parts have equal numbers there. The bytes of a stream in a file are
// read only when another stream has the same text and length, and nothing is ever decoded.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "core/ciphers/sha256.h"

class qvPDFSource;

// What stands for the bytes of a stream: their digest, or where they can be found.
struct qvPDFStreamMark {
  std::optional<qvSHA256Context::Digest> digest;
  qvPDFSource* source = nullptr;
  std::uint32_t number = 0;
};

class qvPDFDuplicates {
 public:
  // False for the types of which two equal objects are still two things: layers, pages ...
  static bool CanServeMany(std::string_view type);

  // The number of the first such object; 0, and to be set by the caller, when this is the first.
  std::uint32_t& NumberOf(ByteView text, const qvPDFStreamMark& stream);

 private:
  using Key = std::array<std::uint64_t, 2>;
  struct Hash {
    std::size_t operator()(const Key& key) const noexcept { return key[0]; }
  };
  struct First {
    std::uint32_t number = 0;
    // Of its stream, until that had to be read.
    std::uint32_t unread_number = 0;
    qvPDFSource* unread_source = nullptr;
  };

  static Key MakeKey(ByteView text, ByteView more = {});
  std::uint32_t& NumberWithBytes(ByteView text, const qvPDFStreamMark& stream);

  std::unordered_map<Key, First, Hash> by_text_;
  std::unordered_map<Key, std::uint32_t, Hash> by_bytes_;
  std::uint32_t unreadable_ = 0;  // the place for what equals nothing
};
