// Marks what hosts may call in the shared library.
#pragma once

#define FOLVANE_API __attribute__((visibility("default")))
