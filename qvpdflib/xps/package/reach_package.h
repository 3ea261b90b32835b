// An XPS package as a whole. It is the strict road into a file, which reads all pages and the
// structure when it is opened and fails there for a bad value; and it is what an export writes.
#pragma once

#include "xps/package/xps_package.h"

namespace xps {

class ReachPackage : public XpsPackage {
 public:
  explicit ReachPackage(qvReportDoc* owner = nullptr);

  // ---- Reading ----
  void Open(qvIOBasic& stream) override;
  void ApplyPageSize(std::size_t index, qvPageFormat& format) override;
  std::vector<qvRef<qvPDFObject>> ConvertPage(std::size_t index, qvReportPage& page) override;

  // ---- Writing: false when it failed ----
  FixedDocument& AddDocument();
  // All that it holds, and the types last; closes the writer. Pages and pictures that went to the
  // writer before need not be held, for their names tell their types. An opened package is written
  // as it was read, and takes no further documents.
  bool CompleteSave(opc::ZipWriter& writer);

 protected:
  void AddPackageRelationships() override;

 private:
  // Its pages and its structure. The number is that among the documents; the index of its first
  // page goes on to that of the next document.
  void ReadDocument(FixedDocument& document, std::size_t number, std::int32_t& page_index);
  void ReadPackageLevelPart(opc::RelationshipType type);
  // Where a link of that type leads from the part; else the usual place, if there is such a part.
  std::optional<PartName> FindRelated(const PartName& holder, opc::RelationshipType type,
                                      const PartName& usual);
  void ReadStructurePart(const PartName& holder, opc::RelationshipType type, const PartName& usual,
                         const std::function<void(const MarkupSource&)>& read);

  std::vector<std::shared_ptr<opc::MetroPart>> package_level_parts_;
};

}  // namespace xps
