// Texts that may be too long for a string: scripts, values of fields, rich text. They stand in the
// dictionary as a string or in a stream of their own.
#pragma once

#include "core/values/variant.h"

class qvPDFSource;

// Empty for what is neither.
qvString qvReadLongText(const qvVariant& value, qvPDFSource* source);
