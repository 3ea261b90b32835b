// The buttons that lead from page to page, and the script behind those of pages that lie on each
// other.
#pragma once

#include <cstddef>
#include <filesystem>
#include <string>

#include "export/flow/html/shared/site_files.h"

namespace html {

enum class Button { Previous, Next };

// The attributes are those of its link.
std::string MarkupOfButton(Button button, std::string_view attributes);
// Both buttons, and the script that shows one of the spans "Span1", "Span2"... at a time.
std::string MarkupOfLayerNavigation(std::size_t page_count);
void WriteButtonPictures(SiteFiles& files, const std::filesystem::path& folder);

}  // namespace html
