/*
 * Describes an error to hosts as a table of read-only attributes, each of which reads one field of
 * the stored facts.
 */
#include "report/document/errors/report_error.h"

#include "report/model/object_rows.h"

namespace {

using Facts = qvReportError::Facts;

// The member pointer is a template argument, so the lambda captures nothing and the row can be
// built at compile time. The attribute's type has to suit that member.
template <auto Member>
constexpr Attribute Fact(std::uint16_t id, std::u16string_view name, AttributeType type) {
  return {.Id = id,
          .Category = '*',
          .Name = name,
          .Type = type,
          .Options = AttributeIsReadOnly,
          .Access = qvAccess<qvReportError>(
              [](const qvReportError& error) { return error.GetFacts().*Member; })};
}

constexpr Attribute error_rows[] = {
    {.Id = AttributeId::ObjectType,
     .Category = 'A',
     .Name = u"ObjectType",
     .Type = AttributeType::Enum,
     .Default = static_cast<std::int32_t>(qvObjectTypeError),
     .Options = AttributeIsReadOnly,
     .Access = qvObjectRows::ObjectType.Access},
    Fact<&Facts::PageNumber>(1, u"PageNumber", AttributeType::Int32),
    Fact<&Facts::ObjectID>(2, u"ObjectID", AttributeType::Int32),
    Fact<&Facts::ObjectName>(3, u"ObjectName", AttributeType::String),
    Fact<&Facts::AttributeName>(4, u"AttributeName", AttributeType::String),
    Fact<&Facts::ErrorCode>(5, u"ErrorCode", AttributeType::Int32),
    Fact<&Facts::AdditionalInfo>(6, u"AdditionalInfo", AttributeType::String),
    Fact<&Facts::StreamPosition>(7, u"StreamPosition", AttributeType::Int32),
};

}  // namespace

// The table is built at the first call and shared by all errors, as the rows hold no values of a
// single one.
const AttributeTable& qvReportError::GetAttributeTable() const {
  static const AttributeTable table(error_rows);
  return table;
}
