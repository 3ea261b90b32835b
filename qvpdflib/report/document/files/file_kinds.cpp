/*
 * Fills a document from a stream whose kind is told by its first bytes or, for plain text, by its
 * name as well. qvReadFile empties the document, notes whether the design is wanted and hands the
 * stream to ReadAnyKind, which asks for pictures, RTF and plain text, packages, PDF and at last
 * PostScript. Converters answer with a result and a cause; Take puts the cause into the document's
 * File(). The emptying must come first, as it throws away the old File() with all its flags.
 */
#include "report/document/files/file_kinds.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "pdf/document/catalog.h"
#include "pdf/document/saving/copy_bytes.h"
#include "platform/text.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/host/external_document.h"
#include "report/document/report_doc.h"
#include "report/objects/pictures/picture_document.h"

namespace {

// A stream shorter than the sign doesn't match, as the comparison takes in the sizes.
bool BeginsWith(qvIOBasic& stream, std::string_view sign) {
  qvBasicStream head;
  return qvCopyBytes(stream, 0, std::ssize(sign), head) && std::ranges::equal(head.Data(), sign);
}

// Plain text has no sign, so its name must say what it is; and then it must be text.
bool IsPlainText(qvIOBasic& stream, const std::filesystem::path& name) {
  const std::string extension = name.extension().string();
  const auto is_it = [&](std::string_view one) { return IsEqualIgnoringCase(extension, one); };
  if (!is_it(".txt") && !is_it(".text") && !is_it(".log")) return false;
  constexpr std::int64_t looked_at = 4096;
  qvBasicStream head;
  if (!qvCopyBytes(stream, 0, std::min(looked_at, stream.GetLength()), head)) return false;
  const ByteView data = head.Data();
  const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
  // A PDF or PostScript file with such a name is left to the later tests in ReadAnyKind.
  if (text.starts_with("%PDF") || text.starts_with("%!")) return false;
  // UTF-16 text has zero bytes, which the test below would refuse, so its byte order mark decides
  // at once.
  if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) return true;
  // Without the cast, bytes from 0x80 up could be negative and fall below the space: 0xE9 is 233
  // unsigned, but -23 as a signed char.
  return std::ranges::none_of(text, [](char byte) {
    constexpr std::string_view usual = "\t\n\v\f\r\x1B";
    return static_cast<unsigned char>(byte) < ' ' && usual.find(byte) == usual.npos;
  });
}

// Answers the result, and keeps the cause for the host.
PDFOpenResult Take(qvImportResult imported, qvReportDoc& document) {
  document.File().failure = std::move(imported.cause);
  return imported.result;
}

qvImportResult ReadRtfFile(qvReportDoc& document, qvIOBasic& stream) {
  qvBasicStream file;
  qvImportResult imported{PDFOpenResult::CannotRead};
  if (qvCopyIntoMemory(stream, document.Pdf().GetLimits(), file))
    imported = document.GetServices().OpenRtf(document, file.Data());
  // A failed conversion leaves one blank page, not a document without pages.
  if (imported.result != PDFOpenResult::Opened) document.Pdf().SetPageCount(1);
  return imported;
}

// A job may have the header of a PDF file among its first comments.
bool MayBePostScript(PDFOpenResult as_pdf, qvIOBasic& stream) {
  return as_pdf == PDFOpenResult::NotPDF ||
         (as_pdf == PDFOpenResult::Damaged && BeginsWith(stream, "%!"));
}

qvImportResult ReadPostScript(qvReportDoc& document, qvIOBasic& stream) {
  const std::int64_t length = stream.GetLength();
  qvBasicStream file;
  if (!document.Pdf().GetLimits().Allows(static_cast<std::uint64_t>(length))) return {};
  if (!qvCopyBytes(stream, 0, length, file)) return {PDFOpenResult::CannotRead};
  // That a job is no PDF file is nothing wrong with it.
  AttributeValue::Objects errors_as_pdf = document.GetErrorList().Exchange({});
  qvImportResult imported = document.GetServices().OpenPostScript(document, file.Data());
  // NotPDF here means that it was no PostScript either, so the errors of the PDF attempt are put
  // back. After any other result those of the converter stand.
  if (imported.result == PDFOpenResult::NotPDF)
    document.GetErrorList().Exchange(std::move(errors_as_pdf));
  return imported;
}

PDFOpenResult ReadAnyKind(qvReportDoc& document, const std::shared_ptr<qvIOBasic>& stream,
                          std::string_view password, const std::filesystem::path& name) {
  // With the setting off, packages are still tried before PDF; the other kinds are not.
  const bool converts = document.GetSetting(u"OpenOtherThanPDF").ToInteger() != 0;
  if (converts && qvIsPictureFile(*stream))
    return Take(OpenImageFileAsDocument(document, *stream), document);
  if (converts && (BeginsWith(*stream, "{\\rtf") || IsPlainText(*stream, name)))
    return Take(ReadRtfFile(document, *stream), document);
  if (const auto package =
          qvIsPackage(*stream) ? document.GetServices().CreateXpsPackage(document) : nullptr)
    return Take(qvOpenExternalDocument(document, package, *stream), document);
  const PDFOpenResult result = document.Pdf().Open(stream, password);
  // PostScript has no sure sign, so it is asked for last.
  if (converts && MayBePostScript(result, *stream))
    return Take(ReadPostScript(document, *stream), document);
  // Pictures, RTF, text, packages and converted PostScript have returned by now, so this touches
  // what was opened as PDF.
  if (document.GetSetting(u"IgnoreStructElements").ToInteger()) {
    document.Pdf().GetCatalog().StructTreeRoot.Clear();
    document.Pdf().GetCatalog().MarkInfo = {};
  }
  return result;
}

}  // namespace

PDFOpenResult qvReadFile(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream,
                         std::string_view password, qvDesignReading design,
                         const std::filesystem::path& name) {
  document.ClearContent();
  document.File().reads_design = design == qvDesignReading::Wanted ||
                                 !document.GetSetting(u"IgnoreDesignInformationOnOpen").ToInteger();
  // The old content is gone by now, so the document gets one blank page.
  if (!stream) {
    document.Pdf().SetPageCount(1);
    return PDFOpenResult::CannotRead;
  }
  const PDFOpenResult result = ReadAnyKind(document, stream, password, name);
  // Asked after the reading, since a stream may fail at any point of it.
  document.File().lacks_parts = stream->Failed();
  // Where bytes are missing, nothing tells of damage.
  const bool seems_damaged = result == PDFOpenResult::Damaged || result == PDFOpenResult::NotPDF;
  return seems_damaged && stream->Failed() ? PDFOpenResult::CannotRead : result;
}
