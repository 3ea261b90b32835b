// The layers of a part of a document. Which ones its pages show content in is known when these are
// written, so the list of layers comes last; it keeps no name of any other.
#pragma once

#include <functional>

#include "pdf/document/layers/optional_content.h"

using qvLayerTest = std::function<bool(qvPDFOptionalContentGroup&)>;

// A copy of the list with only those layers.
qvRef<qvPDFOptionalContentPropertiesDictionary> qvKeepLayers(
    qvPDFOptionalContentPropertiesDictionary& layers, const qvLayerTest& is_used);
