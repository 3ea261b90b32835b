// Which fonts a document uses, and what it shows with them.
#pragma once

#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "fonts/font.h"

class qvPDFDocument;
class qvPDFPage;

// Those of pages, of the forms that are drawn there, of annotations and of form fields; each once.
std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document);

// Embeds a font in the next file, not in the document; false when that can't be done.
bool qvEmbedForSave(qvPDFDocument& document, qvPDFFont& font,
                    const qvPDFFont::ShownCodes& shown = {});
bool qvIsEmbeddedInSave(qvPDFFont& font);

// The codes of its composite fonts, or of all. All contents are read when the first is asked for.
class qvShownCodes {
 public:
  enum class Fonts { Composite, All };
  explicit qvShownCodes(qvPDFDocument& document, Fonts fonts = Fonts::Composite)
      : document_(document), fonts_(fonts) {}
  const qvPDFFont::ShownCodes& Of(const qvPDFFont& font);

 private:
  // Where a content looks for names.
  struct Scope {
    const qvResourceMap* own;
    const qvResourceMap* page;  // for those that it lacks; may be null
    friend auto operator<=>(const Scope&, const Scope&) = default;
  };
  // What has a content, with the resources and the font that it is drawn with.
  using Call = std::tuple<qvPDFResource*, Scope, const qvPDFFont*>;

  bool Counts(const qvPDFFont* font) const;
  void ReadAll();
  void ReadPage(qvPDFPage& page, bool lends_names);
  void NoteCall(qvPDFResource* resource, Scope outer, const qvPDFFont* font);
  void ReadCalls();
  void Read(ByteView content, Scope scope, const qvPDFFont* font);
  qvPDFResource* Find(Scope scope, std::string_view name, ResourceType type);

  qvPDFDocument& document_;
  Fonts fonts_;
  bool is_read_ = false;
  bool misses_names_ = false;
  std::vector<qvRef<qvPDFResource>> resources_;  // keeps alive what the pointers below lead to
  std::set<Call> calls_;
  std::vector<Call> unread_;
  std::unordered_map<const qvPDFFont*, qvPDFFont::ShownCodes> codes_;
};
