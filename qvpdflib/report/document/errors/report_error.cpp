#include <algorithm>
#include <limits>

#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/document/errors/report_error.h"
#include "report/model/object_rows.h"

namespace {

using Facts = qvReportError::Facts;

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

const AttributeTable& qvReportError::GetAttributeTable() const {
  static const AttributeTable table(error_rows);
  return table;
}

qvReportDoc::PageReading::PageReading(qvReportDoc& document, std::int32_t page)
    : document_(document), before_(std::exchange(document.page_being_read_, page)) {}

AttributeValue::Objects qvReportDoc::GetErrors() const {
  return file_ ? file_->errors : AttributeValue::Objects();
}

void qvReportDoc::AddError(std::int32_t object_id, const qvString& object_name,
                           const qvString& attribute_name, std::int32_t code,
                           const qvString& information, std::int64_t position) {
  qvReportDoc& top = topDocument();
  constexpr std::uint32_t is_error = 0x80000000;
  top.Pdf().SetWarningLevel(PDFWarning::SomethingRepaired | (code < 0 ? is_error : 0));

  AttributeValue::Objects& errors = top.File().errors;
  if (errors.size() >= qvReportError::most_in_a_document) return;
  constexpr std::int64_t furthest = std::numeric_limits<std::int32_t>::max();
  const auto place = static_cast<std::int32_t>(std::clamp<std::int64_t>(position, 0, furthest));
  Facts facts{
      top.page_being_read_ + 1, object_id, object_name, attribute_name, code, information, place};
  // A page is read again each time that it is drawn.
  const auto is_same = [&](const qvRef<qvObject>& known) {
    return static_cast<const qvReportError&>(*known).GetFacts() == facts;
  };
  if (std::any_of(errors.rbegin(), errors.rend(), is_same)) return;
  errors.emplace_back(qvMakeRef<qvReportError>(&top, std::move(facts)));
}

const std::string& qvReportDoc::GetExportError() {
  return topDocument().File().export_error;
}

void qvReportDoc::SetExportError(std::string cause) {
  topDocument().File().export_error = std::move(cause);
}

void qvReportPdfDocument::OnParseError(const qvPDFParseError& error) {
  report_.AddError(static_cast<std::int32_t>(error.number), qvString::FromBytes(error.type_name),
                   qvString::FromBytes(error.key_name), error.code,
                   qvString::FromBytes(error.message), error.position);
}
