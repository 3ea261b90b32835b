// What goes along when a host gives an object another name: links and formulas go on meaning it.
#pragma once

#include "core/text/string.h"

class qvObject;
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
  qvString name_;  // the former one
};
