// Links that name a page by its number: where they lead when pages come, go or move.
#include "fonts/rich_text/rich_text.h"
#include "fonts/rich_text/rich_text_names.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/names/object_paths.h"
#include "report/document/navigation/bookmark_targets.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

// Up to the view, which stands behind a blank.
static std::u16string_view PathOf(std::u16string_view link) {
  // The bracket stays with the path: in "Pages[3] Fit" it has the index 7, and the path is the
  // first 8 characters.
  const std::size_t bracket = link.find(u"] ");
  return bracket == link.npos ? link : link.substr(0, bracket + 1);
}

std::optional<std::size_t> qvFindLinkedPage(const qvString& link) {
  const std::u16string text = link.ToWide();
  // The comparison counts as 1 or 0, which skips the "#" if there is one.
  std::u16string_view path = PathOf(text).substr(text.starts_with(u'#'));
  const auto page = qvTakePathIndex(path, u"Pages");
  // Something left over means an object on the page, as in "Pages[3].path", and that is no link to
  // the page itself.
  return path.empty() ? page : std::nullopt;
}

qvString qvFindLinkedView(const qvString& link) {
  const std::u16string text = link.ToWide();
  // Counted with the "#", since Mid works on the whole link. In "#Pages[3] Fit" the path has 9
  // characters, the blank has the index 9, and the view begins at 10.
  const std::size_t path = PathOf(text).size();
  return qvFindLinkedPage(link) && path < text.size() ? link.Mid(static_cast<int>(path) + 1)
                                                      : qvString();
}

void qvChangeLinks(qvPDFObject& object, const std::function<qvString(const qvString&)>& change) {
  if (!object.GetHyperLink().IsEmpty()) object.SetHyperLink(change(object.GetHyperLink()));
  FString* const text = object.HasValidText() ? object.GetFormattedText() : nullptr;
  if (!text || !text->UsesAttribute(TextAttribute::Name)) return;
  // The runs are read from a copy, because setting the attribute can split or join those of the
  // text while the loop still counts them.
  const FString before = *text;
  for (int i = 0; i < before.GetRunCount(); ++i) {
    const FormatInfo run = before.GetRun(i);
    const std::u16string_view link = qvGetRegisteredFontName(run.format.Get(TextAttribute::Name));
    if (link.empty()) continue;
    const std::u16string now = change(qvString::FromWide(link)).ToWide();
    // An empty answer turns the attribute off for this run.
    text->SetAttribute(run.first, run.last, TextAttribute::Name, qvRegisterFontName(now),
                       !now.empty());
  }
}

static bool HasLink(qvPDFObject& object, const std::function<bool(const qvString&)>& test) {
  if (!object.GetHyperLink().IsEmpty() && test(object.GetHyperLink())) return true;
  const FString* const text = object.HasLinkedCharacters() ? object.GetFormattedText() : nullptr;
  for (int i = 0; text && i < text->GetRunCount(); ++i) {
    const std::int32_t link = text->GetRun(i).format.Get(TextAttribute::Name);
    // Runs without a link are tested with an empty string, so a test has to say no to that.
    if (test(qvString::FromWide(qvGetRegisteredFontName(link)))) return true;
  }
  return false;
}

std::vector<qvPDFObject*> qvFindLinked(qvReportDoc& document,
                                       const std::function<bool(const qvString&)>& test) {
  // The pointers own nothing: they hold only as long as the pages keep their objects and the
  // tables their cells.
  std::vector<qvPDFObject*> found;
  const auto look_at = [&](qvPDFObject& object) {
    if (HasLink(object, test)) found.push_back(&object);
  };
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      look_at(*object);
      if (object->GetType() != qvObjectTypeTable) continue;
      for (const qvRef<qvReportRow>& row : static_cast<qvTable&>(*object).GetGrid().GetRows()) {
        for (const qvRef<qvReportCell>& cell : row->GetCells())
          look_at(*cell);
      }
    }
  }
  return found;
}

void qvRecordLinks(std::vector<qvPDFObject*> linked, qvUndoManager& undo) {
  // Cells have a document and levels of their own.
  std::erase_if(linked, [](qvPDFObject* object) {
    // Cells are recorded while they are taken out of the list; what is left goes to the manager in
    // one call.
    auto* const cell = dynamic_cast<qvReportCell*>(object);
    if (cell) cell->GetGrid()->RecordChange(*cell);
    return cell != nullptr;
  });
  undo.RecordChange(linked);
}

void qvFollowPages(qvReportDoc& document,
                   const std::function<std::size_t(std::size_t)>& new_index) {
  // Comes before the test below, because bookmarks can wait for pages in a document without any
  // links to pages.
  qvFollowAwaitedPages(document, new_index);
  // Spares the search through all objects and cells if no link names a page.
  if (!document.File().has_page_links) return;
  const auto leads_to_page = [](const qvString& link) {
    return qvFindLinkedPage(link).has_value();
  };
  for (qvPDFObject* const object : qvFindLinked(document, leads_to_page)) {
    qvChangeLinks(*object, [&](const qvString& link) {
      const auto page = qvFindLinkedPage(link);
      // The other links of the same object come by here too and have to stay as they are.
      if (!page) return link;
      const std::u16string text = link.ToWide();
      const std::u16string mark = text.starts_with(u'#') ? u"#" : u"";
      // Only the number changes; the mark and the view are kept. If the page with index 2 now has
      // index 4, "#Pages[3] Fit" becomes "#Pages[5] Fit".
      return qvString::FromWide(mark + qvMakePathStep(u"Pages", new_index(*page)) +
                                text.substr(PathOf(text).size()));
    });
  }
}

void qvEndLinksToPage(qvReportDoc& document, std::size_t index, qvUndoManager* undo) {
  if (!document.File().has_page_links) return;
  // A link that names no page gives an empty optional, which equals no index. The view doesn't
  // matter: for index 2 both "Pages[3]" and "#Pages[3] Fit" match.
  const auto leads_there = [&](const qvString& link) { return qvFindLinkedPage(link) == index; };
  const std::vector<qvPDFObject*> linked = qvFindLinked(document, leads_there);
  // Before the change, so that an undo finds the old links.
  if (undo && !linked.empty()) qvRecordLinks(linked, *undo);
  for (qvPDFObject* const object : linked) {
    // Links of the object that lead elsewhere are given back unchanged.
    qvChangeLinks(*object,
                  [&](const qvString& link) { return leads_there(link) ? qvString() : link; });
  }
}
