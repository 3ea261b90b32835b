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
  if (text.starts_with("%PDF") || text.starts_with("%!")) return false;
  if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) return true;
  return std::ranges::none_of(text, [](char byte) {
    constexpr std::string_view usual = "\t\n\v\f\r\x1B";
    return static_cast<unsigned char>(byte) < ' ' && usual.find(byte) == usual.npos;
  });
}

PDFOpenResult ReadRtfFile(qvReportDoc& document, qvIOBasic& stream) {
  qvBasicStream file;
  PDFOpenResult result = PDFOpenResult::CannotRead;
  if (qvCopyIntoMemory(stream, document.Pdf().GetLimits(), file))
    result = document.GetServices().OpenRtf(document, file.Data(), document.File().failure);
  if (result != PDFOpenResult::Opened) document.Pdf().SetPageCount(1);
  return result;
}

// A job may have the header of a PDF file among its first comments.
bool MayBePostScript(PDFOpenResult as_pdf, qvIOBasic& stream) {
  return as_pdf == PDFOpenResult::NotPDF ||
         (as_pdf == PDFOpenResult::Damaged && BeginsWith(stream, "%!"));
}

PDFOpenResult ReadPostScript(qvReportDoc& document, qvIOBasic& stream) {
  const std::int64_t length = stream.GetLength();
  qvBasicStream file;
  if (!document.Pdf().GetLimits().Allows(static_cast<std::uint64_t>(length)))
    return PDFOpenResult::NotPDF;
  if (!qvCopyBytes(stream, 0, length, file)) return PDFOpenResult::CannotRead;
  // That a job is no PDF file is nothing wrong with it.
  AttributeValue::Objects errors_as_pdf = document.GetErrorList().Exchange({});
  const PDFOpenResult result =
      document.GetServices().OpenPostScript(document, file.Data(), document.File().failure);
  if (result == PDFOpenResult::NotPDF) document.GetErrorList().Exchange(std::move(errors_as_pdf));
  return result;
}

}  // namespace

PDFOpenResult qvReadFile(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream,
                         std::string_view password, qvDesignReading design,
                         const std::filesystem::path& name) {
  document.ClearContent();
  document.File().reads_design = design == qvDesignReading::Wanted ||
                                 !document.GetSetting(u"IgnoreDesignInformationOnOpen").ToInteger();
  if (!stream) {
    document.Pdf().SetPageCount(1);
    return PDFOpenResult::CannotRead;
  }
  const bool converts = document.GetSetting(u"OpenOtherThanPDF").ToInteger() != 0;
  if (converts && qvIsPictureFile(*stream)) return OpenImageFileAsDocument(document, *stream);
  if (converts && (BeginsWith(*stream, "{\\rtf") || IsPlainText(*stream, name)))
    return ReadRtfFile(document, *stream);
  if (const auto package =
          qvIsPackage(*stream) ? document.GetServices().CreateXpsPackage(document) : nullptr)
    return qvOpenExternalDocument(document, package, *stream);
  const PDFOpenResult result = document.Pdf().Open(stream, password);
  // PostScript has no sure sign, so it is asked for last.
  if (converts && MayBePostScript(result, *stream)) return ReadPostScript(document, *stream);
  if (document.GetSetting(u"IgnoreStructElements").ToInteger()) {
    document.Pdf().GetCatalog().StructTreeRoot.Clear();
    document.Pdf().GetCatalog().MarkInfo = {};
  }
  return result;
}
