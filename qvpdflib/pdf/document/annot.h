// An annotation of a page: what stands on top of its content and can be clicked, filled or
// commented. This class serves all subtypes that have none of their own, and is the base of the
// others: links (hyperlink.h), form fields, markup, signatures. Every key is kept, known or not.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/coder.h"
#include "pdf/document/annotborder.h"
#include "pdf/syntax/resource.h"
#include "platform/geometry.h"

class qvPDFAction;
class qvPDFAdditionalActions;
class qvPDFClassTable;

// These numbers also stand in the engine's interfaces.
enum class PDFAnnotKind {
  Link = 0,  // one that leads nowhere we know
  URLLink = 1,
  DestinationLink = 2,
  FormField = 4,
  Signature = 8,
  Plain = 16
};

// When an appearance is shown: always, under the mouse, with the button down.
enum class PDFAppearance { Normal = 'N', Rollover = 'R', Down = 'D' };

class qvPDFAnnot : public qvPDFCoreObject {
 public:
  explicit qvPDFAnnot(std::string_view subtype = {}, PDFAnnotKind kind = PDFAnnotKind::Plain);
  std::span<const DictionaryEntries> GetKeyTable() const override;

  PDFAnnotKind GetKind() const { return kind_; }

  CVariantArray Rect;    // two corners in points
  std::int64_t M = 0;    // last change
  std::int32_t F = 0;    // 2 hidden, 4 printed, 32 not on screen, 64 read only, 128 locked
  CVariantArray Border;  // the older way to say what BS says
  qvPDFLink<qvPDFAnnotBorder> BS;
  qvName AS;  // which of several appearances is shown now
  CVariantArray C;
  qvString T;
  qvString Contents;
  qvString NM;
  qvName Name;  // of the icon
  bool Open = false;
  CVariantArray QuadPoints;
  CVariantArray L;
  CVariantArray Vertices;
  qvPDFLink<qvPDFAnnot> Popup;
  qvPDFLink<qvPDFAction> A;
  qvPDFLink<qvPDFAdditionalActions> AA;
  std::int32_t Q = 0;  // 0 left, 1 centred, 2 right
  std::string DA;      // operators that set font and colour of the text

  // ---- Place ----
  // In points, normalised; all 0 when Rect makes no sense.
  qvRectF GetRect() const;
  // A rectangle in twips that is counted from the top of the page.
  void SetRectFromTwips(const qvRectF& rect, double page_height);

  // ---- Text: a form field has it from its parents ----
  virtual std::int32_t GetJustification() const { return Q; }
  virtual const std::string& GetDefaultAppearance() const { return DA; }
  // The font is the one that the text names; it joins the resources of the appearances.
  void SetDefaultAppearance(std::string_view text, qvRef<qvPDFResource> font);

  // ---- Appearances: form XObjects, each under the name of a state, or the only one without ----
  struct Appearance {
    std::string state;
    qvRef<qvPDFResource> form;
  };
  // Read when first asked for.
  const std::vector<Appearance>& GetAppearances(PDFAppearance kind);
  // The one that is shown now; null without any.
  qvPDFResource* FindAppearanceByState(PDFAppearance kind = PDFAppearance::Normal);
  // Adds an appearance, or replaces the one of that state. The content is drawn from (0, 0) to
  // the size of Rect.
  qvRef<qvPDFResource> SetAppearanceStream(PDFAppearance kind, std::string_view state,
                                           Bytes content, const qvResourceMap& resources,
                                           const qvPDFClassTable& classes);
  void ClearAppearances();

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  std::vector<Appearance>& ListOf(PDFAppearance kind);
  void LoadAppearances();

  PDFAnnotKind kind_;
  qvRef<qvPDFResource> font_;  // named by DA
  qvVariant ap_;               // the key AP as it was read, until an appearance is changed
  bool loaded_ = false;
  std::array<std::vector<Appearance>, 3> appearances_;
};
