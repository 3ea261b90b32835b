#include "pdf/document/encryption/encryption.h"

#include "pdf/document/document.h"
#include "pdf/document/encryption/standard_cipher.h"
#include "pdf/syntax/reading/source.h"

// ---- The dictionary --------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFEncryptInfo::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFEncryptInfo::Filter>(1, "Filter", {.help = u"Security handler"}),
      Key<Integer, &qvPDFEncryptInfo::V>(2, "V", {.help = u"Algorithm"}),
      Key<Integer, &qvPDFEncryptInfo::R>(3, "R", {.help = u"Revision of the handler"}),
      Key<Integer, &qvPDFEncryptInfo::Length>(
          4, "Length", {.standard = 40, .since = 14, .help = u"Bits of the key"}),
      Key<Integer, &qvPDFEncryptInfo::P>(5, "P", {.always = true, .help = u"Permissions"}),
      Key<Block, &qvPDFEncryptInfo::O>(6, "O", {.help = u"Check of the owner's password"}),
      Key<Block, &qvPDFEncryptInfo::U>(7, "U", {.help = u"Check of the user's password"}),
      Key<Block, &qvPDFEncryptInfo::OE>(8, "OE", {.since = 17, .help = u"Key for the owner"}),
      Key<Block, &qvPDFEncryptInfo::UE>(9, "UE", {.since = 17, .help = u"Key for the user"}),
      Key<Block, &qvPDFEncryptInfo::Perms>(10, "Perms",
                                           {.since = 17, .help = u"Permissions, encrypted"}),
      Key<Dictionary, &qvPDFEncryptInfo::CF>(11, "CF", {.since = 15, .help = u"Crypt filters"}),
      Key<Name, &qvPDFEncryptInfo::StmF>(12, "StmF", {.since = 15, .help = u"That of streams"}),
      Key<Name, &qvPDFEncryptInfo::StrF>(13, "StrF", {.since = 15, .help = u"That of strings"}),
      Key<Name, &qvPDFEncryptInfo::EFF>(14, "EFF",
                                        {.since = 16, .help = u"That of embedded files"}),
      Key<Boolean, &qvPDFEncryptInfo::EncryptMetadata>(
          15, "EncryptMetadata", {.standard = 1, .since = 15, .help = u"Metadata too?"}),
  };
  return keys;
}

bool qvPDFEncryptInfo::SetContent(qvPDFContent content) {
  if (!qvPDFCoreObject::SetContent(std::move(content))) return false;
  // Some write the bits as a number without sign.
  if (Get("P").IsNumber()) P = static_cast<std::int32_t>(Get("P").ToInteger64());
  return true;
}

bool qvPDFEncryptInfo::IsSupported() const {
  if (Filter != "Standard") return false;
  if (V == 5)
    return (R == 5 || R == 6) && O.size() >= 48 && U.size() >= 48 && OE.size() >= 32 &&
           UE.size() >= 32;
  return (V == 1 || V == 2 || V == 4) && R >= 2 && R <= 4 && O.size() >= 32 && U.size() >= 32;
}

// Older keys depend on the numbers of objects, so a copy couldn't keep what it can't decrypt.
bool qvPDFEncryptInfo::GuardsOnlyAttachments() const {
  const auto is_plain = [](const qvName& filter) {
    return filter.IsEmpty() || filter == "Identity";
  };
  return V == 5 && is_plain(StmF) && is_plain(StrF) && !is_plain(EFF);
}

// The first revision knows only four of them.
static PDFPermission FindOlder(PDFPermission permission) {
  using enum PDFPermission;
  return permission == FillForms   ? Annotate
         : permission == Assemble  ? Modify
         : permission == PrintWell ? Print
                                   : permission;
}

bool qvPDFEncryptInfo::Permits(PDFPermission permission) const {
  if (R == 2) permission = FindOlder(permission);
  return has_owner_access_ || (P & static_cast<std::int32_t>(permission));
}

// ---- The cipher ------------------------------------------------------------------------

