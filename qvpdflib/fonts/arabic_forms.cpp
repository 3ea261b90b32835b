/*
 * Replaces Arabic letters by the forms that show how they join, and turns such forms back into
 * letters. One table serves both ways: a row maps a run of letters to a run of forms, so either is
 * computed from the other by its distance from the start. Joining walks once through the text in
 * reading order and remembers whether the letter before reaches over to the current one. Lam with
 * an alef is handled apart, because two letters become one sign there.
 */
#include "fonts/arabic_forms.h"

#include <algorithm>

namespace {

// The forms of a letter follow each other: alone, last, first, in the middle. Letters with two
// never join the next one.
struct Letters {
  char16_t first;
  char16_t last;
  char16_t forms;
  int count;
};
// The third letter of the run from 0x062A, 0x062C, has its forms from 0xFE95 + 2 * 4 = 0xFE9D on.
// Runs must not overlap, neither in letters nor in forms, because the searches take the first row
// that fits.
constexpr Letters arabic[] = {{0x0622, 0x0625, 0xFE81, 2},
                              {0x0626, 0x0626, 0xFE89, 4},
                              {0x0627, 0x0627, 0xFE8D, 2},
                              {0x0628, 0x0628, 0xFE8F, 4},
                              {0x0629, 0x0629, 0xFE93, 2},
                              {0x062A, 0x062E, 0xFE95, 4},
                              {0x062F, 0x0632, 0xFEA9, 2},
                              {0x0633, 0x063A, 0xFEB1, 4},
                              {0x0641, 0x0647, 0xFED1, 4},
                              {0x0648, 0x0649, 0xFEED, 2},
                              {0x064A, 0x064A, 0xFEF1, 4},
                              {0x067E, 0x067E, 0xFB56, 4},
                              {0x0686, 0x0686, 0xFB7A, 4},
                              {0x0698, 0x0698, 0xFB8A, 2},
                              {0x06A9, 0x06A9, 0xFB8E, 4},
                              {0x06AF, 0x06AF, 0xFB92, 4},
                              {0x06CC, 0x06CC, 0xFBFC, 4},
                              // Urdu
                              {0x0679, 0x0679, 0xFB66, 4},
                              {0x0688, 0x0688, 0xFB88, 2},
                              {0x0691, 0x0691, 0xFB8C, 2},
                              {0x06BA, 0x06BA, 0xFB9E, 2},
                              {0x06BE, 0x06BE, 0xFBAA, 4},
                              {0x06C0, 0x06C0, 0xFBA4, 2},
                              {0x06C1, 0x06C1, 0xFBA6, 4},
                              {0x06D2, 0x06D3, 0xFBAE, 2},
                              // Sindhi, Pashto, Kurdish and Uighur
                              {0x067A, 0x067A, 0xFB5E, 4},
                              {0x067B, 0x067B, 0xFB52, 4},
                              {0x067F, 0x067F, 0xFB62, 4},
                              {0x0680, 0x0680, 0xFB5A, 4},
                              {0x0683, 0x0683, 0xFB76, 4},
                              {0x0684, 0x0684, 0xFB72, 4},
                              {0x0687, 0x0687, 0xFB7E, 4},
                              {0x068C, 0x068C, 0xFB84, 2},
                              {0x068D, 0x068D, 0xFB82, 2},
                              {0x068E, 0x068E, 0xFB86, 2},
                              {0x06A4, 0x06A4, 0xFB6A, 4},
                              {0x06A6, 0x06A6, 0xFB6E, 4},
                              {0x06AD, 0x06AD, 0xFBD3, 4},
                              {0x06B1, 0x06B1, 0xFB9A, 4},
                              {0x06B3, 0x06B3, 0xFB96, 4},
                              {0x06BB, 0x06BB, 0xFBA0, 4},
                              {0x06C6, 0x06C6, 0xFBD9, 2},
                              {0x06C7, 0x06C7, 0xFBD7, 2},
                              {0x06C8, 0x06C8, 0xFBDB, 2},
                              {0x06CB, 0x06CB, 0xFBDE, 2},
                              {0x06D0, 0x06D0, 0xFBE4, 4}};
constexpr char16_t lam = 0x0644;
// The order is that of the ligatures from 0xFEF5 on, two forms for each, so the index here gives
// the form.
constexpr std::u16string_view alefs = u"\u0622\u0623\u0625\u0627";  // each makes one sign with lam
constexpr char16_t lam_alef_forms = 0xFEF5;
constexpr char16_t joining_stroke = 0x0640;

const Letters* FindLetter(char16_t character) {
  const auto found = std::ranges::find_if(arabic, [&](const Letters& some) {
    return character >= some.first && character <= some.last;
  });
  return found == std::end(arabic) ? nullptr : found;
}

}  // namespace

