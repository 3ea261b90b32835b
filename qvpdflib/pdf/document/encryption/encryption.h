// The encryption of a document: its Encrypt dictionary, the passwords, and what they permit.
// This is the standard security handler, revisions 2 to 6, with keys of 40 to 256 bits.
//
// A document that was opened encrypted is saved with the same dictionary, so the same passwords
// open the copy. EncryptInit of the document sets up another one.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/filters/coder.h"
#include "pdf/syntax/objects/core_object.h"

class IqvPDFCipher;

// What those may do who open a document without the owner's password. Each bit permits.
enum class PDFPermission : std::uint32_t {
  Print = 0x4,
  Modify = 0x8,
  Copy = 0x10,
  Annotate = 0x20,
  FillForms = 0x100,
  Assemble = 0x400,  // insert, turn and remove pages
  PrintWell = 0x800  // without it, only as a coarse picture
};

// The Encrypt dictionary, with the key that a password opened.
class qvPDFEncryptInfo : public qvPDFCoreObject {
 public:
  qvPDFEncryptInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Filter;             // the handler: "Standard"
  std::int32_t V = 0;        // 1 and 2: RC4; 4 and 5: as the crypt filters say
  std::int32_t R = 0;        // revision of the handler
  std::int32_t Length = 40;  // of the key, in bits
  std::int32_t P = 0;        // PDFPermission bits
  std::string O;             // what the owner's password is checked with
  std::string U;             // the same for the user's
  std::string OE;            // the key, encrypted for each of them (from revision 5 on)
  std::string UE;
  std::string Perms;  // P, encrypted with the key
  qvDictionary CF;    // crypt filters by name
  qvName StmF;        // which of them is for streams, for strings, for embedded files
  qvName StrF;
  qvName EFF;
  bool EncryptMetadata = true;

  // Does the engine know the handler and its revision?
  bool IsSupported() const;
  bool Permits(PDFPermission permission) const;

  // ---- Passwords (passwords.cpp) ----
  // Finds the key; false when the text is neither of the passwords. The identifier is the first
  // part of the file's ID.
  bool Authenticate(std::string_view password, std::string_view identifier);
  // Such a file opens without a password, and then without a key.
  bool GuardsOnlyAttachments() const;
  bool HasKey() const { return !key_.empty(); }
  // Was it the owner's?
  bool HasOwnerAccess() const { return has_owner_access_; }
  // Makes a key of 40, 128 or 256 bits that the two passwords open.
  void SetPasswords(std::string_view owner, std::string_view user, std::uint32_t permissions,
                    int key_length, std::string_view identifier);
  // Of the two, what isn't given stays, also a user's password that nobody here knows. False when
  // it would have to be known, because the owner gets none of his own. For who has the owner's
  // rights.
  bool ChangePasswords(std::optional<std::string_view> owner, std::optional<std::string_view> user);
  // Those that nobody here knows count as well.
  bool HasOwnerPassword() const { return !has_owner_access_ || !owner_password_.empty(); }
  bool HasUserPassword() const { return user_password_ != ""; }
  bool HasNoPassword() const { return !HasOwnerPassword() && !HasUserPassword(); }
  bool KnowsUserPassword() const { return user_password_.has_value(); }
  // The keys up to revision 4 depend on the identifier of their file.
  void SetIdentifier(std::string_view identifier);

  // For reading a file, or for all passes of a save. Without a key, all stays as it is.
  std::shared_ptr<IqvPDFCipher> MakeCipher() const;

 protected:
  bool SetContent(qvPDFContent content) override;

 private:
  bool FindKey(std::string_view password, std::string_view identifier, std::size_t length);
  bool OpenKey(std::string_view password);
  void MakeEntries();
  void MakeLongKey();

  Bytes key_;
  std::string owner_password_;                // empty: the user's one does for both
  std::optional<std::string> user_password_;  // unless the owner's one has opened a newer file
  std::string identifier_;
  bool has_owner_access_ = false;
};