std::shared_ptr<IqvPDFCipher> qvPDFEncryptInfo::MakeCipher() const {
  using Method = qvPDFStandardCipher::Method;
  qvPDFStandardCipher::Rules rules;
  rules.key = key_;
  rules.has_object_keys = V != 5;
  if (V < 4) return std::make_shared<qvPDFStandardCipher>(std::move(rules));

  rules.has_filters = true;
  rules.encrypts_metadata = EncryptMetadata;
  for (const auto& [name, filter] : CF) {
    if (!filter.GetDictionary() || !HasKey()) continue;
    const std::string_view method = (*filter.GetDictionary())["CFM"].Bytes();
    Method& known = rules.filters[std::string(name.View())];
    known = method.starts_with("AES")  ? Method::AES
            : method == "V2" && V == 4 ? Method::RC4
                                       : Method::None;
  }
  const auto find = [&](std::string_view name) {
    const auto filter = rules.filters.find(name);
    return filter != rules.filters.end() ? filter->second : Method::None;  // "Identity"
  };
  rules.streams = find(StmF);
  rules.strings = find(StrF);
  rules.embedded_files = EFF.IsEmpty() ? rules.streams : find(EFF);
  return std::make_shared<qvPDFStandardCipher>(std::move(rules));
}

// ---- The document ----------------------------------------------------------------------

// Readers need all of it before they can decrypt anything, so none of it may become an object of
// its own in a copy: those are encrypted, and packed into encrypted streams.
static void TakeInReferences(qvVariant& value, qvPDFSource& source, int& values_left) {
  value = --values_left > 0 ? source.Resolve(value) : qvVariant();
  if (CVariantArray* const items = value.GetArray()) {
    for (qvVariant& item : *items)
      TakeInReferences(item, source, values_left);
  } else if (qvDictionary* const keys = value.GetDictionary()) {
    for (auto& [name, item] : *keys)
      TakeInReferences(item, source, values_left);
  }
}

PDFOpenResult qvPDFDocument::ReadEncryptDictionary(qvPDFSource& source, std::string_view password) {
  encryption_.reset();
  const qvVariant& entry = trailer_["Encrypt"];
  if (entry.IsEmpty()) return PDFOpenResult::Opened;
  const std::uint32_t number = entry.GetNumber();
  qvVariant value = entry;
  int values_left = 500;  // references may lead in a circle
  TakeInReferences(value, source, values_left);
  if (!value.GetDictionary()) return PDFOpenResult::Damaged;
  auto encryption = qvMakeRef<qvPDFEncryptInfo>();
  encryption->ReadValue(std::move(value), &source);
  if (!encryption->IsSupported()) {
    source.ReportError(number, "Document", "Encrypt", -6, "");
    return PDFOpenResult::UnsupportedEncryption;
  }
  const qvVariant identifier = source.Resolve(trailer_["ID"]);
  const CVariantArray* const parts = identifier.GetArray();
  const qvVariant first = parts && !parts->IsEmpty() ? source.Resolve((*parts)[0]) : qvVariant();
  const bool is_open = encryption->Authenticate(password, first.Bytes()) ||
                       (password.empty() && encryption->GuardsOnlyAttachments());
  if (!is_open) return PDFOpenResult::WrongPassword;
  source.SetCipher(encryption->MakeCipher(), number);
  encryption_ = std::move(encryption);
  return PDFOpenResult::Opened;
}

bool qvPDFDocument::EncryptInit(std::string_view owner_password, std::string_view user_password,
                                std::uint32_t permissions, int key_length) {
  if (owner_password.empty() && user_password.empty()) {
    encryption_.reset();
    return true;
  }
  if (key_length != 40 && key_length != 128 && key_length != 256) return false;
  const qvDictionary old_filters = encryption_ ? encryption_->CF : qvDictionary();
  encryption_ = qvMakeRef<qvPDFEncryptInfo>();
  encryption_->SetPasswords(owner_password, user_password, permissions, key_length,
                            GetFileIdentifier(0));
  if (key_length == 40) return true;
  // Streams that name a filter of their own must find it again.
  for (const auto& [name, filter] : old_filters)
    encryption_->CF.Set(name, qvVariant(encryption_->CF["StdCF"]));
  const std::string_view version = key_length == 128 ? "1.6" : "1.7";
  if (GetVersion() < version) SetVersion(version);
  return true;
}

std::shared_ptr<IqvPDFCipher> qvPDFDocument::MakeSaveCipher() {
  if (!encryption_ || !save_settings_.encrypts) return nullptr;
  if (GetFileIdentifier(0).empty()) MakeFileIdentifier();
  encryption_->SetIdentifier(GetFileIdentifier(0));
  return encryption_->MakeCipher();
}

bool qvPDFDocument::Permits(PDFPermission permission) const {
  return !encryption_ || encryption_->Permits(permission);
}

bool qvPDFDocument::AreAttachmentsLocked() const {
  return encryption_ && !encryption_->HasKey();
}
