// Cutting, joining and comparing pictures of 32 bits a pixel. Rows are counted from the top;
// what lies outside a picture is neither read nor written. Copying and freeing are the record's
// own business. A picture without pixels is IMG_INVALID_IMAGE everywhere.
#pragma once

#include <cstdint>
#include <optional>

#include "imaging/bitmap.h"
#include "imaging/image.h"

// Black pixels; the picture must have none yet.
img_status img_alloc(vgl_image& image, int height, int width, const Limits& limits = Limits());
void img_free(vgl_image& image);

// The rectangle as a picture of its own, into one without pixels; black outside the source.
img_status img_crop(const vgl_image& source, vgl_image& destination, const img_box& rectangle);
// The same into a picture that has the rectangle's size already.
img_status img_crop_into(const vgl_image& source, vgl_image& destination, const img_box& rectangle);

// Fills the rectangle with the source's top left part; pixels of the transparent value stay away.
img_status img_paste(vgl_image& destination, const vgl_image& source, const img_box& rectangle,
                     std::optional<std::uint32_t> transparent = {});
img_status img_paste_at(vgl_image& destination, const vgl_image& source, int x, int y,
                        std::optional<std::uint32_t> transparent = {});

// IMG_INVALID_ARGUMENT when the sides that meet differ.
img_status img_append_right(vgl_image& image, const vgl_image& other);
img_status img_append_below(vgl_image& image, const vgl_image& other);
// New rows are black and stand above the others.
img_status img_grow_height(vgl_image& image, int height);
img_status img_fill(vgl_image& image, std::uint32_t value);

// How many pixels differ from the other picture, laid on (x, y) of a white ground; how many are
// black when there is no other.
std::uint64_t img_count_diff(const vgl_image& image, const vgl_image* other = nullptr, int x = 0,
                             int y = 0);
