// Reads the label of a list item from the beginning of a text: "1.", "(a)", "iv)", "2.3.", a
// bullet.
#pragma once

#include <optional>
#include <string_view>

#include "export/docx/structure/lists.h"

// "i", "v" and "x" are letters when they follow the label before them in the alphabet.
std::optional<zwDocxBulletWriter> zwDocxReadListLabel(std::u16string_view text,
                                                      DocxListKind last_kind, int last_value);
