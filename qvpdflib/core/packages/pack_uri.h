// Names of the parts of a package, and the references between them: URIs, which may be
// relative to the part that holds them. A reader that finds no part of exactly that name tries it
// in any letter case.
#pragma once

#include <string_view>

#include "core/packages/metro_string.h"

namespace opc {

class PackURI {
 public:
  PackURI() = default;  // empty
  // Throws MetroException for an empty text, and for one that is no URI reference.
  explicit PackURI(MetroString text);

  const MetroString& GetValue() const { return value_; }
  bool IsEmpty() const { return value_.empty(); }
  static bool IsValid(std::string_view text);
  // Does it need a base? (It doesn't begin with a slash.)
  bool IsRelative() const { return !value_.empty() && value_.front() != '/'; }

  // The parts of the text; what it doesn't have is empty.
  std::string_view GetScheme() const;
  std::string_view GetAuthority() const;
  std::string_view GetPath() const;
  std::string_view GetQuery() const;
  std::string_view GetFragment() const;
  // After the last full stop; the whole text when there is none.
  std::string_view GetExtension() const;

  // The folder, with its closing slash: what references in this part are relative to. Empty
  // for a name without a slash.
  PackURI GetBaseURI() const;
  // The reference seen from this folder.
  PackURI Resolve(const PackURI& reference) const;
  // Where the relationships of the part of this name stand.
  PackURI GetRelationshipsPartName() const;

  friend bool operator==(const PackURI&, const PackURI&) = default;

 private:
  MetroString value_;
};

// A reference that names a part: absolute, but for "[Content_Types].xml".
using PartName = PackURI;

// One spelling for all that name the same part: small letters, and characters in place of "%20".
MetroString FoldPartName(std::string_view name);

// The name of one piece of a part that an archive holds in several.
MetroString MetroMakePieceName(std::string_view name, int index, bool last);

}  // namespace opc
