// Texts beside the pages may be marked up or written as an address: "Ada <b>Lane</b>",
// "Smith &amp; Sons", "Ada%20Lane".
#pragma once

#include <string>
#include <string_view>

// As a user reads it; behind it, what the attributes of marks hold. Takes and answers UTF-8.
std::string qvPlainTextOf(std::string_view text);
