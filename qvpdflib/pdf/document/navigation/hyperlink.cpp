/*
 * Turns the action of a link into an address and an address into an action, and gives links to
 * places their Dest key. GetURL brings the action, wherever it stands, down to one dictionary and
 * reads the address from that. SetURL sorts its text into the body of an action, a path to launch
 * or a URI, in that order.
 */
#include "pdf/document/navigation/hyperlink.h"

#include "pdf/document/joining/key_join.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/syntax/reading/source.h"
#include "platform/text.h"

// ---- Addresses -------------------------------------------------------------------------

qvString qvPDFHyperLink::GetURL() const {
  qvPDFSource* const source = GetSource();
  qvVariant action = A.GetValue();
  qvPDFObjBase* object = action.GetObject();
  if (action.IsReference() && source) {
    object = source->GetObject(action.GetNumber());
    // A reference that gives no object is resolved to its plain value. Either way the keys are
    // read from a dictionary, and without one the address is empty.
    if (!object) action = source->Resolve(action);
  }
  if (auto* known = dynamic_cast<qvPDFCoreObject*>(object)) action = known->CopyContent().value;
  const qvDictionary* keys = action.GetDictionary();
  if (!keys) return {};
  const char* const key = (*keys)["S"].IsName("Launch") ? "F" : "URI";
  return source ? source->Resolve((*keys)[key]).PDFText() : (*keys)[key].PDFText();
}

void qvPDFHyperLink::HideFrame(qvPDFAnnot& link) {
  link.Border = {qvVariant::Integer(0), qvVariant::Integer(0), qvVariant::Integer(0)};
  link.Set("H", qvVariant::Name("N"));
}

// Addresses in PDF files are 7-bit text.
static std::string EscapeAddress(std::string_view address) {
  std::string escaped;
  for (const char byte : address) {
    const auto code = static_cast<std::uint8_t>(byte);
    // A percent sign passes unchanged, so escapes that are there already stay. Other bytes are
    // escaped one by one: é has two in UTF-8, 195 and 169, and gives two escapes.
    if (code < 128) {
      escaped += byte;
      continue;
    }
    AppendHex(escaped += '%', code, 2);
  }
  return escaped;
}

void qvPDFHyperLinkURL::SetURL(const qvString& url) {
  const std::string text = url.ToUTF8();
  if (text.starts_with("/S")) {
    qvPDFCoreObject action;
    action.ReadText("<<" + text + ">>");
    A.SetValue(action.GetContent());
    return;
  }
  // The length is tested first, so substr can't go past the end. "C:\a" is a path; "C:\" is too
  // short and "C:/a" has the wrong slash, so both become addresses.
  const bool is_path =
      text.size() > 3 && (text.starts_with("\\\\") || std::string_view(text).substr(1, 2) == ":\\");
  qvDictionary action{{"Type", qvVariant::Name("Action")}};
  if (is_path) {
    action.Append("S", qvVariant::Name("Launch"));
    qvString path = url;
    path.NarrowIfPossible();
    action.Append("F", qvVariant::Text(path));
    return A.SetValue(qvVariant::Dictionary(std::move(action)));
  }
  action.Append("S", qvVariant::Name("URI"));
  action.Append("URI", qvVariant::ByteString(EscapeAddress(text)));
  // Whoever clicks on it at once has to find the action.
  const auto address = qvMakeRef<qvPDFActionURI>();
  address->ReadValue(qvVariant::Dictionary(std::move(action)));
  A.Set(address);
}

// ---- Places ----------------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFHyperLinkBookmark::GetKeyTable() const {
  // Joined at the first call and then kept, since the span that is returned points into it.
  static const auto keys = qvJoinKeys(
      qvPDFAnnot::GetKeyTable(),
      {Key<KeyType::Object, &qvPDFHyperLinkBookmark::Dest>(
          70, "Dest", {.object_type = "Destination", .since = 13, .help = u"Where it leads"})});
  return keys;
}
