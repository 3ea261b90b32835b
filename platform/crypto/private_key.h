// For the files of this folder.
#pragma once

#include "platform/crypto/openssl_library.h"

struct qvPrivateKey {
  std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> key;
};
