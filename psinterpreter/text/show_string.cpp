/*
 * Cuts a string into characters and finds for each one the font that holds its glyph and the code
 * or name that selects it. Next takes one byte for a simple font. For a composite one it first
 * takes the marks that choose a descendant, then lets Descend go from font to font until one isn't
 * composite. Between calls the object keeps the bytes that are left and the descendant last
 * marked, which stays in force until another mark.
 */
#include "psinterpreter/text/show_string.h"

#include "psinterpreter/fonts/code_map.h"

namespace {

enum MapType {
  EightAndEight = 2,
  ByEscape = 3,
  OneAndSeven = 4,
  NineAndSeven = 5,
  ByRanges = 6,
  ByDoubleEscape = 7,
  ByShift = 8,
  ByCMap = 9,
};

int MapTypeOf(const psDict& font) {
  // Without the entry the type is 0, which Descend refuses as an invalid font.
  return font.GetInteger("FMapType", 0);
}

bool HasMarks(int type) {
  return type == ByEscape || type == ByDoubleEscape || type == ByShift;
}

}  // namespace

psShowString::psShowString(psInterpreter& ps, psDict& font, std::string_view bytes)
    : ps_(ps), font_(font), type_(psFontTypeCode(font)), rest_(bytes) {}

std::uint32_t psShowString::TakeByte() {
  // Reached when a string ends in the middle of a code or a mark.
  if (rest_.empty()) psThrow(psErrorCode::RangeCheck);
  // The cast keeps bytes from 128 up from becoming negative where `char` is signed.
  return static_cast<std::uint8_t>(std::exchange(rest_, rest_.substr(1))[0]);
}

// Those by which a string of the font at the top tells for which descendant the next codes are.
// False when a code comes next.
bool psShowString::TakeMark() {
  const int type = MapTypeOf(font_);
  if (rest_.empty() || !HasMarks(type)) return false;
  const auto is_next = [&](std::string_view key) {
    // A key that is missing gives -1, which equals no byte.
    return !rest_.empty() && static_cast<std::uint8_t>(rest_[0]) == font_.GetInteger(key, -1);
  };
  if (type == ByShift) {
    const bool is_out = is_next("ShiftOut");
    if (!is_out && !is_next("ShiftIn")) return false;
    TakeByte();
    marked_font_ = is_out;
    return true;
  }
  if (!is_next("EscChar")) return false;
  TakeByte();
  // The second escape is looked at here and taken by the next line as if it were a font number;
  // the byte after it then counts from 256. With 255 as the escape, 255 3 marks font 3, and 255
  // 255 3 marks font 259.
  const bool is_double = type == ByDoubleEscape && is_next("EscChar");
  marked_font_ = TakeByte();
  if (is_double) marked_font_ = 256 + TakeByte();
  return true;
}

std::optional<psCharacter> psShowString::Next() {
  constexpr int deepest = 5;
  // Several marks may follow each other, and the last one holds. Marks at the end of a string make
  // no character.
  while (type_ == psFontType::Composite && TakeMark()) {
  }
  if (rest_.empty()) return std::nullopt;
  psCharacter character{.font = &font_};
  if (type_ != psFontType::Composite) {
    character.code = character.selector.code = TakeByte();
    // Inside `cshow` a byte stands for the CID whose low byte it is: with 0x1234 in turn, 0x34
    // selects that glyph and another byte is an error.
    if (const auto cid = psFontIsCID(type_) ? psFonts::Of(ps_).cshow_cid : std::nullopt) {
      if ((*cid & 255) != character.code) psThrow(psErrorCode::RangeCheck);
      character.selector.code = *cid;
    }
    return character;
  }
  for (int depth = 0; psFontTypeCode(*character.font) == psFontType::Composite; ++depth) {
    // Five levels of composite fonts are followed; the limit also ends a font that contains
    // itself.
    if (depth == deepest) psThrow(psErrorCode::InvalidFont);
    Descend(character, depth > 0);
  }
  return character;
}

