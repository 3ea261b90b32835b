// Links: those that are made of addresses in the text, and those by which other readers follow the
// "HyperLink" of an object.
#include "report/document/navigation/hyperlinks.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

#include "fonts/rich_text/rich_text.h"
#include "fonts/rich_text/rich_text_names.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/shown_lines.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"
#include "report/text/layout/format_text.h"

namespace {

// Twips of the page, and where they lead.
struct Link {
  qvRectF area;
  qvString target;
  std::int32_t flags = AnnotationFlag::Printed;
};

// ---- As annotations ----

qvRectF InPoints(const qvPDFPage& page, const qvRectF& area) {
  // The matrix of the page leads from points to twips, so the way back needs its inverse; without
  // one the numbers stay as they are.
  return qvPageToTwips(page).Inverse().value_or(qvMatrix()).BoundsOf(area);
}

// As far as the rounded numbers of a file tell.
bool IsSamePlace(const qvRectF& a, const qvRectF& b) {
  return a.DistanceOfEdges(b) < 0.05f;
}

// The edges are added behind what Rect already holds, so the annotation has to be a new one
// without a rectangle.
void Place(qvPDFAnnot& link, const qvRectF& rect, std::int32_t flags) {
  for (const float edge : {rect.left, rect.top, rect.right, rect.bottom})
    link.Rect.Add(qvVariant::Double(edge));
  qvPDFHyperLink::HideFrame(link);
  link.F = flags;
}

// The address is taken by value: the prefix gets into the annotation only, and the caller's target
// stays as it was written.
qvRef<qvPDFAnnot> MakeAddressLink(qvString address) {
  // Readers would take it for the name of a file.
  if (address.FindA("www.", 0, false) == 0) address.InsertA(0, "http://");
  auto link = qvMakeRef<qvPDFHyperLinkURL>();
  link->SetURL(address);
  return link;
}

// Makes annotations that lead where the links of objects do. Many often lead to one place.
class LinkMaker {
 public:
  explicit LinkMaker(qvReportDoc& document) : document_(document) {}

  // Null when that leads nowhere.
  qvRef<qvPDFAnnot> Make(const qvString& target) {
    // A target is looked up once, and one that leads nowhere is remembered as well. The annotation
    // is new for each call, since each gets a rectangle of its own.
    const auto [found, is_new] = targets_.try_emplace(target.ToWide());
    if (is_new) found->second = Find(target);
    if (found->second.is_address) return MakeAddressLink(target);
    if (!found->second.place) return nullptr;
    auto link = qvMakeRef<qvPDFHyperLinkBookmark>();
    link->Dest.Set(found->second.place);
    return link;
  }

 private:
  struct Target {
    bool is_address = false;
    qvRef<qvPDFDestination> place = {};
  };

  // A target is the title of a bookmark, a page, or an address; behind a "#" it is a bookmark or an
  // object.
  Target Find(const qvString& target) {
    // A view is found only behind a valid page step, so the page can be read from the optional
    // without a test. "Pages[3] XYZ 30 200 null" gives the page with index 2 and the view "XYZ 30
    // 200 null".
    if (const qvString view = qvFindLinkedView(target); !view.IsEmpty()) {
      qvPDFPage* const page = document_.Pdf().GetPagePtr(*qvFindLinkedPage(target));
      return {.place = page ? qvMakeDestination(*page, view) : nullptr};
    }
    const bool is_marked = target.GetAt(0) == u'#';
    const qvString name = is_marked ? target.Mid(1) : target;
    qvRef<qvPDFBookmark> bookmark(document_.FindBookmark(name));
    // The title of a bookmark comes first, even if it looks like an address or a page. What is
    // left without a "#" and doesn't begin with "Pages[" is taken for an address; with a "#" it
    // never is, and leads nowhere if nothing has that name.
    if (!bookmark && !is_marked && name.FindA("Pages[", 0, false) != 0) return {.is_address = true};
    if (!bookmark) {
      // This bookmark never gets into the document: it only lets the document work out the
      // destination for the name.
      bookmark = qvMakeRef<qvPDFBookmark>();
      document_.SetBookmarkTarget(*bookmark, name);
    }
    qvPDFDestination* const place = bookmark->GetDestination();
    // A destination without a page counts as none, so that Make answers null and no dead
    // annotation is written.
    return {.place = qvRef<qvPDFDestination>(place && place->GetPage() ? place : nullptr)};
  }

