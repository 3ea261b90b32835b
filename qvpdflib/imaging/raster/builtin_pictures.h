// Seven bold black marks on white, 38 by 38 pixels, which only tests use. A picture that has pixels
// stays as it is.
#pragma once

#include "imaging/image.h"

// The digits 1 to 4.
void img_builtin_picture_1(vgl_image& image);
void img_builtin_picture_2(vgl_image& image);
void img_builtin_picture_3(vgl_image& image);
void img_builtin_picture_4(vgl_image& image);
// A ring, an X, and both together.
void img_builtin_picture_5(vgl_image& image);
void img_builtin_picture_6(vgl_image& image);
void img_builtin_picture_7(vgl_image& image);
