// Which fonts a document uses, and what it shows with them.
#pragma once

#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "fonts/font.h"

class qvPDFDocument;

// Those of pages, of the forms that are drawn there, of annotations and of form fields; each once.
std::vector<qvRef<qvPDFFont>> qvCollectFonts(qvPDFDocument& document);

// The codes of its composite fonts. All contents are read when the first is asked for.
class qvShownCodes {
 public:
  explicit qvShownCodes(qvPDFDocument& document) : document_(document) {}
  const qvPDFFont::ShownCodes& Of(const qvPDFFont& font);

 private:
  // A form, with the resources and the font that it is drawn with.
  using Call = std::tuple<qvPDFResource*, const qvResourceMap*, const qvPDFFont*>;

  void ReadAll();
  void NoteCall(qvPDFResource* form, const qvResourceMap& outer, const qvPDFFont* font);
  void Read(ByteView content, const qvResourceMap& resources, const qvPDFFont* font);

  qvPDFDocument& document_;
  bool is_read_ = false;
  std::vector<qvRef<qvPDFResource>> resources_;  // keeps alive what the pointers below lead to
  std::set<Call> calls_;
  std::vector<Call> unread_;
  std::unordered_map<const qvPDFFont*, qvPDFFont::ShownCodes> codes_;
};