  qvReportDoc& document_;
  // The answers aren't renewed when bookmarks or pages change, so a maker should live no longer
  // than one pass over the links.
  std::unordered_map<std::u16string, Target> targets_;
};

std::vector<qvRectF> GetLinkedRects(qvPDFPage& page) {
  std::vector<qvRectF> rects;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    if (const auto* const link = dynamic_cast<qvPDFHyperLink*>(page.GetAnnot(i)))
      rects.push_back(link->GetRect());
  }
  return rects;
}

// ---- Of objects ----

// Nobody follows the link of what isn't there, but it stays in the file like that.
void HideLinks(std::vector<Link>& links, std::size_t first, bool is_hidden) {
  // Only the links from first on belong to the hidden thing; those before it came from others and
  // keep their flags. Hidden replaces Printed here, it isn't added to it.
  for (std::size_t i = first; is_hidden && i < links.size(); ++i)
    links[i].flags = AnnotationFlag::Hidden;
}

// Where characters have links, those count; else that of the whole object.
void CollectLinks(qvPDFObject& object, std::vector<Link>& links) {
  if (object.GetType() == qvObjectTypeTable) {
    const qvTableGrid& grid = static_cast<qvTable&>(object).GetGrid();
    for (const qvRef<qvReportRow>& row : grid.GetRows()) {
      for (const qvRef<qvReportCell>& cell : row->GetCells()) {
        const std::size_t first = links.size();
        // Cells that were merged into another one are passed over, or the links of the merged area
        // would come from more than their owner.
        if (cell == grid.GetMergedCellOwner(*cell)) CollectLinks(*cell, links);
        HideLinks(links, first, row->IsHidden() || cell->IsHidden());
      }
    }
  }
  // For a table this comes after its cells: the table can have a link of its own besides theirs.
  const FString* const text = object.HasLinkedCharacters() ? object.GetFormattedText() : nullptr;
  const auto target_of = [&](int run) {
    // The attribute holds a number from the register of font names, which keeps the targets of
    // links too.
    return qvGetRegisteredFontName(text->GetRun(run).format.Get(TextAttribute::Name));
  };
  const qvString& whole = object.GetHyperLink();
  // If the object has a link and its text has the same attribute from end to end, one area over
  // the object is enough. As soon as the runs differ, or the object itself has no link, each
  // linked run gets its own areas.
  const bool has_own =
      text &&
      (whole.IsEmpty() || !text->IsAttributeUniform(TextAttribute::Name, 0, text->GetLength() - 1));
  if (!has_own) {
    if (!whole.IsEmpty()) links.push_back({object.GetCoveredRect(), whole});
    return;
  }
  const qvFormatText layout = object.FormatText();
  for (int i = 0; i < text->GetRunCount(); ++i) {
    // A run without a link stays without one here, even if the object has one.
    if (target_of(i).empty()) continue;
    const FormatInfo run = text->GetRun(i);
    // A run can cover several areas; each becomes a link of its own with the same target.
    for (const qvRectF& area : layout.GetTextRangeRects(
             {static_cast<std::size_t>(run.first), static_cast<std::size_t>(run.last)})) {
      links.push_back({area, qvString::FromWide(target_of(i))});
    }
  }
}

std::vector<Link> LinksOf(qvPDFObject& object) {
  std::vector<Link> links;
  CollectLinks(object, links);
  // Last, so that a hidden object hides the links of its visible cells as well.
  HideLinks(links, 0, object.IsHidden());
  return links;
}

// ---- Of words ----

