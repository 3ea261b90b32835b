#include "pdf/document/embedfonts.h"

#include <unordered_set>

#include "core/fontnames.h"
#include "pdf/document/acroform.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/syntax/lexer.h"
#include "platform/text.h"

namespace {

// The fonts, and all that may draw with them.
std::vector<qvRef<qvPDFResource>> CollectFontsAndForms(qvPDFDocument& document) {
  std::vector<qvRef<qvPDFResource>> all;
  std::unordered_set<const qvPDFResource*> known;
  const auto add = [&](qvPDFResource* resource) {
    if (resource && known.insert(resource).second) all.emplace_back(resource);
  };
  const auto add_map = [&](const qvResourceMap& resources) {
    using enum ResourceType;
    for (const auto& [key, link] : resources.GetLinks()) {
      if (key.type == Font || key.type == XObject || key.type == Pattern) add(link.Get());
    }
  };
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index) {
    add_map(page->GetResourceMap());
    for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
      const qvPDFAnnot* const annotation = page->GetAnnot(i);
      if (!annotation) continue;
      for (const auto& appearance : annotation->GetAppearances(PDFAppearance::Normal))
        add(appearance.form.get());
    }
  }
  if (const qvPDFAcroFormDictionary* const form = document.GetCatalog().AcroForm.Get())
    add_map(form->DR);
  for (std::size_t i = 0; i < all.size(); ++i)
    add_map(all[i]->GetResources());
  return all;
}

}  // namespace

std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document) {
  std::vector<qvRef<qvPDFFont>> fonts;
  for (const qvRef<qvPDFResource>& resource : CollectFontsAndForms(document)) {
    if (auto* const font = dynamic_cast<qvPDFFont*>(resource.get())) fonts.emplace_back(font);
  }
  return fonts;
}

const qvPDFFont::ShownCodes& qvShownCodes::Of(const qvPDFFont& font) {
  if (font.GetKind() != FontKind::Type0 || !font.GetSource() || std::exchange(is_read_, true))
    return codes_[&font];
  for (std::size_t index = 0; qvPDFPage* const page = document_.GetPagePtr(index); ++index) {
    Read(page->GetContent(), page->GetResourceMap());
    if (page->GetPreparedResources())
      Read(page->GetPreparedContent(), *page->GetPreparedResources());
  }
  for (const qvRef<qvPDFResource>& form : CollectFontsAndForms(document_)) {
    if (!form->IsStream() || form->GetResources().IsEmpty()) continue;
    if (const std::optional<Bytes> content = form->GetBody().GetData())
      Read(*content, form->GetResources());
  }
  return codes_[&font];
}

void qvShownCodes::Read(ByteView content, const qvResourceMap& resources) {
  qvPDFLexer lexer(content);
  const qvPDFFont* font = nullptr;
  std::vector<const qvPDFFont*> saved;
  std::string name;
  std::vector<IqvLineFont::Code> operands;  // that no operator took yet
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    const std::string_view text = lexer.GetText();
    if (token == PDFToken::Name) name = text;
    if (token == PDFToken::String && font && font->GetKind() == FontKind::Type0)
      font->ReadCodes(text, operands);
    if (token != PDFToken::Keyword) continue;
    if (text == "Tf") {
      font = dynamic_cast<qvPDFFont*>(resources.Lookup(name, ResourceType::Font));
    } else if (text == "q") {
      saved.push_back(font);
    } else if (text == "Q" && !saved.empty()) {
      font = saved.back();
      saved.pop_back();
    } else if (text == "Tj" || text == "TJ" || text == "'" || text == "\"") {
      for (const IqvLineFont::Code& code : operands)
        codes_[font].insert(code.code);
    }
    operands.clear();
  }
}

bool qvPDFDocument::EmbedFont(const qvString& name, FontEmbedding embedding,
                              std::vector<qvRef<qvPDFFont>> fonts) {
  const std::string full_name = name.ToUTF8();
  const std::string short_name = WideToUTF8(qvMakePSFontName(name.ToWide()));
  for (qvRef<qvPDFFont>& font : qvCollectFonts(*this)) {
    if (font->MatchesName(full_name) || font->MatchesName(short_name))
      fonts.push_back(std::move(font));
  }
  qvShownCodes shown(*this);
  bool is_done = !fonts.empty();
  for (const qvRef<qvPDFFont>& font : fonts)
    is_done &= font->SetEmbedding(embedding, shown.Of(*font));
  return is_done;
}
