// The members of a qvPDFObject that few objects use, in a block that is made for the first of them.
// Only for the files that hold the bodies of that class.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "report/objects/clip_codes.h"
#include "report/objects/pdf_object.h"

struct qvPDFObject::Details {
  qvTextStyle text;
  qvObjectBorder border;
  qvString hyperlink;
  qvString markup;
  float alpha = 1;
  std::vector<qvPoint> quad_points;
  std::shared_ptr<qvAnnotationSource> annotation;
  std::unique_ptr<qvClipCodes> clip_codes;                   // as they were set
  using Actions = std::map<std::size_t, qvSharedReference>;  // mostly one
  std::unique_ptr<Actions> actions;  // read from the annotation when somebody asks
};
