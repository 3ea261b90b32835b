#include "report/objects/containers/packed_resource.h"

#include "core/streams/stream.h"
#include "pdf/syntax/objects/class_table.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"

bool qvWritePackedPage(qvRecordWriter& writer, const qvPDFClassTable& classes,
                       const std::function<bool(qvPDFPage&)>& fill) {
  qvPDFDocument pack(classes);
  pack.SetPageCount(1);
  const auto file = std::make_shared<qvBasicStream>();
  const auto bytes =
      fill(*pack.GetPagePtr(0)) && pack.SaveToStream(file) ? file->Data() : ByteView();
  writer.Write(static_cast<std::uint32_t>(bytes.size()));
  writer.WriteBytes({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  return !bytes.empty();
}

bool qvReadPackedPage(qvRecordReader& reader, qvPDFPage*& page) {
  page = nullptr;
  std::uint32_t length = 0;
  std::string_view bytes;
  if (!reader.Read(length) || !reader.ReadBytes(length, bytes)) return false;
  if (bytes.empty()) return true;
  if (!reader.GetDocument()) return false;
  qvReportDoc& top = reader.GetDocument()->topDocument();
  auto pack = std::make_unique<qvPDFDocument>(top.GetClasses());
  if (pack->Open(qvBasicStream::Owning({bytes.begin(), bytes.end()})) != PDFOpenResult::Opened) {
    return false;
  }
  page = pack->GetPagePtr(0);
  if (page) top.Pdf().KeepAlive(std::move(pack));
  return page != nullptr;
}

void qvWritePackedResource(qvRecordWriter& writer, qvRef<qvPDFResource> resource) {
  if (!resource) return writer.Write(std::uint32_t{0});
  const qvPDFClassTable no_classes;  // nothing is read
  qvWritePackedPage(writer, no_classes, [&](qvPDFPage& page) {
    page.GetResourceMap().SetAt("Packed", std::move(resource));
    return true;
  });
}

bool qvReadPackedResource(qvRecordReader& reader, qvUnpackedResource& unpacked) {
  unpacked = {};
  qvPDFPage* page = nullptr;
  if (!qvReadPackedPage(reader, page)) return false;
  if (!page) return true;
  if (page->GetResourceMap().IsEmpty()) return false;
  unpacked.resource = qvRef<qvPDFResource>(page->GetResourceMap().GetLinks().begin()->second.Get());
  unpacked.context = std::make_shared<qvContentContext>(*page);
  return unpacked.resource.get() != nullptr;
}