// The word without the marks of the sentence around it.
std::u16string_view Trimmed(std::u16string_view word) {
  // A word of nothing but opening marks gives npos, which the minimum turns into its whole length:
  // the word is empty then.
  word.remove_prefix(std::min(word.find_first_not_of(u"([{<\"'\u201C\u2018"), word.size()));
  while (!word.empty() && std::u16string_view(u".,;:!?)]}>\"'\u201D\u2019").find(word.back()) !=
                              std::u16string_view::npos) {
    // A closing bracket stays if its partner is in the word. "(see)." loses the opening bracket
    // first, then the point, then the bracket that is now alone, and leaves "see"; "page_(one)."
    // loses only the point.
    if (word.back() == u')' && std::ranges::count(word, u'(') == std::ranges::count(word, u')'))
      break;
    word.remove_suffix(1);
  }
  return word;
}

void CollectLinks(const qvShownLine& line, const std::vector<std::u16string>& prefixes,
                  std::vector<Link>& links) {
  const std::u16string_view text = line.text;
  // Each round takes the text up to the next blank and goes on behind it. Two blanks in a row give
  // an empty word, which no prefix fits; the last word puts end at the size, so that start passes
  // it and the loop ends.
  for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
    end = std::min(text.find_first_of(u" \t\u00A0", start), text.size());
    const std::u16string_view word = Trimmed(text.substr(start, end - start));
    const auto begins_word = [&](std::u16string_view prefix) {
      return word.size() > prefix.size() &&
             IsEqualIgnoringCase(word.substr(0, prefix.size()), prefix);
    };
    // What a document says must never pass for an action or a program.
    const bool is_address = !word.starts_with(u'/') && word.find(u'\\') == word.npos;
    if (!is_address || std::ranges::none_of(prefixes, begins_word)) continue;
    // Trimmed gives a view into the same text, so the distance of the pointers is the index of the
    // first character that is left. The box then lies over the address without the marks around
    // it.
    const auto first = static_cast<std::size_t>(word.data() - text.data());
    links.push_back({line.GetBox(first, word.size()), qvString::FromWide(word)});
  }
}

std::vector<std::u16string> ReadPrefixes(const qvString& list) {
  std::vector<std::u16string> prefixes(1);
  for (const char16_t character : list.ToWide()) {
    if (character == u';' || character == u',' || character == u' ')
      prefixes.emplace_back();
    else
      prefixes.back() += character;
  }
  std::erase(prefixes, u"");
  return prefixes;
}

// Null for an object without a document, in one that isn't the top document, or without a page.
// Callers have to test for it.
qvReportPage* PageOf(const qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  const bool lies_there =
      document && document->GetUsage() == DocumentUsage::Top && object.GetPage() >= 0;
  return lies_there ? document->PeekPage(static_cast<std::size_t>(object.GetPage())) : nullptr;
}

// Null when the file has laid none over the object.
qvPDFHyperLink* FindLinkOn(const qvPDFObject& object) {
  // Annotations aren't asked for a link that lies on them; they may be links themselves.
  qvReportPage* const page = object.IsAnnotation() ? nullptr : PageOf(object);
  qvPageLinks* const links = page ? page->GetLinks() : nullptr;
  const qvPDFObject* const link = links ? links->FindOn(object) : nullptr;
  return link ? dynamic_cast<qvPDFHyperLink*>(link->GetSourceAnnotation().get()) : nullptr;
}

}  // namespace

qvString qvFindHyperLink(const qvPDFObject& object) {
  // A link that was set counts even if it is empty; otherwise the file's link would come back as
  // soon as somebody has removed it from the object.
  if (object.IsLinkSet() || !object.GetHyperLink().IsEmpty()) return object.GetHyperLink();
  qvPDFHyperLink* const link = FindLinkOn(object);
  return link ? qvGetLinkTarget(*link) : qvString();
}

qvString qvFindLinkForCopy(const qvPDFObject& object) {
  if (object.IsLinkSet() || !object.GetHyperLink().IsEmpty()) return object.GetHyperLink();
  qvPDFHyperLink* const link = FindLinkOn(object);
  return link ? qvGetLinkPlace(*link) : qvString();
}

