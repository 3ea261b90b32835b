/*
 * Turns what a host asks for into a prepared signature, and keeps the state of one signature
 * field. SetRequest only notes the wishes; PrepareSignature, or a caller that made the signature
 * itself, brings the result to Take, which puts it into the field's dictionary. The signature
 * counts as signed once it has contents and is no longer prepared, and from then on requests are
 * ignored. GetSignature loads a signature from the file when it is first needed, and the other
 * methods rely on it.
 */
#include "report/signing/signature_field.h"

#include <cstring>
#include <ctime>

#include "core/text/dates.h"
#include "pdf/syntax/reading/source.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/signing/document_signatures.h"

namespace {

// The record has a kind of 32 bits, and ends with a handle of 64.
qvCertificateRef FindSuppliedCertificate(qvReportDoc& document) {
  const Bytes record = document.GetSetting(u"CertificationContext").Take<Bytes>();
  std::uint32_t kind = 0;
  std::uint64_t handle = 0;
  if (record.size() < sizeof kind + sizeof handle) return nullptr;
  std::memcpy(&kind, record.data(), sizeof kind);
  // Counted from the end, the handle is found with or without padding behind the kind: at 8 in a
  // record of 16 bytes, at 4 in one of 12. Copying also avoids a misaligned read.
  std::memcpy(&handle, &record[record.size() - sizeof handle], sizeof handle);
  return kind == qvDocumentSignatures::certificate_kind ? qvFindCertificate(handle) : nullptr;
}

std::string DescribeNow(const qvString& format) {
  const std::string digits = qvFormatPDFDate(std::time(nullptr));  // D:20261226171500+01'00'
  const auto part = [&](std::size_t start, std::size_t count) {
    return ReadInteger(digits.substr(start, count));
  };
  std::tm time{};
  // tm counts years from 1900 and months from 0, so the 2026 and 12 of the example become 126 and
  // 11.
  time.tm_year = part(2, 4) - 1900;
  time.tm_mon = part(6, 2) - 1;
  time.tm_mday = part(8, 2);
  time.tm_hour = part(10, 2);
  time.tm_min = part(12, 2);
  time.tm_sec = part(14, 2);
  // Lets mktime find out whether daylight saving time applies.
  time.tm_isdst = -1;
  std::mktime(&time);  // for the day of the week and the zone
  char text[256];
  const std::string pattern = format.IsEmpty() ? "%Y-%m-%d %H:%M:%S %z" : format.ToUTF8();
  // A result that doesn't fit into the 256 bytes makes strftime return 0, and the empty text then
  // leaves out the whole date line.
  return {text, std::strftime(text, sizeof text, pattern.c_str(), &time)};
}

qvString DescribeSignature(const qvSignatureRequest& request, const qvString& signer) {
  std::vector<qvString> lines;
  const auto add = [&](qvSignatureRequest::Flag flag, const char* label, const std::string& text) {
    if (request.flags & flag && !text.empty()) lines.push_back(qvString::FromUTF8(label + text));
  };
  add(request.ShowsSigner, "Digitally signed by ", signer.ToUTF8());
  add(request.ShowsReason, "Reason: ", request.reason.ToUTF8());
  add(request.ShowsLocation, "Location: ", request.location.ToUTF8());
  add(request.ShowsDate, "Date: ", DescribeNow(request.date_format));
  return qvJoinLines(lines);
}

}  // namespace

std::optional<qvPreparedSignature> qvPreparedSignature::Make(qvReportDoc& document,
                                                             const qvSignatureRequest& request) {
  std::string log = "Creating a new signature\n";
  if (!request.signer.IsEmpty()) log += "\tSignerName = '" + request.signer.ToUTF8() + "'\n";
  if (!request.store.IsEmpty()) log += "\tStoreName = '" + request.store.ToUTF8() + "'\n";

  const auto signature = qvMakeRef<qvPDFSignature>();
  // Covers both CAdES and CAdESComplete, either of which replaces the filter that the request
  // names.
  constexpr std::int32_t any_cades = 0xFF00;
  signature->Filter = std::string_view(request.handler.ToUTF8());
  signature->SubFilter =
      std::string_view(request.flags & any_cades ? "ETSI.CAdES.detached" : request.filter.ToUTF8());
  signature->Reason = request.reason;
  signature->Location = request.location;
  const SignatureMode mode = request.flags & request.CAdESComplete ? SignatureMode::CAdESComplete
                             : request.flags & any_cades           ? SignatureMode::CAdES
                                                                   : SignatureMode::Pkcs7;
  bool is_made = signature->PrepareSigning(
      document.Pdf(), mode,
      {request.signer.ToUTF8(), request.store.ToUTF8(), FindSuppliedCertificate(document)}, log);

  qvRef<qvPicture> picture;
  // Read only once the signature is made; a picture that can't be read makes the whole request
  // fail.
  if (is_made && request.flags & request.ShowsPicture && !request.picture_file.IsEmpty()) {
    picture = qvMakeRef<qvPicture>();
    is_made = SUCCEEDED(picture->LoadFromFile(request.picture_file.ToUTF8()));
    if (!is_made) log += "The picture '" + request.picture_file.ToUTF8() + "' cannot be read\n";
  }
  document.GetSignatures().Log(log);
  if (!is_made) return std::nullopt;
  // The name is taken from the signature after its preparing, not from the request, whose signer
  // may be empty.
  return qvPreparedSignature{signature, DescribeSignature(request, signature->Name), picture};
}

