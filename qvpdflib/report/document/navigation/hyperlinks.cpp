// Links: those that are made of addresses in the text, and those by which other readers follow the
// "HyperLink" of an object.
#include "report/document/navigation/hyperlinks.h"

#include <algorithm>
#include <cmath>

#include "fonts/rich_text/rich_text.h"
#include "fonts/rich_text/rich_text_names.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/shown_lines.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/names/object_paths.h"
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
  return qvPageToTwips(page).Inverse().value_or(qvMatrix()).BoundsOf(area);
}

// As far as the rounded numbers of a file tell.
bool IsSamePlace(const qvRectF& a, const qvRectF& b) {
  return a.DistanceOfEdges(b) < 0.05f;
}

void Place(qvRef<qvPDFAnnot> link, const qvRectF& rect, std::int32_t flags, qvPDFPage& page) {
  for (const float edge : {rect.left, rect.top, rect.right, rect.bottom})
    link->Rect.Add(qvVariant::Double(edge));
  for (int i = 0; i < 3; ++i)
    link->Border.Add(qvVariant::Integer(0));
  link->F = flags;
  page.AddAnnot(std::move(link));
}

qvRef<qvPDFAnnot> MakeAddressLink(qvString address) {
  // Readers would take it for the name of a file.
  if (address.FindA("www.", 0, false) == 0) address.InsertA(0, "http://");
  auto link = qvMakeRef<qvPDFHyperLinkURL>();
  link->SetURL(address);
  return link;
}

// A target is the title of a bookmark, a page, or an address; behind a "#" it is a bookmark or an
// object. Null when that leads nowhere.
qvRef<qvPDFAnnot> MakeLink(qvReportDoc& document, const qvString& target) {
  const bool is_marked = target.GetAt(0) == u'#';
  const qvString name = is_marked ? target.Mid(1) : target;
  qvRef<qvPDFBookmark> bookmark(document.FindBookmark(name));
  if (!bookmark && !is_marked && name.FindA("Pages[", 0, false) != 0)
    return MakeAddressLink(target);
  if (!bookmark) {
    bookmark = qvMakeRef<qvPDFBookmark>();
    document.SetBookmarkTarget(*bookmark, name);
  }
  qvPDFDestination* const destination = bookmark->GetDestination();
  if (!destination || !destination->GetPage()) return nullptr;
  auto link = qvMakeRef<qvPDFHyperLinkBookmark>();
  link->Dest.Set(qvRef<qvPDFDestination>(destination));
  return link;
}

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
        if (cell == grid.GetMergedCellOwner(*cell)) CollectLinks(*cell, links);
        HideLinks(links, first, row->IsHidden() || cell->IsHidden());
      }
    }
  }
  const FString* const text = object.HasValidText() ? object.GetFormattedText() : nullptr;
  const auto target_of = [&](int run) {
    return qvGetRegisteredFontName(text->GetRun(run).format.Get(TextAttribute::Name));
  };
  const qvString& whole = object.GetHyperLink();
  const bool has_own =
      text && text->UsesAttribute(TextAttribute::Name) &&
      (whole.IsEmpty() || !text->IsAttributeUniform(TextAttribute::Name, 0, text->GetLength() - 1));
  if (!has_own) {
    if (!whole.IsEmpty()) links.push_back({object.GetCoveredRect(), whole});
    return;
  }
  const qvFormatText layout = object.FormatText();
  for (int i = 0; i < text->GetRunCount(); ++i) {
    if (target_of(i).empty()) continue;
    const FormatInfo run = text->GetRun(i);
    for (const qvRectF& area : layout.GetTextRangeRects(
             {static_cast<std::size_t>(run.first), static_cast<std::size_t>(run.last)})) {
      links.push_back({area, qvString::FromWide(target_of(i))});
    }
  }
}

std::vector<Link> CollectLinks(std::span<const qvRef<qvPDFObject>> objects) {
  std::vector<Link> links;
  for (const qvRef<qvPDFObject>& object : objects) {
    const std::size_t first = links.size();
    CollectLinks(*object, links);
    HideLinks(links, first, object->IsHidden());
  }
  return links;
}

