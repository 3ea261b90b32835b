// A section of a report that is filled from data: which table it goes through, what of it counts
// and how it is grouped. It is no more than these settings.
#pragma once

#include "report/model/object.h"

class qvSection : public qvObject {
 public:
  explicit qvSection(qvReportDoc* document = nullptr);

  const AttributeTable& GetAttributeTable() const override;

 private:
  struct Group {
    qvString table;
    qvString group_by;
    qvString filter;
    bool on_new_page = false;
  };
  template <int Index, auto Member>
  static constexpr AttributeAccess InGroup();

  qvString main_table_;
  std::int32_t group_count_ = 0;
  qvString filter_;
  bool on_new_page_ = false;
  bool deletes_empty_ = true;
  Group groups_[2];
};
