// From the operands of an image operator to its record: reads the samples from their sources,
// joins them, and takes them through the transfer procedures.
#pragma once

#include <vector>

#include "psinterpreter/output/records.h"

// How the mask of a picture comes with its samples.
enum class psMaskPlace {
  None,
  BeforeEachSample = 1,  // as many bits as a component
  BeforeEachRow = 2,
  InSourceOfItsOwn = 3,
};

struct psImageRequest {
  int width = 0;
  int height = 0;
  int bits = 1;
  qvMatrix matrix;  // from user space to the samples
  // One for all components, or one for each: strings, files or procedures.
  std::vector<psObject> sources;
  psColorSpaceRef space;       // null for a mask
  std::vector<double> decode;  // empty for the default
  bool interpolate = false;
  bool is_tile = false;  // of a mask that loops paint as a grid

  psMaskPlace mask_place = psMaskPlace::None;
  int mask_width = 0;
  int mask_height = 0;
  bool mask_paints_ones = false;
  psObject mask_source;
  // Samples that aren't painted: one number for each component, or a least and a greatest one.
  std::vector<double> mask_color;
};

void psRunImage(psInterpreter& ps, psImageRequest request);

// For a mask that two loops paint as a grid of tiles: marks it as one, or where the settings ask
// for another look, makes it a mask for the whole grid and ends the loops. False when nothing is
// left to paint.
bool psReplaceMaskTiles(psInterpreter& ps, psImageRequest& request);
