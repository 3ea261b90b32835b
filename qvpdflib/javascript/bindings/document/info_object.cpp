/*
 * Answers a script's reads and writes of document information straight from the document, with no
 * copy kept here. The standard names go to attributes of the report document, other names to text
 * entries of the PDF's own info. ReadInfoEntry serves the reads and also tells PutComputed whether
 * a write would change anything.
 */
#include "javascript/bindings/document/info_object.h"

#include <algorithm>

#include "core/text/date_pattern.h"
#include "core/text/dates.h"
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/script_context.h"
#include "platform/text.h"
#include "report/document/report_doc.h"

namespace {

// The document has attributes of these names.
constexpr std::string_view standard_entries[] = {"Title",   "Author",   "Subject",      "Keywords",
                                                 "Creator", "Producer", "CreationDate", "ModDate"};

bool IsStandardEntry(JSName name) {
  return std::ranges::count(standard_entries, name.Text()) != 0;
}

qvString ReadInfoEntry(qvReportDoc& document, JSName name) {
  qvString text;
  if (!IsStandardEntry(name)) {
    document.Pdf().GetInfo().GetTextValue(name.Text(), text);
    return text;
  }
  // An attribute whose name ends in "Date" is parsed to seconds and written in one UTC form; a
  // moment of 0 or less gives an empty text. A custom entry such as "ReviewDate" has returned
  // above, unparsed.
  text = JSReadAttribute(document, UTF8ToWide(name.Text())).ToString();
  if (!name.Text().ends_with("Date")) return text;
  const std::int64_t moment = qvParsePDFDate(text.ToUTF8());
  if (moment <= 0) return {};
  return qvString::FromUTF8(
      qvWriteDate("ddd, dd mmm yyyy HH:MM:ss UTC", qvDateFromSeconds(moment)));
}

}  // namespace

JSDocInfo::JSDocInfo(JSHeap& heap) : JSObject(heap, nullptr, JSClass::Host) {
  HasComputedProperties();
}

bool JSDocInfo::GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) {
  value = JSStringFromQvString(ReadInfoEntry(*JSNeedDocument(roots), name), roots);
  return true;
}

bool JSDocInfo::PutComputed(JSName name, JSValue value, JSLocalRoots& roots) {
  roots.Protect(name.String());
  const qvString text = JSKeptText(value, roots);
  const qvString key = JSKeptText(name.String(), roots);
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  // A custom entry is written only if its key isn't empty and its text differs, and only a write
  // that succeeds marks the document as changed.
  if (IsStandardEntry(name)) {
    JSWriteAttribute(*document, key.ToWide(), text);
  } else if (!key.IsEmpty() && !ReadInfoEntry(*document, name).IsEqual(text) &&
             document->Pdf().GetInfo().AddTextKey(key.ToUTF8(), text)) {
    document->ObjectChanged(*document);
  }
  return true;
}

// Custom entries give -1 and AddComputedNames leaves them out, though GetComputed reads them.
int JSDocInfo::ComputedFlags(JSName name) {
  return IsStandardEntry(name) ? 0 : -1;
}

void JSDocInfo::AddComputedNames(std::vector<JSName>& names) {
  for (const std::string_view name : standard_entries)
    names.push_back(Heap().Name(name));
}
