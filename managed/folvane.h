// The whole host API in one include.
#pragma once

#include "core/vocabulary.h"
#include "managed/document.h"
#include "managed/library.h"
