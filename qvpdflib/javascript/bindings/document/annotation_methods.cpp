// Notes and attached files for scripts. They get copies: changing those changes nothing.
#include "core/text/date_pattern.h"
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/document/document_object.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "pdf/document/annotations/annot.h"
#include "pdf/document/pages/page.h"
#include "report/document/files/attachment.h"
#include "report/document/report_doc.h"

namespace {

// ---- Notes ----

// "Sun Jan  5 14:05:00 2020\n", in local time.
std::string WriteChangeTime(std::int64_t moment) {
  // The offset is asked for this moment, not for now, and is added before the seconds are split
  // into a date, so the parts of the date come out in local time.
  const qvDateTime date = qvDateFromSeconds(moment + qvLocalOffset(moment));
  // A day below 10 takes the pattern with two blanks, which keeps the text equally long: "Jan  5"
  // beside "Jan 15".
  return qvWriteDate(date.day < 10 ? "ddd mmm  d HH:MM:ss yyyy\n" : "ddd mmm d HH:MM:ss yyyy\n",
                     date);
}

JSObject* DescribeNote(const qvPDFAnnot& note, std::size_t page, JSLocalRoots& roots) {
  // BS may be null, and the style is then an empty text. The page is the index under which the
  // caller listed the note, counted from 0.
  return JSNewObject({{"name", JSStringFromQvString(note.NM, roots)},
                      {"author", JSStringFromQvString(note.T, roots)},
                      {"style", JSStringFromBytes(note.BS.Get() ? note.BS->S.View() : "", roots)},
                      {"type", JSStringFromBytes(note.Subtype.View(), roots)},
                      {"contents", JSStringFromQvString(note.Contents, roots)},
                      {"noteIcon", JSStringFromBytes(note.Name.View(), roots)},
                      {"popupOpen", note.Open},
                      {"page", page},
                      {"modTime", roots.NewString(WriteChangeTime(note.M))}},
                     roots);
}

// Without links, fields and signatures.
std::vector<const qvPDFAnnot*> ListNotes(qvReportDoc& document, std::size_t index) {
  // The list holds bare pointers into the document, so a caller has to hold its qvRef to the
  // document for as long as it uses them, as GetAnnot and GetAnnots do.
  std::vector<const qvPDFAnnot*> notes;
  qvPDFPage* const page = document.Pdf().GetPagePtr(index);
  // Without a page of that index the loop ends at once, and the list stays empty.
  for (std::size_t i = 0; page && i < page->GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page->GetAnnot(i);
    if (annotation && annotation->GetKind() == PDFAnnotKind::Plain) notes.push_back(annotation);
  }
  return notes;
}

[[noreturn]] void ThrowNoSuchPage(JSLocalRoots& roots) {
  JSThrowTypeError("Page number does not exist!", roots);
}

JSValue GetAnnot(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  if (arguments.Count() != 2) JSThrowTypeError("2 args required: page# and annot name", roots);
  // A negative number turns into a huge one here, so the one comparison with the page count below
  // refuses it too: -1 becomes the largest size_t.
  const auto page = static_cast<std::size_t>(JSToInt(arguments[0], roots));
  const qvString name = JSStringToQvString(arguments[1], roots);
  // Fetched only after both conversions, as these may run script code that clears the document.
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  if (page >= document->GetPageCount()) ThrowNoSuchPage(roots);
  for (const qvPDFAnnot* const note : ListNotes(*document, page)) {
    // The first note of that name wins. A page that exists but has no such note gives null, while
    // a page that doesn't exist throws.
    if (note->NM.IsEqual(name)) return DescribeNote(*note, page, roots);
  }
  return JSValue::Null();
}

constexpr std::int32_t notes_of_all_pages = -1;

// Order and filter are accepted, and change nothing.
std::int32_t ReadPageOfNotes(JSArguments arguments, JSLocalRoots& roots) {
  if (arguments.Count() == 0) return notes_of_all_pages;
  // Reading nPage may run a getter of the script, so this comes before GetAnnots takes hold of the
  // document.
  const JSValue named = arguments[0].ToObject(roots)->Get("nPage", roots);
  // {nPage: 3} asks for page 3, while {nPage: "3"} holds no number and so asks for all pages. The
  // number isn't compared with the page count here: one past the end matches no page in GetAnnots
  // and gives an empty array.
  if (arguments[0].IsObject()) return named.IsNumber() ? JSToInt(named, roots) : notes_of_all_pages;
  const std::int32_t page = JSToInt(arguments[0], roots);
  // Compared as signed 64 bit numbers, so that a negative page stays below the count and doesn't
  // throw. -1 then means all pages, and -2 matches none.
  if (page >= static_cast<std::int64_t>(JSNeedDocument(roots)->GetPageCount()))
    ThrowNoSuchPage(roots);
  return page;
}

JSValue GetAnnots(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  const std::int32_t wanted = ReadPageOfNotes(arguments, roots);
  const qvRef<qvReportDoc> document = JSNeedDocument(roots);
  auto* const notes = roots.Make<JSArray>();
  for (std::size_t page = 0; page < document->GetPageCount(); ++page) {
    // The mark for all pages has to be tested before the cast. Other negative numbers become
    // indexes that no page has.
    if (wanted != notes_of_all_pages && static_cast<std::size_t>(wanted) != page) continue;
    for (const qvPDFAnnot* const note : ListNotes(*document, page))
      notes->Push(DescribeNote(*note, page, roots));
  }
  return notes;
}

// ---- Attached files ----

std::string GetDataName(qvObject& attachment) {
  // Scripts know an attached file by its name without round brackets: "report(1).txt" is
  // "report1.txt" to them. GetDataObject compares with this form, and DescribeAttachment hands it
  // out, so a name read from one object finds the same file again.
  std::string name = JSReadAttribute(attachment, u"FileName").ToString().ToUTF8();
  JSEraseCharacters(name, "()");
  return name;
}

JSObject* DescribeAttachment(qvObject& attachment, JSLocalRoots& roots) {
  const JSString* const name = roots.NewString(GetDataName(attachment));
  const std::string description = JSReadAttribute(attachment, u"Description").ToString().ToUTF8();
  // A missing description becomes the text "null" and not the value null, so a script that
  // compares it with null gets false.
  return JSNewObject(
      {{"name", name},
       {"path", name},
       {"description", roots.NewString(description.empty() ? "null" : description)},
       {"size", JSReadAttribute(attachment, u"FileSize").ToInteger()},
       {"MIMEType", JSStringFromQvString(JSReadAttribute(attachment, u"Type").ToString(), roots)}},
      roots);
}

JSValue GetDataObject(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSCheckThisDocument(environment, roots);
  // Only the name asked for is trimmed, of blanks and tabs. The view is good for as long as the
  // roots, which covers the loop.
  const std::string_view name = JSTrimCharacters(JSToText(arguments[0], roots), " \t");
  for (const qvRef<qvObject>& attachment : qvReportAttachment::List(*JSNeedDocument(roots))) {
    // The first match in the list wins. "a(1).txt" and "a1.txt" are both called "a1.txt" here, so
    // the later one can't be reached by name, but it does appear in dataObjects.
    if (GetDataName(*attachment) == name) return DescribeAttachment(*attachment, roots);
  }
  return JSValue::Null();
}

constexpr JSMethod annotation_methods[] = {
    {"getAnnot", 2, GetAnnot},
    {"getAnnots", 4, GetAnnots},
    {"getDataObject", 1, GetDataObject},
};

}  // namespace

// The span refers to a constant array that lives as long as the program, so callers may keep it.
std::span<const JSMethod> JSAnnotationMethods() {
  return annotation_methods;
}

// Serves the property dataObjects. Each read builds a new array with new objects, so two reads
// never give the same object, and what a script changes in one is gone at the next read.
JSValue JSListDataObjects(qvReportDoc& document, JSLocalRoots& roots) {
  auto* const objects = roots.Make<JSArray>();
  for (const qvRef<qvObject>& attachment : qvReportAttachment::List(document))
    objects->Push(DescribeAttachment(*attachment, roots));
  return objects;
}
