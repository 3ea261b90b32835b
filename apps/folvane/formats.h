// Which command writes which format, so that no file bears the extension of another one.
#pragma once

#include <string>
#include <string_view>

// "draw" for ".png"; nothing for what none of them writes.
std::string_view CommandFor(std::string_view extension);

// Throws UsageError for a name whose extension stands for another format than the wanted one, and
// says there which command makes that. Names without a known extension are free.
void NeedFormat(const std::string& target, std::string_view wanted);
