// Finds the text that an entry of a table of contents or a link stands for, by its words.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

class zwDocxPageLayout;
class zwDocxTextWriter;

// Without what differs between an entry and its heading: blanks, signs and the case of letters.
std::u16string zwDocxKeyOfHeading(std::u16string_view text);

// The runs that they begin with, by their keys.
using zwDocxHeadings = std::unordered_map<std::u16string, zwDocxTextWriter*>;
// The short paragraphs of the page, and the first lines of all. In its margins are running heads,
// but also headings, where those are narrow.
zwDocxHeadings zwDocxCollectHeadings(const zwDocxPageLayout& page, bool in_margins);
// The first paragraph with the whole title, or else with a part of it. Running heads come last.
zwDocxTextWriter* zwDocxFindHeading(const zwDocxPageLayout& page, std::u16string_view title);
