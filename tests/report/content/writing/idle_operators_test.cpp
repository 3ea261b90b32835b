#include "report/content/writing/idle_operators.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

namespace {

std::string WithoutIdle(std::string_view content) {
  const auto* const bytes = reinterpret_cast<const std::uint8_t*>(content.data());
  std::string rest;
  std::size_t kept = 0;
  for (const qvContentRange& idle : qvFindIdleOperators({bytes, content.size()})) {
    rest += content.substr(kept, idle.start - kept);
    kept = idle.end;
  }
  return rest += content.substr(kept);
}

TEST(IdleOperators, AreThoseThatNothingPaintedNeeds) {
  constexpr std::pair<std::string_view, std::string_view> cases[] = {
      {"q 1 0 0 1 5 5 cm 0 0 9 9 re W n BT /F 9 Tf ET Q 0 0 9 9 re f", " 0 0 9 9 re f"},
      {"1 g 0 g /A gs 2 w /I Do 3 w", " 0 g /A gs 2 w /I Do"},
      {"/S cs 1 sc 2 sc /I Do 1 sc 0.5 g /I Do", "/S cs 2 sc /I Do 0.5 g /I Do"},
      // What is inherited by a saved state, and what that leaves behind.
      {"1 g q 0 g /I Do Q /I Do", "1 g q 0 g /I Do Q /I Do"},
      {"q q 1 g /I Do Q /J Do Q", " q 1 g /I Do Q /J Do"},
      // The place of a text counts where one follows.
      {"BT /F 9 Tf 1 1 Td 2 2 Td [-50] TJ (a) Tj 3 3 Td [-9] TJ ET",
       "BT /F 9 Tf 1 1 Td 2 2 Td [-50] TJ (a) Tj ET"},
      {"BT /F 9 Tf 1 1 Td [-50] TJ 1 0 0 1 2 2 Tm (a) Tj ET",
       "BT /F 9 Tf 1 0 0 1 2 2 Tm (a) Tj ET"},
      {"BT 5 TL T* /F 9 Tf (a) Tj ET", "BT 5 TL T* /F 9 Tf (a) Tj ET"},
      {"q BT /F 9 Tf 1 2 (a) \" ET Q BT (b) Tj ET", "q BT /F 9 Tf 1 2 (a) \" ET Q BT (b) Tj ET"},
      // Layers may go; the document's structure may know other marks.
      {"/OC /L BDC q Q EMC /P <</MCID 1>> BDC q Q EMC", " /P <</MCID 1>> BDC EMC"},
      // What can't be told stays.
      {"1 g odd 0 0 5 5 re n", "1 g odd"},
      {"q 1 g", "q 1 g"},
      {"0 0 m 1 g 5 5 l n", "0 0 m 1 g 5 5 l n"},
      {"1 g BI /W 1 /H 1 /BPC 8 /CS /G ID x EI 0 g", "1 g BI /W 1 /H 1 /BPC 8 /CS /G ID x EI"},
  };
  for (const auto& [content, rest] : cases)
    EXPECT_EQ(WithoutIdle(content), rest);
}

}  // namespace
