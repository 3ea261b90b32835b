// A document as a host program uses it: open it, ask about it. Page numbers count from 1, texts
// are UTF-8.
#pragma once

#include <cstdint>
#include <filesystem>
#include <istream>
#include <memory>
#include <string>

#include "managed/export.h"

namespace Varkel::Folvane {

// Why a document could not be opened. After WrongPassword it is worth asking for another one.
enum class IqvOpenError {
  None,
  CannotRead,
  NotPDF,
  Damaged,
  WrongPassword,
  UnsupportedEncryption,
};

class FOLVANE_API IqvDocument {
 public:
  // An empty document.
  IqvDocument();
  ~IqvDocument();
  IqvDocument(IqvDocument&& other) noexcept;
  IqvDocument& operator=(IqvDocument&& other) noexcept;

  // Opens a PDF file, of which it reads no more than it needs; the file must stay as it is while
  // the document is used. False when it can't be opened: OpenError says why, and the document is
  // empty.
  bool Open(const std::filesystem::path& file, const std::string& password = {});
  // The same from a stream, which is read to its end and not needed afterwards.
  bool Open(std::istream& stream, const std::string& password = {});
  IqvOpenError OpenError() const;
  // "wrong password"
  std::string OpenErrorText() const;

  int PageCount() const;
  // In points, as the page is shown: cut by its crop box, and turned.
  struct PageSize {
    double width;
    double height;
  };
  // Throws IqvException for a page that isn't there.
  PageSize GetPageSize(int page_number) const;

  std::string Title() const;
  std::string Version() const;  // "1.7"
  // Was it opened from an encrypted file?
  bool Protected() const;
  // What was wrong with the file, as bits; 0 when all was as it should be. Reading pages may add
  // some.
  std::uint32_t WarningLevel() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace Varkel::Folvane
