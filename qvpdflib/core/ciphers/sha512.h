// SHA-384 and SHA-512 (FIPS 180-4) of short messages, as the newest kind of passwords needs them.
#pragma once

#include "core/filters/coder.h"

Bytes qvSHA384(ByteView message);
Bytes qvSHA512(ByteView message);
