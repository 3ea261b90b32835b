/*
 * Reads the tables of a page in one pass over a material that the page is drawn into. Lines that
 * aren't seen and repeated texts go first, then the page is turned upright if it needs it, and
 * what is left is searched for a table. Texts turned otherwise are set aside, and their parts are
 * searched on their own. All results end up in one list, sorted by their tops.
 */
#include "report/tables/conversion/reading_tables.h"

#include <algorithm>

#include "core/text/text_scan.h"
#include "report/content/targets/repeated_text.h"
#include "report/document/report_doc.h"
#include "report/tables/conversion/shown_lines.h"
#include "report/tables/conversion/table_reading.h"

namespace {

qvRectF AreaOf(const qvTableMaterial& material) {
  qvRect area;
  for (const qvTextPiece& piece : material.pieces)
    area = area.United(piece.box);
  return qvInFloats(area);
}

void DropRepeatedTexts(qvTextPieces& pieces) {
  std::vector<qvRectF> boxes;
  std::ranges::transform(pieces, std::back_inserter(boxes),
                         [](const qvTextPiece& piece) { return qvInFloats(piece.box); });
  // Only pieces whose boxes overlap another can be copies, so the others add no letters to the
  // comparison.
  const std::vector<bool> has_other = qvFindOverlaps(boxes);
  qvRepeatedText text;
  for (const qvTextPiece& piece : pieces) {
    const TextRenderMode mode = piece.text->GetRenderingMode();
    // A run is started for each piece, even if no letters follow. So the number of a run is the
    // index of its piece, which the erasing below relies on.
    text.StartRun(mode != TextRenderMode::Invisible);
    // Of several copies, one has the words that stand for all of them.
    if (has_other[&piece - pieces.data()] && piece.glyphs && !qvIsAllBlanks(*piece.text->GetText()))
      text.AddLetters(piece.glyphs->AsShown(), mode);
  }
  const std::vector<bool> is_repeat = text.Find();
  std::erase_if(pieces,
                [&](const qvTextPiece& piece) { return is_repeat[&piece - pieces.data()]; });
}

}  // namespace

std::vector<qvReadTable> qvReadTables(qvReportDoc& document, std::size_t page,
                                      const qvRectF& area) {
  const auto new_material = [&] {
    return std::make_unique<qvTableMaterial>(document, qvTableMaterial::Use::OnlyRead);
  };
  auto material = new_material();
  document.DrawPageObjects(*material, page);
  qvDropUnseenLines(material->pieces, area);
  DropRepeatedTexts(material->pieces);
  std::vector<qvReadTable> tables;
  for (const qvRef<qvTable>& table : material->tables)
    tables.push_back({table});

  // Found after the unseen and repeated texts are gone, so they have no say in it.
  const qvMatrix turn = qvFindReadingTurn(document, *material, area);
  if (!turn.IsIdentity()) {
    auto turned = new_material();
    for (const qvTextPiece& piece : material->pieces)
      turned->TakeTurned(piece, turn);
    turned->TakeRules(*material, turn);
    material = std::move(turned);
  }
  material->StraightenTexts();
  material->Finish();
  // The area has to turn with the texts, or it would no longer cover them.
  const qvRectF read_area = turn.BoundsOf(area);
  qvTableReading reading(*material, read_area);
  // The phrases of the reading tell which turned texts are labels. These have to be handed over
  // before Read, which is called just once.
  qvTurnedTexts aside(document, *material, reading.GetPhrases());
  reading.TakeLabels(std::move(aside.labels));
  if (qvFoundTable found = reading.Read(); !found.cells.empty())
    tables.push_back({nullptr, std::move(found)});
  for (const auto& [part, box] : aside.parts) {
    part->Finish();
    qvFoundTable found = qvTableReading(*part, AreaOf(*part)).Read();
    if (found.cells.empty()) continue;
    // A part is read in coordinates of its own, so its table is moved to where the part lies.
    found.MoveTo({box.left, box.top});
    tables.push_back({nullptr, std::move(found)});
  }
  // Of tables with the same top, those that lie on the page come first, then the one from the main
  // texts, then those of the parts.
  std::ranges::stable_sort(tables, {}, [](const qvReadTable& read) {
    return read.table ? read.table->GetBoundRect().top
                      : static_cast<float>(read.found.rows.places.front());
  });
  return tables;
}
