// A document as a host program uses it: open it, ask about it, save it. Page numbers count from 1,
// texts are UTF-8.
#pragma once

#include <cstdint>
#include <filesystem>
#include <istream>
#include <memory>
#include <ostream>
#include <string>

#include "core/vocabulary.h"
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

// The form of a saved file. Compressed files are the smallest, Classic ones suit old programs, and
// Linearized ones show their first page while the rest is still on its way.
enum class IqvSaveForm { Classic, Compressed, Linearized };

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

  // Files saved from now on open with these passwords only, the owner's or the user's; who has the
  // user's may do no more than is permitted. The key has 40, 128 or 256 bits; false for other
  // lengths. Without any password, the files are not encrypted. A document that was opened
  // encrypted stays so by itself.
  bool Encrypt(const std::string& owner_password, const std::string& user_password,
               IqvPermissions permissions = IqvPermissions::qvPermissionsAll, int key_length = 256);

  // Writes the document to a file. One that is there stays as it was until the new one is complete,
  // also when it is the file that the document was opened from. False when something failed:
  // SaveErrorText says what.
  bool Save(const std::filesystem::path& file, IqvSaveForm form = IqvSaveForm::Compressed);
  // The same to a stream, from its position on.
  bool Save(std::ostream& stream, IqvSaveForm form = IqvSaveForm::Compressed);
  std::string SaveErrorText() const;

  int PageCount() const;
  // In points, as the page is shown: cut by its crop box, and turned.
  struct PageSize {
    double width;
    double height;
  };
  // Throws IqvException for a page that isn't there.
  PageSize GetPageSize(int page_number) const;

  // Draws a page as it is shown, annotations included, and writes the picture as a PNG file. False
  // when the page isn't there, would be too large, or the stream takes no more.
  bool DrawPage(int page_number, std::ostream& png, double dots_per_inch = 72);
  // The text of a page as it is drawn, line by line. Throws IqvException for a page that isn't
  // there.
  std::string GetPageText(int page_number);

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
