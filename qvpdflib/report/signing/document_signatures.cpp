/*
 * Takes the signatures of a document through a save: BeginSave prepares new ones and either hands
 * over the bytes of the existing file or registers the signatures with the PDF, and EndSave takes
 * them off again and settles what became of them. in_save_ carries the fields from one to the
 * other, so the two belong together. signed_file_ remembers the file of the last signed save,
 * which Verify and a later unchanged save can read. DigitalSignature makes a new field with a
 * signature that stays prepared until a save.
 */
#include "report/signing/document_signatures.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/editing/object_request.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/signing/signature_field.h"

qvDocumentSignatures::qvDocumentSignatures(qvReportDoc& document) : document_(document) {}
qvDocumentSignatures::~qvDocumentSignatures() = default;

void qvDocumentSignatures::Log(std::string_view text) {
  qvAddToLog(document_, text);
}

// Every save asks, so pages are read only for a form that says that it has signatures.
std::vector<qvRef<qvSignatureField>> qvDocumentSignatures::ListFields() {
  std::vector<qvRef<qvSignatureField>> fields;
  const qvPDFAcroFormDictionary* const form = document_.Pdf().GetCatalog().AcroForm.Get();
  if (!form) return fields;
  if (form->SigFlags != 0) document_.GetForm().ListFields();
  std::unordered_set<const qvPDFAcroFormField*> known;
  std::vector<const qvPDFObjArray<qvPDFAcroFormField>*> waiting{&form->Fields};
  while (!waiting.empty()) {
    const auto& kids = *waiting.back();
    waiting.pop_back();
    for (std::size_t i = 0; i < kids.GetCount(); ++i) {
      qvPDFAcroFormField* const keys = kids.Get(i);
      // A field met twice, or a tree whose kids lead back to a parent, is entered only once;
      // without this the walk might never end.
      if (!keys || !known.insert(keys).second) continue;
      waiting.push_back(&keys->Kids);
      // A nameless entry below a parent is taken for a part of that parent and not for a field of
      // its own, yet its kids are still searched.
      if (keys->GetFieldType() != "Sig" || (keys->T.IsEmpty() && keys->Parent.Get())) continue;
      if (auto* const field = dynamic_cast<qvSignatureField*>(&document_.GetForm().GetField(*keys)))
        fields.emplace_back(field);
    }
  }
  return fields;
}

// A field counts as signed when its signature has contents. The asking field is left out, so that
// it doesn't stand in its own way; with null, every field counts.
bool qvDocumentSignatures::HasRoomFor(const qvSignatureField* field) {
  for (const qvRef<qvSignatureField>& other : ListFields()) {
    if (other.get() == field || !other->GetSignature() || other->GetSignature()->Contents.empty())
      continue;
    Log("The field '" + other->GetName().ToUTF8() +
        "' is signed already; a new signature would break that one\n");
    return false;
  }
  return true;
}

qvIOBasic* qvDocumentSignatures::FindOwnFile() const {
  // After a signed save, that file and no longer the one that was opened has the bytes of the
  // document.
  if (signed_file_) return signed_file_.get();
  qvPDFSource* const source = document_.Pdf().GetSource();
  return source ? &source->GetMainStream().GetStream() : nullptr;
}

SignatureResult qvDocumentSignatures::Verify(const qvPDFSignature& signature) {
  qvPDFSource* const source = signature.GetSource();
  // A signature with a source is checked against the file it was read from, one without against
  // the file of the last signed save.
  qvIOBasic* const file = source ? &source->GetMainStream().GetStream() : signed_file_.get();
  if (!file) return SignatureResult::CannotVerify;
  std::string log;
  const SignatureResult result = signature.Verify(*file, verifier_, log);
  Log(log);
  return result;
}

// ---- Saving ----

namespace {

// Whether the signed bytes go on where the file has none.
bool EndsBehind(qvIOBasic& file, const qvPDFSignature& signature) {
  const std::vector<std::int64_t>& ranges = signature.ByteRange;
  if (ranges.size() < 2 || ranges.back() < 0) return false;
  // The last pair is an offset and a length. With {0, 100, 200, 50} and a file of 240 bytes, 200 >
  // 240 - 50 = 190, so the range runs past the end. Subtracting the length, which isn't negative
  // here, can't overflow as a sum of the two could.
  return ranges[ranges.size() - 2] > file.GetLength() - ranges.back();
}

}  // namespace

bool qvDocumentSignatures::PrepareNewOnes(const std::vector<qvRef<qvSignatureField>>& fields) {
  const qvForm::Signing signing(document_.GetForm());
  return std::ranges::all_of(fields, [&](const qvRef<qvSignatureField>& field) {
    // The room is checked first, so nothing is prepared beside a field that is signed; the first
    // failure stops the rest.
    return !field->NeedsPreparing() || (HasRoomFor(field.get()) && field->PrepareSignature());
  });
}

