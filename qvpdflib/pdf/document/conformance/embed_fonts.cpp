/*
 * Finds the fonts that a document can draw with, reads its contents to learn which codes are shown
 * with each, and embeds fonts on that ground. One walk over pages, annotations, form fields and
 * nested resources serves both qvCollectFonts and qvShownCodes. qvShownCodes reads page contents
 * first and puts each form, pattern or other content that they call in a queue, keyed by owner,
 * scope and font, until nothing new turns up. The codes gathered on the way go to SetEmbedding, by
 * way of EmbedFont, which does its reading before it changes a font.
 */
#include "pdf/document/conformance/embed_fonts.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

#include "colorspace/ext_gstate.h"
#include "colorspace/load.h"
#include "core/text/font_names.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/forms/acro_form.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "platform/text.h"

namespace {

qvRef<qvPDFFont> FontSetBy(const qvPDFExtGState& state) {
  if (state.Font.IsEmpty()) return {};
  return qvLoadPart<qvPDFFont>(state.Font[0], state.GetSource(), "Font");
}

// The same form can come up more than once here; the callers sort out repeats by their own sets.
std::vector<qvRef<qvPDFResource>> AppearancesOn(qvPDFPage& page) {
  std::vector<qvRef<qvPDFResource>> forms;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    if (!annotation) continue;
    for (const auto kind : {PDFAppearance::Normal, PDFAppearance::Rollover, PDFAppearance::Down}) {
      for (const auto& appearance : annotation->GetAppearances(kind))
        forms.push_back(appearance.form);
    }
  }
  return forms;
}

