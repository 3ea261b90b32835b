/*
 * Encrypts and decrypts with AES or RC4, either whole buffers in place or data that arrives in
 * pieces. The padded AES form is the same both ways: a random vector of 16 bytes, then chained
 * blocks, the last one filled up with padding. The piecewise classes keep the chaining block, and
 * the bytes they cannot process yet, from call to call, so Finish has to follow the last piece.
 */
#include "core/ciphers/cipher.h"

#include <algorithm>

namespace {

constexpr std::size_t block_size = qvAESContext::block_size;

// Each of the last bytes says how many there are. Data that ends otherwise was not padded.
void RemovePadding(Bytes& plain) {
  // A count above 16, or above the size of the data, leaves everything in place, and a count of
  // zero removes nothing. From 16 bytes that end in 5, 11 remain.
  const std::size_t count = plain.empty() ? 0 : plain.back();
  if (count <= block_size && count <= plain.size()) plain.resize(plain.size() - count);
}

void AddPadding(Bytes& plain) {
  // Ranges from 1 to 16: 20 bytes get 12 more, and 32 bytes get a full 16, so that the last byte
  // is a count even when the data already filled its blocks.
  const std::size_t count = block_size - plain.size() % block_size;
  plain.insert(plain.end(), count, static_cast<std::uint8_t>(count));
}

std::span<std::uint8_t> WholeBlocks(Bytes& data) {
  return std::span(data).first(data.size() / block_size * block_size);
}

}  // namespace

qvAESContext::Block qvCryptRandomIV() {
  qvAESContext::Block vector;
  qvRandomBytes(vector);
  return vector;
}

// ---- Whole pieces --------------------------------------------------------------

qvCipherContext qvCipherContext::AES(ByteView key) {
  qvAESContext context;
  if (!context.SetKey(key)) throw qvResultException(E_INVALIDARG);
  return qvCipherContext(context);
}

qvCipherContext qvCipherContext::RC4(ByteView key) {
  return qvCipherContext(qvRC4Context(key));
}

void qvCipherContext::Encrypt(Bytes& data, CipherMode mode) {
  // RC4 ignores the mode and moves its own state on, so a second call on the same context
  // continues the key stream.
  if (qvRC4Context* rc4 = GetRC4()) return rc4->Crypt(data);
  const qvAESContext& aes = *GetAES();
  if (mode == CipherMode::SingleBlocks) {
    for (std::size_t at = 0; at + block_size <= data.size(); at += block_size) {
      aes.EncryptBlock(&data[at]);
    }
    return;
  }
  qvAESContext::Block chain{};
  if (mode == CipherMode::Padded) {
    AddPadding(data);
    chain = qvCryptRandomIV();
    // EncryptChain leaves the last encrypted block in chain, so the vector has to be copied first
    // to be put in front afterwards.
    const qvAESContext::Block vector = chain;
    aes.EncryptChain(data, chain);
    data.insert(data.begin(), vector.begin(), vector.end());
  } else {
    aes.EncryptChain(WholeBlocks(data), chain);
  }
}

bool qvCipherContext::Decrypt(Bytes& data, CipherMode mode) {
  if (data.empty()) return true;
  if (qvRC4Context* rc4 = GetRC4()) {
    rc4->Crypt(data);
    return true;
  }
  const qvAESContext& aes = *GetAES();
  if (mode == CipherMode::SingleBlocks) {
    for (std::size_t at = 0; at + block_size <= data.size(); at += block_size) {
      aes.DecryptBlock(&data[at]);
    }
    return true;
  }
  qvAESContext::Block chain{};
  if (mode == CipherMode::ZeroVector) {
    aes.DecryptChain(WholeBlocks(data), chain);
    return true;
  }
  if (data.size() == block_size) {  // the vector of a text without any characters
    data.clear();
    return true;
  }
  if (data.size() < 2 * block_size) return false;
  // A tail that fills no block is dropped: 50 bytes become 48, of which 16 are the vector and 32
  // get decrypted.
  data.resize(WholeBlocks(data).size());
  std::copy_n(data.begin(), block_size, chain.begin());
  aes.DecryptChain(std::span(data).subspan(block_size), chain);
  data.erase(data.begin(), data.begin() + block_size);
  RemovePadding(data);
  return true;
}

// ---- In pieces -----------------------------------------------------------------

bool EncryptionEncoder::Encode(ByteView data, ByteSink& next) {
  Bytes encrypted;
  if (qvRC4Context* rc4 = cipher_.GetRC4()) {
    encrypted.assign(data.begin(), data.end());
    rc4->Crypt(encrypted);
    return next.Write(encrypted);
  }
  // The vector goes out once for each stream, ahead of the first block, and counts as begun only
  // when it was written.
  if (!begun_) {
    chain_ = qvCryptRandomIV();
    if (!next.Write(chain_)) return false;
    begun_ = true;
  }
  encrypted.reserve(held_.size() + data.size());
  encrypted.assign(held_.begin(), held_.end());
  encrypted.insert(encrypted.end(), data.begin(), data.end());
  const auto blocks = WholeBlocks(encrypted);
  // The plain rest waits for the next call: 10 held bytes and 30 new ones send 32 on and keep 8.
  held_.assign(encrypted.begin() + static_cast<std::ptrdiff_t>(blocks.size()), encrypted.end());
  cipher_.GetAES()->EncryptChain(blocks, chain_);
  return blocks.empty() || next.Write(blocks);
}

bool EncryptionEncoder::Finish(ByteSink& next) {
  bool good = true;
  if (cipher_.GetAES()) {
    // Padding turns held_ into exactly one block, which Encode then takes without new data. An
    // empty stream therefore still gets its vector and one block.
    AddPadding(held_);
    good = Encode({}, next);
    held_.clear();
  }
  // RC4 changes its state with every byte, so the next stream has to start from the untouched
  // copy.
  cipher_ = key_;
  begun_ = false;
  return good;
}

std::size_t DecryptionDecoder::Decode(ByteView data, Bytes& out, std::size_t) {
  if (qvRC4Context* rc4 = cipher_.GetRC4()) {
    const std::size_t old = out.size();
    out.insert(out.end(), data.begin(), data.end());
    rc4->Crypt(std::span(out).subspan(old));
    return data.size();
  }
  held_.insert(held_.end(), data.begin(), data.end());
  if (!begun_) {
    if (held_.size() < block_size) return data.size();
    std::copy_n(held_.begin(), block_size, chain_.begin());
    held_.erase(held_.begin(), held_.begin() + block_size);
    begun_ = true;
  }
  // The last block waits: it may be the one with the padding.
  if (held_.size() <= block_size) return data.size();
  // One byte at least stays back: 32 held bytes release 16, and 33 release 32.
  const std::size_t ready = (held_.size() - 1) / block_size * block_size;
  const auto end = held_.begin() + static_cast<std::ptrdiff_t>(ready);
  const std::size_t old = out.size();
  out.insert(out.end(), held_.begin(), end);
  held_.erase(held_.begin(), end);
  // out may hold earlier bytes, which must not be decrypted again.
  cipher_.GetAES()->DecryptChain(std::span(out).subspan(old), chain_);
  return data.size();
}

void DecryptionDecoder::Finish(Bytes& out) {
  ended_ = true;
  if (!cipher_.GetAES() || !begun_ || held_.size() < block_size) return;
  held_.resize(block_size);
  cipher_.GetAES()->DecryptChain(held_, chain_);
  RemovePadding(held_);
  out.insert(out.end(), held_.begin(), held_.end());
}
