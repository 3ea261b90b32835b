// The words and the data of one picture. Metafiles aren't read.
#pragma once

#include "export/flow/rtf_import/allowance.h"
#include "export/flow/rtf_import/content.h"
#include "export/flow/rtf_import/reading/word_table.h"

namespace rtf_import {

class PictureReader {
 public:
  void TakeWord(std::string_view word, Number number);
  void TakeDigits(std::string_view hexadecimal);
  void TakeBytes(std::string_view bytes) { data_.insert(data_.end(), bytes.begin(), bytes.end()); }
  // Null when there is nothing that can be shown.
  std::shared_ptr<const Picture> Finish(Allowance& allowance) const;

 private:
  enum class Kind { Unknown, File, Bitmap };
  struct Extent {
    bool is_empty = false;
    std::int32_t goal = 0;
    std::int32_t scale = 0;  // percent

    std::int32_t GetShown(double natural) const;  // twips
  };

  bool TellsStoredSize(const qvPictureFromFile& file) const;

  Kind kind_ = Kind::Unknown;
  Extent across_;
  Extent down_;
  Bytes data_;
  int high_digit_ = -1;
};

}  // namespace rtf_import
