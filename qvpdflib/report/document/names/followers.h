// What goes along when a host gives an object another name or place: links and formulas go on
// meaning it, and the link that a file has laid over it stays there.
#pragma once

#include "core/text/string.h"
#include "platform/geometry.h"

class qvObject;
class qvPDFObject;
struct Attribute;

class qvFollowers {
 public:
  // Before the attribute of the object changes.
  qvFollowers(qvObject& object, const Attribute& row);
  // Afterwards; in the same step of undo.
  void Follow() const;

 private:
  void FollowName() const;

  qvObject& object_;
  qvString name_;                 // the former one
  qvPDFObject* moved_ = nullptr;  // the same object, when it may be elsewhere now
  qvRectF place_;
};