qvSignatureField::qvSignatureField(qvReportDoc* document)
    : qvFieldEx(qvObjectTypeSignatureFormField, document, "Sig") {}

qvSignatureField::~qvSignatureField() = default;

qvPDFSignature* qvSignatureField::GetSignature() {
  if (prepared_.signature) return prepared_.signature.get();
  qvVariant value = GetKeys().GetValue();
  if (!value.GetDictionary()) return nullptr;
  // As the file's own object where it is one, so that a save writes this.
  qvPDFSource* const source = GetKeys().GetSource();
  if (source && GetKeys().V.IsReference())
    prepared_.signature = source->Load<qvPDFSignature>(GetKeys().V.GetNumber(), "Signature");
  // Either the value stands directly in the field, or it couldn't be loaded as an object; then a
  // signature is filled from the value.
  if (!prepared_.signature) {
    prepared_.signature = qvMakeRef<qvPDFSignature>();
    prepared_.signature->ReadValue(std::move(value), source);
  }
  return prepared_.signature.get();
}

bool qvSignatureField::IsSigned() {
  return GetSignature() && !GetSignature()->IsPrepared() && !GetSignature()->Contents.empty();
}

qvSignatureRequest qvSignatureField::GetRequest() {
  // The stored request is the base, since the store, the date format, the picture and the flags
  // aren't taken from a signature. A prepared signature or a newer request leaves it as it is.
  qvSignatureRequest request = request_;
  const qvPDFSignature* const signature = GetSignature();
  if (!signature || signature->IsPrepared() || is_request_new_) return request;
  request.handler = qvString::FromBytes(signature->Filter.View());
  request.filter = qvString::FromBytes(signature->SubFilter.View());
  request.signer = signature->Name;
  request.reason = signature->Reason;
  request.location = signature->Location;
  return request;
}

void qvSignatureField::SetRequest(qvSignatureRequest request) {
  if (IsSigned()) return;
  request_ = std::move(request);
  is_request_new_ = true;
}

bool qvSignatureField::NeedsPreparing() {
  // Without a signer, a changed request matters only where a signature is prepared already, as
  // that one may no longer agree with it.
  return is_request_new_ &&
         (!request_.signer.IsEmpty() || (GetSignature() && GetSignature()->IsPrepared()));
}

bool qvSignatureField::PrepareSignature() {
  std::optional<qvPreparedSignature> prepared = qvPreparedSignature::Make(*GetDocument(), request_);
  // On failure the earlier signature stays and the request remains new, so the next save tries
  // again.
  if (prepared) Take(*std::move(prepared));
  return prepared.has_value();
}

void qvSignatureField::Take(qvPreparedSignature prepared) {
  prepared_ = std::move(prepared);
  is_request_new_ = false;
  result_.reset();
  GetKeys().V = qvVariant::Object(prepared_.signature);
  for (Keys* const widget : GetKeys().GetWidgets()) {
    widget->AP = {};
    widget->V = GetKeys().V;  // some readers don't look for it in the parent
  }
  Changed();
}

SignatureResult qvSignatureField::VerifySignature() {
  const qvPDFSignature* const signature = GetSignature();
  if (!signature || !GetDocument()) return SignatureResult::None;
  if (signature->IsPrepared()) return SignatureResult::CannotVerify;
  // Checked once and then remembered until Take puts in another signature.
  if (!result_) result_ = GetDocument()->GetSignatures().Verify(*signature);
  return *result_;
}

void qvSignatureField::CopyState(qvFieldEx& source) {
  qvFieldEx::CopyState(source);
  if (IsSigned()) return;
  // The signature itself isn't copied. The wishes are taken over as new, so a save signs the copy
  // on its own if they name a signer.
  request_ = static_cast<qvSignatureField&>(source).request_;
  is_request_new_ = true;
}
