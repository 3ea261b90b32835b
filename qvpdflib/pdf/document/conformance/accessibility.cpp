/*
 * Checks whether the pages to be saved are tagged, and prepares the next file for PDF/UA.
 * qvFindUntagged looks at the structure tree first and then at the content and annotations of each
 * page; qvMakeAccessible adds pictures, title and language to that list and changes something only
 * when it is empty. Both answer with a text of what is missing, joined by Add, in which empty
 * means that nothing was found.
 */
#include "pdf/document/conformance/accessibility.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/conformance/embed_fonts.h"
#include "pdf/document/document.h"
#include "pdf/document/metadata/metadata.h"
#include "pdf/document/structure/structure.h"
#include "pdf/syntax/reading/content_lexer.h"
#include "pdf/syntax/reading/source.h"

namespace {

void Add(std::string& list, std::string_view what) {
  list.append(list.empty() ? "" : ", ").append(what);
}

qvVariant Resolve(const qvPDFCatalog& catalog, const qvVariant& value) {
  return catalog.GetSource() ? catalog.GetSource()->Resolve(value) : value;
}

bool SaysYes(const qvPDFCatalog& catalog, const qvVariant& value, std::string_view key) {
  const qvVariant keys = Resolve(catalog, value);
  return keys.GetDictionary() && Resolve(catalog, (*keys.GetDictionary())[key]).ToBoolean();
}

// The settings count pages from 1, the document from 0. Numbers without a page are left out, and
// an empty list stands for the whole document.
std::vector<qvPDFPage*> ListSavedPages(qvPDFDocument& document) {
  std::vector<qvPDFPage*> pages;
  for (const std::uint32_t number : document.GetSaveSettings().pages) {
    if (qvPDFPage* const page = document.GetPagePtr(number - 1)) pages.push_back(page);
  }
  for (std::size_t i = 0; document.GetSaveSettings().pages.empty() && i < document.GetPageCount();
       ++i)
    pages.push_back(document.GetPagePtr(i));
  return pages;
}

// What stands before an operator that opens marked content.
struct MarkOperands {
  std::string tag;
  bool has_dictionary = false;
  bool has_id = false;    // by which the structure knows it
  bool has_name = false;  // of properties that the page keeps

  // Gets each token before the operator. In "/Span <</MCID 3>> BDC" the tag is Span and has_id
  // becomes true; in "/P /MC0 BDC" the second name sets has_name.
  void Add(const qvContentLexer& lexer) {
    has_dictionary |= lexer.GetToken() == PDFToken::DictionaryStart;
    if (lexer.GetToken() != PDFToken::Name) return;
    has_id |= lexer.GetText() == "MCID";
    // Has to come before the tag is set, or the first name would count as the second too.
    has_name |= !tag.empty() && !has_dictionary;
    if (tag.empty()) tag = lexer.GetText();
  }
  // Artifacts need no tag. OC with a name marks a layer, which says nothing about the structure.
  bool LeadsToTag() const { return tag == "Artifact" || has_id || (has_name && tag != "OC"); }
};

// Words that somebody has added to a tagged page, say.
bool HasUntaggedWords(ByteView content) {
  constexpr std::string_view showing[] = {"Tj", "TJ", "'", "\""};
  qvContentLexer lexer(content);
  MarkOperands operands;
  std::vector<bool> marks;  // does it lead to a tag?
  // Counts the open marks that lead to a tag, so words are fine at any depth inside one: a layer
  // opened within a tagged paragraph leaves it at 1.
  std::size_t tagged = 0;   // of them
  for (PDFToken token = lexer.NextToken(); token != PDFToken::End; token = lexer.NextToken()) {
    if (token != PDFToken::Keyword) {
      operands.Add(lexer);
      continue;
    }
    if (tagged == 0 && std::ranges::count(showing, lexer.GetText()) != 0) return true;
    if (lexer.IsKeyword("BDC") || lexer.IsKeyword("BMC")) {
      marks.push_back(operands.LeadsToTag());
      tagged += marks.back() ? 1 : 0;
    } else if (lexer.IsKeyword("EMC") && !marks.empty()) {
      // Each EMC takes back what its own opening added, so marks must keep one entry per opening,
      // tagged or not. An EMC with nothing open is passed over.
      tagged -= marks.back() ? 1 : 0;
      marks.pop_back();
    }
    // Operands belong to one operator only; left standing, an MCID would vouch for the next mark.
    operands = {};
  }
  return false;
}

// Words, or a drawing that doesn't say it is there for the looks only.
bool HasUntaggedContent(qvPDFPage& page) {
  const Bytes content = page.GetPreparedContent();
  // StructParents ties the page's content to the structure, so each shown text is checked. Without
  // it, a page passes only if it is blank or mentions an Artifact.
  if (page.GetInteger("StructParents") >= 0) return HasUntaggedWords(content);
  const std::string_view text(reinterpret_cast<const char*>(content.data()), content.size());
  return text.find_first_not_of(" \t\r\n") != text.npos && text.find("/Artifact") == text.npos;
}

bool HasUntaggedAnnotation(qvPDFPage& page) {
  // The second bit of F: 6 (hidden and printed) is passed over, 4 (printed) is looked at.
  constexpr int hidden = 2;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    if (annotation && annotation->Subtype != "Popup" && !(annotation->F & hidden) &&
        annotation->Get("StructParent").IsEmpty())
      return true;
  }
  return false;
}

