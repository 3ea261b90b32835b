// What a shape in DrawingML says beside its outline, in a part of the kind `ShapeStory`.
#pragma once

class zwDocxWriter;

// It takes its colours and its font from the theme of the document.
void zwDocxWriteWpsStyle(zwDocxWriter& out);
// Its text stands level in its middle, with the usual margins.
void zwDocxWriteWpsBodyProperties(zwDocxWriter& out);
