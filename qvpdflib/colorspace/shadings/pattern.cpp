/*
 * Describes a pattern's entries and, when it is a shading, paints it in the space of the page.
 * Painting and looking up a colour take the same path: the pattern's matrix is inverted, the
 * shading is prepared, and the place is carried from the page into the pattern's space. Whoever
 * moves a content within a page gives its patterns new matrices with the function at the end.
 */
#include "colorspace/shadings/pattern.h"

#include "colorspace/images/image.h"
#include "colorspace/same_content.h"

std::span<const DictionaryEntries> qvPDFPattern::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFPattern;
  // Static, because the returned span points into it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Self::Type>(1, "Type", {.help = u"Kind of object"}),
      Key<Integer, &Self::PatternType>(
          2, "PatternType", {.standard = 1, .always = true, .help = u"Cells or a shading"}),
      Key<Integer, &Self::PaintType>(3, "PaintType", {.help = u"Has the cell its own colours?"}),
      Key<Integer, &Self::TilingType>(4, "TilingType", {.help = u"How exact the distances are"}),
      Key<Reals, &Self::BBox>(5, "BBox", {.help = u"What a cell shows"}),
      Key<Real, &Self::XStep>(6, "XStep", {.help = u"Distance of the cells"}),
      Key<Real, &Self::YStep>(7, "YStep", {.help = u"Distance of the rows"}),
      SpecialKey(8, "Resources", {.help = u"What the cell's content calls by name"}),
      Key<Reals, &Self::Matrix>(9, "Matrix", {.help = u"Where the pattern lies"}),
      Key<Object, &Self::Shading>(10, "Shading",
                                  {.object_type = "Shading", .since = 13, .help = u"The shading"}),
      Key<Object, &Self::ExtGState>(
          11, "ExtGState",
          {.object_type = "ExtGState", .since = 13, .help = u"How the shading is painted"}),
  };
  return keys;
}

bool qvPDFPattern::IsSameResource(const qvPDFResource& other) const {
  const auto* pattern = dynamic_cast<const qvPDFPattern*>(&other);
  // The cheap comparisons come first; the whole content is compared just when they agree.
  return pattern && pattern->PatternType == PatternType && pattern->XStep == XStep &&
         pattern->YStep == YStep && pattern->GetMatrix() == GetMatrix() &&
         qvIsSameContent(*this, other);
}

qvMatrix qvPDFPattern::GetMatrix() const {
  return qvMakeMatrix(Matrix);
}

qvRectF qvPDFPattern::GetBBox() const {
  return qvMakeRect(BBox);
}

// Stops at the kind, so a pattern of cells does not touch its shading.
bool qvPDFPattern::PrepareShading() const {
  return IsShading() && Shading && Shading->Prepare();
}

std::uint32_t qvPDFPattern::GetShadingColorAt(qvPointF point) const {
  const auto to_pattern = GetMatrix().Inverse();
  return to_pattern && PrepareShading() ? Shading->GetColorAt(to_pattern->Apply(point))
                                        : qvPDFShading::no_color;
}

bool qvPDFPattern::Paint(const qvMatrix& pixel_to_page, int width, int height,
                         std::span<std::uint32_t> pixels) const {
  const auto to_pattern = GetMatrix().Inverse();
  if (!to_pattern || !PrepareShading()) return false;
  // Pixels go to the page first and from there to the pattern; the other order would be a
  // different matrix. The last argument asks for the background.
  Shading->Paint(pixel_to_page.Then(*to_pattern), width, height, pixels, true);
  return true;
}

// Patterns count from the page, whatever matrix its content sets.
void qvTransformPatterns(qvResourceMap& resources, const qvMatrix& matrix) {
  for (const auto& [key, link] : qvResourceMap::Links(resources.GetLinks())) {
    auto* const pattern =
        key.type == ResourceType::Pattern ? dynamic_cast<qvPDFPattern*>(link.Get()) : nullptr;
    // The matrix is changed in a copy, so others that link to the same pattern keep theirs. The
    // copy takes over the name, by which the content finds it.
    const auto moved = qvMakeRef<qvPDFPattern>();
    if (!pattern || !moved->CopyFrom(*pattern)) continue;
    const qvMatrix m = pattern->GetMatrix().Then(matrix);
    moved->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
    resources.SetAt(key.name, moved);
  }
}
