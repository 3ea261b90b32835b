// Amounts as people type them, files store them and forms show them. They are kept as decimal
// digits: so a long one loses none, and half a cent is rounded as on paper.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct AFAmount {
  bool is_negative = false;
  std::string whole = "0";
  std::string fraction = {};

  bool IsZero() const;
  double ToNumber() const;
  // Times a power of ten.
  AFAmount Shifted(int places) const;
  // To exactly so many decimals, half of the last one away from zero.
  AFAmount Rounded(std::size_t decimals) const;
};

// The one number in "1.234,50 €", "EUR 5", "(5)", "1e-7" or "5 apples"; nothing without one, and
// for several. Of two marks, the last one is that of the decimals. A single point always is, for so
// values are stored; a single comma too, unless points mark decimals there and three digits follow:
// "1,234".
std::optional<AFAmount> AFReadAmount(std::string_view text, char decimal = ',');
