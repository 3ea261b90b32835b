// util.printx
#include <algorithm>

#include "javascript/bindings/form_functions/patterns.h"
#include "javascript/bindings/util/util_object.h"

namespace {

constexpr std::u32string_view mask_signs = U"?XA9*\\><=";

class MaskFiller {
 public:
  MaskFiller(std::u32string_view mask, std::u32string_view source) : mask_(mask), source_(source) {}

  std::u32string Fill() {
    for (std::size_t at; (at = mask_.find_first_of(mask_signs)) != mask_.npos;) {
      text_ += mask_.substr(0, at);
      const char32_t sign = mask_[at];
      mask_.remove_prefix(at + 1);
      if (Follow(sign)) continue;
      // With the source used up, the rest of the mask still shows where the parts would be.
      if (!source_.empty()) return text_;
      break;
    }
    for (const char32_t character : mask_) {
      if (mask_signs.find(character) == mask_signs.npos) text_ += InCase(character);
    }
    return text_;
  }

 private:
  // False when the filling ends here.
  bool Follow(char32_t sign) {
    switch (sign) {
      case '?':
        return Take('X');
      case 'X':
        return Take('O');
      case 'A':
      case '9':
        return Take(sign);
      case '*':
        for (const char32_t character : std::exchange(source_, {}))
          text_ += InCase(character);
        return false;
      case '\\':
        text_ += mask_.substr(0, 1);
        mask_.remove_prefix(mask_.empty() ? 0 : 1);
        return true;
      default:
        case_ = sign;
        return true;
    }
  }

  // The next character that a field's mask would take at such a place.
  bool Take(char32_t place) {
    const auto next =
        std::ranges::find_if(source_, [&](char32_t one) { return AFCharFitsPattern(one, place); });
    if (next == source_.end()) return false;
    text_ += place == 'A' ? InCase(*next) : *next;
    source_ = {next + 1, source_.end()};
    return true;
  }

  char32_t InCase(char32_t character) const {
    if (case_ == '=' || !AFIsLetter(character)) return character;
    return case_ == '<' ? character | 0x20 : character & ~char32_t{0x20};
  }

  std::u32string_view mask_;
  std::u32string_view source_;
  std::u32string text_;
  char32_t case_ = '=';
};

}  // namespace

std::u32string UtilFillMask(std::u32string_view mask, std::u32string_view source) {
  return MaskFiller(mask, source).Fill();
}
