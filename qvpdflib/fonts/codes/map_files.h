// The texts of the character maps that documents only name, as they stand on the machine.
#pragma once

#include <string>
#include <string_view>

// "90ms-RKSJ-V"; empty when nobody has it.
std::string qvReadMapFile(std::string_view name);
