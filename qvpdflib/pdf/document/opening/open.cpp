/*
 * Opens a document from a path or stream: header, cross-reference table, decryption, catalog and
 * page tree, then reports and private data. qvPDFOpener first tries the table that the file gives;
 * when that fails, it rebuilds one by scanning the file and goes through decryption and reading
 * again. A filled repair_ marks this second attempt, and a failure there is final. The steps share
 * the source and the document's trailer, which ReadTable fills and Repair completes. Decryption
 * has to come before the catalog and pages are read.
 */
#include <algorithm>
#include <optional>

#include "core/streams/kept_stream.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/metadata/private_data.h"
#include "pdf/document/opening/xref_reader.h"
#include "pdf/document/opening/xref_repair.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/document/warnings.h"
#include "pdf/syntax/reading/source.h"
#include "platform/other_page_work.h"

// One opening of one file, from the header to the page list.
class qvPDFOpener {
 public:
  qvPDFOpener(qvPDFDocument& document, qvPDFSource& source)
      : document_(document), source_(source) {}

  PDFOpenResult Open(std::string_view password);

 private:
  bool FindHeader();
  std::int64_t FindStartxref();
  bool ReadTable();
  void PrepareRepair();
  void Repair();
  PDFOpenResult Decrypt(std::string_view password);
  bool ReadDocument();
  bool ReadCatalog(std::uint32_t number);
  std::uint32_t FindCatalog();
  bool AddFoundPages();
  void TakeTrailer();
  void ReportCatalog();
  void ReportMissingEnd();
  void ReadPrivateData();

  qvPDFDocument& document_;
  qvPDFSource& source_;
  bool is_form_data_ = false;  // an FDF file: no table, no pages
  // Set by FindStartxref, but reported only when the file has opened and its pages can be counted.
  bool is_cut_off_ = false;
  bool lacks_last_changes_ = false;
  std::optional<qvPDFXrefRepair> repair_;
};

PDFOpenResult qvPDFDocument::OpenFile(const std::filesystem::path& path,
                                      std::string_view password) {
  auto file = std::make_shared<qvKeptStream>();
  if (file->OpenFile(path) != 0) {
    ClearContent();
    return PDFOpenResult::CannotRead;
  }
  return Open(std::move(file), password);
}

PDFOpenResult qvPDFDocument::Open(std::shared_ptr<qvIOBasic> stream, std::string_view password) {
  ClearContent();
  // Stands for the two exceptions swallowed below as well: running out of memory or a
  // qvResultException counts as damage. Others pass through to the caller.
  PDFOpenResult result = PDFOpenResult::Damaged;
  try {
    // The document owns the source, because objects are still read from it when the opener, a
    // temporary, is gone.
    sources_.push_back(std::make_shared<qvPDFSource>(std::move(stream), *this));
    result = qvPDFOpener(*this, *sources_[0]).Open(password);
  } catch (const std::bad_alloc&) {
  } catch (const qvResultException&) {
  }
  // Comes after the handlers, so that what was half read when an exception struck is dropped too.
  if (result != PDFOpenResult::Opened) ClearContent();
  // Hosts show a document by its pages, so there is always one.
  if (GetPageCount() == 0) SetPageCount(1);
  return result;
}

PDFOpenResult qvPDFOpener::Open(std::string_view password) {
  if (!FindHeader()) return PDFOpenResult::NotPDF;
  if (is_form_data_ || !ReadTable()) Repair();
  // Runs twice at most. A wrong password or unknown encryption returns at once, as a rebuilt table
  // wouldn't change it. Damage or an unreadable document leads to Repair the first time and ends
  // the opening the second time. A file with a readable table but a wrong Root, for example,
  // passes Decrypt, fails in ReadDocument, is scanned, and then has its catalog searched for.
  for (;;) {
    const PDFOpenResult result = Decrypt(password);
    if (result != PDFOpenResult::Opened && (result != PDFOpenResult::Damaged || repair_))
      return result;
    if (result == PDFOpenResult::Opened) {
      // Before ReadDocument, so that the catalog and the page tree can already profit from it.
      // After a full repair there is nothing more to find by scanning.
      if (!repair_) PrepareRepair();
      if (ReadDocument()) break;
    }
    if (repair_) return PDFOpenResult::Damaged;
    Repair();
  }
  ReportCatalog();
  if (is_cut_off_) ReportMissingEnd();
  ReadPrivateData();
  return PDFOpenResult::Opened;
}

