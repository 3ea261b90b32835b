// The signatures of a document, and what a save owes them. A file is always written anew, which no
// signature outlives; so a signed document that nobody has changed is saved as the bytes that were
// read, and any other save says which signatures it broke.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "ades/executive.h"
#include "pdf/document/saving/save_settings.h"

class qvPDFSignature;
class qvReportDoc;
class qvSignatureField;

class qvDocumentSignatures {
 public:
  // Of a record in "CertificationContext" that names a certificate.
  static constexpr std::uint32_t certificate_kind = 8;

  explicit qvDocumentSignatures(qvReportDoc& document);
  ~qvDocumentSignatures();

  // Joins the attribute "Log".
  void Log(std::string_view text);
  // Signed or not.
  std::vector<qvRef<qvSignatureField>> ListFields();
  // A file can have only one signature that covers all of it. Says so in the log.
  bool HasRoomFor(const qvSignatureField* field);
  SignatureResult Verify(const qvPDFSignature& signature);

  // ---- Saving ----
  // The host wants the next saves in a form of his choice.
  bool is_form_chosen = false;
  // Is there one that is made, or whose ranges are told, when the file is complete?
  bool TakePartInSave();
  // With the settings and the pages of the save known. False when a new signature can't be made.
  bool BeginSave(qvPDFSaveSettings& settings);
  void EndSave(qvPDFSaveSettings& settings, bool is_saved);

 private:
  bool PrepareNewOnes(const std::vector<qvRef<qvSignatureField>>& fields);
  bool AsksForAnotherFile(const qvPDFSaveSettings& settings) const;
  qvIOBasic* FindOwnFile() const;

  qvReportDoc& document_;
  std::shared_ptr<qvIOBasic> signed_file_;  // the last that a save has signed
  SignatureVerifyExecutive verifier_;
  std::vector<qvRef<qvSignatureField>> in_save_;
};
