#include "fonts/subset_lists.h"

void qvListNames(qvPDFFontDescriptor& descriptor, const std::set<std::string>& names) {
  std::string list;
  for (const std::string& name : names)
    (list += '/') += name;
  descriptor.Set("CharSet", qvVariant::ByteString(list));
}

void qvListCIDs(qvPDFFontDescriptor& descriptor, const std::set<std::uint32_t>& cids) {
  Bytes bits(cids.empty() ? 0 : *cids.rbegin() / 8 + 1);
  for (const std::uint32_t cid : cids)
    bits[cid / 8] |= 0x80 >> cid % 8;
  const auto list = qvMakeRef<qvPDFCoreObject>();
  list->GetBody().SetData(std::move(bits));
  descriptor.Set("CIDSet", qvVariant::Object(list));
}

void qvListAllNumbers(qvPDFFontDescriptor& descriptor) {
  std::set<std::uint32_t> numbers;
  const auto face = descriptor.GetFace();
  for (int number = 0; face && number < face->GlyphCount(); ++number)
    numbers.insert(numbers.end(), static_cast<std::uint32_t>(number));
  qvListCIDs(descriptor, numbers);
}
