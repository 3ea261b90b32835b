/*
 * Writes resources and whole pages into records as small PDF files of one page, each behind its
 * length, where a length of 0 stands for nothing. For a page, the resources are taken out first
 * and follow as files of their own, each with its name, and reading puts them back under these
 * names. Reading a resource first asks the kept documents of the top document for the same bytes,
 * so a resource that comes twice is opened once. This works only as long as equal contents are
 * written as equal bytes.
 */
#include "report/objects/containers/packed_resource.h"

#include "core/streams/stream.h"
#include "pdf/syntax/objects/class_table.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"

namespace packed_resource {
namespace {

constexpr std::string_view name_in_pack = "Packed";

// Equal contents become equal bytes. False when the file can't be made.
bool WritePack(qvRecordWriter& writer, qvPDFDocument& pack) {
  // An identifier that differed from file to file would make equal contents look different to the
  // search for known bytes.
  pack.SetFileIdentifier({}, {});
  const auto file = std::make_shared<qvBasicStream>();
  // If saving fails, a length of 0 is written all the same, so the record stays readable and the
  // reader finds nothing there.
  const auto bytes = pack.SaveToStream(file) ? file->Data() : ByteView();
  writer.Write(static_cast<std::uint32_t>(bytes.size()));
  writer.WriteBytes({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  return !bytes.empty();
}

// Empty where nothing was written.
bool ReadPack(qvRecordReader& reader, ByteView& file) {
  std::uint32_t length = 0;
  std::string_view bytes;
  if (!reader.Read(length) || !reader.ReadBytes(length, bytes)) return false;
  // This is only a view of bytes that belong to somebody else; a document that is to live longer
  // is opened on a copy.
  file = {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
  return true;
}

std::unique_ptr<qvPDFDocument> Open(const qvPDFClassTable& classes,
                                    std::shared_ptr<qvBasicStream> file) {
  auto pack = std::make_unique<qvPDFDocument>(classes);
  // Callers use page 0 without asking, so a file without pages counts as damaged.
  const bool is_sound =
      pack->Open(std::move(file)) == PDFOpenResult::Opened && pack->GetPagePtr(0) != nullptr;
  return is_sound ? std::move(pack) : nullptr;
}

std::shared_ptr<qvBasicStream> CopyOf(ByteView file) {
  return qvBasicStream::Owning({file.begin(), file.end()});
}

// The resources of a page that can be read, which then lacks them.
std::vector<std::pair<std::string, qvRef<qvPDFResource>>> TakeResources(qvPDFPage& page) {
  std::vector<std::pair<std::string, qvRef<qvPDFResource>>> resources;
  qvResourceMap& map = page.GetResourceMap();
  // RemoveResource() changes the map during the loop, so the loop must not run over the map
  // itself.
  for (const auto& [key, link] : qvResourceMap::Links(map.GetLinks())) {
    qvRef<qvPDFResource> resource(link.Get());
    // What can't be loaded, or is of another type than its key says, stays in the page and is
    // written with it.
    if (!resource || resource->GetResourceType() != key.type) continue;
    resources.emplace_back(key.name, std::move(resource));
    map.RemoveResource(key.name, key.type);
  }
  return resources;
}

}  // namespace
}  // namespace packed_resource

bool qvWritePackedPage(qvRecordWriter& writer, const qvPDFClassTable& classes,
                       const std::function<bool(qvPDFPage&)>& fill) {
  using namespace packed_resource;
  qvPDFDocument pack(classes);
  pack.SetPageCount(1);
  qvPDFPage& page = *pack.GetPagePtr(0);
  if (!fill(page)) {
    // The same as an empty pack: qvReadPackedPage() answers true for it and gives no document.
    writer.Write(std::uint32_t{0});
    return false;
  }
  // Has to come before WritePack(), or the page's file would contain the resources as well. The
  // references in the list keep them alive.
  const auto resources = TakeResources(page);
  // After a failure there is only the length of 0 in the record, and no count of resources, which
  // the reader doesn't look for then.
  if (!WritePack(writer, pack)) return false;
  writer.Write(static_cast<std::uint32_t>(resources.size()));
  for (const auto& [name, resource] : resources) {
    writer.WriteNarrow(name);
    qvWritePackedResource(writer, resource);
  }
  return true;
}

bool qvReadPackedPage(qvRecordReader& reader, std::unique_ptr<qvPDFDocument>& pack) {
  using namespace packed_resource;
  pack = nullptr;
  ByteView file;
  if (!ReadPack(reader, file)) return false;
  if (file.empty()) return true;
  std::uint32_t count = 0;
  if (!reader.GetDocument() || !reader.Read(count)) return false;
  pack = Open(reader.GetDocument()->topDocument().GetClasses(), CopyOf(file));
  if (!pack) return false;
  for (; count > 0; --count) {
    std::string_view name;
    qvUnpackedResource unpacked;
    if (!reader.ReadNarrow(name) || !qvReadPackedResource(reader, unpacked)) return false;
    // A resource that was written as nothing is left out, and its name means nothing on the page.
    if (unpacked.resource) pack->GetPagePtr(0)->GetResourceMap().SetAt(name, unpacked.resource);
  }
  return true;
}

void qvWritePackedResource(qvRecordWriter& writer, qvRef<qvPDFResource> resource) {
  if (!resource) return writer.Write(std::uint32_t{0});
  const qvPDFClassTable no_classes;  // nothing is read
  qvPDFDocument pack(no_classes);
  pack.SetPageCount(1);
  // The name on the original page doesn't go into the file, so one resource gives the same bytes
  // whatever it was called there.
  pack.GetPagePtr(0)->GetResourceMap().SetAt(packed_resource::name_in_pack, std::move(resource));
  packed_resource::WritePack(writer, pack);
}

bool qvReadPackedResource(qvRecordReader& reader, qvUnpackedResource& unpacked) {
  using namespace packed_resource;
  unpacked = {};
  ByteView bytes;
  if (!ReadPack(reader, bytes)) return false;
  if (bytes.empty()) return true;
  if (!reader.GetDocument()) return false;
  qvReportDoc& top = reader.GetDocument()->topDocument();
  qvKeptDocuments& kept = top.Pdf().GetKeptDocuments();
  // Equal bytes give the resource that is already there; only the context is made anew, from the
  // page that came with it.
  if (const qvKeptDocuments::Found known = kept.Find(bytes); known.resource) {
    unpacked = {qvRef<qvPDFResource>(known.resource),
                std::make_shared<qvContentContext>(*known.page)};
    return true;
  }
  const std::shared_ptr<qvBasicStream> file = CopyOf(bytes);
  std::unique_ptr<qvPDFDocument> pack = Open(top.GetClasses(), file);
  if (!pack || pack->GetPagePtr(0)->GetResourceMap().IsEmpty()) return false;
  qvPDFPage& page = *pack->GetPagePtr(0);
  // The writer put in a single resource, so the first link is the one, and its name needn't be
  // compared.
  unpacked.resource = qvRef<qvPDFResource>(page.GetResourceMap().GetLinks().begin()->second.Get());
  if (!unpacked.resource) return false;
  unpacked.context = std::make_shared<qvContentContext>(page);
  // The document goes to its keeper together with its bytes, by which the next search finds it.
  kept.Add(std::move(pack), file, *unpacked.resource);
  return true;
}
