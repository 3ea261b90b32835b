// The pages of a document in their order. A page that nobody asked for is only a number here: a
// document of 100,000 pages opens without reading them.
#pragma once

#include <cstdint>
#include <deque>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/values/variant.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/tree.h"

class qvPDFDocument;
class qvPDFSource;

class qvPDFPageList {
 public:
  static constexpr std::size_t none = static_cast<std::size_t>(-1);

  explicit qvPDFPageList(qvPDFDocument& document) : document_(document) {}

  // Adds the pages below a node of a page tree. False when the root is no such node.
  bool ReadTree(qvPDFSource& source, std::uint32_t root);

  // Adds a page that no tree leads to.
  void Add(qvPDFSource& source, std::uint32_t number);

  std::size_t GetCount() const { return slots_.size(); }
  // Reads the page when it wasn't yet; null beyond the end.
  qvPDFPage* Get(std::size_t index);
  // Null for a page that nobody asked for yet.
  qvPDFPage* Peek(std::size_t index) const { return slots_[index].page.get(); }
  // Where the page stands in its file, without reading it; 0 for a new one.
  std::uint32_t GetSourceNumber(std::size_t index) const { return slots_[index].number; }
  qvPDFSource* GetSource(std::size_t index) const { return nodes_[slots_[index].node].source; }
  // The first place of a page; none when it isn't here.
  std::size_t Find(const qvPDFPage* page) const;
  std::size_t Find(const qvPDFSource* source, std::uint32_t number) const;
  // Where the page is now that had that place when its file was read. Some files call pages so.
  std::size_t FindByPlaceInFile(qvPDFSource* source, std::int64_t place);

  void Insert(std::size_t index, qvRef<qvPDFPage> page);
  void Remove(std::size_t index, std::size_t count = 1);
  void Move(std::size_t from, std::size_t to);
  void RemoveAll();
  // Takes all pages of another document's list, read or not. That document's sources must go on
  // living with this one.
  void TakeAll(qvPDFPageList& other);

  // The nodes of the trees that were read. A save lets references to them lead to its new tree.
  struct Node {
    qvPDFSource* source = nullptr;
    std::uint32_t number = 0;
    std::uint32_t inherited = 0;  // index of what its pages inherit
  };
  const std::vector<Node>& GetNodes() const { return nodes_; }

  // ---- What the pages are called (navigation/page_labels.h) ----
  // Has none come, gone or moved since the file was read?
  bool IsAsInFile() const { return !has_changed_; }
  // The numbers of a file's pages in their first order; empty when no tree led to them.
  const std::vector<std::uint32_t>& ListAsInFile(qvPDFSource& source);
  // Has one gone? It may have come back.
  bool HasLost() const { return has_lost_; }
  // The attachments that those pages name as theirs.
  std::unordered_map<const qvPDFObjBase*, qvRef<qvPDFObjBase>> lost_files;
  bool HasLabels() const;
  // Null for a file without any.
  qvRef<qvPDFTree> FindLabels(const qvPDFSource& source) const;
  // The first node that was read of that file's tree; 0 when there was none.
  std::uint32_t FindRoot(const qvPDFSource& source) const;

  // ---- For saving (save_pages.cpp) ----
  // Looks at every page without keeping those that nobody asked for: the list has its final
  // length then. Answers whether one of them has that key.
  bool LookThrough(std::string_view key);
  // Of a page that somebody has asked for; the others are as they were.
  bool PrepareContent(std::size_t index) const;
  // References to the page lead to that object of the new file.
  void SetNumber(std::size_t index, qvPDFTarget& target, std::uint32_t number) const;
  bool Write(std::size_t index, qvPDFTarget& target, std::uint32_t number, std::uint32_t parent);

 private:
  struct Slot {
    qvRef<qvPDFPage> page;  // null until somebody asks for it
    std::uint32_t number = 0;
    std::uint32_t node = 0;  // the one above it
  };
  struct Walk;

  // The dictionary of a node, null for everything else.
  static const qvDictionary* AsNode(const qvVariant& value);
  static std::size_t MostPages(qvPDFSource& source);
  bool ReadNode(qvPDFSource& source, std::uint32_t number, std::uint32_t parent);
  std::uint32_t AddNode(qvPDFSource& source, std::uint32_t number, const qvDictionary& keys,
                        std::uint32_t parent);
  void AddLeaf(const qvVariant& kid, std::uint32_t node);
  void ReadPage(qvPDFPage& page, qvDictionary keys, const Slot& slot);
  bool Load(std::size_t index);
  void ReadLost(std::size_t index);
  void MakeIndex() const;

  qvPDFDocument& document_;
  std::deque<Slot> slots_;           // pages often come and go near the first or the last one
  std::vector<Node> nodes_{Node()};  // the first stands above new pages
  std::vector<qvDictionary> inherited_{{}};  // nodes that add nothing share their parent's
  std::set<std::pair<const qvPDFSource*, std::uint32_t>> known_nodes_;
  // Of the files whose pages have come from other documents.
  std::vector<std::pair<const qvPDFSource*, qvRef<qvPDFTree>>> labels_;
  std::unordered_map<const qvPDFSource*, std::vector<std::uint32_t>> orders_;  // once asked for
  bool has_changed_ = false;
  bool has_lost_ = false;
  qvRef<qvPDFPage> removed_page_;
  std::vector<const qvPDFPage*> lost_;  // those that the file failed to give
  mutable bool is_indexed_ = false;
  mutable std::size_t searches_ = 0;  // without an index, since a page came or went
  mutable std::unordered_map<std::uint64_t, std::size_t> by_number_;
  mutable std::unordered_map<const qvPDFPage*, std::size_t> by_page_;
};
