// What a host asks qvReportDoc::CreateObject for.
#pragma once

#include "core/text/string.h"
#include "report/model/object_type.h"

class qvObject;

struct qvObjectRequest {
  // Beside the numbers of pages, which count from 1.
  static constexpr int on_template = -2, on_current_page = -1, on_no_page = 0;

  ObjectTypeConstants type = qvObjectTypeUnknown;
  qvString name = {};  // empty: one is made
  int sub_type = 0;    // the kind of a button, a choice, a polygon or a frame; 0 = the usual one
  int page_number = on_current_page;
  qvObject* source = nullptr;  // to be copied, whatever the type says
};
