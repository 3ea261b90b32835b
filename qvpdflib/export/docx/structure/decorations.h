// Rules and low rectangles that lie on text are what the writer meant as underline, strike-through
// or highlighting. They become that, and leave the page.
#pragma once

class zwDocxPageLayout;

// After the rules were merged, before shapes are grouped. Runs are cut where a shape ends.
void zwDocxGenerateTextDecorations(zwDocxPageLayout& page);
