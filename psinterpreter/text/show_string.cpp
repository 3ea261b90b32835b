#include "psinterpreter/text/show_string.h"

#include "psinterpreter/fonts/code_map.h"

psShowString::psShowString(psInterpreter& ps, psDict& font, std::string_view bytes)
    : ps_(ps), font_(font), type_(psFontTypeCode(font)), rest_(bytes) {}

std::uint32_t psShowString::TakeByte() {
  if (rest_.empty()) psThrow(psErrorCode::RangeCheck);
  return static_cast<std::uint8_t>(std::exchange(rest_, rest_.substr(1))[0]);
}

std::optional<psCharacter> psShowString::Next() {
  constexpr int deepest = 5;
  if (rest_.empty()) return std::nullopt;
  psCharacter character{.font = &font_};
  if (type_ != psFontType::Composite) {
    character.code = character.selector.code = TakeByte();
    if (const auto cid = psFontIsCID(type_) ? psFonts::Of(ps_).cshow_cid : std::nullopt) {
      if ((*cid & 255) != character.code) psThrow(psErrorCode::RangeCheck);
      character.selector.code = *cid;
    }
    return character;
  }
  for (int depth = 0; psFontTypeCode(*character.font) == psFontType::Composite; ++depth) {
    if (depth == deepest) psThrow(psErrorCode::InvalidFont);
    Descend(character, depth > 0);
  }
  return character;
}

// Below the first font, the code that the font above has found is the first byte.
void psShowString::Descend(psCharacter& character, bool has_first_byte) {
  enum MapType { EightAndEight = 2, OneAndSeven = 4, NineAndSeven = 5, ByCMap = 9 };
  const psDict& font = *character.font;
  const int type = font.GetInteger("FMapType", 0);
  std::uint32_t number = 0;
  if (type == EightAndEight || type == OneAndSeven || type == NineAndSeven) {
    std::uint32_t bits = has_first_byte ? character.selector.code & 255 : TakeByte();
    if (type != OneAndSeven) bits = bits << 8 | TakeByte();
    const int code_bits = type == EightAndEight ? 8 : 7;
    number = bits >> code_bits;
    character.selector = {bits & ((1u << code_bits) - 1)};
    character.code = bits;
  } else if (type == ByCMap && !has_first_byte) {
    const psDict* const cmap = font.FindDict("CMap");
    const psCodeMap* const map = cmap ? psCodeMap::Of(*cmap) : nullptr;
    if (!map) psThrow(psErrorCode::InvalidFont);
    const qvCMap::Code code = map->Next(rest_);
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
  character.font = &element("FDepVector", element("Encoding", number).AsInteger()).AsDict();
  character.to_user = psFontGetMatrix(font).Then(character.to_user);
}
