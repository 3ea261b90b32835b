// Codes of composite fonts: one to four bytes, which a character map leads to the numbers of a
// character collection (CIDs), and these to glyphs and widths.
#include <algorithm>
#include <unordered_map>

#include "fonts/codes/font_codes.h"
#include "fonts/codes/to_unicode.h"
#include "fonts/font.h"
#include "fonts/glyph_text.h"
#include "fonts/writers/standard_glyph_order.h"
#include "platform/text.h"

namespace {

// One more than the largest CID, 65535. Sixteen times this number also bounds the loops over
// damaged files.
constexpr std::uint32_t cid_count = 65536;

class CompositeCodes : public qvFontCodes {
 public:
  CompositeCodes(qvPDFFont& font, qvFontProgram program);

  qvCMap::Code Next(std::string_view bytes) const override { return map_->Next(bytes); }
  // Makes a glyph when it is first asked for and keeps it. Nothing is taken out of the table, so
  // the reference stays good as long as this object lives.
  const Glyph& GetGlyph(std::uint32_t code) const override {
    const auto [known, is_new] = glyphs_.try_emplace(code);
    if (is_new) known->second = MakeGlyph(code);
    return known->second;
  }
  void AppendText(std::uint32_t code, std::u16string& text) const override;
  std::uint32_t GetCID(std::uint32_t code) const override { return map_->GetCID(code); }
  bool IsVertical() const override { return map_->IsVertical(); }
  // The highest byte comes first, as in the strings of a document: code 0x8140 of two bytes gives
  // 0x81, then 0x40. The length comes from the map, as the value alone doesn't tell leading zero
  // bytes.
  void AppendBytes(std::uint32_t code, std::string& bytes) const override {
    for (int shift = map_->GetLength(code) * 8 - 8; shift >= 0; shift -= 8) {
      bytes += static_cast<char>(code >> shift);
    }
  }
  // The answer is kept, as finding it may mean reading a collection's map and listing the
  // characters of a face.
  bool LacksMap() const override {
    if (!lacks_map_) lacks_map_ = lacks_encoding_ || LacksCollectionText();
    return *lacks_map_;
  }
  std::vector<std::uint32_t> ListCodes() const override;

 protected:
  // Upright fonts pass for any code, since their advances come from other measures than these
  // widths.
  bool HasListedWidth(std::uint32_t code) const override {
    const std::uint32_t cid = GetCID(code);
    return IsVertical() || (cid < widths_.size() && widths_[cid] >= 0);
  }

 private:
  // Upright measures of the CIDs up to `last`, in thousandths of an em.
  struct Upright {
    std::uint32_t first = 0;
    std::uint32_t last = 0;
    // Negative runs down the column. MakeGlyph turns the sign, so that -1000 becomes an advance of
    // 1 em.
    float advance = -1000;
    // x and y lead from the origin for level lines to the one for columns.
    float x = 0;
    float y = 880;
  };

  void NoteMissingEncoding(qvPDFFont& font);
  void ReadWidths(const qvPDFFont& font);
  void ReadUpright(const qvPDFFont& font);
  void ReadGlyphNumbers(qvPDFFont& font);
  Glyph MakeGlyph(std::uint32_t code) const;
  std::uint32_t FindGlyph(std::uint32_t cid) const;
  void SetForColumns(std::uint32_t code, Glyph& glyph) const;
  void FindByText(std::uint32_t code, Glyph& glyph) const;
  std::u16string FindText(std::uint32_t code) const;
  const qvCMap* CollectionText() const;
  bool LacksCollectionText() const;

