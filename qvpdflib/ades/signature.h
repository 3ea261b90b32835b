// The dictionary of a signature. It notes where its two changing entries stand while it is written,
// and fills them in when the file is complete. One that was prepared signs each file that it goes
// into until it is told to keep its value; all others only say anew where the signed bytes lie.
#pragma once

#include <optional>

#include "ades/executive.h"
#include "ades/signature_parts.h"
#include "pdf/document/annotations/annot.h"
#include "pdf/document/saving/signature.h"

class qvPDFDocument;

class qvPDFSignature : public qvPDFAnnot, public IqvPDFSignature {
 public:
  qvPDFSignature();
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Filter;      // the handler
  qvName SubFilter;   // the form of the message
  DerBytes Contents;  // the message, and zeros behind it
  qvVariant Cert;
  std::vector<std::int64_t> ByteRange;
  qvPDFObjArray<qvSigRef> Reference;
  qvArray<std::int32_t> Changes;
  qvString Name;
  std::string M;  // when
  qvString Reason;
  qvString Location;
  qvString ContactInfo;
  std::int32_t R = 0;
  std::int32_t V = 0;
  qvPDFLink<qvSigBuildProp> Prop_Build;
  std::int32_t Prop_AuthTime = 0;
  qvVariant Prop_AuthType;

  // Finds the signer, and makes room for his message. The document gives the time.
  bool PrepareSigning(qvPDFDocument& document, SignatureMode mode,
                      const SignatureSignExecutive::Signer& signer, std::string& log);
  bool IsPrepared() const { return executive_.has_value(); }
  bool Sign(qvIOBasic& file) override;
  void MovePlaces(std::int64_t by) override;
  // What Sign had to say since the last call.
  std::string TakeLog() { return std::exchange(log_, {}); }
  // The file that it signed last is the document from now on.
  void KeepValue() { executive_.reset(); }

  SignatureResult Verify(qvIOBasic& file, SignatureVerifyExecutive& executive,
                         std::string& log) const;

  bool WriteContent(StreamWrapper& stream) override {
    return qvPDFCoreObject::WriteContent(stream);
  }
  bool saveOnlyToMainStream() const override { return true; }
  // Before each save, which may leave it out.
  void ForgetPlaces() { places_.reset(); }

 protected:
  bool SetContent(qvPDFContent content) override {
    return qvPDFCoreObject::SetContent(std::move(content));
  }
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  struct Places {
    std::int64_t contents_start = 0;  // of "<"
    std::int64_t contents_end = 0;    // behind ">"
    std::int64_t byte_range = 0;
  };
  std::string DescribeByteRange() const;

  qvWeak<qvPDFDocument> document_;
  std::optional<SignatureSignExecutive> executive_;
  std::optional<Places> places_;
  std::string log_;
};
