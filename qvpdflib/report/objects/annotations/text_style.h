// How the text of a free text looks, as its key DS says it: "font: bold Arial 12pt; color:
// #FF0000". Readers follow that, and take the operators of DA for what it leaves out.
#pragma once

#include <string_view>

struct qvTextStyle;

// What the style says takes the place of font and colour.
void qvReadTextStyle(std::string_view style, qvTextStyle& text);
