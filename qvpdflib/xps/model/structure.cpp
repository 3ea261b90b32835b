/*
 * Writes the outline and stories of a document, and the fragments of a page, as markup, and tells
 * which kinds of node may stand in which. A tree of Structure nodes writes itself by recursion,
 * from WriteFragment down to the named elements. The writing doesn't ask CanHold, so whoever
 * builds a tree has to ask before adding a child.
 */
#include "xps/model/structure.h"

namespace xps {
namespace {

// The tag comes with its "<" but without ">", and the caller writes the end tag.
void BeginStructurePart(MarkupWriter& out, std::string_view tag) {
  out.Raw(tag).Plain(" xmlns", MetroString(kXpsNamespace) + "/documentstructure").Line(">");
}

void WriteEntry(MarkupWriter& out, const OutlineEntry& entry) {
  out.Raw("<OutlineEntry");
  if (entry.OutlineLevel) out.Value(" OutlineLevel", *entry.OutlineLevel);
  // The blank at the end stands before OutlineTarget, whose name is passed without one.
  out.Plain(" Description", entry.Description).Raw(" ");
  out.NonEmpty("OutlineTarget", entry.OutlineTarget).NonEmpty(" xml:lang", entry.Lang).Line("/>");
}

void WriteStory(MarkupWriter& out, const Story& story) {
  out.Raw("<Story").Plain(" Name", story.Name).Line(">");
  for (const StoryFragmentReference& reference : story.References) {
    out.Raw("<StoryFragmentReference");
    if (!reference.FragmentName.empty()) out.Plain(" FragmentName", reference.FragmentName);
    // As in WriteEntry, this is the blank before the attribute that may follow.
    out.Raw(" ");
    if (reference.Page) out.Value("Page", *reference.Page);
    out.Line("/>");
  }
  out.Line("</Story>");
}

void WriteFragment(MarkupWriter& out, const StoryFragment& fragment) {
  out.Raw("<StoryFragment");
  if (!fragment.StoryName.empty()) out.Plain(" StoryName", fragment.StoryName);
  if (!fragment.FragmentName.empty()) out.Plain(" FragmentName", fragment.FragmentName);
  out.Plain(" FragmentType", fragment.FragmentType).Line(">");
  if (fragment.breaks_before) out.Line("<StoryBreak/>");
  for (const Structure& child : fragment.Children)
    child.XMLWrite(out);
  if (fragment.breaks_after) out.Line("<StoryBreak/>");
  out.Line("</StoryFragment>");
}

// Both CanHold functions rely on this, so a kind added here is allowed in sections, items, cells
// and fragments alike.
bool IsBlock(Structure::Kind kind) {
  using enum Structure::Kind;
  return kind == Paragraph || kind == Figure || kind == List || kind == Table;
}

}  // namespace

void DocumentStructure::XMLWrite(MarkupWriter& out) const {
  BeginStructurePart(out, "<DocumentStructure");
  out.Line("<DocumentStructure.Outline>").Line("<DocumentOutline xml:lang=\"en-US\">");
  for (const OutlineEntry& entry : Outline)
    WriteEntry(out, entry);
  out.Line("</DocumentOutline>").Line("</DocumentStructure.Outline>");
  for (const Story& story : Stories)
    WriteStory(out, story);
  out.Line("</DocumentStructure>");
}

// Allows direct children only: a table takes a row group, that a row, that a cell, and the cell a
// paragraph, but a table doesn't take a row. Sections don't nest, as a section isn't a block.
bool Structure::CanHold(Kind child) const {
  switch (kind) {
    case Kind::Section:
    case Kind::ListItem:
    case Kind::TableCell:
      return IsBlock(child);
    case Kind::Paragraph:
    case Kind::Figure:
      return child == Kind::NamedElement;
    case Kind::List:
      return child == Kind::ListItem;
    case Kind::Table:
      return child == Kind::TableRowGroup;
    case Kind::TableRowGroup:
      return child == Kind::TableRow;
    case Kind::TableRow:
      return child == Kind::TableCell;
    case Kind::NamedElement:
      break;
  }
  return false;
}

void Structure::XMLWrite(MarkupWriter& out) const {
  out.Raw("<").Put(kind);
  // A leaf: its children, marker and spans are not written, even if set.
  if (kind == Kind::NamedElement) {
    out.Raw(" ").NonEmpty("NameReference", ST_Name(NameReference)).Line(" />");
    return;
  }
  out.NonEmpty(" Marker", Marker);
  if (RowSpan) out.Value(" RowSpan", *RowSpan);
  if (ColumnSpan) out.Value(" ColumnSpan", *ColumnSpan);
  out.Line(">");
  // Calls go as deep as the tree does, for instance through lists within the items of lists.
  for (const Structure& child : Children)
    child.XMLWrite(out);
  out.Raw("</").Put(kind).Line(">");
}

// The top level is the one place where a section may stand.
bool StoryFragment::CanHold(Structure::Kind child) {
  return child == Structure::Kind::Section || IsBlock(child);
}

void StoryFragments::XMLWrite(MarkupWriter& out) const {
  BeginStructurePart(out, "<StoryFragments");
  for (const StoryFragment& fragment : Fragments)
    WriteFragment(out, fragment);
  out.Line("</StoryFragments>");
}

}  // namespace xps
