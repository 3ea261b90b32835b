// What the scripts of a form ask of an entry, in words.
#pragma once

#include <string>

#include "managed/folvane.h"

// "a number from 1 to 10", or the script itself where that says more; empty without any.
std::string DescribeChecks(const Varkel::Folvane::IqvObject& field);
