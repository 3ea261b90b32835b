// Name trees and number trees: large dictionaries of a document, cut into nodes so that viewers
// need not read all of them. Here a tree is one sorted list of entries, which is read from the
// nodes when somebody asks for it first; a tree that nobody changed is written as it was.
#pragma once

#include <compare>
#include <map>
#include <string>
#include <vector>

#include "pdf/syntax/objects/core_object.h"
#include "pdf/syntax/reading/made_once.h"

class qvPDFTree : public qvPDFCoreObject {
 public:
  qvPDFTree() = default;
  explicit qvPDFTree(std::string_view tree_name) : tree_name_(tree_name) {}

  // The type name of the values in the class table: "Destination", "FileSpecification". A literal;
  // an empty one changes nothing.
  void SetTreeName(std::string_view tree_name);

  // Name trees have texts as keys, as bytes like in the file; number trees have numbers.
  struct Key {
    bool is_name = true;
    std::int64_t number = 0;
    std::string name;

    Key(std::int64_t number) : is_name(false), number(number) {}
    Key(std::string_view name) : name(name) {}
    Key(const std::string& name) : name(name) {}
    Key(const char* name) : name(name) {}
    friend auto operator<=>(const Key&, const Key&) = default;
  };
  using Entries = std::map<Key, qvVariant>;

  // The values as they stand in the file, or objects.
  const Entries& GetEntries();
  // For who changes entries on the way, which loading one does too.
  std::vector<Key> GetKeys();
  // An empty value when the key is missing.
  const qvVariant& Find(const Key& key);
  // The value as an object of the tree's class; null when there is none.
  qvRef<qvPDFCoreObject> Load(const Key& key);
  void Set(const Key& key, qvVariant value);
  bool Remove(const Key& key);

  void Clear() override;
  bool WriteContent(StreamWrapper& stream) override;

 private:
  void ReadNodes();

  std::string_view tree_name_ = "PDFCoreObject";
  Entries entries_;
  qvMadeOnce is_read_;
  bool is_changed_ = false;
};

// The Names dictionary of the catalog: one tree for each kind of named objects.
class qvPDFNamesDict : public qvPDFCoreObject {
 public:
  qvPDFNamesDict() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // Made when there is none.
  qvPDFTree& GetDests() { return GetTree(Dests, "Destination"); }
  qvPDFTree& GetEmbeddedFiles() { return GetTree(EmbeddedFiles, "FileSpecification"); }
  qvPDFTree& GetJavaScript() { return GetTree(JavaScript, "ActionJavaScript"); }

  // Is there nothing to write?
  bool IsEmpty() const;

  qvPDFLink<qvPDFTree> Dests;
  qvPDFLink<qvPDFTree> EmbeddedFiles;
  qvPDFLink<qvPDFTree> JavaScript;
  qvPDFLink<qvPDFTree> Pages;  // that scripts take as templates

 private:
  qvPDFTree& GetTree(qvPDFLink<qvPDFTree>& link, std::string_view tree_name);

  qvRef<qvPDFTree> stand_in_;  // for one that the file fails to give
};
