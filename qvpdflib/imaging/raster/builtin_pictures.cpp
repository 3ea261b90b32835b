/*
 * Draws small marks from a rule that says for each place whether it is black. DrawMark walks over
 * the square and asks the rule; the digits look the place up in a table of dots, while the ring
 * and the cross work it out from the distances.
 */
#include "imaging/raster/builtin_pictures.h"

#include <cmath>

#include "imaging/image_edit.h"

namespace {

// `is_black` gets the distances from the middle.
template <class IsBlack>
void DrawMark(vgl_image& image, IsBlack is_black) {
  // Half a pixel is added to get pixel middles, so distances run from -18.5 to 18.5 and the marks
  // are symmetrical.
  constexpr int side = 38;
  if (img_alloc(image, side, side) != IMG_OK) return;
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x)
      image.Row(y)[x] = is_black(x + 0.5 - side / 2, y + 0.5 - side / 2) ? 0 : 0xFFFFFF;
  }
}

void DrawDigit(vgl_image& image, int digit) {
  // Five by seven squares of four pixels for each.
  constexpr const char* digits[] = {
      "..#.. .###. .###. ...#.",  //
      ".##.. #...# #...# ..##.",  //
      "..#.. ....# ....# .#.#.",  //
      "..#.. ...#. ..##. #..#.",  //
      "..#.. ..#.. ....# #####",  //
      "..#.. .#... #...# ...#.",  //
      ".###. ##### .###. ...#.",  //
  };
  DrawMark(image, [&](double x, double y) {
    // The limits are tested first and keep the indices within the table. For x = -9.5 the column
    // is 0, for 9.5 it is 4; each digit takes six characters, with the space behind it.
    return std::abs(x) < 10 && std::abs(y) < 14 &&
           digits[int(y + 14) / 4][(digit - 1) * 6 + int(x + 10) / 4] == '#';
  });
}

bool IsOnRing(double x, double y) {
  // Black from more than 13 to less than 17 pixels away from the middle.
  return std::abs(std::hypot(x, y) - 15) < 2;
}

bool IsOnCross(double x, double y) {
  return std::abs(std::abs(x) - std::abs(y)) < 3 && std::abs(x) < 13 && std::abs(y) < 13;
}

}  // namespace

void img_builtin_picture_1(vgl_image& image) {
  DrawDigit(image, 1);
}

void img_builtin_picture_2(vgl_image& image) {
  DrawDigit(image, 2);
}

void img_builtin_picture_3(vgl_image& image) {
  DrawDigit(image, 3);
}

void img_builtin_picture_4(vgl_image& image) {
  DrawDigit(image, 4);
}

void img_builtin_picture_5(vgl_image& image) {
  DrawMark(image, IsOnRing);
}

void img_builtin_picture_6(vgl_image& image) {
  DrawMark(image, IsOnCross);
}

void img_builtin_picture_7(vgl_image& image) {
  DrawMark(image, [](double x, double y) { return IsOnRing(x, y) || IsOnCross(x, y); });
}
