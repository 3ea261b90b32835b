// What the engine calls of OpenSSL, which is opened on first use. For the files of this folder.
#pragma once

#include <openssl/cms.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>

#include <memory>

#include "platform/crypto/der.h"
#include "platform/system/shared_library.h"

// A function of OpenSSL that this folder calls must be listed below. Many familiar names are
// macros and can't be, so callers use what lies beneath them, such as CRYPTO_free, BIO_ctrl and
// OPENSSL_sk_num.
class OpenSSL {
 public:
  // Null when it isn't installed.
  static const OpenSSL* Find() {
    // Made once, by the first call, even when several threads come together. If the library is
    // missing then, it isn't opened again later.
    static const OpenSSL library;
    return library.library_.IsComplete() ? &library : nullptr;
  }

  // Frees the object with that function.
  template <class T, class Result>
  static auto Hold(T* object, Result (*free)(T*)) {
    // The free function isn't called for null, so results can be wrapped before they are tested.
    // Its result type is left open because some, like BIO_free, return a number.
    return std::unique_ptr<T, Result (*)(T*)>(object, free);
  }
  auto Reading(DerView bytes) const {
    // The BIO reads the caller's bytes in place, so they must outlive it, and their size must fit
    // an int. Each call starts again at the first byte.
    return Hold(BIO_new_mem_buf(bytes.data(), static_cast<int>(bytes.size())), BIO_free);
  }

 private:
  // Stands before the functions because members are initialized in the order of their declaration.
  qvSharedLibrary library_{FOLVANE_LIB_CRYPTO};

 public:
  FOLVANE_FUNCTION(BIO_new);
  FOLVANE_FUNCTION(BIO_s_mem);
  FOLVANE_FUNCTION(BIO_new_mem_buf);
  FOLVANE_FUNCTION(BIO_free);
  FOLVANE_FUNCTION(BIO_ctrl);
  FOLVANE_FUNCTION(CRYPTO_free);
  FOLVANE_FUNCTION(ERR_clear_error);
  FOLVANE_FUNCTION(OPENSSL_sk_num);
  FOLVANE_FUNCTION(OPENSSL_sk_value);
  FOLVANE_FUNCTION(ASN1_STRING_to_UTF8);
  FOLVANE_FUNCTION(ASN1_STRING_get0_data);
  FOLVANE_FUNCTION(ASN1_STRING_length);
  FOLVANE_FUNCTION(EVP_MD_fetch);
  FOLVANE_FUNCTION(EVP_MD_free);
  FOLVANE_FUNCTION(EVP_MD_CTX_new);
  FOLVANE_FUNCTION(EVP_MD_CTX_free);
  FOLVANE_FUNCTION(EVP_DigestInit_ex);
  FOLVANE_FUNCTION(EVP_DigestUpdate);
  FOLVANE_FUNCTION(EVP_DigestFinal_ex);
  FOLVANE_FUNCTION(EVP_PKEY_free);
  FOLVANE_FUNCTION(EVP_PKEY_is_a);
  FOLVANE_FUNCTION(EVP_PKEY_CTX_new);
  FOLVANE_FUNCTION(EVP_PKEY_CTX_free);
  FOLVANE_FUNCTION(EVP_PKEY_CTX_set_signature_md);
  FOLVANE_FUNCTION(EVP_PKEY_sign_init);
  FOLVANE_FUNCTION(EVP_PKEY_sign);
  FOLVANE_FUNCTION(PEM_read_bio_X509);
  FOLVANE_FUNCTION(PEM_read_bio_X509_CRL);
  FOLVANE_FUNCTION(PEM_read_bio_PrivateKey);
  FOLVANE_FUNCTION(d2i_PKCS12_bio);
  FOLVANE_FUNCTION(PKCS12_parse);
  FOLVANE_FUNCTION(PKCS12_free);
  FOLVANE_FUNCTION(d2i_X509_CRL_bio);
  FOLVANE_FUNCTION(i2d_X509_CRL);
  FOLVANE_FUNCTION(X509_CRL_free);
  FOLVANE_FUNCTION(i2d_X509);
  FOLVANE_FUNCTION(X509_free);
  FOLVANE_FUNCTION(X509_check_private_key);
  FOLVANE_FUNCTION(X509_get_subject_name);
  FOLVANE_FUNCTION(X509_NAME_entry_count);
  FOLVANE_FUNCTION(X509_NAME_get_entry);
  FOLVANE_FUNCTION(X509_NAME_get_index_by_NID);
  FOLVANE_FUNCTION(X509_NAME_ENTRY_get_data);
  FOLVANE_FUNCTION(X509_get1_email);
  FOLVANE_FUNCTION(X509_email_free);
  FOLVANE_FUNCTION(X509_get_ext_count);
  FOLVANE_FUNCTION(X509_get_ext);
  FOLVANE_FUNCTION(X509_EXTENSION_get_data);
  FOLVANE_FUNCTION(d2i_CMS_bio);
  FOLVANE_FUNCTION(CMS_verify);
  FOLVANE_FUNCTION(CMS_ContentInfo_free);
};
