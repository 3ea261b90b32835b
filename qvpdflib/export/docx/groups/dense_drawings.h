// Word processors take minutes for a plot, a map or a heat map of thousands of shapes.
#pragma once

class zwDocxPageLayout;

// Renders each drawing that has too many into a picture, once all is placed. Words stay text.
void zwDocxRenderDenseDrawings(zwDocxPageLayout& page);
