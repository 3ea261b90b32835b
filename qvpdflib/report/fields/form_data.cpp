#include "report/fields/form_data.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/syntax/stream_wrapper.h"
#include "report/fields/form.h"

namespace {

bool HasData(const qvFieldEx& field) {
  const bool is_push_button =
      field.GetType() == qvObjectTypeButtonFormField && field.Has(PDFFieldFlag::PushButton);
  return field.GetType() != qvObjectTypePlainFormField &&
         field.GetType() != qvObjectTypeSignatureFormField && !is_push_button &&
         !field.Has(PDFFieldFlag::NoExport);
}

std::string MakeCell(const qvString& value) {
  const std::string text = value.ToUTF8();
  if (text.find_first_of("\r\n\t") == text.npos && !text.starts_with('"')) return text;
  std::string quoted = "\"";
  for (const char character : text)
    quoted.append(character == '"' ? 2 : 1, character);
  return quoted + '"';
}

}  // namespace

qvNamedFields::qvNamedFields(std::span<const qvString> names) {
  for (const qvString& name : names)
    names_.insert(name.ToWide());
}

bool qvNamedFields::Hold(const qvFieldEx& field) const {
  const std::u16string name = field.GetName().ToWide();
  for (std::size_t end = name.find(u'.'); end != name.npos; end = name.find(u'.', end + 1))
    if (names_.contains(name.substr(0, end))) return true;
  return names_.contains(name);
}

std::vector<qvFieldEx*> qvChooseFields(qvForm& form, const qvFieldChoice& choice) {
  const bool has_list = !choice.names.empty();
  const bool means_all = choice.names.size() == 1 && choice.names[0].IsEqualA("null");
  const qvNamedFields listed(choice.names);
  std::vector<qvFieldEx*> chosen;
  std::unordered_set<std::u16string> names;
  for (qvPDFAcroFormField* const keys : form.ListFields()) {
    qvFieldEx& field = form.GetField(*keys);
    const bool is_password =
        field.GetType() == qvObjectTypeTextFormField && field.Has(PDFFieldFlag::Password);
    if (!HasData(field) || (is_password && choice.without_passwords)) continue;
    const bool is_wanted = has_list ? means_all || listed.Hold(field)
                                    : choice.with_empty_ones || !field.GetValue().IsEmpty();
    if (is_wanted && names.insert(field.GetName().ToWide()).second) chosen.push_back(&field);
  }
  return chosen;
}

std::string qvWriteFDF(std::span<qvFieldEx* const> fields, const qvString& file_name) {
  StreamWrapper stream;
  stream.WriteString("%FDF-1.2\n%\xE2\xE3\xCF\xD3\n1 0 obj\n<</FDF <</F ");
  stream.WriteText(file_name);
  stream.WriteString(" /Fields 2 0 R>>>>\nendobj\n2 0 obj\n[\n");
  const auto add = [&](const qvString& name, const qvVariant& value) {
    stream.WriteValue(qvVariant::Dictionary({{"T", qvVariant::Text(name)}, {"V", value}}));
    stream.WriteString("\n");
  };
  add(qvString::FromBytes("PresortVersion"), qvVariant::ByteString("1"));
  for (const qvFieldEx* const field : fields) {
    const qvVariant value = field->GetExportValue();
    add(field->GetName(), value.IsEmpty() ? qvVariant::ByteString("") : value);
  }
  stream.WriteString("]\nendobj\ntrailer\n<</Root 1 0 R>>\n%%EOF");
  stream.Rewind(StreamAccess::Read);
  qvIOBasic& file = stream.GetStream();
  const Bytes bytes = file.ReadAll(static_cast<std::uint64_t>(file.GetLength()));
  return {bytes.begin(), bytes.end()};
}

std::string qvWriteFieldTable(std::span<qvFieldEx* const> fields) {
  std::string names;
  std::string values;
  for (const qvFieldEx* const field : fields) {
    const char* const before = field == fields.front() ? "" : "\t";
    names.append(before).append(MakeCell(field->GetName()));
    values.append(before).append(MakeCell(field->GetValue()));
  }
  return names + "\r\n" + values;
}