// The fonts, and all that may draw with them.
std::vector<qvRef<qvPDFResource>> CollectFontsAndForms(qvPDFDocument& document) {
  std::vector<qvRef<qvPDFResource>> all;
  std::unordered_set<const qvPDFResource*> known;
  // The insertion fails for a resource that was met before, so each is listed once, and forms that
  // refer to each other don't keep the walk going.
  const auto add = [&](qvPDFResource* resource) {
    if (resource && known.insert(resource).second) all.emplace_back(resource);
  };
  const auto add_map = [&](const qvResourceMap& resources) {
    using enum ResourceType;
    for (const auto& [key, link] : resources.GetLinks()) {
      if (key.type == Font || key.type == XObject || key.type == Pattern) add(link.Get());
      // A graphics state is not listed itself, only the font that it sets and whatever content
      // qvFindContentOwner finds through it.
      if (auto* const state =
              key.type == ExtGState ? dynamic_cast<qvPDFExtGState*>(link.Get()) : nullptr) {
        add(FontSetBy(*state).get());
        add(qvFindContentOwner(state));
      }
    }
  };
  for (std::size_t index = 0; qvPDFPage* const page = document.GetPagePtr(index); ++index) {
    add_map(page->GetResourceMap());
    for (const qvRef<qvPDFResource>& form : AppearancesOn(*page))
      add(form.get());
  }
  if (const qvPDFAcroFormDictionary* const form = document.GetCatalog().AcroForm.Get())
    add_map(form->DR);
  // The list is its own queue: add_map appends to it during the loop, so this goes by index and
  // asks for the size each time. An iterator would be lost when the vector grows.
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

// Asks the font's alternate, not the font itself, and answers false when that is no font.
bool qvIsEmbeddedInSave(qvPDFFont& font) {
  const auto* const written = dynamic_cast<const qvPDFFont*>(&font.GetAlternate());
  return written && written->IsEmbedded();
}

bool qvEmbedForSave(qvPDFDocument& document, qvPDFFont& font, const qvPDFFont::ShownCodes& shown) {
  if (qvIsEmbeddedInSave(font)) return true;
  return document.GetSaveSettings().alternates.Of(font).EmbedSubstitute(shown);
}

// No font counts for nothing, as in a content that shows text before it has set one. Callers rely
// on this for null.
bool qvShownCodes::Counts(const qvPDFFont* font) const {
  return font && (fonts_ == Fonts::All || font->GetKind() == FontKind::Type0);
}

const qvPDFFont::ShownCodes& qvShownCodes::Of(const qvPDFFont& font) {
  // The flag is exchanged last, so a font that doesn't count or has no source neither starts the
  // reading nor marks it as done. A font that was never shown gets an empty entry, and references
  // to entries stay valid while the map grows.
  if (Counts(&font) && font.GetSource() && !std::exchange(is_read_, true)) ReadAll();
  return codes_[&font];
}

void qvShownCodes::ReadAll() {
  resources_ = CollectFontsAndForms(document_);
  // NoteCall only queues. ReadCalls must wait until this loop is over, because Read can append to
  // resources_ and so upset the iteration. Forms without resources are left for their callers,
  // whose names they need.
  for (const qvRef<qvPDFResource>& form : resources_) {
    if (!form->GetResources().IsEmpty()) NoteCall(form.get(), {}, nullptr);
  }
  for (std::size_t index = 0; qvPDFPage* const page = document_.GetPagePtr(index); ++index)
    ReadPage(*page, false);
  ReadCalls();
  // Only then is it worth reading a form again for each page that shows it.
  if (!misses_names_) return;
  for (std::size_t index = 0; qvPDFPage* const page = document_.GetPagePtr(index); ++index)
    ReadPage(*page, true);
  ReadCalls();
}

// With lends_names, the page's resources become part of the scope. That makes each call differ
// from the one of the first round, so calls_ lets the same form be read again.
void qvShownCodes::ReadPage(qvPDFPage& page, bool lends_names) {
  const auto scope_of = [&](const qvResourceMap& resources) {
    return Scope{&resources, lends_names ? &resources : nullptr};
  };
  Read(page.GetContent(), scope_of(page.GetResourceMap()), nullptr);
  if (page.GetPreparedResources())
    Read(page.GetPreparedContent(), scope_of(*page.GetPreparedResources()), nullptr);
  for (const qvRef<qvPDFResource>& form : AppearancesOn(page)) {
    // The calls hold bare pointers, and the list from AppearancesOn is gone after the loop, so the
    // form is kept here.
    resources_.push_back(form);
    NoteCall(form.get(), scope_of(page.GetResourceMap()), nullptr);
  }
}

// A form begins with the font of its caller, and uses the caller's resources when it has none.
void qvShownCodes::NoteCall(qvPDFResource* resource, Scope outer, const qvPDFFont* font) {
  qvPDFResource* const owner = qvFindContentOwner(resource);
  if (!owner) return;
  const qvResourceMap& own = owner->GetResources();
  // The own map is not null in any call, since a form without resources and without a caller keeps
  // its empty map; Find relies on that. A font that doesn't count is stored as null, so that a
  // form drawn under ten simple fonts is read once and not ten times.
  const Call call{owner, Scope{own.IsEmpty() && outer.own ? outer.own : &own, outer.page},
                  Counts(font) ? font : nullptr};
  // A form that draws itself with the same scope and font is not queued again, which ends the
  // recursion.
  if (calls_.insert(call).second) unread_.push_back(call);
}

void qvShownCodes::ReadCalls() {
  while (!unread_.empty()) {
    // This copies the call, because Read may append to unread_ while its parts are in use.
    const auto [owner, scope, font] = unread_.back();
    unread_.pop_back();
    if (const std::optional<Bytes> content = qvReadOwnContent(*owner)) Read(*content, scope, font);
  }
}

qvPDFResource* qvShownCodes::Find(Scope scope, std::string_view name, ResourceType type) {
  if (qvPDFResource* const resource = scope.own->Lookup(name, type)) return resource;
  // Noted even when the page has the name, or when nobody has it; ReadAll needs only to know that
  // a second round might find more.
  misses_names_ = true;
  return scope.page ? scope.page->Lookup(name, type) : nullptr;
}

// Follows just enough of the operators to know the current font. In "/F1 12 Tf (ab) Tj" the name
// is kept until Tf looks it up, the string is split into codes by F1, and Tj adds them to the
// codes of F1.
void qvShownCodes::Read(ByteView content, Scope scope, const qvPDFFont* font) {
  qvContentLexer lexer(content);
  std::vector<const qvPDFFont*> saved;
  std::string name;
  std::vector<IqvLineFont::Code> operands;  // that no operator took yet
  for (PDFToken token; (token = lexer.NextToken()) != PDFToken::End;) {
    const std::string_view text = lexer.GetText();
    if (token == PDFToken::Name) name = text;
    if (token == PDFToken::String && Counts(font)) font->ReadCodes(text, operands);
    if (token != PDFToken::Keyword) continue;
    if (text == "Tf") {
      qvPDFResource* const named = Find(scope, name, ResourceType::Font);
      // A name that leads to no font leaves none set, so the strings that follow are passed over
      // until another is chosen.
      font = dynamic_cast<qvPDFFont*>(named);
      NoteCall(named, scope, nullptr);
    } else if (text == "Do") {
      NoteCall(Find(scope, name, ResourceType::XObject), scope, font);
    } else if ((text == "scn" || text == "SCN") && !name.empty()) {
      // Without a name the operands are plain colour numbers, and there is no pattern to read.
      NoteCall(Find(scope, name, ResourceType::Pattern), scope, nullptr);
    } else if (text == "gs") {
      auto* const state = dynamic_cast<qvPDFExtGState*>(Find(scope, name, ResourceType::ExtGState));
      if (const qvRef<qvPDFFont> other = state ? FontSetBy(*state) : nullptr) {
        // The state may hold the only other reference to this font, while codes_ and the calls
        // keep bare pointers.
        resources_.emplace_back(other);
        font = other.get();
        NoteCall(other.get(), scope, nullptr);
      }
      NoteCall(state, scope, nullptr);
    } else if (text == "q") {
      saved.push_back(font);
    } else if (text == "Q" && !saved.empty()) {
      // Only the font is restored, as nothing else of the graphics state matters here. A Q without
      // its q is ignored.
      font = saved.back();
      saved.pop_back();
    } else if (text == "Tj" || text == "TJ" || text == "'" || text == "\"") {
      // Operands are filled only under a font that counts, and only a keyword can change the font,
      // so the font can't be null inside this loop.
      for (const IqvLineFont::Code& code : operands)
        codes_[font].insert(code.code);
    }
    // Strings and names belong to the operator that follows them; kept longer, they would be taken
    // for operands of the next one.
    operands.clear();
    name.clear();
  }
}

bool qvPDFDocument::EmbedFont(const qvString& name, FontEmbedding embedding,
                              std::vector<qvRef<qvPDFFont>> fonts) {
  const std::string full_name = name.ToUTF8();
  const std::string short_name = WideToUTF8(qvMakePSFontName(name.ToWide()));
  const std::vector<qvRef<qvPDFFont>> all = qvCollectFonts(*this);
  std::ranges::copy_if(all, std::back_inserter(fonts), [&](const qvRef<qvPDFFont>& font) {
    return font->MatchesName(full_name) || font->MatchesName(short_name);
  });
  // Texts that were read name the family: "P052", not "P052-Roman".
  if (fonts.empty()) {
    std::ranges::copy_if(all, std::back_inserter(fonts), [&](const qvRef<qvPDFFont>& font) {
      const qvPDFFontDescriptor* const descriptor = font->GetDescendant().FontDescriptor.Get();
      return descriptor && descriptor->FontFamily.IsEqual(name);
    });
  }
  qvShownCodes shown(*this);
  // Without its program or a page, a font would get another face, or lack glyphs.
  const std::uint32_t lost_before = CountLostReads();
  // All reading is done in this loop, ahead of any change, so that a lost read makes the call fail
  // with every font as it was.
  for (const qvRef<qvPDFFont>& font : fonts) {
    shown.Of(*font);
    font->GetFontProgramData();
  }
  if (CountLostReads() != lost_before) return false;
  bool is_done = !fonts.empty();
  for (const qvRef<qvPDFFont>& font : fonts) {
    // A failure doesn't stop the loop: the other fonts are still set, though the answer is false.
    // An empty list gives false too.
    const bool is_set = font->SetEmbedding(embedding, shown.Of(*font));
    if (is_set) font->SetWhole(embedding == FontEmbedding::Whole);
    is_done &= is_set;
  }
  return is_done;
}
