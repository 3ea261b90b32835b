/*
 * Works out where a page lies in twips and whether it needs a group of its own, and draws its
 * content. The paper area and the first state of the drawing both use qvPageToTwips, so they
 * agree. A group is called for by the page's own entry, by the caller or by blend modes in the
 * resources; qvDrawContent doesn't begin it.
 */
#include "report/content/reading/page_content.h"

#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"
#include "platform/units.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/content_drawing.h"

qvMatrix qvPageToTwips(const qvPDFPage& page) {
  const double twips = qvTwipsPerPoint * page.GetFitScale();
  return qvMatrix::Scale(twips, twips).Then(page.GetPageFormat().GetMatrixToShown());
}

qvRectF qvShownAreaOf(const qvPDFPage& page) {
  const qvPDFPage::Size size = page.GetShownSize();
  return {0, 0, static_cast<float>(size.width * qvTwipsPerPoint),
          static_cast<float>(size.height * qvTwipsPerPoint)};
}

qvRectF qvPaperAreaOf(const qvPDFPage& page) {
  const qvPageFormat& format = page.GetPageFormat();
  // Undoes the scale of qvPageToTwips, which BoundsOf applies again: 1440 twips at a fit of 0.5
  // become 1440 / 20 / 0.5 = 144, and 144 * 20 * 0.5 is 1440.
  const auto points = [&](double twips) {
    return static_cast<float>(twips / qvTwipsPerPoint / page.GetFitScale());
  };
  const double left = format.Origin.x;
  const double bottom = format.Origin.y;
  const qvRectF paper = qvPageToTwips(page).BoundsOf(
      {points(left), points(bottom), points(left + format.Width), points(bottom + format.Length)});
  return paper.United(qvShownAreaOf(page));  // a template may reach further
}

bool qvBlendsWithPaper(BlendMode mode) {
  using enum BlendMode;
  // On white, these three give the source colour itself, as on empty ground; Screen, for one,
  // would give white.
  return mode != Normal && mode != Multiply && mode != Darken;
}

// Only so many resources are looked at, because pages may share those of the whole document.
static bool BlendsWithPaper(const qvResourceMap& resources, int& looks) {
  for (const auto& [key, link] : resources.GetLinks()) {
    if (key.type != ResourceType::ExtGState) continue;
    const auto* const state = dynamic_cast<qvPDFExtGState*>(link.Get());
    if (state && qvBlendsWithPaper(state->GetBlendMode())) return true;
  }
  for (const auto& [key, link] : resources.GetLinks()) {
    if (key.type != ResourceType::XObject) continue;
    // The count is shared by all levels and goes down for pictures as well, so forms that contain
    // each other come to an end too.
    if (looks-- <= 0) break;
    const auto* const form = dynamic_cast<qvPDFImage*>(link.Get());
    if (form && form->IsForm() && BlendsWithPaper(form->GetResources(), looks)) return true;
  }
  return false;
}

bool qvBlendsWithPaper(const qvResourceMap& resources) {
  int looks = 100;
  return BlendsWithPaper(resources, looks);
}

std::optional<qvDC::Group> qvFindPageGroup(qvPDFPage& page, bool objects_blend) {
  qvPDFSource* const source = page.GetSource();
  const qvVariant group = source ? source->Resolve(page.Get("Group")) : page.Get("Group");
  const qvDictionary none;
  const qvDictionary& keys = group.GetDictionary() ? *group.GetDictionary() : none;
  const bool knockout = keys["K"].ToBoolean();
  const bool gray = qvIsGray(qvPDFColorSpace::Find(keys["CS"], source).get());
  // A group entry without knockout or gray is no reason for a group. The search through the
  // resources comes last, so that it is spared when something else decides.
  if (!knockout && !gray && !objects_blend && !qvBlendsWithPaper(page.GetResourceMap()))
    return std::nullopt;
  return qvDC::Group{
      .box = qvShownAreaOf(page), .isolated = true, .knockout = knockout, .gray = gray};
}

void qvDrawContent(qvPDFPage& page, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  qvContentState state;
  state.ctm = qvPageToTwips(page);
  const Bytes content = page.GetContent();
  const qvContentContext::Running running(*context, content.size());
  qvContentInterpreter(context, drawing, page.GetResourceMap(), state).Run(content);
}
