// Bookmarks: those that follow an object, and those that are made of a document's headings.
#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "core/text/font_names.h"
#include "pdf/document/catalog.h"
#include "pdf/document/navigation/bookmark.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/content/targets/shown_lines.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/names/object_paths.h"
#include "report/document/navigation/bookmark_targets.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

// In the order in which a reader meets them, until visit answers true; answers that one.
template <class Visit>
qvPDFBookmark* Walk(qvPDFDocument& pdf, Visit visit) {
  qvPDFBookmark* const root = pdf.GetCatalog().Outlines.Get();
  // An explicit stack instead of recursion, so that a deeply nested outline needs no deep call
  // stack. It holds bare pointers: visit may change a bookmark, but must not take any out of the
  // outline while the walk goes on.
  std::vector<qvPDFBookmark*> open;
  if (root) open.push_back(root);
  while (!open.empty()) {
    qvPDFBookmark* const item = open.back();
    open.pop_back();
    // The root stands for the outline as a whole, so visit doesn't get to see it.
    if (item != root && visit(*item)) return item;
    const auto& children = item->GetChildren();
    // Pushed from the last to the first, so that the first child is popped next. With B and C
    // below A, and D after A, visit meets A, B, C, D.
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      open.push_back(child->get());
  }
  return nullptr;
}

qvString NameOfPage(std::size_t index) {
  return qvString::FromWide(qvMakePathStep(u"Pages", index));
}

// "Pages[2]" is one; "Pages[2].name" isn't, because its first closing bracket stands before the
// end.
bool IsNameOfPage(const qvString& name) {
  return name.FindA("Pages[", 0, false) == 0 && name.FindCharA(']') == name.GetLength() - 1;
}

// The page itself, or what lies on one.
qvPDFObject* FindPlace(qvReportDoc& document, const qvString& name) {
  auto* const object = dynamic_cast<qvPDFObject*>(document.FindObject(name));
  // An object on no page has no place to which a bookmark could lead.
  return object && object->GetPage() != qvPDFObject::no_page ? object : nullptr;
}

// The place is in twips of that page; only its left top corner counts.
void LeadTo(qvPDFBookmark& bookmark, qvPDFPage& page, const qvRectF& place) {
  const qvMatrix to_points = qvPageToTwips(page).Inverse().value_or(qvMatrix());
  const qvPointF corner = to_points.Apply({place.left, place.top});
  // The one it has may be a named one, which links use too.
  bookmark.A.Clear();
  bookmark.Dest.Set(qvMakeRef<qvPDFDestination>());
  // A zoom of 0 keeps the one that the reader has at the time.
  bookmark.Dest->Set(&page, "XYZ", {corner.x, corner.y, 0.0});
}

// ---- Headings ----

struct Heading {
  std::size_t page;
  qvString title;
  qvRectF box;
  qvShownLine::Look look;
};

struct Text {
  // Lines in one look; those that follow each other closely are one.
  std::vector<Heading> blocks;
  // Sorted by size, which GuessLevels needs to go down from the largest.
  std::map<float, std::size_t> characters_by_size;
};

Text ReadText(qvReportDoc& document, std::size_t first_page) {
  Text text;
  for (std::size_t page = first_page; page < document.GetPageCount(); ++page) {
    // Begins anew on each page, so that no block runs over the end of a page, and the 0 in
    // last_bottom isn't taken for a line.
    Heading* last = nullptr;
    float last_bottom = 0;
    for (qvShownLine& line : qvReadShownLines(document, page)) {
      // For a line of blanks alone the search gives npos, and npos + 1 is 0: all of it is erased,
      // and the check below drops it.
      line.text.erase(line.text.find_last_not_of(u' ') + 1);
      line.text.erase(0, line.text.find_first_not_of(u' '));
      if (line.text.empty() || line.look.size == 0) continue;
      text.characters_by_size[line.look.size] += line.text.size();
      const qvRectF box = line.GetBox();
      // The gap or overlap has to be less than half of this line's height. After a bottom at 1240,
      // a line from 1300 to 1540 follows, since 60 is less than 120; one from 1400 to 1640
      // doesn't.
      const bool follows = std::fabs(box.top - last_bottom) < box.Height() / 2;
      last_bottom = box.bottom;
      if (last && follows && last->look == line.look) {
        last->title.AppendW(u" " + line.text);
        continue;
      }
      // The pointer is good only until the next emplace_back, which may move the blocks, and which
      // sets it anew.
      last = &text.blocks.emplace_back(
          Heading{page, qvString::FromWide(line.text), box, std::move(line.look)});
    }
  }
  return text;
}