bool qvHasLinkOfFile(const qvPDFObject& object) {
  qvReportPage* const page = object.IsAnnotation() ? nullptr : PageOf(object);
  qvPageLinks* const links = page ? page->GetLinks() : nullptr;
  return links && links->IsLinked(object);
}

qvRef<qvPDFDestination> qvFindLinkedPlace(qvReportDoc& document, const qvString& link) {
  const qvRef<qvPDFAnnot> annotation = LinkMaker(document).Make(link);
  auto* const inside = dynamic_cast<qvPDFHyperLinkBookmark*>(annotation.get());
  return inside ? qvRef<qvPDFDestination>(inside->Dest.Get()) : nullptr;
}

void qvSettleLinks(std::span<const qvRef<qvPDFObject>> objects) {
  // A set, so that a page is settled once however many of its annotations are among the objects.
  std::set<qvReportPage*> pages;
  for (const qvRef<qvPDFObject>& object : objects) {
    if (object->IsAnnotation()) pages.insert(PageOf(*object));
  }
  // PageOf answers null for annotations that lie on no page of the top document.
  pages.erase(nullptr);
  for (qvReportPage* const page : pages)
    page->SettleLinks();
}

// ---- Pages ----

// The link of a file whose words have parted: it stands there once for each.
static void AddCopies(qvPDFObject& link, qvReportPage& page, std::vector<qvRef<qvPDFAnnot>>& made,
                      qvLinkStandIns* stand_ins) {
  const auto places = page.FindLinkPlaces(link);
  const qvRef<qvPDFAnnot> original =
      places && !places->empty() ? link.WriteToPDFAnnotation() : nullptr;
  // A link that has no places of its own for its words needs no copies; the annotation of the file
  // does for it.
  if (!original) return;
  for (const qvLinkPlace& place : *places) {
    const qvRef<qvPDFAnnot> copy = qvCopyAnnot(*original, page.GetDocument()->GetClasses());
    if (!copy) continue;
    copy->SetRect(InPoints(*page.Pdf(), place.rect));
    // These corners belong to the original's area and would contradict the new rectangle.
    copy->Remove("QuadPoints");
    // Names of annotations have to be unique on their page, so a copy can't keep that of the
    // original.
    copy->NM = {};
    made.push_back(copy);
    // The key is the address of the original annotation, by which the caller finds what stands in
    // for it.
    if (stand_ins) (*stand_ins)[original.get()].push_back(copy);
  }
}

std::vector<qvRef<qvPDFAnnot>> qvMakeLinks(qvReportPage& page, qvLinkStandIns* stand_ins) {
  std::vector<qvRef<qvPDFAnnot>> made;
  if (!page.Pdf() || !page.GetDocument()) return made;
  // Has to come before FindLinkPlaces and FindLinkOn are asked, which rely on where the links lie
  // now.
  page.SettleLinks();
  LinkMaker maker(*page.GetDocument());
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page.PeekObjects())) {
    if (object->IsAnnotation()) AddCopies(*object, page, made, stand_ins);
    const std::vector<Link> links = LinksOf(*object);
    if (links.empty()) continue;
    // Copies of an object have its link for their own, and so may the page.
    qvPDFHyperLink* const of_file = FindLinkOn(*object);
    // The file's own link already does what the attribute says, with or without the view behind
    // the page.
    const bool is_there = of_file && qvLeadsTo(*of_file, object->GetHyperLink());
    for (const Link& link : links) {
      // Only the target of the whole object is left out, or it would be laid there twice. If the
      // file's link leads to "Pages[2]" as the object does, a run that leads to "Pages[5]" still
      // gets its annotation.
      if (is_there && link.target.IsEqual(object->GetHyperLink())) continue;
      qvRef<qvPDFAnnot> annotation = maker.Make(link.target);
      if (!annotation) continue;
      Place(*annotation, InPoints(*page.Pdf(), link.area), link.flags);
      made.push_back(std::move(annotation));
    }
  }
  return made;
}

void qvRemoveLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page) {
  std::vector<Link> links;
  for (const qvRef<qvPDFObject>& object : objects)
    std::ranges::copy(LinksOf(*object), std::back_inserter(links));
  // Goes from the last to the first, since a removal moves up the annotations behind it. Without
  // links the count is 0 and the page isn't searched.
  for (std::size_t i = links.empty() ? 0 : page.GetAnnotCount(); i-- > 0;) {
    const auto* const annotation = dynamic_cast<qvPDFHyperLink*>(page.GetAnnot(i));
    const auto lies_there = [&](const Link& link) {
      // The place alone decides; the targets aren't compared.
      return IsSamePlace(annotation->GetRect(), InPoints(page, link.area));
    };
    if (annotation && std::ranges::any_of(links, lies_there)) page.RemoveAnnot(i);
  }
}

// ---- The document ----

HRESULT qvReportDoc::AutoHyperlinks(const qvString& prefixes, bool clear_existing) {
  const std::vector<std::u16string> beginnings = ReadPrefixes(prefixes);
  // Before anything is deleted: a list of nothing but separators leaves the document as it was.
  if (beginnings.empty()) return E_INVALIDARG;
  if (clear_existing) DeleteAllHyperlinks();
  for (std::size_t index = 0; qvPDFPage* const page = Pdf().GetPagePtr(index); ++index) {
    std::vector<Link> links;
    for (const qvShownLine& line : qvReadShownLines(*this, index))
      CollectLinks(line, beginnings, links);
    if (links.empty()) continue;
    const qvRef<qvReportPage> known(PeekPage(index));
    if (known) known->WriteAnnotations();  // for where its links are now
    // Read once, after the page has written its annotations; links that are added below don't
    // count against each other.
    const std::vector<qvRectF> linked = GetLinkedRects(*page);
    for (const Link& link : links) {
      const qvRectF rect = InPoints(*page, link.area);
      const auto covers_it = [&](const qvRectF& other) {
        // A link is in the way if it holds the middle of the word. For a word from 100 to 200, one
        // from 140 to 300 does, since it holds 150; one from 160 to 300 doesn't.
        return other.Contains((rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
      };
      if (rect.IsEmpty() || std::ranges::any_of(linked, covers_it)) continue;
      // The word becomes an address as it stands; no bookmark with such a title is looked for.
      qvRef<qvPDFAnnot> annotation = MakeAddressLink(link.target);
      Place(*annotation, rect, link.flags);
      page->AddAnnot(std::move(annotation));
      ObjectChanged(*this);
    }
    // From now on they go with these words.
    if (known && !std::ranges::all_of(known->PeekObjects(), &qvPDFObject::IsAnnotation)) {
      known->GetObjects();
      known->GetLinks();
    }
  }
  return S_OK;
}

void qvReportDoc::DeleteAllHyperlinks() {
  // Those without words don't stand in the list of their page.
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->PeekObjects())) {
      const qvPDFAnnot* const annotation = object->GetSourceAnnotation().get();
      if (annotation && annotation->GetKind() == PDFAnnotKind::URLLink &&
          page->FindLinkPlaces(*object))
        DeleteObject(*object);
    }
  }
  Pdf().PurgeAnnotations();
  LinkMaker maker(*this);
  // Asks in the way a save does, so the title of a bookmark that looks like an address isn't taken
  // for one. All the tests share one maker, which looks up each target once.
  const auto is_address = [&](const qvString& link) {
    const qvRef<qvPDFAnnot> annotation = link.IsEmpty() ? nullptr : maker.Make(link);
    return annotation && annotation->GetKind() == PDFAnnotKind::URLLink;
  };
  qvUndoManager* const undo = GetUndoManager();
  // Cells are recorded by their tables and the other objects by the manager; this keeps them
  // together in one step.
  const qvUndoManager::Step as_a_whole(undo);
  const std::vector<qvPDFObject*> linked = qvFindLinked(*this, is_address);
  // The old links have to be recorded before they are changed below.
  if (undo && !linked.empty()) qvRecordLinks(linked, *undo);
  for (qvPDFObject* const object : linked)
    qvChangeLinks(*object,
                  [&](const qvString& link) { return is_address(link) ? qvString() : link; });
  ObjectChanged(*this);
}
