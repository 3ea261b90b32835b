// What a document says about its content beyond the looks: its outline, and the stories that run
// through its pages in fragments.
#pragma once

#include <optional>
#include <vector>

#include "xps/model/markup_writer.h"

namespace xps {

struct OutlineEntry {
  std::optional<std::int32_t> OutlineLevel = {};  // from 1
  MetroString OutlineTarget = {};                 // the name of a part, "#" and that of an element
  MetroString Description = {};
  MetroString Lang = {};
};

struct StoryFragmentReference {
  std::optional<std::int32_t> Page = {};  // from 1
  MetroString FragmentName = {};
};

struct Story {
  MetroString Name = {};
  std::vector<StoryFragmentReference> References = {};
};

struct DocumentStructure {
  std::vector<OutlineEntry> Outline;
  std::vector<Story> Stories;

  void XMLWrite(MarkupWriter& out) const;
};

// A node in the tree of a fragment; the leaves name elements of the page.
struct Structure {
  enum class Kind : std::uint8_t {
    Section,
    Paragraph,
    Figure,
    List,
    ListItem,
    Table,
    TableRowGroup,
    TableRow,
    TableCell,
    NamedElement,
  };

  Kind kind = Kind::Section;
  std::vector<Structure> Children = {};
  MetroString NameReference = {};               // of a named element
  MetroString Marker = {};                      // of an item
  std::optional<std::int32_t> RowSpan = {};     // of a cell
  std::optional<std::int32_t> ColumnSpan = {};  // the same

  bool CanHold(Kind child) const;
  void XMLWrite(MarkupWriter& out) const;
};

constexpr opc::MetroEnum<Structure::Kind, 10> WordsOf(Structure::Kind) {
  return {{"SectionStructure", "ParagraphStructure", "FigureStructure", "ListStructure",
           "ListItemStructure", "TableStructure", "TableRowGroupStructure", "TableRowStructure",
           "TableCellStructure", "NamedElement"}};
}

struct StoryFragment {
  MetroString StoryName;
  MetroString FragmentName;
  ST_FragmentType FragmentType = ST_FragmentType::Content;
  bool breaks_before = false;
  bool breaks_after = false;
  std::vector<Structure> Children;

  static bool CanHold(Structure::Kind child);
};

struct StoryFragments {
  std::vector<StoryFragment> Fragments;

  void XMLWrite(MarkupWriter& out) const;
};

}  // namespace xps