// What the headings of one level look like. What is empty or 0 stands for any.
struct Level {
  qvFontRecord font;
  std::u16string stand_in = {};  // the family in which the document's own texts show that font
};

// Keys may leave out all that follows the name.
std::vector<Level> ReadLevels(qvReportDoc& document, const qvString& fonts) {
  qvArray<qvString> keys;
  fonts.SplitChar(u';', keys);
  std::vector<Level> levels;
  for (const qvString& key : keys) {
    std::optional<qvFontRecord> record = qvParseFontKey(key.ToWide());
    // Keys that can't be read are passed over, so those behind them move up a level.
    if (key.IsEmpty() || !record) continue;
    // Without a comma the key names no size, and 0 lets Matches take any.
    if (key.FindCharA(',') < 0) record->size = 0;
    const qvRef<qvPDFFont> font = document.CreateAppearanceFont(key);
    const std::string name = font ? font->GetBaseName() : std::string();
    // The family is what stands before the hyphen, without the tag of a subset:
    // "ABCDEF+Arimo-Bold" gives "Arimo". Without a font it is empty, and Matches leaves it aside.
    const std::u16string family = qvString::FromUTF8(name.substr(0, name.find('-'))).ToWide();
    levels.push_back({*std::move(record), std::u16string(qvSkipSubsetPrefix(family))});
  }
  return levels;
}

// The sizes above the one that most of the text has, from the largest down.
std::vector<Level> GuessLevels(const Text& text) {
  const auto& sizes = text.characters_by_size;
  // The body's size is the one with the most characters, so many short headings don't outweigh a
  // few long paragraphs.
  const auto body =
      std::ranges::max_element(sizes, {}, [](const auto& size) { return size.second; });
  std::vector<Level> levels;
  // With 5000 characters in size 10, 300 in 14 and 40 in 18, the levels are 18 and 14, kept as
  // 180000 and 140000. Without any text the first condition ends the loop before body is read,
  // which then points at nothing.
  for (auto size = sizes.rbegin(); size != sizes.rend() && size->first > body->first; ++size)
    levels.push_back({{.face_name = {}, .size = static_cast<std::int32_t>(size->first * 10000)}});
  return levels;
}

bool Matches(const Level& level, const qvShownLine::Look& look) {
  const qvFontRecord& font = level.font;
  constexpr std::int32_t bold_weight = 600;
  // Allows for rounded sizes: 12 takes 12.25, but not 12.5.
  if (font.size != 0 && std::fabs(font.size / 10000.0 - look.size) > 0.26) return false;
  // A weight that is given counts both ways: 700 asks for bold, 400 rules it out. Italic counts
  // one way only, so a level that isn't italic takes italic text too.
  if (font.weight != 0 && (font.weight >= bold_weight) != look.bold) return false;
  if (font.italic && !look.italic) return false;
  const std::u16string name = qvMakePSFontName(qvString::FromUTF8(look.name).ToWide());
  return FindIgnoringCase(name, qvMakePSFontName(font.face_name)) != name.npos ||
         (!level.stand_in.empty() && name.find(level.stand_in) != name.npos);
}

}  // namespace

// ---- Targets ----

namespace {

class RenamedTargets : public qvUndoManager::qvStackItem {
 public:
  using Names = std::vector<std::pair<qvRef<qvPDFBookmark>, qvString>>;
  // With the names that the bookmarks don't have at the time.
  RenamedTargets(const qvPDFObject& renamed, Names names)
      : renamed_(&renamed), others_(std::move(names)) {}

  // The swap leaves in this item the names that the bookmarks had until now, so the same step
  // serves to undo and to redo.
  void Replay() override {
    for (auto& [bookmark, name] : others_)
      std::swap(bookmark->target_name, name);
  }
  // Only the address is compared; the object itself may be gone by then.
  bool Forget(qvUndoManager::Lost& lost) override { return lost.objects.contains(renamed_); }

