#include "pdf/document/conformance/embed_fonts.h"

#include <unordered_set>

#include "colorspace/ext_gstate.h"
#include "colorspace/load.h"
#include "core/text/font_names.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/lexer.h"
#include "platform/text.h"

namespace {

qvRef<qvPDFFont> FontSetBy(const qvPDFExtGState& state) {
  if (state.Font.IsEmpty()) return {};
  return qvLoadPart<qvPDFFont>(state.Font[0], state.GetSource(), "Font");
}

qvPDFResource* MaskSetBy(const qvPDFExtGState& state) {
  return state.GetSoftMask() ? state.GetSoftMask()->G.Get() : nullptr;
}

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
      if (auto* const state =
              key.type == ExtGState ? dynamic_cast<qvPDFExtGState*>(link.Get()) : nullptr) {
        add(FontSetBy(*state).get());
        add(MaskSetBy(*state));
      }
    }
  };
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index) {
    add_map(page->GetResourceMap());
    for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
      const qvPDFAnnot* const annotation = page->GetAnnot(i);
      if (!annotation) continue;
      for (const auto kind :
           {PDFAppearance::Normal, PDFAppearance::Rollover, PDFAppearance::Down}) {
        for (const auto& appearance : annotation->GetAppearances(kind))
          add(appearance.form.get());
      }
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
  if (font.GetKind() == FontKind::Type0 && font.GetSource() && !std::exchange(is_read_, true))
    ReadAll();
  return codes_[&font];
}

void qvShownCodes::ReadAll() {
  resources_ = CollectFontsAndForms(document_);
  for (std::size_t index = 0; qvPDFPage* const page = document_.GetPagePtr(index); ++index) {
    Read(page->GetContent(), page->GetResourceMap(), nullptr);
    if (page->GetPreparedResources())
      Read(page->GetPreparedContent(), *page->GetPreparedResources(), nullptr);
  }
  for (const qvRef<qvPDFResource>& form : resources_) {
    if (!form->GetResources().IsEmpty()) NoteCall(form.get(), form->GetResources(), nullptr);
  }
  while (!unread_.empty()) {
    const auto [form, resources, font] = unread_.back();
    unread_.pop_back();
    if (const std::optional<Bytes> content = form->GetBody().GetData())
      Read(*content, *resources, font);
  }
}

// A form begins with the font of its caller, and uses the caller's resources when it has none.
void qvShownCodes::NoteCall(qvPDFResource* form, const qvResourceMap& outer,
                            const qvPDFFont* font) {
  if (!form || !form->IsStream() || !form->HasResources()) return;
  const Call call{form, form->GetResources().IsEmpty() ? &outer : &form->GetResources(),
                  font && font->GetKind() == FontKind::Type0 ? font : nullptr};
  if (calls_.insert(call).second) unread_.push_back(call);
}

void qvShownCodes::Read(ByteView content, const qvResourceMap& resources, const qvPDFFont* font) {
  qvPDFLexer lexer(content);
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
    } else if (text == "Do") {
      NoteCall(resources.Lookup(name, ResourceType::XObject), resources, font);
    } else if (text == "gs") {
      if (auto* const state =
              dynamic_cast<qvPDFExtGState*>(resources.Lookup(name, ResourceType::ExtGState))) {
        if (const qvRef<qvPDFFont> other = FontSetBy(*state)) {
          resources_.emplace_back(other);
          font = other.get();
        }
        NoteCall(MaskSetBy(*state), resources, nullptr);
      }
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
