// Documents that arrive object by object, as from a slow line: each is kept in a temporary file,
// and a page is read when it is complete.
#include "core/streams/stream.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"

// Expects one whole object, from its number on, such as "12 0 obj" and a value. All of it is
// parsed before a byte is kept, so that data which makes no sense leaves the file and the table
// untouched.
bool qvPDFDocument::AddObjectData(ByteView data) {
  qvPDFLexer lexer(data);
  if (lexer.NextToken() != PDFToken::Integer) return false;
  const std::int64_t number = lexer.GetInteger();
  // The generation, which isn't used, and then the word that is checked below.
  lexer.NextToken();
  lexer.NextToken();
  qvVariant value;
  if (!lexer.IsKeyword("obj") || number <= 0 || number > XrefManager::highest_number ||
      !qvPDFValueReader(GetLimits()).ReadNext(lexer, value))
    return false;

  if (!received_) {
    auto file = std::make_shared<qvFileStream>();
    if (file->OpenTemporary() != 0) return false;
    received_ = std::make_shared<qvPDFSource>(std::move(file), *this);
    sources_.push_back(received_);
  }
  const auto object = static_cast<std::uint32_t>(number);
  qvIOBasic& file = received_->GetMainStream().GetStream();
  const std::int64_t position = file.GetLength();
  file.SetPos(position);
  file.Write(data.data(), data.size());
  file.Write("\n");
  if (file.Failed()) return false;
  // Only after the write succeeded. An object that arrives again is appended, and its number then
  // leads to the newer copy.
  received_->GetXref().SetXRef(object, position);

  const qvDictionary* keys = value.GetDictionary();
  if (!keys) return true;
  switch (qvPDFGetObjectType(*keys, object, false).kind) {
    case PDFObjectKind::Info:
      trailer_.Set("Info", qvVariant::Reference(object));
      info_.reset();
      return true;
    case PDFObjectKind::Page:
      // Just remembered until LoadPendingPage, so that what the page needs can arrive first.
      // Another page before that call takes its place.
      received_page_ = object;
      return true;
    case PDFObjectKind::Encrypt:
      trailer_.Set("Encrypt", qvVariant::Reference(object));
      return ReadEncryptDictionary(*received_, {}) == PDFOpenResult::Opened;
    default:
      return true;
  }
}

bool qvPDFDocument::LoadPendingPage() {
  if (!received_ || received_page_ == 0 || GetPageCount() == 0) return false;
  // The received page replaces the last one, so the count stays the same. The exchange clears the
  // pending number, and a second call without a new page returns false.
  pages_->Remove(GetPageCount() - 1);
  pages_->Add(*received_, std::exchange(received_page_, 0));
  return GetPagePtr(GetPageCount() - 1)->GetSourceNumber() != 0;
}
