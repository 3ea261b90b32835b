#include "report/document/attributes/file_attributes.h"

#include <algorithm>
#include <charconv>

#include "core/streams/stream.h"
#include "pdf/document/catalog.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/doc_info.h"
#include "pdf/document/metadata/print_sequence.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/signing/document_signatures.h"

namespace {

// From 1 on, as the attributes count.
constexpr std::string_view layouts[] = {"SinglePage",     "OneColumn",   "TwoColumnLeft",
                                        "TwoColumnRight", "TwoPageLeft", "TwoPageRight"};
constexpr std::string_view modes[] = {"UseNone",    "UseOutlines", "UseThumbs",
                                      "FullScreen", "UseOC",       "UseAttachments"};

std::int32_t NumberOf(std::span<const std::string_view> names, std::string_view name) {
  const auto found = std::ranges::find(names, name);
  return found == names.end() ? 0 : static_cast<std::int32_t>(found - names.begin()) + 1;
}

std::string_view NameOf(std::span<const std::string_view> names, const AttributeValue& number) {
  const auto index = static_cast<std::size_t>(number.ToInteger()) - 1;
  return index < names.size() ? names[index] : std::string_view();
}

// Of attributes that no file holds.
AttributeValue GetKept(const qvReportDoc& document, const qvSettingKey& key) {
  const AttributeValue* const value = document.FindSetting(key);
  return value ? *value : qvString();
}

AttributeValue GetPassword(const qvReportDoc& document, const qvSettingKey& key, bool is_in_file) {
  if (is_in_file && !document.FindSetting(key))
    return qvString::FromUTF8(qvFileAttributes::password_of_file);
  return GetKept(document, key);
}

// Empty when the text makes no dictionary.
qvVariant ReadKeys(const AttributeValue& value) {
  std::string text = value.ToString().ToUTF8();
  if (!text.starts_with("<<")) text = "<<" + text + ">>";
  const auto object = qvMakeRef<qvPDFCoreObject>();
  return object->ReadText(text) ? object->GetContent() : qvVariant();
}

std::optional<AttributeValue::Integers> ReadPageSequence(const AttributeValue& value) {
  std::string text = value.ToString().ToUTF8();
  std::erase(text, ' ');
  AttributeValue::Integers pages;
  const char* const end = text.data() + text.size();
  for (const char* next = text.data(); next != end;) {
    const auto read = [&](std::int32_t& number) {
      next = std::from_chars(next, end, number = 0).ptr;
      return number > 0;
    };
    std::int32_t first = 0;
    if (!read(first)) return {};
    std::int32_t last = first;
    if (next != end && *next == '-' && (++next, !read(last))) return {};
    if (next != end && *next != ',' && *next != ';') return {};
    if (next != end) ++next;
    constexpr std::size_t most_pages = 1'000'000;
    if (pages.size() + static_cast<std::size_t>(std::abs(last - first)) >= most_pages) return {};
    for (; first != last; first += first < last ? 1 : -1)
      pages.push_back(first);
    pages.push_back(last);
  }
  return pages;
}

// The other one stays, and with it the rights and the cipher.
void SetPassword(qvReportDoc& document, const qvSettingKey& key, const AttributeValue& value) {
  qvString text = value.ToString();
  text.ToMultiByte();
  const std::string_view password = text.Bytes();
  const bool is_owners = key.id == qvSettingKey(u"OwnerPassword").id;
  const std::string_view owner = is_owners ? password : "";
  const std::string_view user = is_owners ? "" : password;
  qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  if (!encryption) {
    const auto all = static_cast<std::uint32_t>(Varkel::Folvane::IqvPermissions::qvPermissionsAll);
    document.Encrypt(owner, user, all, 128);
    return;
  }
  using Given = std::optional<std::string_view>;
  if (!encryption->ChangePasswords(is_owners ? Given(owner) : std::nullopt,
                                   is_owners ? std::nullopt : Given(user)))
    return;
  if (encryption->HasNoPassword()) document.Pdf().EncryptInit("", "", 0, 0);
  document.SetModified(true);
  document.KeepSetting(key, value);
  if (!password.empty()) qvStopSavingArchives(document);
}

}  // namespace

