// Texts that begin with "=": the document lends its objects to the evaluator, by the names that
// FindObject knows.
#include "evaluator/evaluator.h"
#include "evaluator/value_format.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"

namespace {

// A formula comes from a file, and what it reads goes onto a page. Blocks of data have no text, and
// may be keys or whole exports.
bool IsKeptFromFormulas(qvObject& object, const Attribute& row) {
  if (row.Type == AttributeType::Data) return true;
  if (row.Name.find(u"Password") != row.Name.npos) return row.Type != AttributeType::Boolean;
  const auto* const widget = dynamic_cast<qvFieldWidget*>(&object);
  const auto* const field = widget ? &widget->GetField() : dynamic_cast<qvFieldEx*>(&object);
  return field && field->Has(PDFFieldFlag::Password) && row.Name.ends_with(u"Value");
}

class FormulaObject final : public qvComObject<IDispatch> {
 public:
  explicit FormulaObject(qvObject& object) : object_(&object) {}

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override {
    const Attribute* const row = object_->FindAttribute(name);
    if (!row) return E_FAIL;
    return IsKeptFromFormulas(*object_, *row) ? E_ACCESSDENIED : object_->GetAttribute(row, value);
  }
  HRESULT SetProperty(std::u16string_view, const VARIANT&) override { return E_ACCESSDENIED; }

 private:
  qvRef<qvObject> object_;
};

qvRef<IDispatch> FindForFormula(qvReportDoc& document, std::u16string_view name) {
  // Inside of a table, that is still the document that the user knows.
  const auto begins_with = [&](std::u16string_view word) {
    return IsEqualIgnoringCase(name.substr(0, word.size()), word);
  };
  const bool is_of_top = begins_with(u"Document") || begins_with(u"Pages[");
  if (is_of_top && document.GetParentDocument()) return nullptr;
  qvObject* const object = document.FindObject(qvString::FromWide(name));
  return object ? qvMakeRef<FormulaObject>(*object) : nullptr;
}

}  // namespace

class qvDocumentFormulas {
 public:
  explicit qvDocumentFormulas(qvReportDoc& document)
      : container(
            [&document](std::u16string_view name) { return FindForFormula(document, name); }) {
    evaluator.SetContainer(&container);
  }

  qvContainer container;
  qvEvaluator evaluator;
};

// A table may have gone into another document since it was last asked.
qvDocumentFormulas& qvReportDoc::GetFormulas() {
  if (!formulas_) formulas_ = std::make_shared<qvDocumentFormulas>(*this);
  qvReportDoc* const parent = GetParentDocument();
  formulas_->container.SetOuterContainer(parent ? &parent->GetFormulas().container : nullptr);
  return *formulas_;
}

qvString qvReportDoc::EvaluateExpression(qvPDFObject& context, const qvString& text) {
  return EvaluateExpressionText(context, text, {}, 0);
}

qvString qvReportDoc::EvaluateExpressionText(qvPDFObject& context, const qvString& text,
                                             const qvString& format, int data_type) {
  if (text.GetAt(0) != u'=') return text;
  const qvRef<qvReportDoc> alive(this);
  std::string expression = text.Mid(1).ToUTF8();
  if (!topDocument().container_->Fire_EvaluateExpression(&context, expression))
    return qvString::FromUTF8(expression);
  const VARIANT value = GetFormulas().evaluator.Evaluate(UTF8ToWide(expression));
  return qvString::FromWide(
      qvFormatValue(value, format.ToWide(), static_cast<Varkel::Folvane::IqvDataType>(data_type)));
}
