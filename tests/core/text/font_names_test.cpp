/*
 * Turns font records into keys of comma-separated fields and back, and tidies font names for
 * PostScript. Keys may be shortened from the end, and whatever is missing is filled in on reading.
 */
#include "core/text/font_names.h"

#include <gtest/gtest.h>

namespace {

TEST(FontNames, KeysStandForRecords) {
  qvFontRecord font{.face_name = u"Arial", .size = 120000, .weight = 400};
  EXPECT_EQ(qvMakeFontKey(font), u"Arial,12.0000,400,0,0,0,0");
  // Commas inside the face name would split the field, so they become semicolons in the key and
  // commas again on reading. The italic byte 255 is written as the signed -1.
  font = {.face_name = u"A, B, C",
          .size = 105000,
          .weight = 700,
          .italic = 255,
          .underline = 1,
          .character_set = 238,
          .strike_out = 1};
  EXPECT_EQ(qvMakeFontKey(font), u"A; B; C,10.5000,700,-1,1,238,1");
  EXPECT_EQ(qvParseFontKey(qvMakeFontKey(font)), font);

  // Sizes count ten-thousandths of a point, so a missing size means 8 points.
  EXPECT_EQ(qvParseFontKey(u"Arial"), (qvFontRecord{.face_name = u"Arial", .size = 80000}));
  EXPECT_EQ(qvParseFontKey(u"Courier New,10,400,0,0")->size, 100000);
  // Eight fields are one too many.
  EXPECT_FALSE(qvParseFontKey(u"a,1,2,3,4,5,6,7"));
  for (const char16_t* const key : {u"", u"Arial", u"Courier New,10", u"Univers 55,9.5,700,,1"})
    EXPECT_TRUE(qvIsFontKey(key));
  for (const char16_t* const key : {u"Arial 14", u"Arial,-5", u"Arial,12,bold"})
    EXPECT_FALSE(qvIsFontKey(key));
  // The size does not count in this comparison, and missing fields equal zeros.
  EXPECT_TRUE(qvSameFontKey(u"Arial,9,400", u"Arial,12.0000,400,0,0,0,0"));
  EXPECT_FALSE(qvSameFontKey(u"Arial,9,400", u"Arial,9,700"));
}

TEST(FontNames, PostScriptNamesAndSubsets) {
  EXPECT_EQ(qvMakePSFontName(u"Times New Roman"), u"TimesNewRoman");
  EXPECT_EQ(qvMakePSFontName(u"A.B(C)é"), u"ABCé");
  EXPECT_EQ(qvMakePSFontName(u"Modern No. 20"), u"Modern-Regular");
  // Two prefixes of six capitals are removed and a third stays.
  EXPECT_EQ(qvSkipSubsetPrefix(u"ABCDEF+GHIJKL+MNOPQR+Arial"), u"MNOPQR+Arial");
  EXPECT_EQ(qvSkipSubsetPrefix(u"AB+Arial"), u"AB+Arial");
}

}  // namespace
