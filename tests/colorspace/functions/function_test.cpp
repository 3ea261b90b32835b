/*
 * Builds PDF functions from their dictionaries and, for samples and calculator programs, a data
 * stream, then compares what they evaluate to with values worked out by hand. A function that
 * can't be evaluated gives an empty list, so the same comparison also covers refusals.
 */
#include "colorspace/functions/function.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

qvRef<qvPDFFunction> MakeFunction(std::string_view keys, std::string_view data = {}) {
  auto function = qvMakeRef<qvPDFFunction>();
  function->ReadText(keys);
  if (!data.empty()) function->GetBody().SetData({data.begin(), data.end()});
  return function;
}

std::vector<float> Outputs(const qvPDFFunction& function, const std::vector<float>& inputs) {
  std::vector<float> outputs(function.GetOutputCount());
  if (!function.Evaluate(inputs, outputs)) return {};
  return outputs;
}

// The stack after the text, with -5 and 3 on it before.
std::vector<float> Calculate(const std::string& text, int count) {
  // One pair for each output, as the range sets their number. Results are clipped to it: 2 to the
  // power of 10 comes out as 1000, which the table writes as 1024 - 24.
  std::string range;
  for (int i = 0; i < count; ++i)
    range += "-1000 1000 ";
  return Outputs(
      *MakeFunction("<</FunctionType 4/Domain[-10 10 -10 10]/Range[" + range + "]>>", text),
      {-5, 3});
}

TEST(Function, Calculates) {
  struct Case {
    const char* text;
    std::vector<float> results;
  };
  // Results stand from the bottom of the stack to its top, and what lies deeper than the outputs
  // is left out. In "7 8 4 -1 roll abs 4 mod index" the stack -5 3 7 8 becomes 3 7 8 -5; 5 mod 4
  // is 1, and index 1 fetches the 7.
  const Case cases[] = {
      {"{abs add}", {-2}},
      {"{sub neg}", {8}},
      {"{mul 4 div}", {-3.75f}},
      {"{idiv}", {-1}},
      {"{mod}", {-2}},
      {"{pop 2.5 add dup round exch dup truncate exch dup floor exch ceiling}", {-2, -2, -3, -2}},
      {"{pop pop 7.9 cvi 2 cvr 10 exp 100 log}", {7, 1024 - 24, 2}},
      {"{pop pop 1 ln 16 sqrt 30 sin 60 cos}", {0, 4, 0.5f, 0.5f}},
      {"{pop pop -1 0 atan 1 1 atan}", {270, 45}},
      {"{gt {1} {2} ifelse}", {2}},
      {"{lt 5 5 ge and 5 6 le xor not {1} {2} ifelse}", {1}},
      {"{eq false or 1 2 ne true and xor {7} {8} ifelse}", {7}},
      {"{pop pop 12 10 and 12 10 or 12 10 xor 12 not}", {8, 14, 6, -13}},
      {"{pop pop 1 4 bitshift 256 -4 bitshift}", {16, 16}},
      {"{exch 1 2 4 1 roll}", {2, 3, -5, 1}},
      {"{1 2 4 -1 roll}", {3, 1, 2, -5}},
      {"{2 copy 1 index}", {-5, 3, -5, 3, -5}},
      {"{dup 0 gt {exch} if}", {3, -5}},
      {"{dup 0 lt {exch} if % no change\n}", {-5, 3}},
      {"{0 div}", {0}},
      {"{pop 1 neg 3 1 roll pop 5 exch}", {}},  // takes more than there is
      {"{copy}", {}},                           // more than there are
      {"{dup 0 ge {dup 3 sub abs 0.005 lt {pop 0.9 0.2 0.1 -5} if} if 0 ge {1 0 0} if}",
       {0.9f, 0.2f, 0.1f}},
      {"{7 8 4 -1 roll abs 4 mod index}", {7}},
      {"{frob}", {}},
  };
  for (const Case& one : cases) {
    // A case that must fail still declares one output, so its empty list comes from the failure
    // and not from an empty range.
    EXPECT_THAT(Calculate(one.text, std::max(1, int(one.results.size()))),
                Pointwise(FloatNear(1e-4f), one.results))
        << one.text;
  }
}

