/*
 * Carries a document's design into the private data of a PDF file and back. Saving writes one run
 * of records: the settings, held by a scratch document, then a section for each part of a page
 * that has something to say, then the signature requests and an end mark. Reading expects the same
 * order, so what changes on one side must change on the other. Opening just puts the bytes aside
 * in File().design; qvReadDesign makes objects of them in a later step. Damage ends the reading
 * where it is met and leaves a warning, but what was taken in before it stays.
 */
#include "report/document/files/design_data.h"

#include "pdf/document/warnings.h"
#include "report/document/files/document_file.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/model/records/record_bundle.h"
#include "report/pages/page_design.h"
#include "report/signing/document_signatures.h"
#include "report/signing/signature_field.h"

namespace {

// A file decides nothing else: not what it is allowed to do, nor where anything is written.
constexpr qvSettingKey design_settings[] = {
    u"HeaderHeight",    u"FooterHeight", u"DefaultFont",   u"DefaultTitleFont", u"ForeColor",
    u"BackColor",       u"TextColor",    u"HorzAlign",     u"VertAlign",        u"DataSource",
    u"DataTableOrView", u"ZoomFactor",   u"ScaleToWindow", u"ScaleToPrinter",   u"AutoTabOrder",
    u"CheckBoxSize",    u"PageNumbers"};

void CopySettings(qvReportDoc& from, qvReportDoc& to) {
  for (const qvSettingKey& setting : design_settings) {
    AttributeValue value;
    from.GetAttribute(setting, value);
    // An object is made anew for the receiving document, so the two documents don't share one.
    if (const auto* const object = value.As<qvRef<qvObject>>(); object && *object)
      value = to.CreateObject((*object)->GetType(), object->get());
    to.SetAttribute(setting, std::move(value));
  }
  to.CopyAddedAttributes(from);
}

// In the order of the file; null for those that nobody asked for, or that are copies.
std::vector<qvReportPage*> ListSavedPages(qvReportDoc& document) {
  // One slot for each page; those that aren't among the known pages stay null.
  std::vector<qvReportPage*> all(document.GetPageCount());
  for (const qvRef<qvReportPage>& page : document.GetKnownPages())
    all[static_cast<std::size_t>(page->GetPage())] = page.get();
  const qvPDFSaveSettings& settings = document.Pdf().GetSaveSettings();
  if (settings.pages.empty() && settings.copies.empty()) return all;
  std::vector<qvReportPage*> saved;
  // An index past the end gives null instead of nothing, so the pages after it keep their places
  // in the saved file.
  const auto add = [&](std::size_t index) {
    saved.push_back(index < all.size() ? all[index] : nullptr);
  };
  // Page numbers begin at 1: with {3, 1} the list holds all[2], then all[0].
  for (const std::uint32_t number : settings.pages)
    add(number - 1);
  // A changed copy asks for all.size(), which is past the end and so becomes null.
  for (const qvPDFSaveSettings::Copy& copy : settings.copies)
    add(copy.is_unchanged ? document.Pdf().GetPageIndex(copy.original.get()) : all.size());
  return saved;
}

enum class Section : std::uint8_t { End, Content, Annotations, Signature };

// What a field is to be signed with, as far as files may know it. A field of its own carries it.
void WriteSignatureRequests(qvReportDoc& document, qvRecordWriter& writer) {
  for (const qvRef<qvSignatureField>& field : document.GetSignatures().ListFields()) {
    if (field->GetSignature()) continue;
    const auto carrier = qvMakeRef<qvSignatureField>(&document);
    carrier->SetRequest(field->GetRequest());
    writer.Write(Section::Signature);
    writer.WriteNarrow(field->GetName().ToUTF8());
    carrier->Save(writer);
  }
}

// Fields of a document that joins another one may have got other names.
bool ReadSignatureRequest(qvReportDoc& document, qvRecordReader& reader, bool is_joining) {
  // False means that the records are damaged. A field that isn't found is no damage, and a joining
  // document still reads the whole record, or the next section would be read from the wrong place.
  std::string_view name;
  if (!reader.ReadNarrow(name)) return false;
  const qvRef<qvObject> read = reader.ReadObject();
  auto* const carrier = dynamic_cast<qvSignatureField*>(read.get());
  if (!carrier) return false;
  auto* const field =
      is_joining
          ? nullptr
          : dynamic_cast<qvSignatureField*>(document.GetForm().FindField(qvString::FromUTF8(name)));
  if (field) field->SetRequest(carrier->GetRequest());
  return true;
}

}  // namespace

