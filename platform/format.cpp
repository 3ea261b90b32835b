#include "platform/format.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "platform/text.h"

namespace {

// What stands between '%' and the letter of a conversion, and that letter.
struct Conversion {
  bool left = false;
  bool zeros = false;
  char plus = 0;  // what stands before a number that isn't negative
  int width = 0;
  int precision = -1;
  char letter = 0;
};

// A width or precision that would fill the memory is a mistake, not a wish.
constexpr int kWidest = 10'000;

template <class C>
class Formatter {
 public:
  Formatter(std::basic_string_view<C> format, std::span<const FormatArgument> arguments,
            WideTextAs wide_text)
      : format_(format), arguments_(arguments), wide_text_(wide_text) {}

  std::basic_string<C> Run() {
    while (at_ < format_.size()) {
      const std::size_t percent = std::min(format_.find(C('%'), at_), format_.size());
      result_.append(format_, at_, percent - at_);
      at_ = percent + 1;
      if (percent < format_.size()) WriteConversion(percent);
    }
    return std::move(result_);
  }

 private:
  C Next() const { return at_ < format_.size() ? format_[at_] : C(0); }

  const FormatArgument* TakeArgument() {
    return next_argument_ < arguments_.size() ? &arguments_[next_argument_++] : nullptr;
  }

  int ReadCount() {
    if (Next() == '*') {
      ++at_;
      const FormatArgument* argument = TakeArgument();
      return argument ? static_cast<int>(
                            std::clamp<std::int64_t>(argument->Integer(), -kWidest, kWidest))
                      : 0;
    }
    int count = 0;
    for (; Next() >= '0' && Next() <= '9'; ++at_) {
      count = std::min(count * 10 + static_cast<int>(Next() - '0'), kWidest);
    }
    return count;
  }

  Conversion ReadConversion() {
    Conversion conversion;
    for (;; ++at_) {
      const C flag = Next();
      if (flag == '-') {
        conversion.left = true;
      } else if (flag == '0') {
        conversion.zeros = true;
      } else if (flag == '+' || (flag == ' ' && !conversion.plus)) {
        conversion.plus = static_cast<char>(flag);
      } else if (flag != '#') {
        break;
      }
    }
    conversion.width = ReadCount();
    if (conversion.width < 0) {
      conversion.left = true;
      conversion.width = -conversion.width;
    }
    if (Next() == '.') {
      ++at_;
      conversion.precision = ReadCount();
    }
    // The arguments know their sizes.
    while (Next() == 'l' || Next() == 'h' || Next() == 'z' || Next() == 'j') {
      if (Next() == 'z' && !IsInteger(at_ + 1 < format_.size() ? format_[at_ + 1] : C(0))) break;
      ++at_;
    }
    conversion.letter = Next() < 0x80 ? static_cast<char>(Next()) : '\0';
    ++at_;
    return conversion;
  }

  static bool IsInteger(C letter) {
    return letter == 'd' || letter == 'i' || letter == 'u' || letter == 'x' || letter == 'X' ||
           letter == 'o';
  }

  void WriteConversion(std::size_t percent) {
    const Conversion conversion = ReadConversion();
    const char letter = conversion.letter;
    if (letter == '%') {
      result_ += C('%');
      return;
    }
    const bool text = letter == 's' || letter == 'S' || letter == 'z';
    const bool character = letter == 'c' || letter == 'C';
    const bool number = letter && std::string_view("fFeEgG").find(letter) != std::string_view::npos;
    if (!text && !character && !number && !IsInteger(letter)) {  // no conversion: as it stands
      result_.append(format_.substr(percent, at_ - percent));
      return;
    }
    const FormatArgument* argument = TakeArgument();
    if (!argument) return;
    if (text) {
      WriteText(conversion, *argument);
    } else if (character) {
      const auto code = static_cast<char16_t>(argument->Integer());
      const auto byte = static_cast<char>(code);
      WriteText(conversion, code < 256 && letter == 'c'
                                ? FormatArgument(std::string_view(&byte, 1))
                                : FormatArgument(std::u16string_view(&code, 1)));
    } else if (number) {
      WriteReal(conversion, argument->Number());
    } else {
      WriteInteger(conversion, *argument);
    }
  }

  std::basic_string<C> Characters(const FormatArgument& argument) const {
    if constexpr (std::is_same_v<C, char>) {
      if (const auto* narrow = argument.Narrow()) return std::string(*narrow);
      if (const auto* wide = argument.Wide()) {
        return wide_text_ == WideTextAs::UTF8 ? WideToUTF8(*wide) : WideToWindows1252(*wide);
      }
      std::string number;
      WriteNumber(number, argument.Number(), NumberFormat::Shortest());
      return number;
    } else {
      if (const auto* wide = argument.Wide()) return std::u16string(*wide);
      if (const auto* narrow = argument.Narrow()) return Windows1252ToWide(*narrow);
      std::string number;
      WriteNumber(number, argument.Number(), NumberFormat::Shortest());
      return {number.begin(), number.end()};
    }
  }

