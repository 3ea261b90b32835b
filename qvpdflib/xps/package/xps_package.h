// What the two roads into an XPS file share: the way from the package to the pages of all its
// documents, the reading of a page, and the resources that pages name.
#pragma once

#include "core/packages/metro_package.h"
#include "core/packages/zip_package.h"
#include "report/document/host/external_document.h"
#include "xps/import/page_conversion.h"
#include "xps/markup/page_reader.h"

namespace xps {

// By the setting "useMSXpsOMPackage": a ReachPackage when that is 0, else a zwXpsOMPackage.
std::shared_ptr<IqvExternalDocument> CreatePackageForImport(qvReportDoc& owner);

class XpsPackage : public opc::MetroPackage, public IqvExternalDocument {
 public:
  ~XpsPackage() override;

  std::size_t GetPageCount() const override { return pages_.size(); }
  // In the order in which they are read.
  std::span<const std::shared_ptr<FixedDocument>> GetDocuments() const {
    return sequence_->Documents;
  }

 protected:
  // Without an owner it is only written.
  XpsPackage(qvReportDoc* owner, const ReadingRules& rules);

  // Up to the lists of the documents' pages.
  void OpenDocuments(qvIOBasic& stream);
  // Runs read(source) on the part. False, with a complaint, when the part is missing.
  bool ReadMarkup(const PartName& name, const std::function<void(const MarkupSource&)>& read);
  std::shared_ptr<FixedPage> ReadPage(const PartName& name);
  void ApplySize(double width, double height, qvPageFormat& format) const;
  std::vector<qvRef<qvPDFObject>> Convert(const FixedPage& source, qvReportPage& page,
                                          ConversionOptions options);
  // Around the conversion of a page. What is wrong with it is said once, and what it takes counts
  // once, however often it is converted.
  class Conversion {
   public:
    Conversion(XpsPackage& package, std::size_t index);
    ~Conversion();
    Conversion(const Conversion&) = delete;
    Conversion& operator=(const Conversion&) = delete;

   private:
    XpsPackage& package_;
    bool is_repeated_;
    std::int64_t allowance_;
  };

  qvWeak<qvReportDoc> owner_;
  const ReadingRules rules_;
  const Complaints complain_;
  std::optional<opc::ZipReader> reader_;
  const std::shared_ptr<FixedDocumentSequence> sequence_;
  std::vector<PageContent*> pages_;  // of all documents, one behind the other

 private:
  std::shared_ptr<const ResourceDictionary> LoadDictionary(const PartName& name);

  std::int64_t allowance_ = 0;
  std::uint64_t most_weight_of_part_ = 0;
  std::vector<bool> is_converted_;  // each page
  bool is_silent_ = false;
  std::optional<PackageResources> resources_;
  std::unordered_map<MetroString, std::shared_ptr<const ResourceDictionary>> dictionaries_;
};

}  // namespace xps