std::optional<qvPDFPrivateData> qvReportPdfDocument::MakePrivateData() {
  if (!report_.File().saves_design) return {};
  qvRecordWriter writer;
  const auto settings = qvMakeRef<qvReportDoc>(report_.GetClasses());
  CopySettings(report_, *settings);
  settings->Save(writer);

  std::uint32_t index = 0;
  for (qvReportPage* const page : ListSavedPages(report_)) {
    // Whether a page has anything to say is known when it has said it.
    const auto add = [&](Section section, auto write) {
      // Section and index go ahead of the content; when the page has nothing to write, the cut
      // takes them away again.
      const std::size_t length = writer.Bytes().size();
      writer.Write(section);
      writer.Write(index);
      if (!(qvPageDesign(*page).*write)(writer)) writer.CutBack(length);
    };
    if (page) add(Section::Content, &qvPageDesign::WriteContent);
    if (page) add(Section::Annotations, &qvPageDesign::WriteAnnotations);
    // Null pages count too, since the index is the place in the saved file: if pages 5 and 2 are
    // saved, page 2 has index 1.
    ++index;
  }
  WriteSignatureRequests(report_, writer);
  writer.Write(Section::End);
  const std::string bytes = qvPackRecords(writer, report_);
  return qvPDFPrivateData{qvObject::current_version, Bytes(bytes.begin(), bytes.end())};
}

bool qvReportPdfDocument::WantsPrivateData() const {
  return report_.File().reads_design;
}

// It is taken in when the document stands.
bool qvReportPdfDocument::ReadPrivateData(const qvPDFPrivateData& data) {
  if (data.version != qvObject::current_version) return false;
  report_.File().design.assign(data.data.begin(), data.data.end());
  return true;
}

void qvReadDesign(qvReportDoc& document, std::string_view bytes, std::size_t first_page) {
  if (bytes.empty()) return;
  qvRecordBundle bundle(bytes, document);
  qvRecordReader* const reader = bundle.GetRecords();
  const auto settings = qvMakeRef<qvReportDoc>(document.GetClasses());
  // The settings are loaded even when they aren't used, because the sections follow them in the
  // records.
  bool is_sound = reader && settings->Load(*reader);
  if (is_sound && first_page == 0) CopySettings(*settings, document);

  // A missing end mark makes the read fail, so data that was cut short counts as damaged.
  for (Section section{};
       is_sound && (is_sound = reader->Read(section)) && section != Section::End;) {
    if (section == Section::Signature) {
      is_sound = ReadSignatureRequest(document, *reader, first_page > 0);
      continue;
    }
    std::uint32_t index = 0;
    // The index counts from the file's first page: index 2 behind five older pages means page
    // index 7.
    qvReportPage* const page = reader->Read(index) ? document.GetPage(first_page + index) : nullptr;
    is_sound = page && (section == Section::Content ? qvPageDesign(*page).ReadContent(*reader)
                                                    : qvPageDesign(*page).ReadAnnotations(*reader));
  }
  // This is done after damaged data too; pages before first_page were there already and are left
  // alone.
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    if (static_cast<std::size_t>(page->GetPage()) < first_page) continue;
    qvRemoveLinks(page->PeekObjects(), *page->Pdf());
    page->NoteLinksAnew();
  }
  if (!is_sound) document.Pdf().SetWarningLevel(PDFDocumentWarning::PrivateDataDamaged);
}
