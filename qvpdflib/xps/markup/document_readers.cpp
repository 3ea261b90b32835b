/*
 * Reads the lists of documents and pages, the outline with its stories, and the story fragments
 * into their model types. Every public reader gives ReadBelowRoot an action, which looks at the
 * name of each child of the root and hands the cursor to a helper for what lies below. All of them
 * share that one cursor, which only moves forward, so a helper has to read the attributes of an
 * element before it goes to the children.
 */
#include "xps/markup/document_readers.h"

#include "platform/text.h"
#include "xps/markup/value_parsers.h"

namespace xps {
namespace {

// Calls the action with the cursor at each child of the root.
void ReadBelowRoot(const MarkupSource& source, const auto& action) {
  MarkupCursor cursor(source.bytes);
  // The cursor starts above the root, so the outer call reaches the root, whose name is not
  // checked, and the inner one its children. An action may stop anywhere inside its element, as
  // the next step passes over the rest.
  cursor.ForEachChild([&](auto) { cursor.ForEachChild([&](auto) { action(cursor); }); });
  cursor.ReportBreak(source.name, source.complain);
}

void ForEachChildNamed(MarkupCursor& cursor, std::string_view wanted, const auto& action) {
  cursor.ForEachChild([&](std::string_view name) {
    if (name == wanted) action();
  });
}

// An absent attribute gives no value, and the check is not called for it.
std::optional<std::int32_t> FindCount(const MarkupCursor& cursor, std::string_view attribute,
                                      std::int32_t (*check)(std::int32_t)) {
  const auto text = cursor.Find(attribute);
  return text ? std::optional(check(ReadInteger(*text))) : std::nullopt;
}

// An attribute of blanks alone counts as absent instead of being parsed.
std::optional<double> FindLength(const MarkupCursor& cursor, std::string_view attribute) {
  const std::string_view text = opc::Trim(cursor.Get(attribute));
  return text.empty() ? std::nullopt : std::optional(ParseDouble(text));
}

PageContent ReadPageContent(MarkupCursor& cursor, const PartName& document) {
  PageContent page{.Width = FindLength(cursor, "Width"), .Height = FindLength(cursor, "Height")};
  // A page without a source still gets its entry, so that the pages after it keep their index.
  if (const auto source = cursor.Find("Source")) page.Source = ResolvePartName(document, *source);
  ForEachChildNamed(cursor, "PageContent.LinkTargets", [&] {
    ForEachChildNamed(cursor, "LinkTarget",
                      [&] { page.LinkTargets.emplace_back(cursor.Get("Name")); });
  });
  return page;
}

void ReadOutline(MarkupCursor& cursor, std::vector<OutlineEntry>& outline) {
  ForEachChildNamed(cursor, "OutlineEntry", [&] {
    outline.push_back({FindCount(cursor, "OutlineLevel", ST_IntGEOne),
                       MetroString(cursor.Get("OutlineTarget")),
                       MetroString(cursor.Get("Description")), MetroString(cursor.Get("lang"))});
  });
}

Story ReadStory(MarkupCursor& cursor) {
  // StoryName wins whenever it is present, even if empty; Name is asked only in its absence.
  Story story{MetroString(cursor.Find("StoryName").value_or(cursor.Get("Name")))};
  ForEachChildNamed(cursor, "StoryFragmentReference", [&] {
    story.References.push_back(
        {FindCount(cursor, "Page", ST_IntGEOne), MetroString(cursor.Get("FragmentName"))});
  });
  return story;
}

// The element at the cursor, where the parent can hold such a one.
void ReadStructure(MarkupCursor& cursor, auto& parent) {
  const auto kind = WordsOf(Structure::Kind()).FindByName(cursor.Name());
  // An element that is unknown or not allowed here is dropped with everything below it, since the
  // caller's next step passes over its content.
  if (!kind || !parent.CanHold(*kind)) return;
  Structure node{.kind = *kind,
                 .NameReference = MetroString(cursor.Get("NameReference")),
                 .Marker = MetroString(cursor.Get("Marker")),
                 .RowSpan = FindCount(cursor, "RowSpan", ST_TableSpan),
                 .ColumnSpan = FindCount(cursor, "ColumnSpan", ST_TableSpan)};
  // The depth is noted before the loop because the cursor's own depth changes with each child.
  for (const int depth = cursor.Depth(); cursor.NextChild(depth);)
    ReadStructure(cursor, node);
  parent.Children.push_back(std::move(node));
}

StoryFragment ReadFragment(MarkupCursor& cursor) {
  StoryFragment fragment;
  fragment.StoryName = cursor.Get("StoryName");
  fragment.FragmentName = cursor.Get("FragmentName");
  ParseWord(cursor.Get("FragmentType"), fragment.FragmentType);
  cursor.ForEachChild([&](std::string_view name) {
    if (name != "StoryBreak") return ReadStructure(cursor, fragment);
    // A break counts as before only while no child has been kept and none came earlier. Of two
    // breaks in an otherwise empty fragment, the first is before and the second after.
    const bool is_first = fragment.Children.empty() && !fragment.breaks_before;
    (is_first ? fragment.breaks_before : fragment.breaks_after) = true;
  });
  return fragment;
}

}  // namespace

std::vector<PartName> ReadFixedDocumentSequenceMarkup(const MarkupSource& source) {
  std::vector<PartName> documents;
  ReadBelowRoot(source, [&](MarkupCursor& cursor) {
    const auto reference = cursor.Find("Source");
    if (cursor.Name() != "DocumentReference" || !reference) return;
    // Only a reference that cannot be resolved gets this message; one broken reference ends the
    // reading of the whole sequence.
    try {
      documents.push_back(ResolvePartName(source.name, *reference));
    } catch (const MetroException&) {
      throw MetroException(
          "Could not map document URI to Part name. URI is: " + MetroString(*reference),
          ErrorType::GenericError);
    }
  });
  return documents;
}

std::vector<PageContent> ReadFixedDocumentMarkup(const MarkupSource& source) {
  // One part may be named as a page a million times; those of real packages have one each.
  constexpr std::int64_t weight_of_a_page = 16 << 10;
  std::vector<PageContent> pages;
  ReadBelowRoot(source, [&](MarkupCursor& cursor) {
    if (cursor.Name() != "PageContent") return;
    // An allowance of 40000 pays for two pages and leaves 7232; the third makes it negative, and
    // the reading ends with the two. As the allowance is shared, it stays used up for the next
    // document. Without one there is no limit.
    if (source.allowance && (*source.allowance -= weight_of_a_page) < 0) return cursor.GiveUp();
    pages.push_back(ReadPageContent(cursor, source.name));
  });
  return pages;
}

DocumentStructure ReadDocStructureMarkup(const MarkupSource& source) {
  DocumentStructure structure;
  ReadBelowRoot(source, [&](MarkupCursor& cursor) {
    if (cursor.Name() == "Story") {
      structure.Stories.push_back(ReadStory(cursor));
    } else if (cursor.Name() == "DocumentStructure.Outline") {
      // Several outlines would all add to the one list, in their order.
      ForEachChildNamed(cursor, "DocumentOutline", [&] { ReadOutline(cursor, structure.Outline); });
    }
  });
  return structure;
}

StoryFragments ReadStoryFragmentsMarkup(const MarkupSource& source) {
  StoryFragments all;
  ReadBelowRoot(source, [&](MarkupCursor& cursor) {
    if (cursor.Name() == "StoryFragment") all.Fragments.push_back(ReadFragment(cursor));
  });
  return all;
}

}  // namespace xps
