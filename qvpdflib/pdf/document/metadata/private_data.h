// The report document's own data, which it keeps in a stream beside the pages. The trailer names
// the stream as Folvanex. Its first two bytes are the version of the data, the lower one first,
// and stand in the clear; the deflated data follows, encrypted when the file is.
#pragma once

#include <optional>

#include "core/filters/coder.h"

class qvPDFSource;
class qvPDFTarget;

struct qvPDFPrivateData {
  int version = 0;
  Bytes data;
};

// Nothing when the stream isn't there or makes no sense.
std::optional<qvPDFPrivateData> qvReadPrivateData(qvPDFSource& source, std::uint32_t number);
// Writes it as an object of that number.
bool qvWritePrivateData(const qvPDFPrivateData& data, qvPDFTarget& target, std::uint32_t number);
