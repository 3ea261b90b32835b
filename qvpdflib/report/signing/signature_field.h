// A field that is signed, or is to be. Setting its signer has the next save sign it; from then on,
// as for a signature that a file came with, nothing of it can be changed.
#pragma once

#include "ades/signature.h"
#include "report/fields/field.h"
#include "report/objects/pictures/picture.h"

// What a host says of a signature that is to be made.
struct qvSignatureRequest {
  enum Flag : std::int32_t {
    ShowsSigner = 1,
    ShowsReason = 2,
    ShowsLocation = 4,
    ShowsDate = 8,
    ShowsPicture = 16,
    CAdES = 0x100,
    CAdESComplete = 0x200,
  };

  qvString handler = qvString::FromUTF8("Adobe.PPKMS");
  qvString filter = qvString::FromUTF8("adbe.pkcs7.sha1");
  qvString signer;
  qvString reason;
  qvString location;
  qvString store;
  qvString date_format;  // as strftime takes it
  qvString picture_file;
  std::int32_t flags = 255;
};

// All that can fail, done before the document is touched.
struct qvPreparedSignature {
  // Nothing, and a reason in the document's "Log", when it can't be made.
  static std::optional<qvPreparedSignature> Make(qvReportDoc& document,
                                                 const qvSignatureRequest& request);

  qvRef<qvPDFSignature> signature;
  qvString shown_text;
  qvRef<qvPicture> shown_picture;
};

class qvSignatureField : public qvFieldEx {
 public:
  // The number in "Errors" of a signature that the document had, and its file hasn't.
  static constexpr std::int32_t broken = 30;

  explicit qvSignatureField(qvReportDoc* document = nullptr);

  std::string_view GetKindName() const override { return "signature"; }
  const AttributeTable& GetAttributeTable() const override;

  bool RefusesChangeOf(const Attribute& attribute) override;

  // Null while there is none.
  qvPDFSignature* GetSignature();
  bool IsSigned();
  // Of a signed field, what the signature says.
  qvSignatureRequest GetRequest();
  void SetRequest(qvSignatureRequest request);

  // It has a signer, and is not prepared for what the request says now.
  bool NeedsPreparing();
  bool PrepareSignature();
  void Take(qvPreparedSignature prepared);
  const qvPreparedSignature& GetPrepared() const { return prepared_; }

  SignatureResult VerifySignature();

 protected:
  ~qvSignatureField() override;
  void WidgetAdded(Keys&) override {}
  void CopyState(qvFieldEx& source) override;

 private:
  qvSignatureRequest request_;
  qvPreparedSignature prepared_;  // of a signature that was read, only that
  bool is_request_new_ = false;
  std::optional<SignatureResult> result_;
};