AttributeValue qvFileAttributes::GetVersion(Document& document) {
  return qvString::FromBytes(document.Pdf().GetVersion());
}

// Who asks for what a signed file has gets that file, and no other.
static bool IsInSignedFile(qvReportDoc& document, const AttributeValue& now,
                           const AttributeValue& value) {
  return now.ToString().IsEqual(value.ToString()) && document.GetSignatures().TakePartInSave();
}

void qvFileAttributes::SetVersion(Document& document, const AttributeValue& value) {
  if (IsInSignedFile(document, GetVersion(document), value)) return;
  document.Pdf().SetVersion(value.ToString().ToUTF8());
  document.Pdf().GetCatalog().Version = {};
  document.KeepSetting(u"PdfVersion", value);
}

bool qvFileAttributes::IsVersion(const AttributeValue& value) {
  const std::string text = value.ToString().ToUTF8();
  return text == "2.0" || (text.size() == 3 && text >= "1.0" && text <= "1.7");
}

// ---- How readers show it ----

AttributeValue qvFileAttributes::GetPageLayout(Document& document) {
  return NumberOf(layouts, document.Pdf().GetCatalog().PageLayout);
}

void qvFileAttributes::SetPageLayout(Document& document, const AttributeValue& value) {
  document.Pdf().GetCatalog().PageLayout = NameOf(layouts, value);
}

AttributeValue qvFileAttributes::GetPageMode(Document& document) {
  return NumberOf(modes, document.Pdf().GetCatalog().PageMode);
}

void qvFileAttributes::SetPageMode(Document& document, const AttributeValue& value) {
  document.Pdf().GetCatalog().PageMode = NameOf(modes, value);
}

AttributeValue qvFileAttributes::GetLanguage(Document& document) {
  return document.Pdf().GetCatalog().Lang;
}

void qvFileAttributes::SetLanguage(Document& document, const AttributeValue& value) {
  document.Pdf().GetCatalog().Lang = value.ToString();
}

