/*
 * Turns the first six bytes of an MD5 digest into letters: 27 gives 27 % 26 = 1, B.
 */
#include "fonts/subset_tag.h"

#include "core/ciphers/md5.h"

std::string qvMakeSubsetTag(std::string_view bytes) {
  constexpr std::size_t letters = 6;
  const qvMD5Context::Digest digest =
      qvMD5({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
  std::string tag;
  for (std::size_t i = 0; i < letters; ++i)
    tag += static_cast<char>('A' + digest[i] % 26);
  return tag + '+';
}
