// What went wrong while a document was read, as hosts see it in the attribute "Errors". Only the
// top document's list fills: those inside of objects hand theirs up.
#pragma once

#include <cstdint>
#include <utility>

#include "report/document/errors/report_error.h"
#include "report/model/attributes/attribute_value.h"

class qvDocumentErrors {
 public:
  using List = AttributeValue::Objects;

  const List& GetAll() const { return all_; }
  // On the page that is being read. One that is there already isn't added again.
  void Add(qvReportDoc& document, qvReportError::Facts facts);
  // Both answer what was there before.
  List Exchange(List all) { return std::exchange(all_, std::move(all)); }
  std::int32_t ExchangePage(std::int32_t page) { return std::exchange(page_being_read_, page); }

 private:
  List all_;
  std::int32_t page_being_read_ = qvPDFObject::no_page;
};
