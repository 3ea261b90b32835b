// The structure of a tagged document: what is a heading, a paragraph, a picture with a text for
// those who can't see it. Its elements form a tree; at the ends stand pieces of page content, known
// by the numbers (MCIDs) that the content gives them, and whole objects such as annotations. The
// parent tree leads the other way: from a page and a number to the element.
#pragma once

#include <cstdint>
#include <vector>

#include "pdf/document/back_link.h"
#include "pdf/document/structure/lost_tags.h"
#include "pdf/document/tree.h"

class qvPDFDocument;
class qvPDFPage;
class qvPDFStructTreeElement;

// What draws tagged content for the program: an object of the report.
class qvMCIDContainer : public qvWeakTarget {
 public:
  // The number that its content has on the page from now on.
  virtual void SetMCID(std::int32_t mcid) = 0;
  // "P", "Figure": what a new element for it is.
  virtual std::string_view GetStructureType() const = 0;

 protected:
  ~qvMCIDContainer() = default;
};

// What the root and the elements have in common: their kids.
class qvPDFStructTreeNode : public qvPDFCoreObject {
 public:
  std::size_t GetKidCount() const { return kids_.GetCount(); }
  // Null where a mere number stands, that of marked content on the element's page.
  qvPDFStructTreeElement* GetKid(std::size_t index);
  // Null as well for one that nobody asked for yet.
  qvPDFObjBase* PeekKid(std::size_t index) const;
  std::int32_t GetKidMCID(std::size_t index) const {
    return kids_.GetValues()[index].ToInteger(-1);
  }
  void AddKid(qvRef<qvPDFStructTreeElement> kid);
  void RemoveKid(std::size_t index) { kids_.RemoveAt(index); }
  // All of them as they will be written.
  const CVariantArray& GetKidValues() const { return kids_.GetValues(); }
  void SetKidValues(CVariantArray values) { kids_.SetValues(std::move(values)); }
  // Kids have gone since it was read, with what they stood for. Of the root: somewhere below it.
  bool has_lost_kids = false;

  void Clear() override;

 protected:
  // Of the row K.
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  qvPDFObjArray<qvPDFStructTreeElement> kids_;
  bool has_brackets_ = true;  // in the file
};

class qvPDFStructTreeElement : public qvPDFStructTreeNode {
 public:
  // An element of that structure type: "P", "Figure".
  explicit qvPDFStructTreeElement(std::string_view structure_type = {});
  // An end of the tree: marked content of a page.
  static qvRef<qvPDFStructTreeElement> MakeContent(qvPDFPage* page, std::int32_t mcid);
  std::span<const DictionaryEntries> GetKeyTable() const override;

  bool IsContent() const { return Type == "MCR"; }
  bool IsObject() const { return Type == "OBJR"; }

  qvName S;  // the structure type
  std::string ID;
  qvVariant A;  // attributes: a dictionary or several
  qvVariant C;  // classes of attributes
  std::int32_t R = 0;
  qvString T;  // a title for people
  qvString Lang;
  qvString Alt;         // says what a picture shows
  qvString E;           // an abbreviation in full
  qvString ActualText;  // what is written there, however it is drawn
  qvPDFBackLink<qvPDFStructTreeNode> P;

  // ---- Of marked content and objects ----
  std::int32_t MCID = -1;
  qvPDFLink<qvPDFCoreObject> Stm;  // the form that the content is in, when it isn't the page's own
  qvPDFLink<qvPDFCoreObject> Obj;

  // Null for those below the root.
  qvPDFStructTreeElement* GetParentElement() const;
  // Its own, or that of the nearest element above that has one.
  qvPDFPage* GetPage() const;
  void SetPage(qvPDFPage* page);
  // What leads to its own one, also when that has left the document; empty without any.
  qvVariant GetPageValue() const;
  // Was it on a page that is no more, not even for an undo?
  bool HasLostPage() const { return has_page_ && had_page_ && !page_; }

  // Links content with the object that draws it.
  void SetMCIDContainer(qvMCIDContainer* container);
  qvMCIDContainer* GetMCIDContainer() const { return container_.get(); }
  // Tells the container as well.
  void SetMCID(std::int32_t mcid);

  // What the author says about the element: "Material", "steel".
  void AddUserProperty(const qvString& name, const qvString& value);

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  qvPDFPage* GetOwnPage() const;

  qvVariant read_page_;
  qvWeak<qvPDFPage> page_;  // that the program set
  bool has_page_ = false;
  bool had_page_ = false;
  qvWeak<qvMCIDContainer> container_;
};

class qvPDFStructTreeRoot : public qvPDFStructTreeNode {
 public:
  qvPDFStructTreeRoot() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFTree> ParentTree;
  qvPDFLink<qvPDFTree> IDTree;
  std::int32_t ParentTreeNextKey = -1;
  qvLostTagsOfPages lost_tags;  // what their elements still describe, but a save leaves out
  qvVariant RoleMap;            // what structure types of this document's own mean
  qvVariant ClassMap;

  // The standard type that an element's own one stands for.
  qvName GetRole(const qvPDFStructTreeElement& element) const;
  // The only element below the root, which holds all others. Made when there is none.
  qvPDFStructTreeElement& GetDocumentElement();

  // Made when there is none.
  qvPDFTree& GetParentTree();
  // Some files have none, or an empty one, though pages name keys of it: new entries would take
  // those. Then it is made from the elements.
  void CompleteParentTree(qvPDFDocument& document);
  // Adds an entry and answers its key, which becomes the StructParents of a page, or the
  // StructParent of an object.
  std::int32_t AddParentTreeEntry(qvVariant value);

  // What has that key in the parent tree: the elements of a content by its numbers, some of them
  // null, or that of an object.
  std::vector<qvRef<qvPDFStructTreeElement>> FindOwners(std::int32_t key);
  // The element that a piece of marked content belongs to; null when there is none.
  qvRef<qvPDFStructTreeElement> FindMarkedContent(const qvPDFPage& page, std::int32_t mcid);
  // The same; when there is none, a new one below the root.
  qvRef<qvPDFStructTreeElement> AddMarkedContent(qvPDFPage& page, std::int32_t mcid);
  // How many numbers the page's entry has room for.
  std::size_t GetMarkedContentCount(const qvPDFPage& page);

  // The marked content that has that key in the parent tree (the StructParents of a form) and lies
  // on that page stands in this form from now on.
  void SetContentStream(std::int32_t key, const qvPDFPage& page, qvRef<qvPDFCoreObject> form);

  // The ends of the tree that stand for marked content in this form.
  std::vector<qvRef<qvPDFStructTreeElement>> FindContentIn(const qvPDFCoreObject& form);

  // For a page whose content is gone: no element leads there any more. The elements stay, with the
  // page's annotations. A save leaves out what they said of it.
  void RemoveMarkedContent(qvPDFPage& page);

  // What lies on the one page lies on the other from now on.
  void ReplacePage(const qvPDFPage& page, qvPDFPage& other);

  // Makes the parent tree anew from the elements. Content that has a container gets new numbers,
  // that of a file keeps those that stand in it.
  void BuildParentTree(const std::vector<qvPDFPage*>& pages);

 private:
  CVariantArray GetEntry(std::int32_t key);
  CVariantArray GetPageEntry(const qvPDFPage& page);
  qvRef<qvPDFStructTreeElement> LoadElement(const qvVariant& value);
};
