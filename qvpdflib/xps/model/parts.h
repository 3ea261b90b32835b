// The parts of a package that are markup: a sequence lists documents, and a document its pages.
// Each writes itself with its relationships; Write answers false when that failed.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "core/packages/metro_part.h"
#include "xps/model/page_element.h"
#include "xps/model/structure.h"

namespace xps {

using opc::PartName;

class FixedPage : public opc::MetroPart {
 public:
  FixedPage() : MetroPart(std::nullopt, opc::ContentType::FixedPage) {}

  double Width = 595;  // written as whole numbers
  double Height = 841;
  MetroString Name;
  std::vector<ElementRef> Elements;
  bool is_xaml = false;  // written as a canvas

  // Only read: a written page is its own box, in English.
  Rect BleedBox{0, 0, 595, 841};
  Rect ContentBox{0, 0, 595, 841};
  XpsMatrix RenderTransform;
  MetroString Lang;
  StoryFragments Fragments;

  void WriteMarkup(MarkupWriter& out) const;
  bool Write(opc::ZipWriter& writer) override;
};

// A page as its document lists it.
struct PageContent {
  PartName Source = {};
  std::optional<double> Width = {};  // what the page is said to measure
  std::optional<double> Height = {};
  std::vector<MetroString> LinkTargets = {};  // names on the page that links may lead to
  std::shared_ptr<FixedPage> page = nullptr;  // null while it isn't in memory
};

class FixedDocument : public opc::MetroPart {
 public:
  explicit FixedDocument(PartName name);

  std::vector<PageContent> Pages;
  DocumentStructure Structure;  // a part of its own, written when there is an outline

  // Numbered from 1, in its part's name and in its own.
  PageContent& AddPage(int width, int height);

  // Each call gives a new name, with the extension that belongs to the type.
  PartName NextImageName(opc::ContentType type);
  PartName NextFontName();
  static PartName ObfuscatedFontName(std::string_view guid_name);

  // Without the pages.
  bool Write(opc::ZipWriter& writer) override;

 private:
  void WriteMarkup(MarkupWriter& out) const;

  int images_ = 0;
  int fonts_ = 0;
};

class FixedDocumentSequence : public opc::MetroPart {
 public:
  FixedDocumentSequence();

  std::vector<std::shared_ptr<FixedDocument>> Documents;

  // Without the documents.
  bool Write(opc::ZipWriter& writer) override;
};

// Elements that others name by their keys, within a page or as a part of its own.
struct ResourceDictionary {
  struct Resource {
    std::shared_ptr<const PageElement> element;
    std::optional<XpsMatrix> matrix;  // in place of an element
    // What it amounts to with all that it names in turn: levels of elements, and bytes of markup.
    int depth = 0;
    std::uint64_t weight = 0;
  };
  std::unordered_map<MetroString, Resource> resources;
};

}  // namespace xps
