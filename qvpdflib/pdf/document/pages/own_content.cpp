/*
 * Finds out what a page may run besides its own streams. A resource is first mapped to the one
 * that holds its content, whose bytes are then read as one block. For a page, the appearances that
 * lean on its resources are joined to its content, so a search for called names sees them too.
 */
#include "pdf/document/pages/own_content.h"

#include "colorspace/ext_gstate.h"
#include "colorspace/load.h"
#include "fonts/font.h"
#include "pdf/document/annotations/annot.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"

qvPDFResource* qvFindContentOwner(qvPDFResource* resource) {
  if (const auto* const state = dynamic_cast<qvPDFExtGState*>(resource))
    return state->GetSoftMask() ? state->GetSoftMask()->G.Get() : nullptr;
  if (const auto* const font = dynamic_cast<qvPDFFont*>(resource))
    return font->GetKind() == FontKind::Type3 ? resource : nullptr;
  return resource && resource->HasResources() ? resource : nullptr;
}

// A resource that is no font and has no body gives empty bytes, while a body that can't be decoded
// gives no value.
std::optional<Bytes> qvReadOwnContent(qvPDFResource& owner) {
  const auto* const font = dynamic_cast<qvPDFFont*>(&owner);
  if (!font) return owner.FindBody() ? owner.FindBody()->GetData() : Bytes();
  Bytes all;
  const qvDictionary* const glyphs =
      font->CharProcs ? font->CharProcs->GetContent().GetDictionary() : nullptr;
  if (!glyphs) return all;
  for (const auto& [name, link] : *glyphs) {
    const auto glyph = qvLoadPart<qvPDFCoreObject>(link, font->GetSource(), "PDFCoreObject");
    const auto data = glyph && glyph->FindBody() ? glyph->FindBody()->GetData() : std::nullopt;
    if (data) all.insert(all.end(), data->begin(), data->end());
    // The line end keeps the last token of one glyph apart from the first of the next.
    all.push_back('\n');
  }
  return all;
}

Bytes qvJoinCallers(qvPDFPage& page, Bytes content) {
  using enum PDFAppearance;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    for (const PDFAppearance kind : {Normal, Rollover, Down}) {
      if (!annotation) break;
      for (const qvPDFAnnot::Appearance& appearance : annotation->GetAppearances(kind)) {
        qvPDFResource* const form = appearance.form.get();
        // A form with resources of its own looks its names up there, so it calls none of the
        // page's.
        if (!form || form->GetResources().HasValue()) continue;
        content.push_back('\n');
        const std::optional<Bytes> inner = qvReadOwnContent(*form);
        if (inner) content.insert(content.end(), inner->begin(), inner->end());
      }
    }
  }
  return content;
}
