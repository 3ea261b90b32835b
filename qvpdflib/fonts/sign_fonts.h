// Fonts that have signs at the codes of letters. Other machines may lack them, so their codes
// become ordinary characters.
#pragma once

#include <string>
#include <string_view>

// Each of the other dingbats is written as a bullet.
enum class qvSigns { None, Symbol, Dingbats, OtherDingbats, ZapfDingbats };

qvSigns qvSignsOfFace(std::u16string_view name);
// The same for a face that a text names but didn't bring along: there, the older dingbats are signs
// at the codes of letters as well.
qvSigns qvSignsOfNamedFace(std::u16string_view name);
// A font of a document, by its PostScript name. Another face would show letters in place of its
// signs.
bool qvIsFontOfSigns(std::u16string_view name);
// Bullets keep the private codes of the face that their writer chose, whichever drew them.
qvSigns qvSignsOfBullet(char16_t character);
// Lists and forms use a few dingbats; the others become a bullet.
std::u16string qvTextOfSign(qvSigns signs, unsigned char code);
// Writers give a sign the private character that ends with its code.
inline bool qvIsPrivateSign(char16_t character) {
  return character >> 8 == 0xF0;
}
