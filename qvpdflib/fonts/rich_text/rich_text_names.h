// Formats of rich text are records of numbers; a text among them, like the target of a link, has
// a number too. It holds for this process only, so a document stores the texts in a table of its
// own beside the records, where they have the numbers of that table.
#pragma once

#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <vector>

class qvIOBasic;

// The number of a text, the same for the same text; 0 for an empty one. Any thread may ask.
std::int32_t qvRegisterFontName(std::u16string_view name);
// Empty for a number that was never given. The text stays valid for good.
std::u16string_view qvGetRegisteredFontName(std::int32_t number);

// The texts that one document uses.
class qvStoredTextNames {
 public:
  // From the process's number to the document's. A new one joins the table.
  std::int32_t Store(std::int32_t registered);
  // The way back; -1 when the table doesn't have the number.
  std::int32_t GetRegistered(std::int32_t stored) const;

  std::size_t Save(qvIOBasic& stream) const;
  // False when the data ends too early; the names up to there are known.
  bool Load(qvIOBasic& stream);

 private:
  std::vector<std::int32_t> registered_;  // by the document's number, from 1 on
  std::unordered_map<std::int32_t, std::int32_t> stored_as_;
};
