// The requests that jobs make of a converter to PDF. All are taken off the stack; only the metadata
// of the document, which comes in a named stream, reaches the client.
#include <algorithm>

#include "psinterpreter/files/file.h"
#include "psinterpreter/operators/tables.h"

namespace {

// These end a namespace that an OBJ request has opened by itself.
constexpr std::string_view closing_kinds[] = {"ANN",
                                              "ARTICLE",
                                              "BDC",
                                              "BMC",
                                              "BP",
                                              "DEST",
                                              "DOCINFO",
                                              "DOCVIEW",
                                              "DP",
                                              "EMBED",
                                              "EMC",
                                              "EP",
                                              "MP",
                                              "Metadata",
                                              "NI",
                                              "OUT",
                                              "PAGE",
                                              "PAGELABEL",
                                              "PAGES",
                                              "SP",
                                              "SetTransparency",
                                              "StAttr",
                                              "StBDC",
                                              "StBMC",
                                              "StBookmarkRoot",
                                              "StClassMap",
                                              "StOBJ",
                                              "StRetrieve",
                                              "StRoleMap",
                                              "StStore",
                                              "StPNE",
                                              "StPop",
                                              "StPopAll",
                                              "StPush",
                                              "StUpdate"};

// Objects are named by a name in braces.
const psName* ReferencedName(const psObject& reference) {
  // `{Catalog}` gives the name Catalog. Anything that isn't a procedure, an empty one, or one that
  // begins with something else such as a string gives null, which the callers have to expect. The
  // length is tested first because an empty procedure has no first element to read.
  if (!reference.IsProcedure() || reference.Length() == 0) return nullptr;
  const psObject& first = reference.AsArray()[0];
  return first.Is(psType::Name) ? first.AsName() : nullptr;
}

void PushNamespace(psInterpreter& ps) {
  ps.marks.stack.push_back({{}, psCharge(ps.Memory(), 2 * sizeof(psMarkNamespaces::Namespace))});
}

// A pop with nothing open does no harm. The flag is cleared in any case: were it left set, a later
// request from closing_kinds would close a namespace that the job has pushed itself.
void PopNamespace(psMarkNamespaces& marks) {
  if (!marks.stack.empty()) marks.stack.pop_back();
  marks.is_implicit = false;
}

// Repeated requests for one name join their data in the order they come, in the topmost namespace.
// Data that is neither a string nor a file counts as empty and is dropped, as is data for an
// unnamed object or with no namespace open.
void AppendToStream(psInterpreter& ps, const psObject& reference, const psObject& data) {
  constexpr std::size_t entry_size = 128;
  psCharge charge(ps.Memory());
  // A file is read even when nobody wants it: its data isn't meant to be run.
  const Bytes read = data.Is(psType::File) ? data.AsFile().ReadAll(charge) : Bytes();
  // This is a view of the operand's string or of `read`, so both must stay alive until the append
  // below.
  const ByteView bytes = data.Is(psType::String) ? ByteView(data.AsBytes()) : read;
  const psName* name = ReferencedName(reference);
  if (!name || ps.marks.stack.empty() || bytes.empty()) return;
  psMarkNamespaces::Namespace& names = ps.marks.stack.back();
  // Counted before the text grows, and again for further data of the same stream: 100 bytes add
  // 128 + 200 = 328. The charge belongs to the namespace and goes with it.
  names.charge.Add(entry_size + 2 * bytes.size());
  names.streams[name].append(bytes.begin(), bytes.end());
}

// Takes at most one of each blank from either end in a pass, and stops after a pass that removes
// nothing. " #20 x" becomes " x" in the first pass and "x" in the second; a third finds no more.
// The answer is a view into the argument, so it lives no longer than that text.
std::string_view Trimmed(std::string_view text) {
  for (std::size_t before = text.npos; text.size() != before;) {
    before = text.size();
    for (const std::string_view blank : {" ", "\t", "\r", "\n", "#20"}) {
      if (text.starts_with(blank)) text.remove_prefix(blank.size());
      if (text.ends_with(blank)) text.remove_suffix(blank.size());
    }
  }
  return text;
}

// Looks in the topmost namespace alone, and leaves the stream there. A reference without a name
// searches for null, which AppendToStream doesn't store, so nothing is found.
void EmitCatalogText(psInterpreter& ps, const psObject& target, const psObject& reference) {
  const psName* owner = ReferencedName(target);
  if (!owner || owner->text != "Catalog" || ps.marks.stack.empty()) return;
  const auto& streams = ps.marks.stack.back().streams;
  const auto stream = streams.find(ReferencedName(reference));
  if (stream == streams.end()) return;
  ps.Output().Client().OnCatalogText(Trimmed(stream->second));
}

void PdfMark(psInterpreter& ps) {
  const std::string_view kind = ps.Pop(psType::Name).AsText();
  const std::size_t count = ps.CountToMark();
  // Copied before the operands are dropped. Of two operands `first` is the lower one; for any
  // other count both are the topmost object, which is the mark itself when there are no operands.
  // That is why the requests below test the count before they use them.
  const psObject first = ps.Top(count == 2 ? 1 : 0), last = ps.Top();
  psClearToMark(ps);

  if (kind == "NamespacePush") PushNamespace(ps);
  if (kind == "NamespacePop") PopNamespace(ps.marks);
  // An OBJ request opens a namespace only when none is open, so it doesn't hide the streams of one
  // that the job has pushed.
  if (kind == "OBJ" && count == 4 && ps.marks.stack.empty()) {
    PushNamespace(ps);
    ps.marks.is_implicit = true;
  }
  // Two operands are a stream and its data. A PUT into an array has an index as well, so its count
  // is three and it is passed over.
  if (kind == "PUT" && count == 2) AppendToStream(ps, first, last);
  if (kind == "Metadata" && count == 2) EmitCatalogText(ps, first, last);
  // This comes last because Metadata is itself a closing kind: its stream must be sent before the
  // namespace that holds it goes. OBJ and PUT aren't in the list, so the namespace lasts from the
  // one through the other.
  if (ps.marks.is_implicit && std::ranges::count(closing_kinds, kind) > 0) PopNamespace(ps.marks);
}

constexpr psOperatorEntry mark_operators[] = {
    {"pdfmark", PdfMark},
};

}  // namespace

psOperatorTable psMarkOperators() {
  return mark_operators;
}
