// Outlines: the bookmarks of a document. The root, which the catalog names, has no title; the
// children of each item are read when somebody asks for them.
#pragma once

#include <vector>

#include "pdf/document/navigation/actions.h"
#include "pdf/syntax/reading/made_once.h"

class qvPDFBookmark : public qvPDFCoreObject {
 public:
  qvPDFBookmark() { SetDefaults(); }
  explicit qvPDFBookmark(const qvString& title) : qvPDFBookmark() { Title = title; }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Title;
  qvPDFLink<qvPDFDestination> Dest;
  qvPDFLink<qvPDFAction> A;  // instead of Dest
  qvArray<double> C;         // red, green, blue
  std::int32_t F = 0;        // 1 italic, 2 bold

  // ---- Where it leads ----
  // The name of an object whose place the destination follows; it stands in no file.
  qvString target_name;
  // That of its action when it has none itself. Null for other actions, unless one shall be made.
  qvPDFDestination* GetDestination(bool create = false);
  qvPDFPage* GetDestinationPage();
  // To a place in twips, counted from the lower left corner of the page.
  void SetDestination(qvPDFPage* page, std::int32_t x, std::int32_t y);

  // ---- The tree ----
  qvPDFBookmark* GetParent() const { return parent_.get(); }
  const std::vector<qvRef<qvPDFBookmark>>& GetChildren();
  // Before the child that has the index now, or at the end.
  void AddChild(qvRef<qvPDFBookmark> child, std::size_t index = static_cast<std::size_t>(-1));
  void RemoveChild(std::size_t index);
  void RemoveChildren();
  // Are the children shown, or only the item itself?
  bool IsOpen() const { return is_open_; }
  void SetOpen(bool is_open);

  void Clear() override;

 protected:
  bool SetContent(qvPDFContent content) override;
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  void ReadChildren();
  void TakeIn() const;
  void MarkChanged();
  void Adopt(qvPDFBookmark& child);
  std::size_t FindPlace() const;
  std::int64_t CountShown() const;
  qvVariant GetLink(std::string_view name) const;

  qvDictionary links_;            // to the items around it, as the file has them
  qvWeak<qvPDFBookmark> parent_;  // when it was reached through that one
  std::size_t place_ = 0;         // among its children; see FindPlace
  int level_ = 0;
  bool is_placed_ = false;
  bool is_open_ = false;
  qvMadeOnce has_children_;   // the list was filled
  std::uint32_t unread_ = 0;  // the child with which its file failed
  bool is_changed_ = false;   // it holds now, not the links
  mutable std::vector<qvRef<qvPDFBookmark>> children_;
  // The newest last. Moving all others aside for each of them would take longer with each, so they
  // join the children when somebody looks.
  mutable std::vector<qvRef<qvPDFBookmark>> put_in_front_;
  mutable std::size_t placed_ = 0;  // so many of the children know their places
};
