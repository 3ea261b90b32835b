/*
 * Sets up the RC4 state from a key and mixes its key stream into data in place.
 */
#include "core/ciphers/rc4.h"

#include <numeric>
#include <utility>

qvRC4Context::qvRC4Context(ByteView key) {
  // An empty key would make the remainder below divide by zero.
  if (key.empty()) throw qvResultException(E_INVALIDARG);
  std::iota(state_.begin(), state_.end(), std::uint8_t{0});
  std::uint8_t j = 0;
  for (std::size_t i = 0; i < state_.size(); ++i) {
    j = static_cast<std::uint8_t>(j + state_[i] + key[i % key.size()]);
    std::swap(state_[i], state_[j]);
  }
}

void qvRC4Context::Crypt(std::span<std::uint8_t> data) {
  std::uint8_t i = i_;
  std::uint8_t j = j_;
  for (std::uint8_t& byte : data) {
    const std::uint8_t a = state_[++i];
    j = static_cast<std::uint8_t>(j + a);
    const std::uint8_t b = state_[j];
    state_[i] = b;
    state_[j] = a;
    byte ^= state_[static_cast<std::uint8_t>(a + b)];
  }
  // Kept so that the next call continues the key stream where this one stopped.
  i_ = i;
  j_ = j;
}
