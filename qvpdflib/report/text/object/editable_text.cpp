#include "report/text/object/editable_text.h"

void qvEditableText::KeepPlaces(FString& changed, const qvTextOrigins* origins) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout, origins);
}