// A single object that isn't where the table says may still be found by looking through the whole
// file, now or when somebody asks for it later.
void qvPDFOpener::PrepareRepair() {
  // Captures nothing and works on the source it is given, since it may run after the opener is
  // gone. It adds the object streams right after the scan, because Decrypt, which otherwise sees
  // to that, has already run.
  source_.SetRepair([](qvPDFSource& source) {
    source.GetOwner().SetParseErrorFlags(PDFWarning::SomethingRepaired);
    qvPDFXrefRepair repair(source);
    repair.Scan();
    repair.AddObjectStreams();
    return true;
  });
}

// ---- The file's own data ---------------------------------------------------------------

// "1.4" for what no version of the format is called.
static std::string MendVersion(std::string_view version) {
  // Dots are dropped and one is put back behind the first digit: "1.7" and "17" both give "1.7",
  // while "1.10" leaves three digits and becomes "1.4".
  std::string digits(version);
  std::erase(digits, '.');
  const bool is_sound = digits.size() == 2 && (digits[0] == '1' || digits[0] == '2');
  return is_sound ? digits.insert(1, ".") : "1.4";
}

bool qvPDFOpener::FindHeader() {
  StreamWrapper& main = source_.GetMainStream();
  main.Rewind(StreamAccess::Read);
  // The four extra bytes let a mark that begins as late as byte 1024 still be seen whole.
  const std::string_view start = main.Peek(1024 + 4).substr(0, 1024 + 4);
  std::size_t position = start.find("%PDF");
  if (position == start.npos) {
    position = start.find("%FDF");
    // Set before it is known whether the second mark was found; the branch below takes it back if
    // not.
    is_form_data_ = true;
  }
  if (position == start.npos) {
    source_.ReportError(0, "", "", -1, "");
    document_.SetWarningLevel(PDFDocumentWarning::HeaderNotAtStart);
    is_form_data_ = false;
    return FindStartxref() >= 0;  // only a PDF file ends like this
  }
  if (position > 0) document_.SetWarningLevel(PDFDocumentWarning::HeaderNotAtStart);
  std::string_view version = start.substr(position + 4, 8);
  if (version.starts_with('-')) version.remove_prefix(1);
  // Of "-1.7" with a line end and more behind it, "1.7" remains.
  version = version.substr(0, version.find_first_not_of("0123456789."));
  document_.SetVersion(MendVersion(version));
  // Positions in the file count from its header: with 10 bytes of rubbish in front, a startxref of
  // 500 leads ReadChain to byte 510.
  source_.GetXref().SetFileOffset(static_cast<std::int64_t>(position));
  return true;
}

// What the last "startxref" says, or -1. It stands shortly before the end, but for zeros that
// some writers leave behind it.
std::int64_t qvPDFOpener::FindStartxref() {
  constexpr std::int64_t tail_length = 2048;
  StreamWrapper& main = source_.GetMainStream();
  std::int64_t end = main.GetStream().GetLength();
  std::string_view tail;
  // Goes back block by block while there is nothing but zeros. In a file of 5000 bytes whose last
  // 3000 are zeros, the first block begins at 2952 and is empty after trimming; the second begins
  // at 904 and keeps 1096 bytes.
  do {
    const std::int64_t start = std::max<std::int64_t>(0, end - tail_length);
    main.SetPos(start);
    tail = main.Peek(static_cast<std::size_t>(end - start));
    tail = tail.substr(0, tail.find_last_not_of('\0') + 1);
    end = start;
  } while (tail.empty() && end > 0);
  // From the start of the block to just behind its last byte that isn't zero, 904 + 1096 = 2000 in
  // that case. The position of the word is counted back from here.
  end += static_cast<std::int64_t>(tail.size());

  constexpr std::string_view mark = "%%EOF";
  const std::size_t last = tail.rfind(mark);
  // Fewer than ten bytes behind the mark, such as line ends, give no warning.
  if (last != tail.npos && tail.size() - last - mark.size() >= 10)
    document_.SetWarningLevel(PDFDocumentWarning::BytesBehindEnd);
  constexpr std::string_view word = "startxref";
  const std::size_t place = tail.rfind(word);
  // Behind the end of an older state, objects begin that no table names: the file still opens as it
  // was before its last save.
  lacks_last_changes_ = last != tail.npos && (place == tail.npos || place < last) &&
                        tail.find(" obj", last) != tail.npos;
  // Either the tail has neither word nor mark, or an update behind an older end was cut short. In
  // the second case the older startxref is still returned below.
  is_cut_off_ = (place == tail.npos && last == tail.npos) || lacks_last_changes_;
  if (place == tail.npos) return -1;
  // Right behind the word: with a tail of 100 bytes and the word at 80, that is 100 - 80 - 9 = 11
  // bytes before the end.
  main.SetPos(end - static_cast<std::int64_t>(tail.size() - place - word.size()));
  return main.NextToken() == PDFToken::Integer ? main.GetInteger() : -1;
}