  qvCMap::Ref map_;
  // The machine doesn't have the one that the document names.
  bool lacks_encoding_ = false;
  bool are_codes_characters_ = false;  // so that the text is known even so
  mutable std::optional<bool> lacks_map_;
  qvCMap::Ref to_unicode_;
  std::string collection_;  // "Adobe-Japan1"
  mutable qvCMap::Ref collection_text_;
  // Set even if nothing was found, so that a null map isn't sought again for each code.
  mutable bool collection_text_read_ = false;
  float default_width_ = 1000;
  std::vector<float> widths_;  // by CID; negative: the default
  Upright default_upright_;
  bool has_standard_order_ = false;  // of the program that the document lacks
  // Sorted by `first`, on which the search in MakeGlyph rests.
  std::vector<Upright> uprights_;
  // CIDToGIDMap: two bytes for each CID. Without one, the numbers are the same.
  Bytes glyph_numbers_;
  // Empty when the program gives no such table; FindGlyph then takes the CID itself as the glyph's
  // number.
  std::unordered_map<std::uint32_t, std::uint32_t> glyph_of_cid_;  // of CFF programs
  mutable std::unordered_map<std::uint32_t, Glyph> glyphs_;
};

// The order of steps matters: NoteMissingEncoding must still see a null map before Identity takes
// its place, and ReadUpright asks the final map whether it is vertical.
CompositeCodes::CompositeCodes(qvPDFFont& font, qvFontProgram program)
    : qvFontCodes(std::move(program)), to_unicode_(font.GetToUnicode()) {
  if (font.Encoding.GetValue().IsName()) {
    map_ = qvCMap::Find(font.Encoding.GetValue().Bytes());
  } else if (qvPDFFontEncoding* encoding = font.Encoding.Get()) {
    map_ = qvAsEncoding(encoding->GetCMap());
  }
  qvPDFFont& descendant = font.GetDescendant();
  const CIDSystemInfo* const info = descendant.SystemInfo.Get();
  // Only collections with a known language are checked, so for the others lacks_encoding_ and
  // are_codes_characters_ stay false.
  if (info && !qvLanguageOfCollection(info->Ordering).empty()) NoteMissingEncoding(font);
  if (!map_) map_ = qvCMap::Identity(false);
  collection_ = info ? info->Registry + "-" + info->Ordering : "Adobe-" + map_->GetOrdering();
  ReadWidths(descendant);
  ReadUpright(descendant);
  ReadGlyphNumbers(descendant);
}

// The name is of use even when the map itself is missing: if it says that codes are Unicode,
// FindText can still give the text. A map that is there but lacks one it is built on counts as
// missing too.
void CompositeCodes::NoteMissingEncoding(qvPDFFont& font) {
  const qvVariant& encoding = font.Encoding.GetValue();
  const qvPDFFontEncoding* const own = encoding.IsName() ? nullptr : font.Encoding.Get();
  const std::string_view name = encoding.IsName() ? encoding.Bytes()
                                : own             ? own->CMapName.View()
                                                  : std::string_view();
  lacks_encoding_ = map_ ? !map_->IsComplete() : !name.empty() && !name.starts_with("Identity");
  // "UniGB-UCS2-H", "UniJIS2004-UTF16-V"
  are_codes_characters_ = name.starts_with("Uni") &&
                          (name.find("-UCS2-") != name.npos || name.find("-UTF16-") != name.npos);
}

// "10 [500 600] 20 30 700": measures one by one, or the same for all from a CID to another. Calls
// take(first, last, values, at) with the place of the measures, of which each CID has so many.
template <class Take>
void ReadCIDArray(const qvPDFFont& font, const CVariantArray& values, std::size_t measures,
                  const Take& take) {
  std::size_t left = 16 * cid_count;  // damaged files set the same ones over and over
  for (std::size_t i = 0; i + 1 < values.GetCount() && left > 0;) {
    // Clamped to 65536, not 65535, so that a first CID out of range isn't taken for the last real
    // one. A range from there is passed over, since `last` is at most 65535; in a list the taker
    // sees a CID that is too high.
    auto first = static_cast<std::uint32_t>(
        std::clamp(font.Resolve(values[i]).ToInteger(), 0, static_cast<int>(cid_count)));
    const qvVariant second = font.Resolve(values[i + 1]);
    if (const CVariantArray* list = second.GetArray()) {
      // With one measure for each CID, "10 [500 600]" gives 500 to CID 10 and 600 to CID 11. A
      // rest too short for a full set of measures is left out.
      for (std::size_t at = 0; at + measures <= list->GetCount() && left > 0; at += measures) {
        take(first, first, *list, at);
        ++first;
        --left;
      }
      i += 2;
      continue;
    }
    // A range takes up two numbers and its measures; if the array ends before that, reading stops.
    if (i + 1 + measures >= values.GetCount()) return;
    const auto last = static_cast<std::uint32_t>(
        std::clamp(second.ToInteger(), 0, static_cast<int>(cid_count) - 1));
    // A range that runs backwards sets nothing, but its measures are still skipped below, so that
    // the next entry is read from the right place.
    if (first <= last) {
      take(first, last, values, i + 2);
      // `left` is unsigned; without the minimum a long range would wrap it round to a huge number
      // and lift the limit.
      left -= std::min<std::size_t>(left, last - first + 1);
    }
    i += 2 + measures;
  }
}

void CompositeCodes::ReadWidths(const qvPDFFont& font) {
  default_width_ = static_cast<float>(font.DW);
  ReadCIDArray(
      font, font.W, 1,
      [&](std::uint32_t first, std::uint32_t last, const CVariantArray& values, std::size_t at) {
        if (last >= cid_count) return;
        // Gaps are filled with -1, the mark for the default width. If the table ends at CID 11 and
        // "20 30 700" follows, it grows to 31 entries and CIDs 12 to 19 stay at -1.
        if (last >= widths_.size()) widths_.resize(last + 1, -1);
        std::fill(widths_.begin() + first, widths_.begin() + last + 1,
                  static_cast<float>(font.Resolve(values[at]).ToDouble()));
      });
}

void CompositeCodes::ReadUpright(const qvPDFFont& font) {
  if (!map_->IsVertical()) return;
  // DW2 names the height of the origin first and the advance second, whereas entries of W2 begin
  // with the advance.
  default_upright_.y = font.DW2.GetFloat(0, 880);
  default_upright_.advance = font.DW2.GetFloat(1, -1000);
  ReadCIDArray(
      font, font.W2, 3,
      [&](std::uint32_t first, std::uint32_t last, const CVariantArray& values, std::size_t at) {
        const auto measure = [&](std::size_t i) {
          return static_cast<float>(font.Resolve(values[at + i]).ToDouble());
        };
        // The three measures of W2 come in the order of the fields: advance, x, y.
        uprights_.push_back({first, last, measure(0), measure(1), measure(2)});
      });
  // Stable, so that of entries with the same first CID the one read last stands last, and is the
  // one that the search finds.
  std::ranges::stable_sort(uprights_, {}, &Upright::first);
}

void CompositeCodes::ReadGlyphNumbers(qvPDFFont& font) {
  const bool is_embedded = GetProgram().embedded;
  // Without the program, glyph numbers still tell characters if the font is known to use the
  // standard order. FindText makes use of that.
  has_standard_order_ = !is_embedded && font.GetKind() == FontKind::CIDFontType2 &&
                        qvHasStandardGlyphOrder(font.GetBaseName());
  if (is_embedded || has_standard_order_) glyph_numbers_ = font.ReadGlyphNumbers();
  if (is_embedded) glyph_of_cid_ = GetProgram().face->GlyphsOfCIDs();
}

// An embedded program is asked by CID, a substitute by the character that the code stands for.
// Only the second way needs the text, which matters to FindText.
qvFontCodes::Glyph CompositeCodes::MakeGlyph(std::uint32_t code) const {
  const std::uint32_t cid = map_->GetCID(code);
  const float width = cid < widths_.size() && widths_[cid] >= 0 ? widths_[cid] : default_width_;
  Glyph glyph{.advance = width / 1000};
  if (GetProgram().embedded) {
    glyph.glyph = FindGlyph(cid);
  } else {
    FindByText(code, glyph);
  }
  // Must come before the advance is replaced below: narrowing compares level widths, and in
  // columns the advance becomes a height.
  glyph.narrowing = NarrowingOf(glyph);
  if (!map_->IsVertical()) return glyph;

  Upright upright = default_upright_;
  // Without an entry of its own, a glyph is centred on the column: a width of 1000 gives x = 500.
  upright.x = width / 2;
  // The search gives the first entry that begins behind the CID, so the one before it is the last
  // that can hold it. Its end must still be checked, as there may be gaps between entries.
  const auto behind = std::ranges::upper_bound(uprights_, cid, {}, &Upright::first);
  if (behind != uprights_.begin() && cid <= std::prev(behind)->last) upright = *std::prev(behind);
  glyph.advance = -upright.advance / 1000;
  glyph.origin_x = upright.x / 1000;
  glyph.origin_y = upright.y / 1000;
  // Comes last because it shifts the origin set just above.
  if (!GetProgram().embedded) SetForColumns(code, glyph);
  return glyph;
}

// A substitute is asked by characters, and so gives the figures for level lines.
void CompositeCodes::SetForColumns(std::uint32_t code, Glyph& glyph) const {
  constexpr std::u16string_view turned =
      u"‐–—―‥…〈〉《》「」『』【】〔〕〖〗〜ー（）－＝［］＿｛｜｝～";
  constexpr std::u16string_view in_upper_right = u"、。，．";
  std::u16string text;
  AppendText(code, text);
  // Both lists hold characters of one UTF-16 unit, so longer texts can't be among them.
  if (text.size() != 1) return;
  if (turned.find(text[0]) != turned.npos) {
    constexpr float below_baseline = 0.12f;  // of the square of an em
    glyph.is_turned = true;
    // With a width of 1000 and the default measures the origin goes from (0.5, 0.88) to (0.38, 0).
    glyph.origin_x -= below_baseline;
    glyph.origin_y -= 1 - below_baseline;
  } else if (in_upper_right.find(text[0]) != in_upper_right.npos) {
    constexpr float across_the_square = 0.6f;
    // A smaller origin moves the figure right and up, from the lower left of its square, where
    // level text has it. The default (0.5, 0.88) becomes (-0.1, 0.28).
    glyph.origin_x -= across_the_square;
    glyph.origin_y -= across_the_square;
  }
}

void CompositeCodes::FindByText(std::uint32_t code, Glyph& glyph) const {
  std::u16string text;
  AppendText(code, text);
  std::size_t used = 0;
  // Code 0 without a text isn't reported as missing.
  glyph.is_missing = text.empty() && code != 0;
  if (text.empty() || !GetProgram().face) return;
  // Only the first character picks the glyph, even when the code stands for several.
  const char32_t character = NextCharacter(text, used);
  glyph.glyph = GetProgram().face->GlyphOfCharacter(character);
  if (!glyph.glyph) FindElsewhere(character, glyph);
  glyph.is_empty = !glyph.glyph && HasNoInk(character);
}

std::uint32_t CompositeCodes::FindGlyph(std::uint32_t cid) const {
  if (!glyph_numbers_.empty()) {
    // Two bytes for each CID, the higher first: CID 5 is at 10 and 11, and 0x01 0x2C there means
    // glyph 300. CIDs behind the end of the table get glyph 0.
    const std::size_t at = std::size_t{cid} * 2;
    return at + 1 < glyph_numbers_.size() ? glyph_numbers_[at] << 8 | glyph_numbers_[at + 1] : 0;
  }
  if (!glyph_of_cid_.empty()) {
    const auto found = glyph_of_cid_.find(cid);
    return found == glyph_of_cid_.end() ? 0 : found->second;
  }
  // The face is there: fonts without an embedded program come here only from FindText, with a
  // table that isn't empty, and have returned above.
  return cid < static_cast<std::uint32_t>(GetProgram().face->GlyphCount()) ? cid : 0;
}

// What the collection's CIDs say; read only for fonts that don't say it themselves.
const qvCMap* CompositeCodes::CollectionText() const {
  if (!std::exchange(collection_text_read_, true) && !collection_.ends_with("-Identity")) {
    collection_text_ = qvCMap::Find(collection_ + "-UCS2");
  }
  return collection_text_.get();
}

// ToUnicode goes first. If it is silent or says nothing of use, FindText is asked, and if that
// finds nothing either, what ToUnicode said still stands.
void CompositeCodes::AppendText(std::uint32_t code, std::u16string& text) const {
  std::u16string said;
  const bool is_known = to_unicode_ && to_unicode_->AppendText(code, said);
  const std::u16string found = is_known && !qvSaysNothing(said) ? u"" : FindText(code);
  text += found.empty() ? said : found;
}

bool CompositeCodes::LacksCollectionText() const {
  const std::size_t ordering = collection_.rfind('-') + 1;
  // CollectionText comes last in the condition, as it may have to read a map; the cheaper checks
  // often settle the matter.
  if (to_unicode_ || are_codes_characters_ ||
      qvLanguageOfCollection(collection_.substr(ordering)).empty() || CollectionText())
    return false;
  // A program may say by itself what its glyphs are.
  return !GetProgram().embedded || GetProgram().face->CharactersOfGlyphs().empty();
}

// Of a code of which ToUnicode tells nothing.
std::u16string CompositeCodes::FindText(std::uint32_t code) const {
  std::u16string text;
  // The code is itself the UTF-16 unit: 0x4E00 gives "一". This serves where the way through CIDs
  // is closed, at either of its two maps.
  if (are_codes_characters_ && (lacks_encoding_ || !CollectionText()))
    return text + static_cast<char16_t>(code);
  if (lacks_encoding_) return text;
  if (const qvCMap* collection = CollectionText()) {
    collection->AppendText(map_->GetCID(code), text);
    // The blank between Latin letters is half an em wide there, but a blank all the same.
    if (text == u"\u2002") text = u' ';
    // The selector of a variant only says which figure was taken; it would keep words from being
    // found.
    constexpr char16_t first_half_of_selectors = 0xDB40;
    // If there is no selector, find gives npos, and the minimum leaves the text as it is.
    text.resize(std::min(text.find(first_half_of_selectors), text.size()));
    return text;
  }
  if (has_standard_order_) {
    const std::uint32_t cid = map_->GetCID(code);
    const char16_t character =
        qvCharacterOfStandardGlyph(glyph_numbers_.empty() ? cid : FindGlyph(cid));
    if (character) text += character;
  }
  // This doesn't run in circles: GetGlyph asks for texts only when the program isn't embedded.
  if (GetProgram().embedded) AppendCharacterOf(GetGlyph(code).glyph, text);
  return text;
}

// Codes come from ToUnicode if the font has one, otherwise from the ranges of the encoding. Their
// order counts, since ListCodesOfCharacters mostly keeps the first of equally good codes.
std::vector<std::uint32_t> CompositeCodes::ListCodes() const {
  std::vector<std::uint32_t> codes;
  if (to_unicode_) {
    to_unicode_->ForEachText(
        [&](std::uint32_t code, const std::u16string&) { codes.push_back(code); });
    return codes;
  }
  std::size_t left = 16 * cid_count;  // damaged maps have more
  map_->ForEachCID([&](std::uint32_t low, std::uint32_t high, std::uint32_t) {
    // Counts steps up to high - low, not codes up to `high`, which would never end if `high` were
    // the largest 32-bit number. 0x20 to 0x7E gives 95 codes.
    for (std::uint32_t i = 0; i <= std::min(high - low, cid_count - 1) && left > 0; ++i) {
      codes.push_back(low + i);
      --left;
    }
  });
  // The narrow hiragana of computer terminals stand before those that texts have.
  constexpr std::uint32_t first_narrow = 516, last_narrow = 598;
  if (collection_ == "Adobe-Japan1") {
    // Moves the narrow ones to the end, so that the usual ones win among equals. Being stable, it
    // leaves the order within both groups alone.
    std::ranges::stable_partition(codes, [&](std::uint32_t code) {
      const std::uint32_t cid = map_->GetCID(code);
      return cid < first_narrow || cid > last_narrow;
    });
  }
  return codes;
}

}  // namespace

std::shared_ptr<const qvFontCodes> qvMakeCompositeCodes(qvPDFFont& font, qvFontProgram program) {
  return std::make_shared<CompositeCodes>(font, std::move(program));
}
