// One way to write what reads the same, for both a page's text and what is looked for in it.
#pragma once

#include <string>
#include <string_view>

// Ligatures become their letters, a letter and its accent one character where there is one, and any
// white space one blank. Hebrew and Arabic come in the order in which a page sets them.
void qvAppendSearchText(std::u16string& search_text, std::u16string_view text);
