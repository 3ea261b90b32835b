/*
 * Turns the bytes of a file into pages in two stages. First the content is read and set, and the
 * objects of all pages are collected in a plain structure; errors thrown on the way end the import
 * there. Only then do pages get their paper, objects, title and author. Import joins them to the
 * pages of a document and reports failures in it, while Open fills a new one and returns the
 * cause. Both keep the undo manager paused throughout.
 */
#include "export/flow/rtf_import/rtf_import.h"

#include "core/streams/stream.h"
#include "export/flow/rtf_import/creator_layout_renderer.h"
#include "export/flow/rtf_import/reading/readers.h"
#include "export/flow/rtf_import/setting/page_setter.h"
#include "pdf/document/saving/copy_bytes.h"
#include "platform/units.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// Holds everything the second stage needs, so that stage no longer depends on the content or the
// layouts.
struct ImportedPages {
  struct Page {
    qvRect paper;
    qvCreatorLayoutRenderer::Objects objects;
  };

  std::vector<Page> pages;
  std::u16string title;
  std::u16string author;
  bool has_other_headers = false;
};

rtf_import::Content ReadContent(ByteView file, rtf_import::Allowance& allowance) {
  const qvPageWork until_the_first_page;
  const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
  // What isn't recognized as RTF is taken for plain text, so no file is turned down for its kind
  // here.
  return rtf_import::IsRtf(bytes) ? rtf_import::ReadRtf(bytes, allowance)
                                  : rtf_import::ReadPlainText(bytes, allowance);
}

// Throws when the limits of the document are met.
ImportedPages MakeImportedPages(qvReportDoc& document, ByteView file) {
  using namespace rtf_import;
  // Reading and setting draw on the same allowance, so the limits hold for both together.
  Allowance allowance(document.Pdf().GetLimits());
  const Content content = ReadContent(file, allowance);
  ImportedPages made{{}, content.title, content.author, content.has_other_headers};
  for (const std::unique_ptr<qvLayoutManager>& layout : SetPages(document, content, allowance))
    made.pages.push_back(
        {layout->GetPageRect(), qvCreatorLayoutRenderer::MakeObjects(*layout, document)});
  return made;
}

// A page that is turned shows the paper all the same.
qvPageFormat FormatOfPaper(const qvRect& paper, std::int32_t rotation) {
  qvPageFormat format;
  format.Rotation = rotation;
  // Twips become points: paper of 12240 by 15840 is 612 by 792. With a quarter turn the box is 792
  // by 612, which shows as 612 by 792 once turned.
  const double across = paper.Width() / qvTwipsPerPoint, down = paper.Height() / qvTwipsPerPoint;
  const bool is_turned = format.IsQuarterTurn();
  format.SetMediaBox(0, 0, is_turned ? down : across, is_turned ? across : down);
  return format;
}

// The document has the pages.
void FillImportedPages(qvReportDoc& document, const ImportedPages& made) {
  for (std::size_t index = 0; index < made.pages.size(); ++index) {
    for (const qvRef<qvPDFObject>& object : made.pages[index].objects)
      document.AddObject(object, index);
  }
  // An empty title or author leaves what the document has.
  if (!made.title.empty()) document.SetAttributeText(u"Title", made.title);
  if (!made.author.empty()) document.SetAttributeText(u"Author", made.author);
  if (!made.has_other_headers) return;
  // S_FALSE marks this as a notice; the import itself has succeeded.
  document.AddError(0, qvString::FromUTF8("Import"), {}, S_FALSE,
                    qvString::FromUTF8("headers of other pages than the first are left out"), 0);
}

void SetImportedPaper(qvReportDoc& document, const ImportedPages& made, std::size_t index) {
  document.Pdf().GetPagePtr(index)->GetPageFormat() = FormatOfPaper(made.pages[index].paper, 0);
}

void JoinImportedPages(qvReportDoc& document, const ImportedPages& made) {
  if (document.GetPageCount() == 0) document.AddPage(0);
  // The first page keeps its rotation, so its box has to be made to suit it. At least one page
  // must have been made.
  const std::int32_t rotation = document.GetPage(0)->Pdf()->GetPageFormat().Rotation;
  document.SetPageFormat(0, FormatOfPaper(made.pages[0].paper, rotation));
  // Each page goes in at its number in the file, which is the number by which its objects are
  // added later.
  for (std::size_t index = 1; index < made.pages.size(); ++index)
    SetImportedPaper(document, made, document.AddPage(index));
  FillImportedPages(document, made);
}

}  // namespace

HRESULT qvRtfImport::Import(qvReportDoc& document, const std::filesystem::path& file) {
  document.SetExportError({});
  // The cause goes both to the export error and to the list of errors.
  const auto fail = [&document](const char* cause) {
    document.SetExportError(cause);
    document.AddError(0, qvString::FromUTF8("Import"), {}, E_FAIL, qvString::FromUTF8(cause), 0);
    return E_FAIL;
  };
  qvFileStream stream;
  qvBasicStream bytes;
  if (stream.OpenFile(file, StreamAccess::Read) != 0 ||
      !qvCopyIntoMemory(stream, document.Pdf().GetLimits(), bytes))
    return fail("cannot be read");

  qvUndoManager* const undo = document.GetUndoManager();
  // Lasts until the method returns, so the joining below isn't recorded either.
  const qvUndoManager::Pause without_undo(undo);
  ImportedPages made;
  try {
    // Only runtime errors become a failed import; others, such as a lack of memory, pass on to the
    // caller.
    made = MakeImportedPages(document, bytes.Data());
  } catch (const std::runtime_error& failure) {
    return fail(failure.what());
  }
  // Levels know the places of pages by their numbers.
  if (undo && made.pages.size() > 1 && document.GetPageCount() > 1) undo->Clear();
  // Old levels are gone by now if pages are about to move: with two pages from the file, the
  // document's second becomes its third.
  JoinImportedPages(document, made);
  return S_OK;
}

qvImportResult qvRtfImport::Open(qvReportDoc& document, ByteView file) {
  const qvUndoManager::Pause without_undo(document.GetUndoManager());
  ImportedPages made;
  try {
    made = MakeImportedPages(document, file);
  } catch (const std::runtime_error& cause) {
    return {PDFOpenResult::Damaged, cause.what()};
  }
  // The pages have to exist before papers and objects are given to them by number.
  document.Pdf().SetPageCount(made.pages.size());
  for (std::size_t index = 0; index < made.pages.size(); ++index)
    SetImportedPaper(document, made, index);
  FillImportedPages(document, made);
  return {PDFOpenResult::Opened};
}
