/*
 * Goes through a resource map and then through the resources of forms, patterns and fonts found on
 * the way, level by level. Changes are made to alternates, not to the resources themselves. Images
 * lose their masks at every level, graphics states only below the first.
 */
#include "view/printing/opaque_resources.h"

#include <unordered_set>

#include "colorspace/ext_gstate.h"
#include "pdf/document/pages/own_content.h"

namespace {

void MakeOpaque(qvPDFExtGState& state) {
  state.SetOpacity(1, 1);
  state.SetBlendMode(BlendMode::Normal);
  state.SMask.SetValue(qvVariant::Name("None"));
  state.SetKeyModified("SMask");
}

void MakeOpaque(qvPDFImage& image) {
  image.SMask.Clear();
  image.Mask = {};
  image.Remove("SMaskInData");
}

bool HasMask(const qvPDFImage& image) {
  return image.SMask.Get() || !image.Mask.IsEmpty() || !image.Get("SMaskInData").IsEmpty();
}

}  // namespace

void qvMakeOpaque(const qvResourceMap& resources, qvPDFAlternates& alternates) {
  std::unordered_set<const qvPDFResource*> known;
  std::vector<qvRef<qvPDFResource>> owners;
  const auto look_at = [&](const qvResourceMap& map, bool is_own) {
    for (const auto& [key, link] : map.GetLinks()) {
      using enum ResourceType;
      if (key.type != Font && key.type != XObject && key.type != Pattern && key.type != ExtGState)
        continue;
      qvPDFResource* const resource = link.Get();
      // Ends cycles and repeated visits. A state of the map itself is noted here too, so it stays
      // as it is even if a form also uses it.
      if (!resource || !known.insert(resource).second) continue;
      auto* const state = dynamic_cast<qvPDFExtGState*>(resource);
      auto* const image = dynamic_cast<qvPDFImage*>(resource);
      if (state && !is_own) {
        MakeOpaque(alternates.Of(*state));
      } else if (image && !image->IsForm()) {
        // Images without a mask need no alternate.
        if (HasMask(*image)) MakeOpaque(alternates.Of(*image));
      } else if (!state && qvFindContentOwner(resource)) {
        owners.emplace_back(resource);
      }
    }
  };
  look_at(resources, true);
  // By index, because look_at appends to the vector while it is walked.
  for (std::size_t i = 0; i < owners.size(); ++i)
    look_at(owners[i]->GetResources(), false);
}