bool qvPDFOpener::ReadTable() {
  const std::int64_t start = FindStartxref();
  qvPDFXrefReader reader(source_);
  const qvOtherPageWork work;
  const bool is_read = start > 0 && reader.ReadChain(start);
  if (reader.HasStreams()) document_.SetWarningLevel(PDFDocumentWarning::HasXrefStream);
  if (reader.IsHybrid()) document_.SetWarningLevel(PDFDocumentWarning::IsHybrid);
  // Taken even when the chain broke off, as the newest section may have been read by then. Repair
  // builds on these keys.
  document_.trailer_ = reader.GetTrailer();
  if (!is_read) {
    source_.ReportError(0, "XRef Table", "startxref", -2, "Attempting to rebuild XRef table");
  }
  return is_read;
}

void qvPDFOpener::Repair() {
  if (!is_form_data_) {
    // For form data the scan is the usual way and no sign of damage, so nothing is reported.
    source_.ReportError(0, "XRef", "", -1, "Loading document content or cross reference table");
    document_.SetWarningLevel(PDFWarning::SomethingRepaired);
  }
  // Both belong to the first attempt. Decrypt runs again after the scan, and an object that even
  // the rebuilt table lacks shouldn't set off another scan.
  source_.SetCipher(nullptr, 0);
  source_.SetRepair({});
  repair_.emplace(source_);
  repair_->Scan();
  // The newest trailer that could be read knows best.
  for (const auto& [name, value] : repair_->GetTrailer()) {
    // So a wrong Root from the file's own trailer stays; ReadDocument then turns to FindCatalog.
    if (!document_.trailer_.Find(name)) document_.trailer_.Append(name, value);
  }
}

PDFOpenResult qvPDFOpener::Decrypt(std::string_view password) {
  PDFOpenResult result = document_.ReadEncryptDictionary(source_, password);
  // Before a repair, Damaged goes back to Open as it is, so that the dictionary is looked for
  // again in the rebuilt table.
  if (result == PDFOpenResult::Damaged && repair_) {
    // No dictionary anywhere: what it would have decrypted can't be told from plain data.
    source_.ReportError(document_.trailer_["Encrypt"].GetNumber(), "Document", "Encrypt", -6, "");
    result = PDFOpenResult::Opened;
  }
  // The scan has merely noted the object streams. Their data may be encrypted, so their members
  // can be entered only now, and must be before ReadDocument, since the catalog may be one of
  // them.
  if (result == PDFOpenResult::Opened && repair_) repair_->AddObjectStreams();
  return result;
}

// ---- The document ----------------------------------------------------------------------

bool qvPDFOpener::ReadDocument() {
  const bool has_catalog = ReadCatalog(document_.trailer_["Root"].GetNumber()) ||
                           (repair_ && ReadCatalog(FindCatalog()));
  // Before a repair, false makes Open scan the file. After it, reading goes on without a catalog,
  // because AddFoundPages may still have something to show.
  if (!has_catalog && !repair_) return false;
  TakeTrailer();
  if (is_form_data_) return has_catalog;
  qvPDFPageList& pages = document_.GetPageList();
  // The first attempt may have left pages of a tree that it couldn't finish.
  pages.RemoveAll();
  return (has_catalog && pages.ReadTree(source_, document_.GetCatalog().Pages.GetNumber())) ||
         AddFoundPages();
}

bool qvPDFOpener::ReadCatalog(std::uint32_t number) {
  qvPDFContent content;
  if (number == 0 || !source_.ReadContent(number, content)) return false;
  const qvDictionary* keys = content.value.GetDictionary();
  // A dictionary without Pages is refused, which gives the repair and FindCatalog their chance.
  // The keys belong to content, so they must be looked at before it is moved from below.
  if (!keys || !(keys->Find("Pages") || is_form_data_)) return false;
  auto catalog = qvMakeRef<qvPDFCatalog>();
  catalog->Read(std::move(content), source_, number);
  source_.AddObject(number, catalog);
  // Compared as text, and the catalog can only raise the version: "1.7" replaces a header's "1.4",
  // "1.3" doesn't.
  if (std::string_view(catalog->Version) > document_.GetVersion())
    document_.SetVersion(catalog->Version);
  document_.catalog_ = std::move(catalog);
  return true;
}

