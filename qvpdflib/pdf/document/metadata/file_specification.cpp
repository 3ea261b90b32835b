/*
 * Describes files that a document names or carries, and moves their bytes in and out. A
 * specification holds the names and leads through EF to a set of forms, and these to the stream
 * with the bytes and its parameters. qvEmbedFile reads a file from disk and calls Embed, which
 * calls SetFile on a new stream; SaveEmbeddedFile goes the other way by way of GetEmbeddedFile.
 * The key tables tie the dictionary keys to the members of each class.
 */
#include "pdf/document/metadata/file_specification.h"

#include <algorithm>
#include <chrono>

#include "core/ciphers/md5.h"
#include "platform/system/files.h"
#include "platform/text.h"

std::span<const DictionaryEntries> qvPDFMacOSFileInfo::GetKeyTable() const {
  using enum KeyType;
  // Static here and in the tables below, because the caller gets a span of it and no copy.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &qvPDFMacOSFileInfo::Subtype>(1, "Subtype", {.since = 13, .help = u"Type"}),
      Key<Integer, &qvPDFMacOSFileInfo::Creator>(2, "Creator", {.since = 13, .help = u"Program"}),
      Key<Object, &qvPDFMacOSFileInfo::ResFork>(
          3, "ResFork", {.object_type = "PDFCoreObject", .since = 13, .help = u"Resources"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFEmbeddedFileParam::GetKeyTable() const {
  using enum KeyType;
  // CheckSum is a Block, for it holds the 16 raw bytes of the digest and no text.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &qvPDFEmbeddedFileParam::Size>(1, "Size", {.since = 13, .help = u"Bytes"}),
      Key<Date, &qvPDFEmbeddedFileParam::CreationDate>(2, "CreationDate",
                                                       {.since = 13, .help = u"When it was made"}),
      Key<Date, &qvPDFEmbeddedFileParam::ModDate>(3, "ModDate",
                                                  {.since = 13, .help = u"Last change"}),
      Key<Object, &qvPDFEmbeddedFileParam::Mac>(
          4, "Mac", {.object_type = "MacOSFileInfo", .since = 13, .help = u"More for one system"}),
      Key<Block, &qvPDFEmbeddedFileParam::CheckSum>(5, "CheckSum", {.since = 13, .help = u"MD5"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFEmbeddedFile::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFEmbeddedFile::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<Name, &qvPDFEmbeddedFile::Subtype>(2, "Subtype", {.since = 13, .help = u"MIME type"}),
      Key<Object, &qvPDFEmbeddedFile::Params>(3, "Params",
                                              {.object_type = "EmbeddedFileParam",
                                               .in_place = true,
                                               .since = 13,
                                               .help = u"About the file"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFSubFileSpecification::GetKeyTable() const {
  using enum KeyType;
  // The five keys have the same type of object, so one stream can stand under several of them, as
  // Embed makes use of.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvPDFSubFileSpecification::F>(
          1, "F", {.object_type = "EmbeddedFile", .since = 13, .help = u"The file"}),
      Key<Object, &qvPDFSubFileSpecification::UF>(
          2, "UF", {.object_type = "EmbeddedFile", .since = 13, .help = u"The file"}),
      Key<Object, &qvPDFSubFileSpecification::DOS>(
          3, "DOS", {.object_type = "EmbeddedFile", .since = 13, .help = u"The file"}),
      Key<Object, &qvPDFSubFileSpecification::Mac>(
          4, "Mac", {.object_type = "EmbeddedFile", .since = 13, .help = u"The file"}),
      Key<Object, &qvPDFSubFileSpecification::Unix>(
          5, "Unix", {.object_type = "EmbeddedFile", .since = 13, .help = u"The file"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFFileSpecification::GetKeyTable() const {
  using enum KeyType;
  // F is a Text in a std::string and UF a String in a qvString, so the two names need a conversion
  // between them; SetFileName and GetFileName do it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFFileSpecification::Type>(1, "Type", {.since = 11, .help = u"Type"}),
      Key<Name, &qvPDFFileSpecification::FS>(2, "FS", {.since = 11, .help = u"File system"}),
      Key<Text, &qvPDFFileSpecification::F>(3, "F", {.since = 11, .help = u"Name"}),
      Key<String, &qvPDFFileSpecification::UF>(4, "UF",
                                               {.since = 17, .help = u"Name in any characters"}),
      Key<String, &qvPDFFileSpecification::Desc>(5, "Desc", {.since = 16, .help = u"Description"}),
      Key<Name, &qvPDFFileSpecification::AFRelationship>(6, "AFRelationship",
                                                         {.since = 17, .help = u"To the document"}),
      Key<Object, &qvPDFFileSpecification::EF>(7, "EF",
                                               {.object_type = "SubFileSpecification",
                                                .in_place = true,
                                                .since = 13,
                                                .help = u"The file itself"}),
  };
  return keys;
}
// ---- The bytes -------------------------------------------------------------------------

void qvPDFEmbeddedFile::SetFile(Bytes data, std::string_view mime_type) {
  Type = "EmbeddedFile";
  Subtype = mime_type;
  // The parameters are made anew, so dates set earlier are lost. Whoever wants to set one has to
  // do it after this call.
  auto params = qvMakeRef<qvPDFEmbeddedFileParam>();
  // Size has 32 bits, so the count is capped before the cast: 3,000,000,000 bytes are noted as
  // 2,147,483,647.
  params->Size = static_cast<std::int32_t>(std::min<std::size_t>(data.size(), INT32_MAX));
  const qvMD5Context::Digest digest = qvMD5(data);
  params->CheckSum.assign(digest.begin(), digest.end());
  Params.Set(std::move(params));
  // Must come last, as it moves the bytes away that the size and the digest are taken from.
  GetBody().SetData(std::move(data));
}

// ---- The file in a document ------------------------------------------------------------

qvString qvPDFFileSpecification::GetFileName() const {
  // The wide name is preferred, as F may have lost characters. With neither, the object's own
  // content is read as the name.
  if (!UF.IsEmpty()) return UF;
  return F.empty() ? GetContent().PDFText() : qvString::FromPDFText(F);
}

void qvPDFFileSpecification::SetFileName(const qvString& name) {
  UF = name;
  // What Windows-1252 lacks becomes '_' in F, so a Greek "Ω.txt" is "_.txt" there and whole in UF.
  F = WideToWindows1252(name.ToWide(), '_');
}

qvPDFEmbeddedFile* qvPDFFileSpecification::GetEmbeddedFile() const {
  const qvPDFSubFileSpecification* const forms = EF.Get();
  if (!forms) return nullptr;
  // The first form that is there wins, with UF before F and those of single systems last. The
  // order only matters when the forms differ.
  for (const auto* form : {&forms->UF, &forms->F, &forms->Unix, &forms->Mac, &forms->DOS}) {
    if (qvPDFEmbeddedFile* const file = form->Get()) return file;
  }
  return nullptr;
}

void qvPDFFileSpecification::Embed(Bytes data, const qvString& name, std::string_view mime_type) {
  auto file = qvMakeRef<qvPDFEmbeddedFile>();
  file->SetFile(std::move(data), mime_type);
  auto forms = qvMakeRef<qvPDFSubFileSpecification>();
  // Both keys share one stream, so the bytes are held once.
  forms->F.Set(file);
  forms->UF.Set(file);
  // Replaces the former set of forms as a whole, so none of them still leads to older bytes.
  EF.Set(std::move(forms));
  Type = "Filespec";
  SetFileName(name);
}

bool qvPDFFileSpecification::SaveEmbeddedFile(const std::filesystem::path& path) const {
  qvPDFEmbeddedFile* const file = GetEmbeddedFile();
  // The data is fetched before the target is opened; without any, the path isn't touched.
  const std::optional<Bytes> data = file ? file->GetBody().GetData() : std::nullopt;
  if (!data) return false;
  qvReplaceFile target(path);
  // The steps depend on their order: Commit is reached only when the target opened and all bytes
  // went into it.
  return target.Error() == 0 && target.File().Append(data->data(), data->size()) &&
         target.Commit() == 0;
}

// 0 when the system doesn't say.
static std::int64_t FindLastChange(const std::filesystem::path& path) {
  using std::chrono::file_clock, std::chrono::system_clock;
  std::error_code error;
  // The form with an error code doesn't throw when the file can't be asked.
  const auto changed = std::filesystem::last_write_time(path, error);
  if (error) return 0;
  // The file clock may count from another start than the system clock, so the time is converted
  // first. to_time_t takes only the system clock's own precision, hence the cast.
  return system_clock::to_time_t(
      std::chrono::time_point_cast<system_clock::duration>(file_clock::to_sys(changed)));
}

qvRef<qvPDFFileSpecification> qvEmbedFile(const std::filesystem::path& path,
                                          const qvString& description, qvString name,
                                          std::string_view mime_type) {
  qvFile file;
  if (file.Open(path, qvFile::Mode::Read) != 0) return {};
  const std::int64_t size = file.Size();
  // A negative size is refused before the cast would make it huge, and the limit is checked before
  // memory is taken.
  if (size < 0 || !Limits().Allows(static_cast<std::uint64_t>(size))) return {};
  Bytes data(static_cast<std::size_t>(size));
  // A file that got shorter since its size was asked gives fewer bytes, and counts as unreadable.
  if (file.ReadAt(0, data.data(), data.size()) != size) return {};

  if (name.IsEmpty()) name = qvString::FromUTF8(path.filename().string());
  // The extension decides on the type only when the caller names none.
  const std::string type =
      mime_type.empty() ? qvMimeType(path.extension().string()) : std::string(mime_type);
  auto specification = qvMakeRef<qvPDFFileSpecification>();
  specification->Desc = description;
  specification->Embed(std::move(data), name, type);
  // Only possible after Embed, which makes the stream and its parameters. CreationDate stays 0.
  specification->GetEmbeddedFile()->Params->ModDate = FindLastChange(path);
  return specification;
}
