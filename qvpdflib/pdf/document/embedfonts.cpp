#include "pdf/document/embedfonts.h"

#include <unordered_set>

#include "core/fontnames.h"
#include "pdf/document/acroform.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "platform/text.h"

std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document) {
  std::vector<qvRef<qvPDFFont>> fonts;
  std::vector<qvRef<qvPDFResource>> open;
  std::unordered_set<const qvPDFResource*> known;
  const auto add = [&](const qvResourceMap& resources) {
    for (const auto& [key, link] : resources.GetLinks()) {
      const bool may_hold_fonts = key.type == ResourceType::Font ||
                                  key.type == ResourceType::XObject ||
                                  key.type == ResourceType::Pattern;
      qvPDFResource* const resource = may_hold_fonts ? link.Get() : nullptr;
      if (resource && known.insert(resource).second) open.push_back(qvRef<qvPDFResource>(resource));
    }
  };
  for (std::size_t i = 0; i < document.GetPageCount(); ++i)
    add(document.GetPagePtr(i)->GetResourceMap());
  if (const qvPDFAcroFormDictionary* const form = document.GetCatalog().AcroForm.Get())
    add(form->DR);
  while (!open.empty()) {
    const qvRef<qvPDFResource> resource = std::move(open.back());
    open.pop_back();
    add(resource->GetResources());
    if (auto* const font = dynamic_cast<qvPDFFont*>(resource.get()))
      fonts.push_back(qvRef<qvPDFFont>(font));
  }
  return fonts;
}

bool qvIsEmbedded(const qvPDFFont& font) {
  return font.GetKind() == FontKind::Type3 || font.GetFontProgramData() != nullptr;
}

bool qvPDFDocument::EmbedFont(const qvString& name) {
  const std::string full_name = name.ToUTF8();
  const std::string short_name = WideToUTF8(qvMakePSFontName(name.ToWide()));
  bool is_found = false;
  for (const qvRef<qvPDFFont>& font : qvCollectFonts(*this)) {
    if (!font->MatchesName(full_name) && !font->MatchesName(short_name)) continue;
    is_found = true;
    if (!qvIsEmbedded(*font)) font->EmbedSubstitute();
  }
  return is_found;
}
