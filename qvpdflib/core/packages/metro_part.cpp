/*
 * Carries a part's bytes between the package and memory under the part's name, and builds the
 * shared buffers that hold them.
 */
#include "core/packages/metro_part.h"

#include "core/packages/zip_package.h"

namespace opc {

namespace {

template <class Container>
MetroData Share(Container content) {
  // The view is taken after the move: a short string keeps its characters inside the object
  // itself.
  const auto owner = std::make_shared<const Container>(std::move(content));
  return {owner, {reinterpret_cast<const std::uint8_t*>(owner->data()), owner->size()}};
}

}  // namespace

MetroData::MetroData(std::vector<std::uint8_t> bytes) : MetroData(Share(std::move(bytes))) {}
MetroData::MetroData(MetroString text) : MetroData(Share(std::move(text))) {}

bool MetroPart::Read(ZipReader& reader) {
  data_ = reader.ReadPart(name_);
  return !data_.IsEmpty();
}

bool MetroPart::Write(ZipWriter& writer) {
  return writer.WritePart(name_, data_);
}

bool MetroPart::WriteOnce(ZipWriter& writer) {
  if (std::exchange(is_written_, true)) return true;
  return Write(writer);
}

}  // namespace opc
