#include "managed/document.h"

#include "core/stream.h"
#include "core/vocabulary.h"
#include "managed/classes.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"

namespace Varkel::Folvane {

struct IqvDocument::State {
  qvPDFDocument document{qvEngineClasses()};
  IqvOpenError error = IqvOpenError::None;
  bool is_missing = false;  // the file

  bool Finish(PDFOpenResult result);
};

bool IqvDocument::State::Finish(PDFOpenResult result) {
  switch (result) {
    case PDFOpenResult::Opened:
      error = IqvOpenError::None;
      break;
    case PDFOpenResult::CannotRead:
      error = IqvOpenError::CannotRead;
      break;
    case PDFOpenResult::NotPDF:
      error = IqvOpenError::NotPDF;
      break;
    case PDFOpenResult::Damaged:
      error = IqvOpenError::Damaged;
      break;
    case PDFOpenResult::WrongPassword:
      error = IqvOpenError::WrongPassword;
      break;
    case PDFOpenResult::UnsupportedEncryption:
      error = IqvOpenError::UnsupportedEncryption;
      break;
  }
  return error == IqvOpenError::None;
}

IqvDocument::IqvDocument() : state_(std::make_unique<State>()) {}
IqvDocument::~IqvDocument() = default;
IqvDocument::IqvDocument(IqvDocument&& other) noexcept = default;
IqvDocument& IqvDocument::operator=(IqvDocument&& other) noexcept = default;

// ---- Opening ---------------------------------------------------------------------------

bool IqvDocument::Open(const std::filesystem::path& file, const std::string& password) {
  std::error_code ignored;
  state_->is_missing = !std::filesystem::exists(file, ignored);
  return state_->Finish(state_->document.OpenFile(file, password));
}

bool IqvDocument::Open(std::istream& stream, const std::string& password) {
  constexpr std::size_t block = 1 << 20;
  state_->is_missing = false;
  std::vector<std::uint8_t> bytes;
  while (stream) {
    const std::size_t length = bytes.size();
    bytes.resize(length + block);
    stream.read(reinterpret_cast<char*>(bytes.data() + length), block);
    bytes.resize(length + static_cast<std::size_t>(stream.gcount()));
  }
  if (stream.bad()) {
    state_->document.ClearContent();
    return state_->Finish(PDFOpenResult::CannotRead);
  }
  return state_->Finish(state_->document.Open(qvBasicStream::Owning(std::move(bytes)), password));
}

IqvOpenError IqvDocument::OpenError() const {
  return state_->error;
}

std::string IqvDocument::OpenErrorText() const {
  switch (state_->error) {
    case IqvOpenError::None:
      return "";
    case IqvOpenError::CannotRead:
      return state_->is_missing ? "no such file" : "cannot be read";
    case IqvOpenError::NotPDF:
      return "not a PDF document";
    case IqvOpenError::Damaged:
      return "damaged beyond repair";
    case IqvOpenError::WrongPassword:
      return "wrong password";
    case IqvOpenError::UnsupportedEncryption:
      return "encrypted in a way that is not supported";
  }
  return "";
}

// ---- About the document ----------------------------------------------------------------

int IqvDocument::PageCount() const {
  return static_cast<int>(state_->document.GetPageCount());
}

IqvDocument::PageSize IqvDocument::GetPageSize(int page_number) const {
  const qvPDFPage* page =
      page_number < 1 ? nullptr
                      : state_->document.GetPagePtr(static_cast<std::size_t>(page_number) - 1);
  if (!page) throw IqvException(IqvException::OutOfRange);
  const qvPDFPage::Size size = page->GetShownSize();
  return {size.width, size.height};
}

std::string IqvDocument::Title() const {
  qvString title;
  state_->document.GetInfo().GetTextValue("Title", title);
  return title.ToUTF8();
}

std::string IqvDocument::Version() const {
  return state_->document.GetVersion();
}

bool IqvDocument::Protected() const {
  return state_->document.IsEncrypted();
}

std::uint32_t IqvDocument::WarningLevel() const {
  return state_->document.GetWarningLevel();
}

}  // namespace Varkel::Folvane
