#include "fonts/subset_lists.h"

#include "core/text/font_names.h"
#include "fonts/font.h"
#include "platform/text.h"

static bool HasCIDs(const qvPDFFont& font) {
  return font.IsFontKind4() || font.IsFontKind5();
}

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

bool qvLacksSubsetList(qvPDFFont& font) {
  qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const std::u16string name = UTF8ToWide(font.GetDescendant().GetBaseName());
  return descriptor && descriptor->GetFace() && qvSkipSubsetPrefix(name) != name &&
         (HasCIDs(font) || font.GetKind() == FontKind::Type1) &&
         descriptor->Get(HasCIDs(font) ? "CIDSet" : "CharSet").IsEmpty();
}

void qvListSubset(qvPDFFont& font, qvPDFFontDescriptor& descriptor) {
  const auto face = font.GetDescendant().FontDescriptor->GetFace();
  if (!HasCIDs(font)) {
    std::set<std::string> names;
    for (int glyph = 1; glyph < face->GlyphCount(); ++glyph)
      names.insert(face->GlyphName(static_cast<std::uint32_t>(glyph)));
    return qvListNames(descriptor, names);
  }
  std::set<std::uint32_t> cids;
  for (const auto& [cid, glyph] : face->GlyphsOfCIDs())
    cids.insert(cid);
  const Bytes numbers = font.GetDescendant().ReadGlyphNumbers();
  for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
    if (i == 0 || numbers[i] != 0 || numbers[i + 1] != 0)
      cids.insert(cids.end(), static_cast<std::uint32_t>(i / 2));
  }
  cids.empty() ? qvListAllNumbers(descriptor) : qvListCIDs(descriptor, cids);
}
