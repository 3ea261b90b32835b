// Annotations lie above all content. One on which a widget lay would hide it as soon as the widget
// is flattened, and so becomes content before it.
#pragma once

class qvFieldWidget;

void qvFlattenWhatLiesBelow(qvFieldWidget& widget);
