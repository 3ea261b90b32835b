// A clip: what is drawn shows only inside of all its parts. Each part is added to a clip that
// stays as it is, so saved states and objects share what they have in common, and a device makes
// the mask of each part once.
#pragma once

#include <memory>

#include "platform/geometry.h"

class qvClip;
using qvClipRef = std::shared_ptr<const qvClip>;  // null = no clip

class qvClip {
 public:
  enum class Kind : std::uint8_t {
    Path,
    Rectangle,  // the path is one, with upright sides
    Hole,       // a rectangle that is taken away
  };

  // The clip narrowed by one more part (twips).
  static qvClipRef Path(qvClipRef clip, qvPathRef path, FillRule rule);
  static qvClipRef Rectangle(qvClipRef clip, const qvRectF& rectangle);
  static qvClipRef Hole(qvClipRef clip, const qvRectF& rectangle);
  // Both at once.
  static qvClipRef Joined(qvClipRef clip, const qvClipRef& more);
  // Elsewhere on the page. Objects that share a clip and are moved alike share the new one.
  static qvClipRef Moved(const qvClipRef& clip, const qvMatrix& matrix);
  // The clip narrowed by another one's last part, as that lies elsewhere on the page.
  static qvClipRef WithPart(qvClipRef clip, const qvClip& part, const qvMatrix& matrix);
  ~qvClip();

  Kind GetKind() const { return kind_; }
  const qvRectF& GetRectangle() const { return rectangle_; }  // bounds of paths
  const qvPathRef& GetPath() const { return path_; }          // null for rectangles and holes
  FillRule GetRule() const { return rule_; }
  // What was narrowed by this part.
  const qvClipRef& GetParent() const { return parent_; }
  // Whether this part takes nothing of an area.
  bool Contains(const qvRectF& area) const;

 private:
  qvClip(qvClipRef parent, Kind kind, const qvRectF& rectangle, qvPathRef path, FillRule rule)
      : parent_(std::move(parent)),
        path_(std::move(path)),
        rectangle_(rectangle),
        kind_(kind),
        rule_(rule) {}

  struct LastMove {
    qvMatrix matrix;
    std::weak_ptr<const qvClip> result;
  };

  mutable std::unique_ptr<LastMove> last_move_;
  qvClipRef parent_;
  qvPathRef path_;
  qvRectF rectangle_;
  Kind kind_;
  FillRule rule_;
};