  void WriteText(const Conversion& conversion, const FormatArgument& argument) {
    std::basic_string<C> text = Characters(argument);
    if (conversion.precision >= 0 && text.size() > static_cast<std::size_t>(conversion.precision)) {
      text.resize(static_cast<std::size_t>(conversion.precision));
    }
    const std::size_t blanks = Blanks(conversion, text.size());
    if (!conversion.left) result_.append(blanks, C(' '));
    result_ += text;
    if (conversion.left) result_.append(blanks, C(' '));
  }

  static std::size_t Blanks(const Conversion& conversion, std::size_t length) {
    const auto width = static_cast<std::size_t>(conversion.width);
    return width > length ? width - length : 0;
  }

  void WriteDigits(const Conversion& conversion, bool negative, std::string_view digits,
                   std::size_t leading_zeros, bool fill_with_zeros) {
    const char sign = negative ? '-' : conversion.plus;
    const std::size_t length = digits.size() + leading_zeros + (sign ? 1 : 0);
    const std::size_t blanks = Blanks(conversion, length);
    if (!conversion.left && !fill_with_zeros) result_.append(blanks, C(' '));
    if (sign) result_ += C(sign);
    if (!conversion.left && fill_with_zeros) leading_zeros += blanks;
    result_.append(leading_zeros, C('0'));
    result_.append(digits.begin(), digits.end());
    if (conversion.left) result_.append(blanks, C(' '));
  }

  void WriteInteger(Conversion conversion, const FormatArgument& argument) {
    const bool with_sign = conversion.letter == 'd' || conversion.letter == 'i';
    const bool negative = with_sign && argument.Integer() < 0;
    const std::uint64_t value = !with_sign ? argument.Unsigned()
                                : negative ? 0 - static_cast<std::uint64_t>(argument.Integer())
                                           : static_cast<std::uint64_t>(argument.Integer());
    const int base = conversion.letter == 'o'                               ? 8
                     : conversion.letter == 'x' || conversion.letter == 'X' ? 16
                                                                            : 10;
    char digits[24];
    char* const end = std::to_chars(std::begin(digits), std::end(digits), value, base).ptr;
    if (conversion.letter == 'X') {
      std::transform(digits, end, digits, [](char c) { return c >= 'a' ? char(c - 32) : c; });
    }
    const std::string_view text(digits, static_cast<std::size_t>(end - digits));
    const auto least = static_cast<std::size_t>(std::max(conversion.precision, 0));
    if (!with_sign) conversion.plus = 0;
    WriteDigits(conversion, negative, text, least > text.size() ? least - text.size() : 0,
                conversion.zeros && conversion.precision < 0);
  }

  void WriteReal(const Conversion& conversion, double value) {
    const int precision = conversion.precision < 0 ? 6 : conversion.precision;
    const char kind = static_cast<char>(conversion.letter | 0x20);
    const NumberFormat format = kind == 'f'   ? NumberFormat::Fixed(precision)
                                : kind == 'e' ? NumberFormat::Exponent(precision)
                                              : NumberFormat::Significant(std::max(precision, 1));
    char number[kNumberLength];
    char* const end = WriteNumber(number, value, format);
    if (conversion.letter < 'a') std::replace(number, end, 'e', 'E');
    const bool negative = number[0] == '-';
    const char* const first = number + (negative ? 1 : 0);
    WriteDigits(conversion, negative, {first, static_cast<std::size_t>(end - first)}, 0,
                conversion.zeros);
  }

  std::basic_string_view<C> format_;
  std::span<const FormatArgument> arguments_;
  WideTextAs wide_text_;
  std::basic_string<C> result_;
  std::size_t at_ = 0;
  std::size_t next_argument_ = 0;
};

}  // namespace

std::int64_t FormatArgument::Integer() const {
  if (const auto* integer = std::get_if<std::int64_t>(&value_)) return *integer;
  constexpr double limit = 9.2e18;
  return static_cast<std::int64_t>(std::clamp(Number(), -limit, limit));
}

std::uint64_t FormatArgument::Unsigned() const {
  const auto value = static_cast<std::uint64_t>(Integer());
  return wide_integer_ || value_.index() != 0 ? value : value & 0xFFFFFFFF;
}

double FormatArgument::Number() const {
  switch (value_.index()) {
    case 0:
      return static_cast<double>(std::get<std::int64_t>(value_));
    case 1:
      return std::get<double>(value_);
    case 2:
      return ReadNumber(std::get<std::string_view>(value_));
    default:
      return ReadNumber(std::get<std::u16string_view>(value_));
  }
}

std::string FormatList(std::string_view format, std::span<const FormatArgument> arguments,
                       WideTextAs wide_text) {
  return Formatter<char>(format, arguments, wide_text).Run();
}

std::u16string FormatList(std::u16string_view format, std::span<const FormatArgument> arguments) {
  return Formatter<char16_t>(format, arguments, WideTextAs::UTF8).Run();
}
