/*
 * Reads graphics states and masks from PDF text and checks which keys count as set; a state built
 * by setters must also survive being written and read again.
 */
#include "colorspace/ext_gstate.h"

#include <gtest/gtest.h>

#include "tests/colorspace/both_pages.h"

namespace {

TEST(ExtGState, TellsWhatItSets) {
  qvPDFExtGState state;
  // The first blend mode is unknown, so the next in the list counts. A soft mask of None is a key
  // that is set, yet gives no mask.
  state.ReadText("<</ca 0.25/CA 1/BM[/Unheard/Multiply]/SMask/None>>");
  EXPECT_EQ(state.ca, 0.25);
  EXPECT_TRUE(state.GetKeyState("CA"));
  EXPECT_FALSE(state.GetKeyState("LW"));
  EXPECT_EQ(state.GetBlendMode(), BlendMode::Multiply);
  EXPECT_TRUE(state.GetKeyState("SMask"));
  EXPECT_EQ(state.GetSoftMask(), nullptr);
}

TEST(ExtGState, TakesOpacityBack) {
  qvPDFExtGState state;
  state.SetOpacity(1, 0.5);
  state.SetBlendMode(BlendMode::Luminosity);
  qvPDFExtGState again;
  again.ReadText(Written(state));
  EXPECT_TRUE(again.GetKeyState("CA"));
  EXPECT_EQ(again.ca, 0.5);
  EXPECT_EQ(again.GetBlendMode(), BlendMode::Luminosity);
  EXPECT_TRUE(again.IsSameResource(state));
  again.ca = 0.75;
  EXPECT_FALSE(again.IsSameResource(state));
}

TEST(ExtGState, MasksHaveTransferFunctions) {
  qvPDFMask mask;
  auto turned = qvMakeRef<qvPDFFunction>();
  turned->ReadText("<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>");
  EXPECT_TRUE(mask.GetTransfer().empty());
  mask.TR = qvVariant::Object(turned);
  ASSERT_EQ(mask.GetTransfer().size(), 256u);
  // The function turns x into 1 - x, so entry 10 becomes 255 - 10 = 245.
  EXPECT_EQ(mask.GetTransfer()[10], 245);
}

}  // namespace