// The vector begins with the length of a code less one, and has the size of each range then.
// Answers in which of them the next code lies; it counts from there.
std::uint32_t psShowString::TakeRangedCode(ByteView vector, psCharacter& character) {
  if (vector.empty()) psThrow(psErrorCode::InvalidFont);
  const std::size_t length = vector[0] + std::size_t{1};
  // Four bytes are what fits into the 32 bits of a code.
  if (length > 4) psThrow(psErrorCode::InvalidFont);
  for (std::size_t i = 0; i < length; ++i)
    character.code = character.code << 8 | TakeByte();
  std::uint32_t range = 0;
  std::uint32_t code = character.code;
  // With the bytes 0, 100 and 50, codes have one byte: 120 lies past the first range, so it is
  // code 20 of range 1. A code past the last range gets the number after it: 200 gives range 2 and
  // code 50.
  for (vector = vector.subspan(1); vector.size() >= length; vector = vector.subspan(length)) {
    std::uint32_t size = 0;
    for (const std::uint8_t byte : vector.first(length))
      size = size << 8 | byte;
    if (code < size) break;
    code -= size;
    ++range;
  }
  character.selector = {code};
  return range;
}

// Below the first font, the code that the font above has found is the first byte.
void psShowString::Descend(psCharacter& character, bool has_first_byte) {
  const psDict& font = *character.font;
  const int type = MapTypeOf(font);
  std::uint32_t number = 0;
  if (type == EightAndEight || type == OneAndSeven || type == NineAndSeven) {
    // In a nested font this byte was already read as the code of the font above, so it isn't taken
    // from the string again.
    std::uint32_t bits = has_first_byte ? character.selector.code & 255 : TakeByte();
    if (type != OneAndSeven) bits = bits << 8 | TakeByte();
    // The upper bits give the font, the lower ones the code. Bytes 0x01 and 0x85 under
    // NineAndSeven are 389, which is font 3 and code 5; the single byte 0x85 under OneAndSeven is
    // font 1 and code 5.
    const int code_bits = type == EightAndEight ? 8 : 7;
    number = bits >> code_bits;
    character.selector = {bits & ((1u << code_bits) - 1)};
    character.code = bits;
  } else if (HasMarks(type) && !has_first_byte) {
    number = marked_font_;
    character.code = TakeByte();
    character.selector = {character.code};
  } else if (type == ByRanges && !has_first_byte) {
    number = TakeRangedCode(font.Get("SubsVector").AsBytes(), character);
  } else if (type == ByCMap && !has_first_byte) {
    const psDict* const cmap = font.FindDict("CMap");
    const psCodeMap* const map = cmap ? psCodeMap::Of(*cmap) : nullptr;
    if (!map) psThrow(psErrorCode::InvalidFont);
    ps_.CheckTime();  // a job may make a map with very many ranges
    const qvCMap::Code code = map->Next(rest_);
    // The length is held to what is left, so a code cut off by the end of the string uses up the
    // rest.
    rest_.remove_prefix(std::min<std::size_t>(static_cast<std::size_t>(code.length), rest_.size()));
    const psCodeMap::Target target = map->Map(code);
    number = static_cast<std::uint32_t>(target.font);
    character.selector = {target.value, target.name};
    character.code = code.value;
  } else {
    psThrow(psErrorCode::InvalidFont, "Composite fonts with this FMapType are not supported.");
  }
  const auto element = [&](std::string_view key, std::int64_t index) {
    return font.Get(key).Interval(index, 1).AsArray()[0];
  };
  // The number goes through "Encoding" first: if entry 3 there is 1, number 3 means the second
  // font of "FDepVector". Several numbers may thus share a font.
  character.font = &element("FDepVector", element("Encoding", number).AsInteger()).AsDict();
  // `font` is still the font just left. Its matrix comes before those gathered above it, as the
  // way leads from the glyph outwards.
  character.to_user = psFontGetMatrix(font).Then(character.to_user);
}
