// Makes page objects of what a content stream shows, one for each element. Neighbours share their
// clips, colours and transparency.
#pragma once

#include <vector>

#include "report/content/reading/content_context.h"
#include "report/content/reading/content_target.h"
#include "report/objects/containers/group.h"

class qvContentObjects : public IqvContentTarget {
 public:
  qvContentObjects(qvReportDoc* document, std::int32_t page, qvContentContextRef context)
      : document_(document), page_(page), context_(std::move(context)) {}

  void DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule, bool fills,
                bool strokes) override;
  void DrawText(const qvContentState& state, const qvContentText& text) override;
  void DrawImage(const qvContentState& state, qvPDFImage& image,
                 const qvResourceMap& resources) override;
  bool PlaceForm(const qvContentState& state, qvPDFImage& form,
                 const qvResourceMap& resources) override;
  void BeginGroup(const qvContentState& state, const qvDC::Group& group) override;
  void EndGroup() override;

  // What was made since the last call, as a group where it is more than one object; null when
  // there is nothing.
  qvRef<qvPDFObject> TakeObject();

 private:
  void Add(const qvContentState& state, qvRef<qvPDFObject> object);
  qvString GetLayerOf(const qvPDFImage& object) const;

  qvReportDoc* document_;
  std::int32_t page_;
  qvContentContextRef context_;
  qvGroup::Members objects_;  // of the innermost group
  struct Open {
    qvRef<qvGroup> group;
    qvGroup::Members before;  // what lies below it
  };
  std::vector<Open> open_;
  std::shared_ptr<const qvTransparency> transparency_;  // of the last object that had any
};
