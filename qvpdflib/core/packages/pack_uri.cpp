/*
 * Takes URI references apart and puts part names together. A PackURI stores nothing but its text;
 * the component getters parse it anew at each call and return views into it, which must not
 * outlive the object. Resolving a reference and naming a relationships part both start from
 * GetBaseURI.
 */
#include "core/packages/pack_uri.h"

#include <charconv>
#include <cstdint>

namespace opc {

namespace {

// scheme ":" "//" authority path "?" query "#" fragment, where only the path is always there.
struct Components {
  std::string_view scheme;
  std::string_view authority;
  std::string_view path;
  std::string_view query;
  std::string_view fragment;

  explicit Components(std::string_view text) {
    const std::size_t colon = text.find_first_of(":/?#");
    // A colon ends a scheme only when no slash, question mark or hash comes before it: "a/b:c" has
    // no scheme.
    if (colon != text.npos && colon > 0 && text[colon] == ':') {
      scheme = text.substr(0, colon);
      text.remove_prefix(colon + 1);
    }
    if (text.starts_with("//")) {
      const std::size_t end = std::min(text.find_first_of("/?#", 2), text.size());
      authority = text.substr(2, end - 2);
      text.remove_prefix(end);
    }
    // The fragment goes first, so that a question mark behind the hash stays in it: "a#b?c" has
    // the fragment "b?c" and no query.
    if (const std::size_t hash = text.find('#'); hash != text.npos) {
      fragment = text.substr(hash + 1);
      text = text.substr(0, hash);
    }
    if (const std::size_t mark = text.find('?'); mark != text.npos) {
      query = text.substr(mark + 1);
      text = text.substr(0, mark);
    }
    path = text;
  }
};

}  // namespace

PackURI::PackURI(MetroString text) {
  if (text.empty()) {
    throw MetroException("part name cannot be a null String", ErrorType::GenericError);
  }
  if (!IsValid(text)) {
    throw MetroException("Part name must be an absolute URI, cannot be: " + text,
                         ErrorType::IllegalArguments);
  }
  value_ = std::move(text);
}

bool PackURI::IsValid(std::string_view text) {
  return !text.empty() && Components(text).fragment.find_first_of("\r\n") == text.npos;
}

std::string_view PackURI::GetScheme() const {
  return Components(value_).scheme;
}
std::string_view PackURI::GetAuthority() const {
  return Components(value_).authority;
}
std::string_view PackURI::GetPath() const {
  return Components(value_).path;
}
std::string_view PackURI::GetQuery() const {
  return Components(value_).query;
}
std::string_view PackURI::GetFragment() const {
  return Components(value_).fragment;
}

std::string_view PackURI::GetExtension() const {
  // Without a full stop, npos + 1 wraps to 0 and the whole text remains.
  return std::string_view(value_).substr(value_.rfind('.') + 1);
}

PackURI PackURI::GetBaseURI() const {
  const std::string_view path = GetPath();
  // The path is a piece of the value, and all that stands before it belongs to the base.
  const std::size_t before = static_cast<std::size_t>(path.data() - value_.data());
  // Set through the member, since the constructor refuses the empty text that a base may have.
  PackURI base;
  // In "/a/b.xml" the last slash is at 2, which gives "/a/". A path without a slash adds nothing,
  // because npos + 1 is 0.
  base.value_ = value_.substr(0, before + path.rfind('/') + 1);
  return base;
}

PackURI PackURI::Resolve(const PackURI& reference) const {
  if (!reference.IsRelative()) return reference;
  std::string_view rest = reference.value_;
  MetroString folder = GetBaseURI().value_;
  // An empty base becomes the root here, so a result always begins at some folder.
  if (!folder.ends_with('/')) folder += '/';
  // Each "../" takes one folder away: "../x.xml" seen from "/a/b/" becomes "/a/x.xml".
  while (true) {
    if (rest.starts_with("./")) {
      rest.remove_prefix(2);
    } else if (rest.starts_with("../")) {
      rest.remove_prefix(3);
      // There is nothing above the root.
      if (folder.size() > 1) folder.erase(folder.rfind('/', folder.size() - 2) + 1);
    } else {
      break;
    }
  }
  // Two dots that are left here have no slash behind them, as in a bare "..".
  if (rest.starts_with("..")) {
    throw MetroException("Inconsistency in AncestralPath :  input Path = " + reference.value_,
                         ErrorType::GenericError);
  }
  return PackURI(folder.append(rest == "." ? "" : rest));
}

PackURI PackURI::GetRelationshipsPartName() const {
  const MetroString folder = GetBaseURI().value_;
  // "/a/b.xml" gives "/a/_rels/b.xml.rels".
  return PackURI(folder + "_rels/" + value_.substr(folder.size()) + ".rels");
}

MetroString FoldPartName(std::string_view name) {
  MetroString folded;
  for (std::size_t at = 0; at < name.size(); ++at) {
    auto byte = static_cast<std::uint8_t>(name[at]);
    if (std::uint8_t escaped = 0; byte == '%' && at + 2 < name.size()) {
      const char* const end = name.data() + at + 3;
      // Both digits must be hexadecimal, or the percent sign stays as it is. Decoding comes before
      // the change to small letters, so "%41" ends as "a".
      if (std::from_chars(end - 2, end, escaped, 16).ptr == end) {
        byte = escaped;
        at += 2;
      }
    }
    folded += static_cast<char>(byte >= 'A' && byte <= 'Z' ? byte - 'A' + 'a' : byte);
  }
  return folded;
}

MetroString MetroMakePieceName(std::string_view name, int index, bool last) {
  return MetroString(name) + "/[" + std::to_string(index) + (last ? "].last.piece" : "].piece");
}

}  // namespace opc
