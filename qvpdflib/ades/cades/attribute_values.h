// The values of CAdES attributes, encoded.
#pragma once

#include "ades/cades/cades.h"

// Each function returns the DER value of one attribute, for CAdESSign to attach; a signer passed
// in must have its own certificate at the front.
DerBytes CAdESEncodeSigningCertificate(const qvCertificate& certificate);
DerBytes CAdESEncodeCommitmentType(std::string_view id);
DerBytes CAdESEncodePolicy(std::string_view id, DerBytes sha1_digest);
DerBytes CAdESEncodeCertificateRefs(const CAdESSigner& signer);
DerBytes CAdESEncodeRevocationRefs(const CAdESSigner& signer);
DerBytes CAdESEncodeCertificateValues(const CAdESSigner& signer);
DerBytes CAdESEncodeRevocationValues(const CAdESSigner& signer);
