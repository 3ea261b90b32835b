// A handle on a bookmark, or on the root below which all of a document's bookmarks stand. The root
// has children and nothing else. Members throw IqvException "Invalid object" where they need a
// bookmark and have none: on the root, on an empty handle, on one that was removed.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "managed/export.h"
#include "managed/object.h"

namespace Varkel::Folvane {

class FOLVANE_API IqvBookmark {
 public:
  IqvBookmark() = default;
  explicit operator bool() const { return bool(document_); }

  std::string Title() const;
  void SetTitle(std::string_view title) const;
  int TitleColor() const;  // see IqvColor
  void SetTitleColor(int color) const;
  bool TitleBold() const;
  void SetTitleBold(bool bold) const;
  bool TitleItalic() const;
  void SetTitleItalic(bool italic) const;

  // The name of the object to which it leads, wherever that goes, or "Pages[3]". Empty for one
  // that came with the file.
  std::string BookmarkObject() const;
  void SetBookmarkObject(std::string_view name) const;
  // The page to which it leads becomes the current one; false when there is none.
  bool ReachBookmark() const;

  // ---- The tree ----
  IqvBookmark Parent() const;
  // It becomes the last child there. Throws ArgumentException for a place below itself or in
  // another document.
  void SetParent(const IqvBookmark& parent) const;
  int Count() const;
  // From 0. Both throw IqvException "Value out of range".
  IqvBookmark GetChild(int index) const;
  void RemoveChild(int index) const;
  // False when it is no child of this one.
  bool RemoveChildEx(const IqvBookmark& child) const;
  // At the end when there is no child with that index. Without an object's name it leads to the
  // object that was selected last, or to the current page; without a title it has the object's
  // text.
  IqvBookmark InsertChild(int index, std::string_view title, std::string_view object = {}) const;

 private:
  friend class IqvDocument;
  struct Item;
  template <class Work>
  auto WithItem(Work work) const;
  template <class Work>
  auto WithItemOrRoot(Work work) const;
  template <class Change>
  void ChangeItem(Change change) const;

  IqvObject document_;
  std::shared_ptr<const Item> item_;  // null: the root
};

}  // namespace Varkel::Folvane