// What is wrong with the keys that the catalog keeps as they stand.
void qvPDFOpener::ReportCatalog() {
  const qvPDFCatalog& catalog = document_.GetCatalog();
  if (catalog.Outlines.GetValue().GetDictionary()) {
    source_.ReportError(catalog.GetSourceNumber(), "Catalog", "Outlines", 1,
                        "Object should be indirect accoding to specifications, found inline.");
  }
  if (!catalog.Pages.IsEmpty() && !catalog.Pages.IsReference())
    source_.ReportError(0, "", "", -2, "Unable to read an object ID");

  const qvVariant& value = catalog.OpenAction;
  const qvVariant action = source_.Resolve(value);
  // A missing OpenAction is fine; an error is a reference that leads to no object. Numbers and
  // booleans, below, can be neither a destination nor an action.
  if (action.IsEmpty() && (source_.LeadsNowhere(value) || value.IsImpossibleReference())) {
    source_.ReportError(0, "Catalog", "OpenAction", -8,
                        "No object found while reading Catalog/OpenAction");
  } else if (action.IsNumber() || action.GetTag() == qvVariant::Tag::Boolean) {
    source_.ReportError(0, "Catalog", "OpenAction", -2, "");
  }
}

// Somebody should hear of it who never sees the pages: a copy is sound, and lacks them too.
void qvPDFOpener::ReportMissingEnd() {
  const auto found = static_cast<std::int64_t>(document_.GetPageCount());
  qvVariant room;
  const qvVariant& tree = source_.Resolve(document_.GetCatalog().Pages, room);
  const std::int64_t counted =
      tree.GetDictionary() ? source_.Resolve((*tree.GetDictionary())["Count"]).ToInteger64() : 0;
  // The page tree may be lost while the entry for linearized files at the beginning survives, so
  // the larger number counts: with 12 pages found, no Count and 20 said there, the message is
  // "found 12 pages of 20".
  const std::int64_t said = std::max(counted, repair_ ? repair_->GetSaidPageCount() : 0);
  const std::string pages = std::to_string(found) + (found == 1 ? " page" : " pages");
  // The number is often lost too, or is that of an older state.
  const std::string message =
      lacks_last_changes_ ? "The end of the file is missing, and with it the last changes"
      : found < said
          ? "The end of the file is missing; found " + pages + " of " + std::to_string(said)
          : "The end of the file is missing; found " + pages + ", and more may be lost";
  source_.ReportError(0, "Document", "Pages", -2, message);
}

// The last resort of a file that lost its trailer.
std::uint32_t qvPDFOpener::FindCatalog() {
  // Needs repair_. The scan met this catalog as an object of its own in the file.
  if (repair_->GetCatalog()) return repair_->GetCatalog();
  const XrefManager& xref = source_.GetXref();
  // The scan doesn't look into object streams, so their members are tried here, from the highest
  // number down.
  for (std::uint32_t number = xref.GetXrefSize(); number-- > 0;) {
    if (!xref.isObjectInCompressedStream(number)) continue;
    qvVariant room;
    const qvVariant& value = source_.Resolve(qvVariant::Reference(number), room);
    if (value.GetDictionary() && (*value.GetDictionary())["Type"].IsName("Catalog")) return number;
  }
  return 0;
}

// Without a page tree, the pages that were seen still show something.
bool qvPDFOpener::AddFoundPages() {
  if (!repair_) return false;
  // In the order in which the scan met them, which needn't be that of the document.
  for (const std::uint32_t number : repair_->GetPages())
    document_.GetPageList().Add(source_, number);
  return document_.GetPageCount() > 0;
}

void qvPDFOpener::TakeTrailer() {
  const qvVariant id = source_.Resolve(document_.trailer_["ID"]);
  const CVariantArray* parts = id.GetArray();
  // Both parts or none: an ID that is too short clears the identifier.
  if (!parts || parts->GetCount() < 2) return document_.SetFileIdentifier({}, {});
  const qvVariant first = source_.Resolve((*parts)[0]);
  const qvVariant second = source_.Resolve((*parts)[1]);
  document_.SetFileIdentifier(first.Bytes(), second.Bytes());
}

// Data that can't be read or taken costs a warning, and the document stays open.
void qvPDFOpener::ReadPrivateData() {
  const std::uint32_t number = document_.trailer_["Folvanex"].GetNumber();
  if (number == 0 || !document_.WantsPrivateData()) return;
  const std::optional<qvPDFPrivateData> data = qvReadPrivateData(source_, number);
  if (!data || !document_.ReadPrivateData(*data))
    document_.SetWarningLevel(PDFDocumentWarning::PrivateDataDamaged);
}
