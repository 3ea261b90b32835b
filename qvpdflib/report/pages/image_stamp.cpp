/*
 * Finds out whether an annotation shows nothing but one image that fills its place, and makes a
 * picture object of it if so. Checks that need no interpreting come first: a single normal form,
 * no rollover or down forms, and resources that name XObjects but no fonts. Then the form is
 * interpreted into SingleImage, which counts elements and keeps a fitting image with its matrix
 * and resources for the new picture.
 */
#include "report/pages/image_stamp.h"

#include <algorithm>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/annotations/appearance_forms.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/reading/page_content.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/pictures/picture.h"

namespace {

constexpr float rounding = 2;  // twips

// Inner may stick out by the rounding: for outer 0 to 100, an inner from -1 to 101 passes, while
// one from -3 is cut by the intersection and fails.
bool Covers(const qvRectF& outer, const qvRectF& inner) {
  return outer.Inflated(rounding, rounding).Intersected(inner) == inner;
}

class SingleImage : public IqvContentTarget {
 public:
  explicit SingleImage(const qvRectF& place) : place_(place) {}

  // An image that doesn't fit is counted but not kept, and anything drawn beside a fitting one
  // raises the count to 2; both mean not found.
  bool IsFound() const { return elements_ == 1 && image; }

  void DrawPath(const qvContentState&, const qvPathRef&, FillRule, bool, bool) override {
    ++elements_;
  }
  void DrawText(const qvContentState&, const qvContentText&) override { ++elements_; }
  void BeginGroup(const qvContentState& state, const qvDC::Group& group) override {
    // A plain group costs nothing, as its content counts for itself. One that blends or cuts
    // counts as an element, so an image within it can't be the only one.
    if (!group.transparency.IsOpaque() || Cuts(state.clip)) ++elements_;
  }
  void DrawImage(const qvContentState& state, qvPDFImage& drawn,
                 const qvResourceMap& names) override {
    ++elements_;
    const qvRectF box = state.ctm.BoundsOf({0, 0, 1, 1});
    const bool fills = Covers(box, place_) && Covers(place_, box);
    if (!fills || drawn.IsStencil() || !state.transparency.IsOpaque() || Cuts(state.clip)) return;
    image = qvRef<qvPDFImage>(&drawn);
    resources = &names;
    to_page = state.ctm;
  }

  qvRef<qvPDFImage> image;
  const qvResourceMap* resources = nullptr;
  qvMatrix to_page;

 private:
  bool Cuts(const qvClipRef& clip) const {
    for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
      // A path that is no rectangle gives no box and so counts as cutting.
      const std::optional<qvRectF> box = part->GetKind() == qvClip::Kind::Path
                                             ? part->GetPath()->AsRectangle()
                                             : part->GetRectangle();
      if (!box || !Covers(box->Normalized(), place_)) return true;
    }
    return false;
  }

  qvRectF place_;
  int elements_ = 0;
};

// Without reading anything: drawings and texts need not be run to find that out.
bool NamesOnlyXObjects(const qvPDFImage& form) {
  const auto& all = form.GetResources().GetLinks();
  const auto has = [&](ResourceType type) {
    return std::ranges::any_of(all, [&](const auto& entry) { return entry.first.type == type; });
  };
  return has(ResourceType::XObject) && !has(ResourceType::Font);
}

// Null when there are several.
qvRef<qvPDFResource> FindOnlyForm(const qvPDFAnnot& annotation) {
  const qvAppearanceForms forms(annotation, PDFAppearance::Normal);
  qvRef<qvPDFResource> only;
  const bool has_others = forms.Any([&](std::string_view, const qvVariant& value) {
    qvRef<qvPDFResource> form = forms.Load(value);
    // The search ends at the second form that loads; values that load nothing don't count.
    if (only && form) return true;
    if (form) only = std::move(form);
    return false;
  });
  return has_others ? nullptr : only;
}

}  // namespace

qvRef<qvPicture> qvMakeImageStamp(qvPDFAnnot& annotation, qvPDFPage& page, qvReportDoc& document) {
  const auto has_forms = [&](PDFAppearance kind) {
    return qvAppearanceForms(annotation, kind).Find([](std::string_view) { return true; });
  };
  const qvRef<qvPDFResource> only = FindOnlyForm(annotation);
  auto* const form = dynamic_cast<qvPDFImage*>(only.get());
  if (!form || !NamesOnlyXObjects(*form) || has_forms(PDFAppearance::Rollover) ||
      has_forms(PDFAppearance::Down)) {
    return nullptr;
  }
  const qvAnnotationKeys keys(annotation);
  const qvMatrix to_page = qvAnnotationMatrix(keys, qvPageToTwips(page));
  qvContentState state;
  state.ctm = qvFitAppearance(*form, keys.GetRect()).Then(to_page);
  const auto context = std::make_shared<qvContentContext>(page);
  // The place is in page units like the matrix in the state, so both boxes can be compared
  // directly.
  SingleImage found(to_page.BoundsOf(keys.GetRect()));
  qvContentInterpreter(context, found, page.GetResourceMap(), state).DrawForm(*form);
  if (!found.IsFound()) return nullptr;
  return qvMakeRef<qvPicture>(&document, context, *found.image, *found.resources, found.to_page);
}