bool IsFigure(const qvPDFStructTreeElement& element, const qvVariant& roles) {
  const qvDictionary* const known = roles.GetDictionary();
  // The role map translates a file's own names: with /Bild /Figure in it, an element of type Bild
  // is a figure.
  return element.S == "Figure" || (known && (*known)[element.S.View()].IsName("Figure"));
}

// Walks the tree with a list of its own instead of recursion, so deep trees don't use up the
// stack. The set of known nodes ends loops and keeps shared kids from being visited twice.
bool HasUndescribedFigure(qvPDFStructTreeRoot& root) {
  const qvVariant roles = root.GetSource() ? root.GetSource()->Resolve(root.RoleMap) : root.RoleMap;
  std::unordered_set<const qvPDFStructTreeNode*> known{&root};
  std::vector<qvPDFStructTreeNode*> open{&root};
  while (!open.empty()) {
    qvPDFStructTreeNode& node = *open.back();
    open.pop_back();
    for (std::size_t i = 0; i < node.GetKidCount(); ++i) {
      qvPDFStructTreeElement* const kid = node.GetKid(i);
      if (!kid || !known.insert(kid).second) continue;
      if (IsFigure(*kid, roles) && kid->Alt.IsEmpty() && kid->ActualText.IsEmpty()) return true;
      open.push_back(kid);
    }
  }
  return false;
}

}  // namespace

std::string qvFindUntagged(qvPDFDocument& document) {
  const qvPDFCatalog& catalog = document.GetCatalog();
  const qvPDFStructTreeRoot* const root = catalog.StructTreeRoot.Get();
  // Without a tree, or without Marked in MarkInfo, all pages would fail, so the answer is the one
  // word.
  if (!root || root->GetKidCount() == 0 || !SaysYes(catalog, catalog.MarkInfo, "Marked"))
    return "tags";
  std::string missing;
  for (qvPDFPage* const page : ListSavedPages(document)) {
    const bool lacks_words = HasUntaggedContent(*page);
    if (lacks_words || HasUntaggedAnnotation(*page)) {
      // A page that lacks both is listed once, for its content.
      Add(missing, (lacks_words ? "tags on page " : "tags for the annotations of page ") +
                       std::to_string(document.GetPageIndex(page) + 1));
    }
  }
  return missing;
}

std::string qvMakeAccessible(qvPDFDocument& document) {
  std::string missing = qvFindUntagged(document);
  qvPDFStructTreeRoot* const root = document.GetCatalog().StructTreeRoot.Get();
  if (root && HasUndescribedFigure(*root)) Add(missing, "words for each picture");
  if (qvGetInfoText(document, &qvPDFDocInfo::Title).IsEmpty()) Add(missing, "a title");
  if (document.GetCatalog().Lang.IsEmpty()) Add(missing, "a language");
  // Up to here the document was only looked at; when something is missing, the save settings stay
  // untouched.
  if (!missing.empty()) return missing;
  // The change goes to the catalog's alternate in the save settings rather than to the catalog
  // that GetCatalog returns.
  qvPDFCatalog& catalog = document.GetSaveSettings().alternates.Of(document.GetCatalog());
  qvVariant preferences = Resolve(catalog, catalog.ViewerPreferences);
  // Preferences that exist keep their other keys; only DisplayDocTitle is set.
  if (!preferences.GetDictionary()) preferences = qvVariant::Dictionary({});
  preferences.GetDictionary()->Set("DisplayDocTitle", qvVariant::Boolean(true));
  catalog.ViewerPreferences = std::move(preferences);
  qvShownCodes shown(document);
  for (const qvRef<qvPDFFont>& font : qvCollectFonts(document)) {
    // A font that fails doesn't end the loop, so the answer names each of them.
    if (!qvEmbedForSave(document, *font, shown.Of(*font)))
      Add(missing, "the program of the font " + font->GetBaseName());
  }
  return missing;
}