bool qvIsVowelSign(char16_t c) {
  return (c >= 0x0591 && c <= 0x05C7) || (c >= 0x064B && c <= 0x065F) || c == 0x0670;
}

std::u16string qvJoinArabic(std::u16string_view text, char16_t filler) {
  std::u16string joined;
  bool is_joined = false;  // to the letter before
  for (std::size_t i = 0; i < text.size(); ++i) {
    const Letters* const letter = FindLetter(text[i]);
    if (!letter) {
      joined += text[i];
      // A vowel sign leaves the state alone, so the letters on both sides of it still join. Other
      // characters break the join, except the stroke, which joins on both sides.
      if (!qvIsVowelSign(text[i])) is_joined = text[i] == joining_stroke;
      continue;
    }
    const auto next = std::find_if_not(text.begin() + i + 1, text.end(), qvIsVowelSign);
    // Only an alef directly behind the lam makes the ligature; a vowel sign between them prevents
    // it.
    const std::size_t alef =
        text[i] == lam && i + 1 < text.size() ? alefs.find(text[i + 1]) : alefs.npos;
    const bool joins_next = alef == alefs.npos && letter->count == 4 && next != text.end() &&
                            (FindLetter(*next) || *next == joining_stroke);
    const std::size_t forms = alef == alefs.npos
                                  ? letter->forms + (text[i] - letter->first) * letter->count
                                  : lam_alef_forms + 2 * alef;
    // The sum picks the form: 0 alone, 1 last, 2 first, 3 in the middle. For 0x0628 0x0627 the
    // first letter gives 0xFE8F + 2 = 0xFE91, and the second, which is joined but has two forms,
    // gives 0xFE8D + 1 = 0xFE8E.
    joined += static_cast<char16_t>(forms + is_joined + 2 * joins_next);
    is_joined = joins_next;
    // This keeps the result as long as the text, so that places in one can be used in the other.
    if (alef != alefs.npos && filler) joined += filler;
    // The alef is part of the ligature already and must not be written again.
    i += alef != alefs.npos;
  }
  return joined;
}

std::u16string qvJoinSeenArabic(std::u16string_view line, char16_t filler) {
  // Joining needs reading order, which is the line from its right end.
  std::u16string joined = qvJoinArabic(std::u16string(line.rbegin(), line.rend()), filler);
  std::ranges::reverse(joined);
  for (std::size_t at = 0; at + 1 < joined.size(); ++at) {
    // Turning the line round put the filler before its ligature; here it goes behind it again. The
    // extra step passes over the moved filler, which would otherwise be swapped onwards to the end
    // of the line.
    if (joined[at] == filler) std::swap(joined[at], joined[at + 1]), ++at;
  }
  return joined;
}

bool qvHasLettersToJoin(std::u16string_view text) {
  return std::ranges::any_of(text, FindLetter);
}

std::u16string qvSpellArabic(std::u16string_view joined) {
  std::u16string text;
  for (const char16_t form : joined) {
    // The reverse of the table's sum: 0xFE9D is 8 behind 0xFE95, and 8 / 4 = 2 leads to 0x062C.
    // Whichever of the four forms it was is dropped by the division.
    const auto letters = std::ranges::find_if(arabic, [&](const Letters& some) {
      return form >= some.forms && form < some.forms + (some.last - some.first + 1) * some.count;
    });
    if (form >= lam_alef_forms && form < lam_alef_forms + 2 * alefs.size())
      (text += lam) += alefs[(form - lam_alef_forms) / 2];
    else if (letters != std::end(arabic))
      text += static_cast<char16_t>(letters->first + (form - letters->forms) / letters->count);
    else
      text += form;
  }
  return text;
}