// ---- Of words ----

// The word without the marks of the sentence around it.
std::u16string_view Trimmed(std::u16string_view word) {
  word.remove_prefix(std::min(word.find_first_not_of(u"([{<\"'\u201C\u2018"), word.size()));
  while (!word.empty() && std::u16string_view(u".,;:!?)]}>\"'\u201D\u2019").find(word.back()) !=
                              std::u16string_view::npos) {
    if (word.back() == u')' && std::ranges::count(word, u'(') == std::ranges::count(word, u')'))
      break;
    word.remove_suffix(1);
  }
  return word;
}

void CollectLinks(const qvShownLine& line, const std::vector<std::u16string>& prefixes,
                  std::vector<Link>& links) {
  const std::u16string_view text = line.text;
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

// ---- Of annotations ----

bool Covers(const qvRectF& link, const qvRectF& area, float rounding = 1) {
  const qvRectF around = link.Inflated(rounding, rounding);
  return around.Contains(area.left, area.top) && around.Contains(area.right, area.bottom);
}

// As the attribute has it; empty for one that leads elsewhere.
qvString TargetOf(const qvPDFHyperLink& link) {
  if (const auto* const address = dynamic_cast<const qvPDFHyperLinkURL*>(&link))
    return address->GetURL();
  const auto* const place = dynamic_cast<const qvPDFHyperLinkBookmark*>(&link);
  const qvPDFDestination* const destination = place ? place->Dest.Get() : nullptr;
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  if (!page || !page->GetDocument()) return qvString();
  const std::size_t index = page->GetDocument()->GetPageIndex(page);
  return qvString::FromBytes("Pages[" + std::to_string(index + 1) + ']');
}

qvReportPage* PageOf(const qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  const bool lies_there = document && !object.IsAnnotation() &&
                          document->GetUsage() == DocumentUsage::Top && object.GetPage() >= 0;
  return lies_there ? document->PeekPage(static_cast<std::size_t>(object.GetPage())) : nullptr;
}

constexpr float point = 20;

// The object of the topmost link that lies on that place. Annotations lie above all else.
qvPDFObject* FindLinkOn(const qvRectF& place, qvReportPage& page) {
  const qvReportPage::Objects& objects = page.GetKnownObjects();
  for (auto object = objects.rbegin(); object != objects.rend() && (*object)->IsAnnotation();
       ++object) {
    const auto* const link =
        dynamic_cast<const qvPDFHyperLink*>((*object)->GetSourceAnnotation().get());
    if (link && Covers((*object)->GetCoveredRect(), place, point)) return object->get();
  }
  return nullptr;
}

// What it lies on besides those objects; empty when there is nothing.
qvRectF FindOthersBelow(const qvPDFObject& link, qvReportPage& page,
                        std::span<qvPDFObject* const> objects) {
  const qvRectF area = link.GetCoveredRect();
  qvRectF others;
  for (const qvRef<qvPDFObject>& other : page.PeekObjects()) {
    if (!other->IsAnnotation() && Covers(area, other->GetCoveredRect(), point) &&
        std::ranges::count(objects, other.get()) == 0)
      others = others.United(other->GetCoveredRect());
  }
  return others;
}

}  // namespace

qvString qvFindHyperLink(const qvPDFObject& object) {
  if (!object.GetHyperLink().IsEmpty()) return object.GetHyperLink();
  qvReportPage* const page = PageOf(object);
  const qvPDFObject* const link = page ? FindLinkOn(object.GetCoveredRect(), *page) : nullptr;
  return link ? TargetOf(static_cast<const qvPDFHyperLink&>(*link->GetSourceAnnotation()))
              : qvString();
}

