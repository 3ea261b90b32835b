// The whole host API in one include.
#pragma once

#include "core/vocabulary.h"
#include "managed/attribute.h"
#include "managed/bookmark.h"
#include "managed/document.h"
#include "managed/events.h"
#include "managed/exceptions.h"
#include "managed/library.h"
#include "managed/object.h"
#include "managed/page.h"
#include "managed/stream.h"
#include "managed/value.h"