 private:
  const qvPDFObject* renamed_;  // only to be recognised
  Names others_;
};

}  // namespace

// Asks new_name about each target that isn't empty; the same name as answer leaves the bookmark as
// it is.
void qvRenameBookmarkTargets(qvReportDoc& document, const qvPDFObject& renamed,
                             const std::function<qvString(const qvString&)>& new_name) {
  RenamedTargets::Names old_names;
  Walk(document.Pdf(), [&](qvPDFBookmark& bookmark) {
    if (bookmark.target_name.IsEmpty()) return false;
    qvString name = new_name(bookmark.target_name);
    if (name.IsEqual(bookmark.target_name)) return false;
    // After the swap `name` holds the old name, which goes into the step of undo.
    std::swap(bookmark.target_name, name);
    old_names.emplace_back(&bookmark, std::move(name));
    return false;
  });
  qvUndoManager* const undo = old_names.empty() ? nullptr : document.GetUndoManager();
  if (undo) undo->Record<RenamedTargets>(renamed, std::move(old_names));
}

// The destination becomes the place where the target is now.
static void LeadToTarget(qvReportDoc& document, qvPDFBookmark& bookmark) {
  // Asked for in this way, a page that has moved is found under its present number.
  const qvString name = document.GetBookmarkTarget(bookmark);
  const qvPDFObject* const target = name.IsEmpty() ? nullptr : FindPlace(document, name);
  if (!target) return;  // it goes on leading to where that was
  // A page is shown from its corner at 0, 0, an object from that of the area it covers.
  const bool is_page = target->GetType() == qvObjectTypePage;
  if (qvPDFPage* const page =
          document.Pdf().GetPagePtr(static_cast<std::size_t>(target->GetPage())))
    LeadTo(bookmark, *page, is_page ? qvRectF() : target->GetCoveredRect());
}

void qvFollowAwaitedPages(qvReportDoc& document,
                          const std::function<std::size_t(std::size_t)>& new_index) {
  bool& awaits_pages = document.File().awaits_pages;
  // Taken down before the walk, which sets it again for each bookmark whose page still hasn't
  // come.
  if (!std::exchange(awaits_pages, false)) return;
  Walk(document.Pdf(), [&](qvPDFBookmark& bookmark) {
    const auto page = qvFindLinkedPage(bookmark.target_name);
    // One that has a destination has found its page already; its number must not be translated a
    // second time.
    if (!page || bookmark.GetDestination()) return false;
    bookmark.target_name = NameOfPage(new_index(*page));
    LeadToTarget(document, bookmark);
    awaits_pages |= !bookmark.GetDestination();
    return false;
  });
}

qvRef<qvPDFBookmark> qvReportDoc::MakeBookmark(const qvString& title, const qvString& target) {
  auto bookmark = qvMakeRef<qvPDFBookmark>(title);
  qvString name = target;
  // NeedName gives the object a name if it has none yet, since a target is kept by name only.
  if (name.IsEmpty() && GetSelectedObjectCount() != 0)
    name = GetSelectedObjects().back()->NeedName();
  const qvPDFObject* const object = name.IsEmpty() ? nullptr : FindPlace(*this, name);
  if (title.IsEmpty() && object && object->GetText()) {
    bookmark->Title = *object->GetText();
    bookmark->Title.BlankControlChars();
  }
  const bool is_known = object || qvFindLinkedPage(name);  // a page may be still to come
  SetBookmarkTarget(*bookmark, is_known ? name : NameOfPage(GetCurrentPageIndex()));
  return bookmark;
}

qvString qvReportDoc::GetBookmarkTarget(qvPDFBookmark& bookmark) {
  // The name of a page is only as good as on the day it was set, so the destination decides: a
  // bookmark set to "Pages[3]" answers "Pages[2]" once the first page is gone. Names of objects
  // are answered as they are.
  if (!IsNameOfPage(bookmark.target_name)) return bookmark.target_name;
  const std::size_t index = Pdf().GetPageIndex(bookmark.GetDestinationPage());
  if (index != qvPDFDocument::no_page) return NameOfPage(index);
  // Another page has the number of one that is gone.
  return bookmark.GetDestination() ? qvString() : bookmark.target_name;
}