void qvEndLinkOn(qvPDFObject& object) {
  qvReportPage* const page = PageOf(object);
  const qvRef<qvPDFObject> link(page ? FindLinkOn(object.GetCoveredRect(), *page) : nullptr);
  if (!link) return;
  qvPDFObject* const self = &object;
  const qvRectF others = FindOthersBelow(*link, *page, {&self, 1});
  qvReportDoc& document = *object.GetDocument();
  if (others.IsEmpty() ||
      !others.Intersected(object.GetCoveredRect()).Inflated(-20, -20).IsEmpty()) {
    document.DeleteObject(*link, qvReportDoc::Undoable::Yes);
    return;
  }
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordChange({link.get()});
  link->SetQuadPoints({});
  link->Move(others);
}

void qvDeleteLinksOn(std::span<qvPDFObject* const> objects) {
  for (qvPDFObject* const object : objects) {
    qvReportPage* const page = PageOf(*object);
    const qvRef<qvPDFObject> link(page ? FindLinkOn(object->GetCoveredRect(), *page) : nullptr);
    if (link && std::ranges::count(objects, link.get()) == 0 &&
        FindOthersBelow(*link, *page, objects).IsEmpty())
      object->GetDocument()->DeleteObject(*link, qvReportDoc::Undoable::Yes);
  }
}

void qvTakeLinkAlong(qvPDFObject& object, const qvRectF& former_place) {
  const qvRectF& place = object.GetBoundRect();
  qvReportPage* const page = place != former_place ? PageOf(object) : nullptr;
  const qvRef<qvPDFObject> link(page ? FindLinkOn(former_place, *page) : nullptr);
  qvPDFObject* const self = &object;
  if (!link || !FindOthersBelow(*link, *page, {&self, 1}).IsEmpty()) return;
  const qvRectF& area = link->GetBoundRect();
  link->Move(qvRectF{area.left + place.left - former_place.left,
                     area.top + place.top - former_place.top,
                     area.right + place.right - former_place.right,
                     area.bottom + place.bottom - former_place.bottom});
}

// ---- Pages ----

void qvAddLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page) {
  const std::size_t own_count = page.GetAnnotCount();
  const auto is_there = [&](const Link& link) {
    for (std::size_t i = 0; i < own_count; ++i) {
      const auto* const other = dynamic_cast<qvPDFHyperLink*>(page.GetAnnot(i));
      if (other && Covers(other->GetRect(), InPoints(page, link.area)) &&
          TargetOf(*other).IsEqual(link.target))
        return true;
    }
    return false;
  };
  for (const Link& link : CollectLinks(objects)) {
    if (is_there(link)) continue;  // a copy of an object whose link came with the file
    if (qvRef<qvPDFAnnot> annotation = MakeLink(*objects.front()->GetDocument(), link.target))
      Place(std::move(annotation), InPoints(page, link.area), link.flags, page);
  }
}

void qvRemoveLinks(std::span<const qvRef<qvPDFObject>> objects, qvPDFPage& page) {
  const std::vector<Link> links = CollectLinks(objects);
  for (std::size_t i = links.empty() ? 0 : page.GetAnnotCount(); i-- > 0;) {
    const auto* const annotation = dynamic_cast<qvPDFHyperLink*>(page.GetAnnot(i));
    const auto lies_there = [&](const Link& link) {
      return IsSamePlace(annotation->GetRect(), InPoints(page, link.area));
    };
    if (annotation && std::ranges::any_of(links, lies_there)) page.RemoveAnnot(i);
  }
}

// The links stand in the file only: on the page they would be objects of their own, and stay
// behind when theirs move or go.
bool qvReportPdfPage::Write(qvPDFTarget& target, std::uint32_t number, std::uint32_t parent) {
  if (!report_ || !report_->GetDocument()) return qvPDFPage::Write(target, number, parent);
  const qvVariant own = Get("Annots");
  qvAddLinks(report_->PeekObjects(), *this);
  const bool is_written = qvPDFPage::Write(target, number, parent);
  if (own.IsEmpty())
    Remove("Annots");
  else
    Set("Annots", own);
  return is_written;
}

// ---- To pages ----

std::optional<std::size_t> qvFindLinkedPage(const qvString& link) {
  const std::u16string text = link.ToWide();
  std::u16string_view path = std::u16string_view(text).substr(text.starts_with(u'#'));
  const auto page = qvTakePathIndex(path, u"Pages");
  return path.empty() ? page : std::nullopt;
}