AttributeValue qvFileAttributes::GetViewerPreferences(Document& document) {
  const qvPDFCatalog& catalog = document.Pdf().GetCatalog();
  const auto resolve = [&](const qvVariant& value) {
    return catalog.GetSource() ? catalog.GetSource()->Resolve(value) : value;
  };
  const qvVariant preferences = resolve(catalog.ViewerPreferences);
  if (!preferences.GetDictionary()) return qvString();
  const auto text = std::make_shared<qvBasicStream>();
  StreamWrapper stream(text);
  for (const auto& [name, value] : *preferences.GetDictionary())
    stream.WriteKey(name, resolve(value));
  const auto bytes = text->Data();
  return qvString::FromBytes({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

void qvFileAttributes::SetViewerPreferences(Document& document, const AttributeValue& value) {
  document.Pdf().GetCatalog().ViewerPreferences =
      value.ToString().IsEmpty() ? qvVariant() : ReadKeys(value);
}

bool qvFileAttributes::AreViewerPreferences(const AttributeValue& value) {
  const qvVariant keys = ReadKeys(value);
  return value.ToString().IsEmpty() || (keys.GetDictionary() && !keys.GetDictionary()->IsEmpty());
}

AttributeValue qvFileAttributes::GetRotation(Document& document) {
  const qvPDFPage* const page = document.Pdf().GetCurrentPage();
  return page ? page->GetPageFormat().Rotation : 0;
}

// ---- How it is printed ----

AttributeValue qvFileAttributes::GetDuplex(Document& document) {
  return qvGetDocInfo(document.Pdf()).Duplex;
}

void qvFileAttributes::SetDuplex(Document& document, const AttributeValue& value) {
  qvGetDocInfo(document.Pdf()).Duplex = value.ToInteger();
}

AttributeValue qvFileAttributes::GetPrintSequence(Document& document) {
  return qvGetPrintSequence(document.Pdf());
}

void qvFileAttributes::SetPrintSequence(Document& document, const AttributeValue& value) {
  qvSetPrintSequence(document.Pdf(), AttributeValue(value).Take<AttributeValue::Integers>());
}

AttributeValue qvFileAttributes::GetDevMode(Document& document) {
  const std::string& block = qvGetDocInfo(document.Pdf()).TargetPrinterDevmode;
  return AttributeValue::Data(block.begin(), block.end());
}

void qvFileAttributes::SetDevMode(Document& document, const AttributeValue& value) {
  const auto block = AttributeValue(value).Take<AttributeValue::Data>();
  qvGetDocInfo(document.Pdf()).TargetPrinterDevmode.assign(block.begin(), block.end());
}

AttributeValue qvFileAttributes::GetMediaMap(Document& document) {
  return qvString::FromBytes(qvGetDocInfo(document.Pdf()).MediaMap);
}

void qvFileAttributes::SetMediaMap(Document& document, const AttributeValue& value) {
  qvString text = value.ToString();
  text.ToMultiByte();
  qvGetDocInfo(document.Pdf()).MediaMap = text.Bytes();
}

// ---- Metadata ----

// Until a host decides, what the file has is kept.
AttributeValue qvFileAttributes::GetMetadataMode(Document& document) {
  if (const AttributeValue* const mode = document.FindSetting(u"Metadata")) return *mode;
  return document.Pdf().GetCatalog().Metadata.Get() ? PDFConformance::External
                                                    : PDFConformance::None;
}

void qvFileAttributes::SetMetadataMode(Document& document, const AttributeValue& value) {
  if (IsInSignedFile(document, GetMetadataMode(document), value)) return;
  document.KeepSetting(u"Metadata", value);
}

AttributeValue qvFileAttributes::GetMetadata(Document& document) {
  const qvPDFMetadata* const metadata = document.Pdf().GetCatalog().Metadata.Get();
  return qvString::FromUTF8(metadata ? metadata->GetPacket() : "");
}

void qvFileAttributes::SetMetadata(Document& document, const AttributeValue& value) {
  qvPDFLink<qvPDFMetadata>& link = document.Pdf().GetCatalog().Metadata;
  if (value.ToString().IsEmpty()) return link.Clear();
  link.Set(qvMakeRef<qvPDFMetadata>());
  link->SetPacket(value.ToString().ToUTF8());
  SetMetadataMode(document, PDFConformance::External);
}

// ---- Encryption ----

AttributeValue qvFileAttributes::GetPermissions(Document& document) {
  const qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  if (!encryption) return Varkel::Folvane::IqvPermissions::qvPermissionsAll;
  return encryption->P;
}

AttributeValue qvFileAttributes::GetKeyLength(Document& document) {
  const qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  if (!encryption) return 0;
  return encryption->V == 5 ? 256 : encryption->V == 4 ? 128 : encryption->Length;
}

AttributeValue qvFileAttributes::GetOwnerPassword(Document& document) {
  const qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  return GetPassword(document, u"OwnerPassword", encryption && encryption->HasOwnerPassword());
}

void qvFileAttributes::SetOwnerPassword(Document& document, const AttributeValue& value) {
  SetPassword(document, u"OwnerPassword", value);
}

AttributeValue qvFileAttributes::GetUserPassword(Document& document) {
  const qvPDFEncryptInfo* const encryption = document.Pdf().GetEncryption();
  return GetPassword(document, u"UserPassword", encryption && encryption->HasUserPassword());
}

void qvFileAttributes::SetUserPassword(Document& document, const AttributeValue& value) {
  SetPassword(document, u"UserPassword", value);
}

// ---- The pages that are saved ----

AttributeValue qvFileAttributes::GetPageSequence(Document& document) {
  const auto pages = GetKept(document, u"PageSequence").Take<AttributeValue::Integers>();
  std::string text;
  for (auto first = pages.begin(); first != pages.end(); ++first) {
    text.append(text.empty() ? "" : ",").append(std::to_string(*first));
    const auto begin = first;
    while (first + 1 != pages.end() && first[1] - std::int64_t{*first} == 1)
      ++first;
    if (first != begin) text.append("-").append(std::to_string(*first));
  }
  return qvString::FromBytes(text);
}

void qvFileAttributes::SetPageSequence(Document& document, const AttributeValue& value) {
  if (auto pages = ReadPageSequence(value))
    document.KeepSetting(u"PageSequence", std::move(*pages));
}

bool qvFileAttributes::IsPageSequence(const AttributeValue& value) {
  return ReadPageSequence(value).has_value();
}
