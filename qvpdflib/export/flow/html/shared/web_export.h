// What classic pages and HTML5 take alike from a document and from what the host asks for.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

class qvReportDoc;

namespace html {

class qvWebDC;

template <class Options>
bool HasOption(Options options, Options option) {
  return (static_cast<int>(options) & static_cast<int>(option)) != 0;
}

// "a|b|c". Empty fields don't count, and missing ones are empty.
std::array<std::string, 3> SplitNaming(std::string_view naming);

std::u16string TitleOf(qvReportDoc& document, std::u16string_view otherwise = {});

void DrawWebPages(qvReportDoc& document, qvWebDC& dc, std::span<const std::size_t> pages);

}  // namespace html
