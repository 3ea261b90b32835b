// How long encoded data is that nobody has measured, like that of a picture within the content of
// a page: each filter knows the end of its own.
#pragma once

#include "core/filters/filters.h"

// With the mark of the end. Nothing for damaged data, for data without an end, for more than
// `most` decoded bytes, and for filters that need more than their bytes. Fax data has so many rows.
std::optional<std::size_t> qvMeasureEncoded(ByteView data, FilterId filter,
                                            const FilterParameters& parameters, int rows,
                                            std::uint64_t most);
