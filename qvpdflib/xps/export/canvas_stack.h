// Puts elements into the canvases that stand for their clip, their mask and the groups around them.
// Elements that follow each other under the same parts of a clip share those canvases, so each
// outline is written once, however much is drawn under it.
#pragma once

#include "dc/drawing/clip.h"
#include "xps/model/visuals.h"

namespace xps {

class CanvasStack {
 public:
  // Nothing shows outside of the area (units); an empty one has no bounds.
  CanvasStack(std::vector<ElementRef>& elements, const qvRectF& area);

  struct Surroundings {
    qvClipRef clip;
    qvMatrix to_units;  // of the clip
    BrushRef mask;
    friend bool operator==(const Surroundings&, const Surroundings&) = default;
  };
  bool IsIn(const Surroundings& surroundings) const { return entered_ == surroundings; }
  void Enter(const Surroundings& surroundings);
  // Around all that can show there, in units.
  const qvRectF& GetBounds() const { return bounds_; }
  void Append(ElementRef element);

  // The surroundings of its beginning hold for all of a group.
  void BeginGroup(float opacity);
  void EndGroup();

 private:
  // What a canvas is there for: one of these.
  struct Purpose {
    qvClipRef part = nullptr;  // an outline or a hole
    qvMatrix to_units = {};
    qvRectF rectangle = {};
    BrushRef mask = nullptr;
    float opacity = 1;
    friend bool operator==(const Purpose&, const Purpose&) = default;
  };
  struct Level {
    Purpose purpose;
    Canvas* canvas = nullptr;  // made for its first element; held by its parent
  };
  struct Group {
    std::size_t levels;  // that stay while it lasts
    qvRectF bounds;
  };

  std::vector<Purpose> FindPurposes(const Surroundings& surroundings);
  GeometryRef MakeClip(const Purpose& purpose) const;

  std::vector<ElementRef>& elements_;
  std::vector<Level> levels_;
  std::vector<Group> groups_;  // the first stands for the whole area
  std::optional<Surroundings> entered_;
  qvRectF bounds_;
};

}  // namespace xps
