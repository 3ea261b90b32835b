/*
 * Checks digests, RC4 and AES against known answers, and then the layers above them against each
 * other: whole buffers through qvCipherContext, pieces through EncryptionEncoder and
 * DecryptionDecoder. Expected values stand here as hex text, so Hex turns results into the same
 * form, while FromHex supplies keys and blocks. Counted supplies longer plain text where just the
 * way there and back matters. The block tests run with the hardware flag off and on and demand
 * equal results.
 */
#include "core/ciphers/cipher.h"

#include <gtest/gtest.h>

#include "core/ciphers/md5.h"
#include "core/ciphers/sha256.h"
#include "core/filters/filters.h"
#include "tests/core/test_data.h"

namespace {

template <class Digest>
std::string Hex(const Digest& digest) {
  std::string text;
  for (const std::uint8_t byte : digest) {
    // High half first and in lower case, so 0xAF becomes af; the expected strings must be written
    // the same way.
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

// Adding i / 256 keeps the pattern from repeating after 256 bytes: index 0 gives 0, index 256
// gives 1793, which is 1 as a byte. A block that is skipped or swapped therefore shows up.
Bytes Counted(std::size_t size) {
  Bytes data(size);
  for (std::size_t i = 0; i < size; ++i)
    data[i] = static_cast<std::uint8_t>(i * 7 + i / 256);
  return data;
}

struct Collector : ByteSink {
  bool Write(ByteView data) override {
    bytes.insert(bytes.end(), data.begin(), data.end());
    return true;
  }
  Bytes bytes;
};

}  // namespace

TEST(Digests, MatchTheirStandards) {
  // Case only holds views, so this text needs a variable that outlives the loop.
  const std::string million(1000000, 'a');
  struct Case {
    std::string_view message, md5, sha256;
  };
  for (const Case& c : {
           Case{"", "d41d8cd98f00b204e9800998ecf8427e",
                "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
           Case{"abc", "900150983cd24fb0d6963f7d28e17f72",
                "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
           Case{"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq",
                "8215ef0796a20bcaaae116d3876c664a",
                "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1"},
           Case{million, "7707d6ae4e027c70eea2a935c2296f21",
                "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
       }) {
    EXPECT_EQ(Hex(qvMD5(View(c.message))), c.md5);
    EXPECT_EQ(Hex(qvSHA256(View(c.message))), c.sha256);
    // In pieces, with a context that had another message before.
    qvMD5Context md5;
    qvSHA256Context sha256;
    // Final has to leave each context ready for a new message; anything left over from this one
    // would spoil the digests below.
    md5.Update(View("other"));
    md5.Final();
    sha256.Update(View("other"));
    sha256.Final();
    // Pieces of 37 bytes don't line up with the 64-byte blocks of both digests: the second one
    // covers bytes 37 to 73 and crosses the first border. The empty message gets no Update at all.
    for (std::size_t at = 0; at < c.message.size(); at += 37) {
      md5.Update(View(c.message.substr(at, 37)));
      sha256.Update(View(c.message.substr(at, 37)));
    }
    EXPECT_EQ(Hex(md5.Final()), c.md5);
    EXPECT_EQ(Hex(sha256.Final()), c.sha256);
  }
}

TEST(RC4, MatchesItsVectorsAndRunsOn) {
  struct Case {
    std::string_view key, first, at_4080;
  };
  for (const Case& c : {
           Case{"0102030405", "b2396305f03dc027ccc3524a0a1118a8",
                "068326a2118416d21f9d04b2cd1ca050"},
           Case{"0102030405060708090a0b0c0d0e0f10", "9ac7cc9a609d1ef7b2932899cde41b97",
                "ff38265c1642c1abe8d3c2fe5e572bf8"},
       }) {
    qvRC4Context cipher(FromHex(c.key));
    // Encrypting zeros yields the bare key stream. Its 4112 bytes reach just to the end of the 16
    // bytes compared at 4080.
    Bytes stream(4112, 0);
    cipher.Crypt(std::span(stream).first(1000));
    // The second call must go on where the first stopped, as the bytes at 4080 lie 3080 bytes into
    // this part.
    cipher.Crypt(std::span(stream).subspan(1000));
    EXPECT_EQ(Hex(ByteView(stream).first(16)), c.first);
    EXPECT_EQ(Hex(ByteView(stream).subspan(4080, 16)), c.at_4080);
  }
  EXPECT_THROW(qvRC4Context({}), qvResultException);
}

TEST(AES, MatchesItsStandardWithAndWithoutHardware) {
  const Bytes plain = FromHex("00112233445566778899aabbccddeeff");
  struct Case {
    std::string_view key, encrypted;
  };
  for (const Case& c : {
           Case{"000102030405060708090a0b0c0d0e0f", "69c4e0d86a7b0430d8cdb78070b4c55a"},
           Case{"000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f",
                "8ea2b7ca516745bfeafc49904b496089"},
       }) {
    for (const bool hardware : {false, true}) {
      qvAESContext aes;
      ASSERT_TRUE(aes.SetKey(FromHex(c.key), hardware));
      Bytes block = plain;
      aes.EncryptBlock(block.data());
      EXPECT_EQ(Hex(block), c.encrypted);
      aes.DecryptBlock(block.data());
      EXPECT_EQ(block, plain);
    }
  }
  // Keys of 24 bytes aren't supported: SetKey reports that by its result, the factory by an
  // exception.
  EXPECT_FALSE(qvAESContext().SetKey(Bytes(24)));
  EXPECT_THROW(qvCipherContext::AES(Bytes(24)), qvResultException);
}

TEST(AES, ChainsBlocks) {
  // SP 800-38A, F.2.1, behind one more block of our own.
  const Bytes key = FromHex("2b7e151628aed2a6abf7158809cf4f3c");
  const Bytes vector = FromHex("000102030405060708090a0b0c0d0e0f");
  const Bytes plain = FromHex(
      "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51"
      "30c81c46a35ce411e5fbc1191a0a52eff69f2445df4f9b17ad2b417be66c3710");
  const std::string_view encrypted =
      "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2"
      "73bed6b8e3c1743b7116e69e222295163ff1caa1681fac09120eca307586e1a7";
  // 37 blocks, an odd number, so code that takes several blocks at once would also be left with a
  // rest.
  const Bytes long_text = Counted(16 * 37);
  Bytes long_encrypted;
  for (const bool hardware : {false, true}) {
    qvAESContext aes;
    aes.SetKey(key, hardware);
    Bytes data = plain;
    qvAESContext::Block chain;
    std::ranges::copy(vector, chain.begin());
    aes.EncryptChain(data, chain);
    EXPECT_EQ(Hex(data), encrypted);

    data = long_text;
    // Decryption has to start from the vector that encryption started from, or its first block
    // comes out wrong. Hence the zeros are set afresh before both calls.
    chain = {};
    aes.EncryptChain(data, chain);
    // The pass without the flag sets the mark, and the pass with it is compared against that.
    if (long_encrypted.empty()) long_encrypted = data;
    EXPECT_EQ(data, long_encrypted);
    chain = {};
    aes.DecryptChain(data, chain);
    EXPECT_EQ(data, long_text);
  }
}

TEST(Ciphers, EncryptWholePieces) {
  const Bytes key = FromHex("000102030405060708090a0b0c0d0e0f");
  auto aes = qvCipherContext::AES(key);
  // The result is a 16-byte vector plus the text padded to whole blocks, with at least one byte of
  // padding. So 15 bytes make 16 + 16 = 32, while 16 bytes need an extra block and make 16 + 32 =
  // 48.
  for (const auto& [size, encrypted] : {std::pair{0, 32}, {15, 32}, {16, 48}, {17, 48}}) {
    const Bytes plain = Counted(static_cast<std::size_t>(size));
    Bytes data = plain;
    aes.Encrypt(data);
    EXPECT_EQ(data.size(), static_cast<std::size_t>(encrypted));
    Bytes again = plain;
    aes.Encrypt(again);
    EXPECT_NE(data, again);  // never the same vector
    EXPECT_TRUE(aes.Decrypt(data));
    EXPECT_EQ(data, plain);
  }
  // 31 bytes aren't whole blocks: Decrypt refuses them and must leave the data as it was. 16 bytes
  // pass as a vector with nothing behind it.
  Bytes unencrypted = Counted(31);
  EXPECT_FALSE(aes.Decrypt(unencrypted));
  EXPECT_EQ(unencrypted, Counted(31));
  Bytes only_vector = Counted(16);
  EXPECT_TRUE(aes.Decrypt(only_vector));
  EXPECT_TRUE(only_vector.empty());
  // These modes add neither vector nor padding, so the length stays. Of 36 bytes two blocks are
  // encrypted, and the last four, from index 32, stay plain.
  for (const CipherMode mode : {CipherMode::ZeroVector, CipherMode::SingleBlocks}) {
    Bytes data = Counted(36);
    aes.Encrypt(data, mode);
    EXPECT_EQ(data.size(), 36u);
    EXPECT_NE(data[16], Counted(36)[16]);
    EXPECT_EQ(data[32], Counted(36)[32]);  // no whole block
    EXPECT_TRUE(aes.Decrypt(data, mode));
    EXPECT_EQ(data, Counted(36));
  }

  // Data that somebody didn't pad comes back whole.
  Bytes unpadded = Counted(64);
  // Zero-vector output with 16 zeros in front has the layout that the default mode reads. The last
  // plain byte is 63 * 7 = 441, or 185 as a byte, which can't be a padding length for 16-byte
  // blocks, so nothing may be cut off.
  aes.Encrypt(unpadded, CipherMode::ZeroVector);
  unpadded.insert(unpadded.begin(), 16, 0);
  EXPECT_TRUE(aes.Decrypt(unpadded));
  EXPECT_EQ(unpadded, Counted(64));
}

TEST(Ciphers, EncryptInPieces) {
  const Bytes key = FromHex("000102030405060708090a0b0c0d0e0f");
  for (const auto& cipher : {qvCipherContext::AES(key), qvCipherContext::RC4(key)}) {
    EncryptionEncoder encoder(cipher);
    DecryptionDecoder decoder(cipher);
    // One encoder serves all sizes, so Finish must leave it ready for the next text; the decoder
    // is told by Restart. Size 0 reaches Finish without an Encode.
    for (const std::size_t size : {0, 5, 16, 25, 1000, 1024}) {
      const Bytes plain = Counted(size);
      Collector encrypted;
      // Pieces of 20 bytes here and 7 below both cut across the 16-byte blocks, so the rest must
      // be kept between calls.
      for (std::size_t at = 0; at < size; at += 20) {
        encoder.Encode(ByteView(plain).subspan(at, std::min<std::size_t>(20, size - at)),
                       encrypted);
      }
      encoder.Finish(encrypted);
      Bytes whole = encrypted.bytes;
      // Decrypt works on a copy because cipher is const here.
      EXPECT_TRUE(qvCipherContext(cipher).Decrypt(whole));
      EXPECT_EQ(whole, plain);

      Bytes decrypted;
      decoder.Restart();
      for (std::size_t at = 0; at < encrypted.bytes.size(); at += 7) {
        const std::size_t part = std::min<std::size_t>(7, encrypted.bytes.size() - at);
        decoder.Decode(ByteView(encrypted.bytes).subspan(at, part), decrypted, 1000);
      }
      decoder.Finish(decrypted);
      EXPECT_EQ(decrypted, plain);
    }
  }
}
