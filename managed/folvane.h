// The whole host API in one include.
#pragma once

#include "core/vocabulary.h"
#include "managed/attribute.h"
#include "managed/bars.h"
#include "managed/bookmark.h"
#include "managed/controls.h"
#include "managed/document.h"
#include "managed/events.h"
#include "managed/exceptions.h"
#include "managed/library.h"
#include "managed/object.h"
#include "managed/page.h"
#include "managed/panel.h"
#include "managed/report_view.h"
#include "managed/stream.h"
#include "managed/text_edit.h"
#include "managed/value.h"
