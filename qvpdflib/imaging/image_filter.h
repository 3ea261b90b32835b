// Pictures made ready for being read by machines: one colour channel of them, and a background
// without shadows. All work in place; a picture without pixels is IMG_INVALID_IMAGE.
#pragma once

#include "imaging/image.h"

// Takes out slow changes of light: the picture's background becomes a middle gray of 128, with
// the contrast to it as it was.
img_status img_flatten_background(vgl_image& image);

// The negative of the red channel, as gray.
img_status img_invert_channel_to_gray(vgl_image& image);
// Nothing but the red channel.
img_status img_keep_high_channel(vgl_image& image);