TEST(Function, LooksUpSamples) {
  // Two inputs, one output: 0 100 / 200 255
  const auto plane =
      MakeFunction("<</FunctionType 0/Domain[0 1 0 1]/Range[0 255]/Size[2 2]/BitsPerSample 8>>",
                   std::string_view("\0\x64\xC8\xFF", 4));
  // The first input runs fastest through the samples. Here it stays at 0 and the second lies
  // halfway, between 0 and 200; the next line lies between 200 and 255. Inputs outside the domain
  // are clipped, so 7 and -3 become 1 and 0.
  EXPECT_THAT(Outputs(*plane, {0, 0.5f}), ElementsAre(100));
  EXPECT_THAT(Outputs(*plane, {0.5f, 1}), ElementsAre(227.5f));
  EXPECT_THAT(Outputs(*plane, {7, -3}), ElementsAre(100));
  // The samples are 0, 1, 2 and 3, four bits each, and Encode runs through them backwards: 0.9
  // lands at 3 - 2.7 = 0.3, between the samples 0 and 1.
  const auto turned = MakeFunction(
      "<</FunctionType 0/Domain[0 1]/Range[0 1]/Size[4]/BitsPerSample 4/Encode[3 0]/Decode[0 15]>>",
      "\x01\x23");
  EXPECT_THAT(Outputs(*turned, {0.9f}), ElementsAre(FloatNear(0.3f, 1e-5f)));
}

TEST(Function, StitchesPieces) {
  const auto function = MakeFunction(
      "<</FunctionType 3/Domain[0 1]/Bounds[0.5]/Encode[0 1 1 0]/Functions["
      "<</FunctionType 2/Domain[0 1]/N 2>><</FunctionType 2/Domain[0 1]/N 1/C0[0]/C1[10]>>]>>");
  // 0.25 is stretched to 0.5 for the first piece and squared. The bound itself belongs to the
  // second piece, whose Encode is turned round: 0.5 enters as 1 and gives 10, and 1 enters as 0.
  EXPECT_THAT(Outputs(*function, {0.25f}), ElementsAre(0.25f));
  EXPECT_THAT(Outputs(*function, {0.5f}), ElementsAre(10));
  EXPECT_THAT(Outputs(*function, {1}), ElementsAre(0));
}

TEST(Function, HostileOnesCantBeUsed) {
  // In turn: a billion samples that aren't there, a negative size, an impossible sample width, a
  // number in place of a function, an unknown type, and a program without a range.
  const char* const hostile[] = {
      "<</FunctionType 0/Domain[0 1 0 1 0 1]/Range[0 1]/Size[1000 1000 1000]/BitsPerSample 1>>",
      "<</FunctionType 0/Domain[0 1]/Range[0 1]/Size[-1]/BitsPerSample 8>>",
      "<</FunctionType 0/Domain[0 1]/Range[0 1]/Size[2]/BitsPerSample 99>>",
      "<</FunctionType 3/Domain[0 1]/Bounds[]/Encode[0 1]/Functions[1]>>",
      "<</FunctionType 7/Domain[0 1]>>",
      "<</FunctionType 4/Domain[0 1]>>",
  };
  for (const char* const keys : hostile)
    EXPECT_THAT(Outputs(*MakeFunction(keys, "{}"), {0, 0, 0}), ElementsAre()) << keys;
  // Its only piece is the function itself, so preparing it has to notice the circle instead of
  // going round in it.
  auto itself = qvMakeRef<qvPDFFunction>();
  itself->SetFromDescription({.FunctionType = 3, .Domain = {0, 1}, .Functions = {itself}});
  EXPECT_FALSE(itself->Prepare());
  itself->Clear();  // or nobody releases it
}

}  // namespace
