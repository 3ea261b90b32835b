// How a host signs documents.
#include <algorithm>
#include <cstring>

#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/library.h"
#include "platform/system/settings.h"
#include "report/signing/document_signatures.h"
#include "report/signing/signature_field.h"

namespace Varkel::Folvane {

using namespace Inside;

// Gathers what a host says about a signature into one request, which the engine carries out while
// the document is at rest and the right to fill forms is given. The short form passes an empty
// store and date format to the long one. The library members below serve signing from outside a
// document: one overrides settings, the other registers a certificate and packs its handle into
// bytes.
bool IqvDocument::DigitalSignature(std::string_view signed_by, std::string_view reason,
                                   std::string_view image_file, std::string_view location,
                                   int page_number, int left, int top, int width, int height,
                                   int flags) {
  return DigitalSignatureEx(signed_by, reason, image_file, location, page_number, left, top, width,
                            height, flags, {}, {});
}

bool IqvDocument::DigitalSignatureEx(std::string_view signed_by, std::string_view reason,
                                     std::string_view image_file, std::string_view location,
                                     int page_number, int left, int top, int width, int height,
                                     int flags, std::string_view store,
                                     std::string_view date_format) {
  qvSignatureRequest request;
  request.signer = qvString::FromUTF8(signed_by);
  request.reason = qvString::FromUTF8(reason);
  request.location = qvString::FromUTF8(location);
  request.store = qvString::FromUTF8(store);
  request.date_format = qvString::FromUTF8(date_format);
  request.picture_file = qvString::FromUTF8(image_file);
  request.flags = flags;
  // Holds each number within 2 to the power of 29, so the sum of two is at most 2 to the power of
  // 30 and can't overflow an int.
  const auto near = [](int twips) { return std::clamp(twips, -(1 << 29), 1 << 29); };
  const qvRect place{near(left), near(top), near(left) + near(width), near(top) + near(height)};
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // A negative width or height is allowed: left 100 and width -30 give 100 to 70, which
    // Normalized puts in order as 70 to 100.
    return qvPermits(document, qvRight::FillForms) &&
           SUCCEEDED(document.DigitalSignature(request, page_number, place.Normalized()));
  });
}

void qvFolvaneLib::OverrideSetting(std::string_view section, std::string_view name,
                                   std::string_view value) {
  qvOverrideSetting(section, name, value);
}

std::vector<std::uint8_t> qvFolvaneLib::MakeCertificationContext(std::span<const std::uint8_t> file,
                                                                 const std::string& pass_phrase) {
  for (const qvCertificateRef& certificate :
       qvReadCertificates(file, pass_phrase.empty() ? qvGetKeyPassPhrase() : pass_phrase)) {
    // Certificates without a key are passed over; the first that has one is registered and ends
    // the search.
    if (!certificate->key) continue;
    const std::uint64_t handle = qvRegisterCertificate(certificate);
    // 16 bytes: the kind in bytes 0 to 3, zeros in 4 to 7, the handle in 8 to 15, both in the byte
    // order of the machine.
    std::vector<std::uint8_t> record(2 * sizeof handle);
    std::memcpy(&record[0], &qvDocumentSignatures::certificate_kind, sizeof(std::uint32_t));
    std::memcpy(&record[sizeof handle], &handle, sizeof handle);
    return record;
  }
  // Empty when no certificate in the file has a key.
  return {};
}

}  // namespace Varkel::Folvane
