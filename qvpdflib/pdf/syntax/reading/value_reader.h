// Builds values out of tokens: "<< /Kids [5 0 R] >>" becomes one dictionary. References stay
// references. One reader serves many values; it keeps its working memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/values/variant.h"
#include "pdf/syntax/reading/lexer.h"
#include "platform/base.h"

class qvPDFValueReader {
 public:
  explicit qvPDFValueReader(const Limits& limits) : limits_(&limits) {}
  void SetLimits(const Limits& limits) { limits_ = &limits; }

  // Reads the value that begins with the lexer's last token. What has no sense inside a damaged
  // dictionary or array is passed over; one that is not closed ends before "endobj" or
  // "stream". False when no value begins here, or when it passes the limits.
  bool Read(qvPDFLexer& lexer, qvVariant& value);
  // The next value, from the lexer's position on.
  bool ReadNext(qvPDFLexer& lexer, qvVariant& value) {
    lexer.NextToken();
    return Read(lexer, value);
  }

  // Did the last value hold things that had to be passed over (a key that came twice, a value
  // without a key)?
  bool HadProblems() const { return had_problems_; }
  // About what the last value takes, in bytes.
  std::uint64_t GetMemory() const { return memory_; }

 private:
  struct Open {
    std::size_t first;  // of its items
    bool is_dictionary;
  };

  void TakeKeyword(std::string_view word);
  bool Close(bool is_dictionary);
  void CloseInnermost();
  qvVariant MakeDictionary(std::size_t first);
  void ReadTopReference(qvPDFLexer& lexer);

  const Limits* limits_;
  std::vector<qvVariant> items_;  // finished values of all brackets that are still open
  std::vector<Open> open_;
  std::uint64_t memory_ = 0;
  bool had_problems_ = false;
};
