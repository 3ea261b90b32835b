// The profile that ICCBased colour spaces stand on. Each picture has a colour space of its own,
// but all of them share this stream: so it is decoded once.
#pragma once

#include <optional>

#include "colorspace/spaces/color_converter.h"
#include "pdf/syntax/objects/core_object.h"

class qvPDFColorProfile : public qvPDFCoreObject {
 public:
  void Clear() override {
    qvPDFCoreObject::Clear();
    converter_.reset();
  }
  // Null for data that is no profile of that many components.
  const qvColorConverterRef& GetConverter(std::size_t component_count) const {
    if (!converter_) converter_ = MakeConverter(*this, component_count);
    return *converter_;
  }
  // For a stream that was read as something else.
  static qvColorConverterRef MakeConverter(const qvPDFCoreObject& stream,
                                           std::size_t component_count) {
    const std::optional<Bytes> data =
        stream.FindBody() ? stream.FindBody()->GetData() : std::nullopt;
    return data ? qvProfileConverter(*data, component_count) : nullptr;
  }

 private:
  mutable std::optional<qvColorConverterRef> converter_;
};