bool qvDocumentSignatures::AsksForAnotherFile(const qvPDFSaveSettings& settings) const {
  using Option = Varkel::Folvane::IqvFileSaveOption;
  // Each of these asks for bytes other than those that were read, so the file can't be handed on
  // as it is.
  return is_form_chosen || settings.xref != qvPDFSaveSettings().xref || settings.linearized ||
         settings.conformance != PDFConformance::External || !settings.pages.empty() ||
         !settings.copies.empty() || document_.FindSetting(u"PdfVersion") ||
         Option{document_.GetSetting(u"FileSaveOption").ToInteger()} != Option::qvFileSaveView;
}

bool qvDocumentSignatures::TakePartInSave() {
  return std::ranges::any_of(ListFields(), [](const qvRef<qvSignatureField>& field) {
    return field->GetSignature() || field->NeedsPreparing();
  });
}

bool qvDocumentSignatures::BeginSave(qvPDFSaveSettings& settings) {
  in_save_ = ListFields();
  if (in_save_.empty()) return true;
  if (!PrepareNewOnes(in_save_)) return false;
  std::erase_if(in_save_, [](const auto& field) {
    return !field->GetSignature() || field->GetSignature()->Contents.empty();
  });
  // Those left have contents, so one that isn't signed is prepared and waits for this save.
  const bool is_new = !std::ranges::all_of(in_save_, &qvSignatureField::IsSigned);
  if (!in_save_.empty() && !is_new && document_.AsItsFileSays().IsAsOpened() &&
      !AsksForAnotherFile(settings)) {
    qvIOBasic* const file = FindOwnFile();
    // Other readers can't open a copy of a file that was cut off; what could be read is worth more.
    const bool is_cut_off = file && std::ranges::any_of(in_save_, [&](const auto& field) {
                              return EndsBehind(*file, *field->GetSignature());
                            });
    if (!is_cut_off) settings.finished_file = file;
  }
  // Laying a file out for the web moves its objects, so their ranges can't be told.
  if (settings.finished_file || (settings.linearized && !is_new)) return true;
  for (const qvRef<qvSignatureField>& field : in_save_) {
    field->GetSignature()->ForgetPlaces();
    document_.Pdf().AddSignature(qvRef<qvPDFCoreObject>(field->GetSignature()));
  }
  return true;
}

void qvDocumentSignatures::EndSave(qvPDFSaveSettings& settings, bool is_saved) {
  const bool is_whole = settings.pages.empty() && settings.copies.empty();
  // Emptying in_save_ here leaves nothing over for the next save, also when this one failed.
  for (const qvRef<qvSignatureField>& field : std::exchange(in_save_, {})) {
    qvPDFSignature* const signature = field->GetSignature();
    if (!signature) continue;
    document_.Pdf().RemoveSignature(signature);
    Log(signature->TakeLog());
    if (!is_saved || settings.finished_file) continue;
    // Not prepared means that it was signed before, and writing the file anew has broken it.
    if (!signature->IsPrepared()) {
      document_.AddError(0, field->GetName(), {}, qvSignatureField::broken,
                         qvString::FromUTF8("the signature is not valid in the saved file"), 0);
    } else if (is_whole) {
      // Only a file with the whole document can stand for it from now on, so a save of chosen
      // pages or copies does none of this.
      signature->KeepValue();
      signed_file_ = settings.signed_file;
      document_.AsItsFileSays().Opened();
      document_.GetForm().ForgetOldDescription();
    }
  }
}

// ---- The document's side ----

qvDocumentSignatures& qvReportDoc::GetSignatures() {
  std::shared_ptr<qvDocumentSignatures>& signatures = File().signatures;
  if (!signatures) signatures = std::make_shared<qvDocumentSignatures>(*this);
  return *signatures;
}

HRESULT qvReportDoc::DigitalSignature(const qvSignatureRequest& request, int page_number,
                                      const qvRect& place) {
  const int count = static_cast<int>(GetPageCount());
  // 0 is the first page and -1 the last. In a document without pages they become 1 and 0, and both
  // are refused below.
  page_number = page_number == 0 ? 1 : page_number == -1 ? count : page_number;
  const qvString name = qvString::FromUTF8("Signature");
  const auto refuse = [&](HRESULT result, std::string_view reason) {
    GetSignatures().Log(reason);
    return result;
  };
  if (page_number < 1 || page_number > count)
    return refuse(E_INVALIDARG, "There is no such page\n");
  if (!GetSignatures().HasRoomFor(nullptr)) return E_FAIL;
  if (names_.FindByName(name.ToWide()) || FindFieldByFullName(name))
    return refuse(E_FAIL, "An object has the name 'Signature' already\n");
  std::optional<qvPreparedSignature> prepared = qvPreparedSignature::Make(*this, request);
  if (!prepared) return E_FAIL;

  const qvForm::Signing signing(GetForm());
  qvRef<qvObject> made;
  if (FAILED(CreateObject({.type = qvObjectTypeSignature, .name = name, .page_number = page_number},
                          made)))
    return refuse(E_FAIL, "The field cannot be made\n");
  auto& widget = static_cast<qvFieldWidget&>(*made);
  widget.SetBoundRect(place);
  auto& field = static_cast<qvSignatureField&>(widget.GetField());
  field.SetRequest(request);
  // Take has to follow SetRequest, which marks the request as new; the other way round, the next
  // save would prepare the signature a second time.
  field.Take(*std::move(prepared));
  return S_OK;
}
