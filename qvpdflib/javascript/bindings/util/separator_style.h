// How forms write numbers, by the number of the style: 1,234.5 and 1234.5 and 1.234,5 and 1234,5
// and 1'234.5.
#pragma once

#include <string>
#include <string_view>

#include "core/text/digit_groups.h"

struct JSSeparatorStyle {
  static constexpr int count = 5;

  // Other numbers count as 0.
  explicit JSSeparatorStyle(int style)
      : decimal(style == 2 || style == 3 ? ',' : '.'),
        group(style == 1 || style == 3 ? '\0'
              : style == 2             ? '.'
              : style == 4             ? '\''
                                       : ',') {}

  std::string Group(std::string_view digits) const {
    return group == 0 ? std::string(digits) : qvGroupDigits(digits, group);
  }

  char decimal;
  char group;  // 0 for none
};
