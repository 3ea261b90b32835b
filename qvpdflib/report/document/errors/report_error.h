// Something that went wrong while a document was read. The document makes these objects and lists
// them in its attribute "Errors"; hosts can only read them.
#pragma once

#include "report/objects/pdf_object.h"

class qvReportError : public qvPDFObject {
 public:
  struct Facts {
    std::int32_t PageNumber = 0;  // from 1; 0 = of no page
    std::int32_t ObjectID = 0;    // its number in the file
    qvString ObjectName;
    qvString AttributeName;
    std::int32_t ErrorCode = 0;  // below 0 an error, else a warning
    qvString AdditionalInfo;
    std::int32_t StreamPosition = 0;
    friend bool operator==(const Facts&, const Facts&) = default;
  };

  // A damaged file can have one for each of its bytes: the first ones tell enough.
  static constexpr std::size_t most_in_a_document = 1000;

  qvReportError(qvReportDoc* document, Facts facts)
      : qvPDFObject(qvObjectTypeError, document), facts_(std::move(facts)) {}

  const Facts& GetFacts() const { return facts_; }
  const AttributeTable& GetAttributeTable() const override;

 private:
  Facts facts_;
};
