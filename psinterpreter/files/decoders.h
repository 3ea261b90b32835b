// The decoders that only this language has, and the adapters of others to the same interface.
#pragma once

#include <string>

#include "core/filters/ascii85.h"
#include "core/filters/coder.h"
#include "core/filters/filters.h"
#include "imaging/coding/lzw.h"

// The cipher of Type 1 fonts, binary or in hexadecimal digits. Its data has no end of its own, so
// it takes only what `room` bytes need.
class psEexecDecoder final : public Decoder {
 public:
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes&) override { ended_ = true; }
  bool Ended() const override { return ended_; }
  void Restart() override { *this = psEexecDecoder(); }

 private:
  // The first four characters say how the data is written.
  void Begin(Bytes& out);
  void Take(std::uint8_t character, Bytes& out);

  Bytes head_;
  bool is_hexadecimal_ = false;
  int high_digit_ = -1;
  int to_drop_ = 4;
  std::uint16_t key_ = 55665;
  bool ended_ = false;
};

// With a mark: all before its first occurrence when the count is 0, else all up to and including
// that many occurrences. Without one: that many bytes, or all when the count is 0.
class psSubFileDecoder final : public Decoder {
 public:
  psSubFileDecoder(std::int64_t count, std::string_view mark);
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override;
  bool Ended() const override { return ended_; }
  void Restart() override;

 private:
  void Release(std::size_t count, Bytes& out) const;

  std::int64_t count_;
  Bytes mark_;
  // For each length of a partial match, the longest shorter one that it ends with.
  std::vector<std::uint32_t> fallback_;
  std::int64_t passed_ = 0;  // bytes or marks
  std::size_t matched_ = 0;  // bytes that are held back
  bool ended_ = false;
};

// Base 85 in which a "y" between two groups stands for four spaces.
class psASCII85Decoder final : public ASCII85Decoder {
 public:
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Restart() override { *this = psASCII85Decoder(); }

 private:
  std::size_t digits_ = 0;
};

class psLzwDecoder final : public Decoder {
 public:
  explicit psLzwDecoder(bool early_change) : early_change_(early_change) { Restart(); }
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override {
    return decoder_->Decode(data, out, room);
  }
  void Finish(Bytes&) override {}
  bool Ended() const override { return decoder_->Ended(); }
  void Restart() override { decoder_.emplace(early_change_); }
  bool Complete() const { return decoder_->Complete(); }

 private:
  bool early_change_;
  std::optional<LzwPieceDecoder> decoder_;
};

// Undoes a TIFF or PNG predictor, whole rows at a time.
class psPredictorDecoder final : public Decoder {
 public:
  psPredictorDecoder(const FilterParameters& parameters, std::size_t row_bytes);
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override { Undo(waiting_.size(), out); }
  bool Ended() const override { return false; }
  void Restart() override;

 private:
  bool IsPng() const { return parameters_.Predictor >= 10; }
  void Undo(std::size_t count, Bytes& out);

  FilterParameters parameters_;
  std::size_t row_bytes_;
  Bytes waiting_;
  Bytes row_above_;
};