void qvReportDoc::SetBookmarkTarget(qvPDFBookmark& bookmark, const qvString& name) {
  bookmark.target_name = name;
  has_bookmark_targets_ = true;
  // An empty name ends the following, but leaves the bookmark its present destination.
  if (name.IsEmpty()) return;
  topDocument().File().calls_objects = true;
  // The old destination has to go before LeadToTarget, which asks GetBookmarkTarget: with one to
  // the fifth page still there, a new target "Pages[2]" would be answered as "Pages[5]".
  bookmark.A.Clear();
  bookmark.Dest.Clear();
  LeadToTarget(*this, bookmark);
  // Only pages are waited for; an object that can't be found leaves the bookmark without a
  // destination until PrepareBookmarks looks again.
  topDocument().File().awaits_pages |= qvFindLinkedPage(name) && !bookmark.GetDestination();
}

void qvReportDoc::PrepareBookmarks() {
  if (!has_bookmark_targets_) return;
  Walk(Pdf(), [&](qvPDFBookmark& bookmark) {
    LeadToTarget(*this, bookmark);
    return false;
  });
}

// ---- Following them ----

qvPDFBookmark* qvReportDoc::FindBookmark(const qvString& title) {
  return Walk(Pdf(), [&](qvPDFBookmark& bookmark) { return bookmark.Title.IsEqual(title); });
}

HRESULT qvReportDoc::ReachBookmark(qvPDFBookmark& bookmark) {
  const qvString name = GetBookmarkTarget(bookmark);
  // Without a name the destination alone says where to go. The reference keeps the target alive
  // while the change of page is told to the host and to actions.
  const qvRef<qvPDFObject> target(name.IsEmpty()
                                      ? GetPage(Pdf().GetPageIndex(bookmark.GetDestinationPage()))
                                      : FindPlace(*this, name));
  if (!target) return E_FAIL;
  SetCurrentPage(static_cast<std::size_t>(target->GetPage()));
  target->EnsureVisible();
  return S_OK;
}

// ---- From headings ----

HRESULT qvReportDoc::AutoBookmarks(int levels, const qvString& fonts, int first_page) {
  // Anything below 1 counts as the first page.
  const auto first = static_cast<std::size_t>(std::max(first_page, 1) - 1);
  if (levels < 1 || first >= GetPageCount()) return E_INVALIDARG;
  const Text text = ReadText(*this, first);
  std::vector<Level> looks = fonts.IsEmpty() ? GuessLevels(text) : ReadLevels(*this, fonts);
  // Cuts the lowest levels; text in their looks gets no bookmark.
  looks.resize(std::min(looks.size(), static_cast<std::size_t>(levels)));

  std::map<std::ptrdiff_t, qvPDFBookmark*> above;  // the last one of each level that is still open
  for (const Heading& heading : text.blocks) {
    // The first level that fits wins, so with overlapping fonts the order of the keys matters.
    const auto look = std::ranges::find_if(
        looks, [&](const Level& level) { return Matches(level, heading.look); });
    if (look == looks.end()) continue;
    const std::ptrdiff_t level = look - looks.begin();
    // Closes what is as deep or deeper. After levels 0, 1, 2, a heading of level 1 leaves only 0
    // open and goes below that; one of level 2 right after 0 goes below 0 as well.
    above.erase(above.lower_bound(level), above.end());
    const auto bookmark = qvMakeRef<qvPDFBookmark>(heading.title);
    LeadTo(*bookmark, *Pdf().GetPagePtr(heading.page), heading.box);
    (above.empty() ? Pdf().NeedOutlines() : *above.rbegin()->second).AddChild(bookmark);
    // A bare pointer will do, since the parent holds the bookmark from AddChild on.
    above[level] = bookmark.get();
  }
  // Each heading that fits leaves its own entry, so this is empty only when none did.
  if (above.empty()) return S_FALSE;
  SetModified(true);
  RefreshContainerEx(Reason::qvRefreshBookmarkChange);
  return S_OK;
}
