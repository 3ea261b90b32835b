/*
 * Writes and checks the lists in a font descriptor that tell what an embedded subset holds:
 * CharSet with glyph names for Type 1 fonts, CIDSet with one bit per CID for fonts that have CIDs.
 * Writing turns a set into such a list, and checking reads the list back into a set and compares
 * it with what the font program holds. HasCIDs picks the kind for both, so they must go on sharing
 * it.
 */
#include "fonts/subset_lists.h"

#include "core/text/font_names.h"
#include "fonts/font.h"
#include "pdf/syntax/reading/lexer.h"
#include "pdf/syntax/reading/source.h"
#include "platform/text.h"

static bool HasCIDs(const qvPDFFont& font) {
  return font.IsFontKind4() || font.IsFontKind5();
}

// Puts a slash before each name with nothing between them: "A" and "B" become "/A/B".
void qvListNames(qvPDFFontDescriptor& descriptor, const std::set<std::string>& names) {
  std::string list;
  for (const std::string& name : names)
    (list += '/') += name;
  descriptor.Set("CharSet", qvVariant::ByteString(list));
}

void qvListCIDs(qvPDFFontDescriptor& descriptor, const std::set<std::uint32_t>& cids) {
  // The largest CID sets the length, and the highest bit of a byte is its first CID. CID 10 alone
  // takes two bytes, 0x00 and 0x20.
  Bytes bits(cids.empty() ? 0 : *cids.rbegin() / 8 + 1);
  for (const std::uint32_t cid : cids)
    bits[cid / 8] |= 0x80 >> cid % 8;
  const auto list = qvMakeRef<qvPDFCoreObject>();
  list->GetBody().SetData(std::move(bits));
  descriptor.Set("CIDSet", qvVariant::Object(list));
}

static std::set<std::uint32_t> AllNumbers(qvPDFFontDescriptor& descriptor) {
  std::set<std::uint32_t> numbers;
  const auto face = descriptor.GetFace();
  for (int number = 0; face && number < face->GlyphCount(); ++number)
    numbers.insert(numbers.end(), static_cast<std::uint32_t>(number));
  return numbers;
}

void qvListAllNumbers(qvPDFFontDescriptor& descriptor) {
  qvListCIDs(descriptor, AllNumbers(descriptor));
}

// ---- The lists of a file -----------------------------------------------------------------

namespace {

std::set<std::string> NamesIn(qvPDFFontDescriptor& descriptor) {
  std::set<std::string> names;
  const auto face = descriptor.GetFace();
  // Glyph 0 is left out, as it is the one for what is missing.
  for (int glyph = 1; glyph < face->GlyphCount(); ++glyph)
    names.insert(face->GlyphName(static_cast<std::uint32_t>(glyph)));
  return names;
}

// Joins the CIDs that the program maps itself with those of the font's table of glyph numbers. The
// descriptor must have a face.
std::set<std::uint32_t> CIDsIn(qvPDFFont& font, qvPDFFontDescriptor& descriptor) {
  std::set<std::uint32_t> cids;
  for (const auto& [cid, glyph] : descriptor.GetFace()->GlyphsOfCIDs())
    cids.insert(cid);
  const Bytes numbers = font.GetDescendant().ReadGlyphNumbers();
  for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
    // Two bytes per CID, and zero means no glyph, except for CID 0 itself. The bytes 00 00 00 05
    // 00 00 give the CIDs 0 and 1.
    if (i == 0 || numbers[i] != 0 || numbers[i + 1] != 0)
      cids.insert(cids.end(), static_cast<std::uint32_t>(i / 2));
  }
  // With neither source, the CIDs are taken to be the glyph numbers.
  return cids.empty() ? AllNumbers(descriptor) : cids;
}

std::set<std::string> ReadNames(const qvVariant& list) {
  std::set<std::string> names;
  const std::string text(list.Bytes());
  qvPDFLexer lexer(text);
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    if (token == PDFToken::Name) names.emplace(lexer.GetText());
  }
  return names;
}

std::set<std::uint32_t> ReadCIDs(const qvVariant& list, qvPDFSource* source) {
  qvPDFLink<qvPDFCoreObject> link;
  link.SetOrigin(source, "PDFCoreObject");
  link.SetValue(list);
  const qvPDFStreamBody* const body = link.Get() ? link->FindBody() : nullptr;
  const Bytes bits = body ? body->GetData().value_or(Bytes()) : Bytes();
  constexpr std::size_t longest = 0x10000 / 8;  // no font has more
  std::set<std::uint32_t> cids;
  // A list that is too long reads as empty, like one without a stream, and so differs from a font
  // that holds more than CID 0.
  if (bits.size() > longest) return cids;
  for (std::uint32_t cid = 0; cid < 8 * bits.size(); ++cid) {
    if (bits[cid / 8] & 0x80 >> cid % 8) cids.insert(cids.end(), cid);
  }
  return cids;
}

}  // namespace

bool qvHasWrongList(qvPDFFont& font, bool subsets_need_one) {
  qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const bool has_cids = HasCIDs(font);
  if (!descriptor || !descriptor->GetFace() || !(has_cids || font.GetKind() == FontKind::Type1))
    return false;
  const qvVariant& list = descriptor->Get(has_cids ? "CIDSet" : "CharSet");
  if (list.IsEmpty()) {
    const std::u16string name = UTF8ToWide(font.GetDescendant().GetBaseName());
    // A missing list is wrong only if the caller wants one and the name has a subset prefix.
    return subsets_need_one && qvSkipSubsetPrefix(name) != name;
  }
  // Each program has the glyph for what is missing, whether it is listed or not.
  const auto is_same = [](auto listed, auto held, const auto& missing) {
    // Works on copies of both sets, so {0, 3, 5} and {3, 5} are the same when 0 is missing.
    listed.erase(missing);
    held.erase(missing);
    return listed == held;
  };
  qvPDFSource* const source = descriptor->GetSource();
  return has_cids ? !is_same(ReadCIDs(list, source), CIDsIn(font, *descriptor), 0u)
                  : !is_same(ReadNames(source ? source->Resolve(list) : list), NamesIn(*descriptor),
                             std::string(".notdef"));
}

// Reads what the font's own descriptor holds and writes the list to the given one, which may be
// another. The font needs a descriptor with a face, which isn't checked here.
void qvListSubset(qvPDFFont& font, qvPDFFontDescriptor& descriptor) {
  qvPDFFontDescriptor& own = *font.GetDescendant().FontDescriptor.Get();
  HasCIDs(font) ? qvListCIDs(descriptor, CIDsIn(font, own)) : qvListNames(descriptor, NamesIn(own));
}
