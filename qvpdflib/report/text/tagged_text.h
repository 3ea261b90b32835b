// Rich text as hosts and text files write it: "<b>bold</b>", with "\<", "\>" and "\\" for the
// plain characters.
#pragma once

#include <string_view>

#include "fonts/rich_text/rich_text.h"

// Where no tag says anything of colour or size, the usual ones count.
FString qvParseTaggedText(std::u16string_view tagged, const TextFormat& usual = {});
qvString qvBuildTaggedText(const FString& text, const TextFormat& usual = {});
