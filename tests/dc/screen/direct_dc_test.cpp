/*
 * Draws on a small canvas through a qvDXDC to check where coordinates land and which shapes the
 * device flags keep from being drawn, and that the canvas has its identity matrix back once the
 * device is gone.
 */
#include "dc/screen/direct_dc.h"

#include <gtest/gtest.h>

namespace {

TEST(DirectDC, PlacesWhatItDrawsByOriginScaleAndOffset) {
  qvCanvas canvas(10, 10);
  {
    qvDXDC dc(canvas);
    dc.SetDeviceOffset({3, 0});
    EXPECT_TRUE(canvas.GetMatrix().IsIdentity());
    dc.SetZoom(200);
    dc.SetViewportOrigin({100, 50});
    // Zoom 200 makes 10 units a pixel: (120 - 100) / 10 + 3 = 5 and (60 - 50) / 10 = 1.
    EXPECT_EQ(canvas.GetMatrix().Apply({120, 60}), (qvPointF{5, 1}));
    EXPECT_EQ(dc.SetOrigin({}), (qvPoint{-100, -50}));
    qvPoint points[] = {{5, 1}};
    dc.DeviceToLogical(points);
    EXPECT_EQ(points[0], (qvPoint{20, 10}));
  }
  EXPECT_TRUE(canvas.GetMatrix().IsIdentity());
}

TEST(DirectDC, LeavesOutWhatItsFlagsName) {
  const auto draws = [](std::uint32_t flags, bool as_path) {
    qvCanvas canvas(4, 4);
    qvDXDC dc(canvas);
    dc.SetDeviceFlags(flags);
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(qvFill::Solid(0));
    qvPathBuilder path;
    path.AddRectangle({0, 0, 4, 4});
    as_path ? dc.DrawPath(path.Finish(), FillRule::Winding) : dc.DrawRectangle({0, 0, 4, 4});
    return canvas.Row(1)[1] != 0;
  };
  EXPECT_FALSE(draws(qvDXDC::NoRectangles, false));
  EXPECT_TRUE(draws(qvDXDC::NoRectangles, true));
  EXPECT_FALSE(draws(qvDXDC::NoPaths, false));
  EXPECT_FALSE(draws(qvDXDC::NoSolidFills, true));
}

}  // namespace
