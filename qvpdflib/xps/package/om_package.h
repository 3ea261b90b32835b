// The usual road into an XPS file. A page is read when it is needed and forgotten once it has
// become objects; a bad value costs its element, and all opacities count.
#pragma once

#include "xps/package/xps_package.h"

namespace xps {

class zwXpsOMPackage : public XpsPackage {
 public:
  explicit zwXpsOMPackage(qvReportDoc& owner) : XpsPackage(&owner, {}) {}

  void Open(qvIOBasic& stream) override;
  void ApplyPageSize(std::size_t index, qvPageFormat& format) override;
  std::vector<qvRef<qvPDFObject>> ConvertPage(std::size_t index, qvReportPage& page) override;

 private:
  // Only from the first tag; false when there is no such page.
  bool ReadPageAttributes(const PartName& name, FixedPage& page);
};

}  // namespace xps
