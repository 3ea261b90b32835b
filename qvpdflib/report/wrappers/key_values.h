// The value of a key as a VARIANT, and the way back. Names and 8-bit texts are Windows-1252, small
// whole numbers VT_I2, decimals VT_R4, objects VT_UNKNOWN. Bytes, dates, plain dictionaries and
// keys of any value have no such form: they are empty, and don't change.
#pragma once

#include <functional>

#include "pdf/syntax/objects/core_object.h"
#include "platform/com.h"

// For a row with a member. The objects that it leads to are read now.
using qvObjectWrapping = std::function<qvRef<IUnknown>(qvPDFCoreObject&)>;
VARIANT qvReadKey(qvPDFCoreObject& object, const DictionaryEntries& key,
                  const qvObjectWrapping& wrap);

// S_FALSE when there was nothing to write. E_FAIL for links, for keys that no file gets, and for a
// value that isn't the text or the array that the key needs; numbers are converted. Nothing has
// changed when it fails.
HRESULT qvWriteKey(qvPDFCoreObject& object, const DictionaryEntries& key, const VARIANT& value);