void qvChangeLinks(qvPDFObject& object, const std::function<qvString(const qvString&)>& change) {
  if (!object.GetHyperLink().IsEmpty()) object.SetHyperLink(change(object.GetHyperLink()));
  FString* const text = object.HasValidText() ? object.GetFormattedText() : nullptr;
  if (!text || !text->UsesAttribute(TextAttribute::Name)) return;
  const FString before = *text;
  for (int i = 0; i < before.GetRunCount(); ++i) {
    const FormatInfo run = before.GetRun(i);
    const std::u16string_view link = qvGetRegisteredFontName(run.format.Get(TextAttribute::Name));
    if (link.empty()) continue;
    const std::u16string now = change(qvString::FromWide(link)).ToWide();
    text->SetAttribute(run.first, run.last, TextAttribute::Name, qvRegisterFontName(now),
                       !now.empty());
  }
}

static std::vector<qvPDFObject*> FindLinksToPages(qvReportDoc& document) {
  std::vector<qvPDFObject*> objects;
  if (!document.File().has_page_links) return objects;
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      if (qvFindLinkedPage(object->GetHyperLink())) objects.push_back(object.get());
    }
  }
  return objects;
}

void qvFollowPages(qvReportDoc& document,
                   const std::function<std::size_t(std::size_t)>& new_index) {
  for (qvPDFObject* const object : FindLinksToPages(document)) {
    qvChangeLinks(*object, [&](const qvString& link) {
      const auto page = qvFindLinkedPage(link);
      if (!page) return link;
      const std::u16string mark = link.GetAt(0) == u'#' ? u"#" : u"";
      return qvString::FromWide(mark + qvMakePathStep(u"Pages", new_index(*page)));
    });
  }
}

void qvEndLinksToPage(qvReportDoc& document, std::size_t index, qvUndoManager* undo) {
  std::vector<qvPDFObject*> objects = FindLinksToPages(document);
  std::erase_if(objects, [&](qvPDFObject* object) {
    return qvFindLinkedPage(object->GetHyperLink()) != index;
  });
  if (objects.empty()) return;
  if (undo) undo->RecordChange(objects);
  for (qvPDFObject* const object : objects) {
    qvChangeLinks(*object, [&](const qvString& link) {
      return qvFindLinkedPage(link) == index ? qvString() : link;
    });
  }
}

// ---- The document ----

HRESULT qvReportDoc::AutoHyperlinks(const qvString& prefixes, bool clear_existing) {
  const std::vector<std::u16string> beginnings = ReadPrefixes(prefixes);
  if (beginnings.empty()) return E_INVALIDARG;
  if (clear_existing) DeleteAllHyperlinks();
  for (std::size_t index = 0; qvPDFPage* const page = Pdf().GetPagePtr(index); ++index) {
    std::vector<Link> links;
    for (const qvShownLine& line : qvReadShownLines(*this, index))
      CollectLinks(line, beginnings, links);
    if (links.empty()) continue;
    const std::vector<qvRectF> linked = GetLinkedRects(*page);
    for (const Link& link : links) {
      const qvRectF rect = InPoints(*page, link.area);
      const auto covers_it = [&](const qvRectF& other) {
        return other.Contains((rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
      };
      if (rect.IsEmpty() || std::ranges::any_of(linked, covers_it)) continue;
      Place(MakeAddressLink(link.target), rect, link.flags, *page);
      ObjectChanged(*this);
    }
  }
  return S_OK;
}

void qvReportDoc::DeleteAllHyperlinks() {
  Pdf().PurgeAnnotations();
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetKnownObjects())) {
      std::vector<Link> links;
      CollectLinks(*object, links);
      const auto is_address = [&](const Link& link) {
        const qvRef<qvPDFAnnot> annotation = MakeLink(*this, link.target);
        return annotation && annotation->GetKind() == PDFAnnotKind::URLLink;
      };
      if (std::ranges::any_of(links, is_address))
        object->SetAttribute(AttributeId::HyperLink, qvString());
    }
  }
  ObjectChanged(*this);
}
