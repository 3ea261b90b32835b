// Rich text as hosts and text files write it: "<b>bold</b>", with "\<", "\>" and "\\" for the
// plain characters.
#pragma once

#include <string_view>

#include "fonts/rich_text/rich_text.h"

FString qvParseTaggedText(std::u16string_view tagged);
qvString qvBuildTaggedText(const FString& text);
