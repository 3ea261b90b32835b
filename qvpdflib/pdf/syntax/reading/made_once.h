// Is something there that an object makes once of what its file says, and keeps? If the file failed
// to give a part of that, only until it can be read again: then it has to be made anew. Never
// before, as those who use it may still hold it.
#pragma once

#include "pdf/syntax/reading/source.h"

class qvMadeOnce {
 public:
  bool IsThere(const qvPDFCoreObject& owner) const {
    if (!is_there_ || !lacks_parts_) return is_there_;
    return !owner.GetSource() || owner.GetSource()->GetMainStream().Failed();
  }
  void SetThere(bool lacks_parts = false) {
    is_there_ = true;
    lacks_parts_ = lacks_parts;
  }
  void Reset() { is_there_ = false; }

 private:
  bool is_there_ = false;
  bool lacks_parts_ = false;
};
