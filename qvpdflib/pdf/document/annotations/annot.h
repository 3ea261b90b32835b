// An annotation of a page: what stands on top of its content and can be clicked, filled or
// commented. This class serves all subtypes that have none of their own, and is the base of the
// others: links (hyperlink.h), form fields, markup, signatures. Every key is kept, known or not.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"
#include "core/values/on_demand.h"
#include "pdf/document/annotations/annot_border.h"
#include "pdf/syntax/objects/resource.h"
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
  qvPDFLink<qvPDFAnnot> Popup;
  qvPDFLink<qvPDFAction> A;
  qvPDFLink<qvPDFAdditionalActions> AA;
  std::int32_t Q = 0;  // 0 left, 1 centred, 2 right
  std::string DA;      // operators that set font and colour of the text

  // A page can have 50,000 of them, and few are drawn by points.
  struct Figure {
    CVariantArray QuadPoints;
    CVariantArray L;
    CVariantArray Vertices;
  };
  qvOnDemand<Figure> figure;

  // ---- Place ----
  // In points, normalised; all 0 when Rect makes no sense.
  qvRectF GetRect() const;
  void SetRect(const qvRectF& points);
  // A rectangle in twips that is counted from the top of the page.
  void SetRectFromTwips(const qvRectF& rect, double page_height);

  // ---- Text: a form field has it from its parents ----
  virtual std::int32_t GetJustification() const { return Q; }
  virtual const std::string& GetDefaultAppearance() const { return DA; }
  // The font is the one that the text names; it joins the resources of new appearances.
  void SetDefaultAppearance(std::string_view text, qvRef<qvPDFResource> font);

  // ---- Appearances ----
  // As they stand in the file: each kind is a form, or several under the names of states.
  qvVariant AP;
  struct Appearance {
    std::string state;  // empty for a single one
    qvRef<qvPDFResource> form;
  };
  std::vector<Appearance> GetAppearances(PDFAppearance kind) const;
  // The names of the states, also of those whose form is missing.
  std::vector<std::string> GetAppearanceStates(PDFAppearance kind) const;
  // AP with objects in place of all references, so that it holds in any annotation.
  qvVariant LoadAppearances() const;
  // The one that is shown now; null without any.
  qvRef<qvPDFResource> FindAppearanceByState(PDFAppearance kind = PDFAppearance::Normal) const;
  // Makes a form that is drawn from (0, 0) to the size of Rect, in place of the one of that state
  // (with an empty state: in place of all).
  qvRef<qvPDFResource> SetAppearanceStream(const qvPDFClassTable& classes, PDFAppearance kind,
                                           std::string_view state, Bytes content,
                                           const qvResourceMap& resources);

 private:
  PDFAnnotKind kind_;
  qvRef<qvPDFResource> font_;  // named by DA
};

// The annotation behind an entry of a page's list, as the class that fits its Subtype; null when
// there is none. One that stands in the list itself becomes an object that the entry holds.
qvPDFAnnot* qvLoadAnnot(qvVariant& entry, qvPDFSource* source);
// A copy for another place: without the page, the popup and the structure of the original.
qvRef<qvPDFAnnot> qvCopyAnnot(qvPDFAnnot& annotation, const qvPDFClassTable& classes);
