// What only the picture of a widget says of how it looks: many programs draw their buttons, and
// leave the keys for colours, border and sign out. Before such a widget is drawn anew, these take
// what the picture shows.
#pragma once

#include <optional>

#include "report/fields/widgets/widget_look.h"

struct qvPicturedLook {
  qvWidgetLook::Color back;
  qvWidgetLook::Color border;
  float border_width = 0;  // points
  char16_t sign = 0;       // of a check box or radio button, as its caption names it
  qvWidgetLook::Color text;
};

// Nothing when a button or signature shows more than such a look can say.
std::optional<qvPicturedLook> qvReadPicturedLook(qvReportDoc& document,
                                                 const qvPDFAcroFormField& widget);
