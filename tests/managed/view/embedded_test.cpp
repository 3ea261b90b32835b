// Embedded and external objects on a machine that has no server for them.
#include "tests/managed/reopen.h"
#include "tests/managed/view/shown_document.h"

namespace {

// Draws an Excel object with the mouse, resizes it and colours its border, then reopens the
// document with its design to check that this colour and an added attribute survive.
TEST(EmbeddedObjects, AreFramesThatKeepTheirProportionsAndComeBackFromDesignData) {
  ShownDocument shown(MakePages(1));
  shown.Design();
  shown.Do(qvCommandToolExcel);
  shown.Drag({1000, 3000}, {3000, 4000});
  const IqvObject sheet = shown.document.ObjectByName("qvOLE1");
  ASSERT_EQ(sheet.Type(), qvObjectTypeExcel);
  const int green = IqvColor(0, 128, 0);
  sheet.Attribute("BorderColor").SetValue(green);
  shown.Do(qvCommandToolSelect);
  sheet.SetSelected(true);
  // Shift keeps the 2 to 1 shape: the width grows to 4000, so the height becomes 2000 and not the
  // dragged 1200.
  shown.Drag({3000, 4000}, {5000, 4200}, {.shift = true});
  EXPECT_EQ(sheet.Coordinates(), (IqvRectangle{1000, 3000, 5000, 5000}));
  shown.document.SetReportState(IqvReportState::qvReportStateRun);
  const auto has_ink = [&](int y) { return shown.ColorAt(shown.At({2000, y})) != 0xFFFFFF; };
  // The border may land on either side of the edge at 3000, while 4000 lies inside the frame.
  EXPECT_TRUE(has_ink(2990) || has_ink(3010));
  EXPECT_FALSE(has_ink(4000));

  const IqvObject external = shown.document.GetPage(1).CreateObject(qvObjectTypeExternal, "mark");
  ASSERT_TRUE(external.AddAttribute("Part", IqvAttributeType::Int32));
  external.Attribute("Part").SetValue(7);
  IqvDocument reopened = ReopenWithDesign(shown.document);
  EXPECT_EQ(reopened.ObjectByName("qvOLE1").Attribute("BorderColor").Value(), green);
  EXPECT_EQ(reopened.ObjectByName("mark").Attribute("Part").Value(), 7);
  // The source object still belongs to the first document, so this copies between documents.
  EXPECT_EQ(reopened.GetPage(1).CreateObjectCopy(external).Attribute("Part").Value(), 7);
}

}  // namespace
