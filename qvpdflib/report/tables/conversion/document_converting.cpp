// How a table takes the place of texts and rules on a page.
#include <algorithm>
#include <unordered_set>

#include "report/content/reading/page_content.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/optimizer/page_rewrite.h"
#include "report/tables/conversion/table_conversion.h"

namespace {

// What lies in forms and groups couldn't be taken out of them.
bool CanGoIntoTable(const qvPDFObject& object) {
  const ObjectTypeConstants type = object.GetType();
  const bool is_figure =
      type == qvObjectTypeLine || type == qvObjectTypeFrame || type == qvObjectTypePolygon;
  if (object.IsAnnotation() || object.IsHidden()) return false;
  // A figure with a text of its own stays, as the text would go with it.
  if (type != qvObjectTypeText) return is_figure && !object.HasValidText();
  // A cell would show what is there only to be found, or to clip.
  const TextRenderMode mode = static_cast<const qvText&>(object).GetRenderingMode();
  // Counts on the order of PDF's modes: 0 to 2 paint, 3 is invisible, 4 to 7 clip.
  return mode < TextRenderMode::Invisible;
}

// Of the objects all of whose rules became borders, and that draw nothing else.
std::unordered_set<std::size_t> FindTakenFigures(const qvTableMaterial& material,
                                                 const qvTableConversion& conversion) {
  const auto& list = conversion.GetTakenRules();
  // Compared by address, so the rules in material must still lie where the conversion found them.
  const std::unordered_set<const qvTableRule*> taken(list.begin(), list.end());
  std::unordered_set<std::size_t> places;
  // A rule may come from several objects, and an object may give several rules. So each object
  // with a taken rule goes in first, and each with a rule left over goes out again: if three of a
  // frame's four rules are taken, the whole frame stays.
  for (const qvTableRule* const rule : list)
    places.insert(rule->places.begin(), rule->places.end());
  for (const auto* const rules : {&material.horizontal_rules, &material.vertical_rules}) {
    for (const qvTableRule& rule : *rules) {
      if (taken.contains(&rule)) continue;
      for (const std::size_t place : rule.places)
        places.erase(place);
    }
  }
  for (const std::size_t place : material.places_with_more)
    places.erase(place);
  return places;
}

// Of a text that was cut, the pieces stay that no cell has taken.
qvPageRewrite RemoveTaken(qvReportPage& page, const std::vector<bool>& takes_part,
                          const qvTableMaterial& material, const qvTableConversion& conversion) {
  const auto& list = conversion.GetTakenPieces();
  const std::unordered_set<const qvTextPiece*> taken(list.begin(), list.end());
  const std::unordered_set<std::size_t> figures = FindTakenFigures(material, conversion);
  qvPageRewrite rewrite(page);
  const qvReportPage::Objects& objects = page.GetObjects();
  // Runs along with the objects, so the pieces must be in ascending order of place. One out of
  // order would hold it up, and those behind it would be missing from the page.
  auto piece = material.pieces.begin();
  for (std::size_t place = 0; place < objects.size(); ++place) {
    const bool is_text = takes_part[place] && objects[place]->GetType() == qvObjectTypeText;
    // A text that took part is never added itself, but only by its leftover pieces, even if no
    // cell took any. Going by place keeps the order in which things are drawn.
    if (!is_text && !figures.contains(place)) rewrite.Add(objects[place]);
    bool is_gone = is_text;
    for (; piece != material.pieces.end() && piece->place == place; ++piece) {
      if (taken.contains(&*piece)) continue;
      rewrite.Add(*piece);
      is_gone = false;
    }
    // While a piece of the text is left, its link isn't taken along.
    if (is_gone && !qvFindHyperLink(*objects[place]).IsEmpty())
      rewrite.TakeLinkAlong(*objects[place]);
  }
  return rewrite;
}

}  // namespace

HRESULT qvReportDoc::ConvertToTable(std::size_t index, TableScope scope) {
  const qvRef<qvReportPage> page(GetPage(index));
  if (!page) return E_INVALIDARG;
  DisactivateAllObjects();
  qvUndoManager* const undo = GetUndoManager();
  // Held until the function returns, so what is recorded below falls within it.
  const qvUndoManager::RecordedChange as_a_whole(undo);
  qvTableMaterial material(*this);
  std::vector<bool> takes_part;
  page->GetObjects();
  const qvActualTexts actual_texts = page->FindActualTexts();
  std::shared_ptr<const std::u16string> words;
  // Neighbours with the same pointer share one replacement text. Pointers are compared, not words,
  // so equal words under two pointers begin anew. EndActualText is called even where none has
  // begun.
  const auto go_to = [&](const qvPDFObject& object) {
    const auto found = actual_texts.find(&object);
    const auto own = found == actual_texts.end() ? nullptr : found->second;
    if (own == words) return;
    material.EndActualText();
    if (own) material.BeginActualText(*own);
    words = own;
  };
  for (const qvRef<qvPDFObject>& object : page->GetObjects()) {
    // Also for objects that take no part; skipping them could join what they separate.
    go_to(*object);
    // The size before push_back is the object's own index. Pieces refer to it, so takes_part needs
    // an entry for each object, whether it takes part or not.
    material.SetPlace(takes_part.size());
    takes_part.push_back((scope != TableScope::Selection || object->GetSelected()) &&
                         CanGoIntoTable(*object) &&
                         IsLayerShown(object->GetLayer(), material.purpose));
    if (takes_part.back()) object->Draw(material);
  }
  // No object follows that would end the last one.
  material.EndActualText();
  material.Finish();
  // Before Convert, which gets the pieces by way of material.
  for (qvTextPiece& piece : material.pieces)
    piece.link = qvFindHyperLink(*page->GetObjects()[piece.place]);

  const qvRectF area = qvShownAreaOf(*page->Pdf());
  const std::unique_ptr<qvTableConversion> conversion =
      scope == TableScope::Report ? std::make_unique<qvReportTableConversion>(material, area)
                                  : std::make_unique<qvTableConversion>(material, area);
  const qvRef<qvTable> table = conversion->Convert(*this);
  // Nothing was taken from the page yet, so there is nothing to put back.
  if (!table) return S_FALSE;
  // Only after Convert, which settles what is taken. The table is added last and so lies over what
  // stays.
  qvPageRewrite rewrite = RemoveTaken(*page, takes_part, material, *conversion);
  rewrite.Add(table);
  MakeUniqueObjectName(*table);
  rewrite.Replay();
  // Replay comes first, since the rewrite is moved away here and can't be used afterwards.
  if (undo) undo->Record<qvPageRewrite>(std::move(rewrite));
  RefreshContainerEx(Reason::qvRefreshObjectCreated);
  return S_OK;
}
