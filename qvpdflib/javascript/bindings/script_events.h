// The object "event", which tells a script why it runs and takes its answer.
#pragma once

#include "javascript/engine/values/object.h"

class qvObject;
struct qvFieldEvent;

// Of the document, a page, or what lies on a page.
JSObject* JSCreateObjectEvent(qvObject* target, const char* name, JSLocalRoots& roots);

JSObject* JSCreateFieldEvent(const qvFieldEvent& event, JSLocalRoots& roots);
// The event stays as it is when a conversion throws.
void JSReadFieldEvent(JSObject& shown, qvFieldEvent& event, JSLocalRoots& roots);
