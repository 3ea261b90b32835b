#include "managed/document.h"

#include <cmath>

#include "core/stream.h"
#include "core/vocabulary.h"
#include "dc/canvaspng.h"
#include "dc/windowsdc.h"
#include "managed/classes.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "report/pages/pagecontent.h"

namespace Varkel::Folvane {

struct IqvDocument::State {
  qvPDFDocument document{qvEngineClasses()};
  IqvOpenError error = IqvOpenError::None;
  bool is_missing = false;  // the file

  qvPDFSaveResult save_result;

  bool Finish(PDFOpenResult result);
  void SetForm(IqvSaveForm form);
  qvPDFPage* FindPage(int number) {
    return number < 1 ? nullptr : document.GetPagePtr(static_cast<std::size_t>(number) - 1);
  }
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

// ---- Saving ----------------------------------------------------------------------------

namespace {

// Hands what is saved to a stream of the host.
class HostStream : public qvBufferedStream {
 public:
  explicit HostStream(std::ostream& stream) : stream_(stream) {}
  ~HostStream() override { Flush(); }
  StreamKind Kind() const override { return StreamKind::File; }

 protected:
  std::size_t ReadMedium(std::int64_t, void*, std::size_t) override { return 0; }
  bool WriteMedium(std::int64_t position, const void* data, std::size_t count) override {
    if (position != written_) return false;
    written_ += static_cast<std::int64_t>(count);
    return !!stream_.write(static_cast<const char*>(data), static_cast<std::streamsize>(count));
  }
  bool ResizeMedium(std::int64_t) override { return false; }
  std::int64_t MeasureMedium() const override { return -1; }

 private:
  std::ostream& stream_;
  std::int64_t written_ = 0;
};

}  // namespace

void IqvDocument::State::SetForm(IqvSaveForm form) {
  qvPDFSaveSettings& settings = document.GetSaveSettings();
  settings.xref = form == IqvSaveForm::Classic ? XrefMode::Table : XrefMode::ObjectStreams;
  settings.linearized = form == IqvSaveForm::Linearized;
}

bool IqvDocument::Encrypt(const std::string& owner_password, const std::string& user_password,
                          IqvPermissions permissions, int key_length) {
  return state_->document.EncryptInit(owner_password, user_password,
                                      static_cast<std::uint32_t>(permissions), key_length);
}

bool IqvDocument::Save(const std::filesystem::path& file, IqvSaveForm form) {
  state_->SetForm(form);
  state_->save_result = state_->document.Save(file);
  return bool(state_->save_result);
}

bool IqvDocument::Save(std::ostream& stream, IqvSaveForm form) {
  state_->SetForm(form);
  state_->save_result = state_->document.SaveToStream(std::make_shared<HostStream>(stream));
  if (state_->save_result && !stream.flush()) state_->save_result.error = PDFSaveError::CannotWrite;
  return bool(state_->save_result);
}

static std::string DescribeFileError(int error) {
  switch (error) {
    case 2:
    case 3:
      return "no such folder";
    case 5:
      return "writing is not allowed there";
    case 8:
      return "not enough memory";
    case 32:
      return "the file is in use";
    case 109:
      return "nobody reads the other end of the pipe";
    case 112:
      return "the disk is full";
    case 206:
      return "the name is too long";
    default:
      return "cannot be written";
  }
}

std::string IqvDocument::SaveErrorText() const {
  switch (state_->save_result.error) {
    case PDFSaveError::None:
      return "";
    case PDFSaveError::CannotWrite:
      return DescribeFileError(state_->save_result.system_error);
    case PDFSaveError::CannotRead:
      return "the document's own file cannot be read any more";
    case PDFSaveError::TooLong:
      return "too long for this form of file";
    case PDFSaveError::NotSigned:
      return "cannot be signed";
    case PDFSaveError::NotSent:
      return "the server did not take it";
  }
  return "";
}

// ---- About the document ----------------------------------------------------------------

int IqvDocument::PageCount() const {
  return static_cast<int>(state_->document.GetPageCount());
}

IqvDocument::PageSize IqvDocument::GetPageSize(int page_number) const {
  const qvPDFPage* const page = state_->FindPage(page_number);
  if (!page) throw IqvException(IqvException::OutOfRange);
  const qvPDFPage::Size size = page->GetShownSize();
  return {size.width, size.height};
}

bool IqvDocument::DrawPage(int page_number, std::ostream& png, double dots_per_inch) {
  qvPDFPage* const page = state_->FindPage(page_number);
  if (!page) return false;
  const qvPDFPage::Size size = page->GetShownSize();
  const auto pixels = [&](double points) {
    constexpr double rounding = 0.001;
    return std::max(std::ceil(points * dots_per_inch / 72 - rounding), 1.0);
  };
  const double width = pixels(size.width);
  const double height = pixels(size.height);
  constexpr double most = 1 << 15;
  if (!(width <= most && height <= most)) return false;
  try {
    constexpr std::uint32_t white = 0xFFFFFFFF;
    qvCanvas canvas(static_cast<int>(width), static_cast<int>(height), white);
    constexpr double twips_per_inch = 1440;
    const double scale = dots_per_inch / twips_per_inch;
    canvas.SetMatrix(qvMatrix::Scale(scale, scale));
    {
      qvGdiplusDC dc(canvas);
      qvDrawPage(*page, dc);
    }
    const auto write = [&](std::span<const std::uint8_t> bytes) {
      return !!png.write(reinterpret_cast<const char*>(bytes.data()),
                         static_cast<std::streamsize>(bytes.size()));
    };
    return qvWritePng(canvas, write, static_cast<int>(std::lround(dots_per_inch))) && !!png.flush();
  } catch (const qvResultException&) {  // no memory for it
    return false;
  }
}

std::string IqvDocument::GetPageText(int page_number) {
  qvPDFPage* const page = state_->FindPage(page_number);
  if (!page) throw IqvException(IqvException::OutOfRange);
  return qvReadPageText(*page);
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
