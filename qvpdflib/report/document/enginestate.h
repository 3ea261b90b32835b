// Settings that count for all documents of a process. They stand here and nowhere else, so that
// tests can put them back:
//   qvEngineState() = {};
#pragma once

#include <cstdint>
#include <map>

#include "report/model/attributevalue.h"

struct EngineState {
  bool use_system_fonts = false;
  bool keep_original_colors = true;  // write unchanged objects with the colours of their file
  bool allow_javascript = true;

  // ---- Text ----
  float line_spacing = 5;             // percent of a line's height, added to it
  float fit_step = 80;                // percent by which a text gets smaller at a time
  float minimum_fit_size = 6;         // points
  std::uint32_t selection_color = 0;  // COLORREF

  // Attributes of documents that count for all of them, by id.
  std::map<std::uint16_t, AttributeValue> document_settings;
};

EngineState& qvEngineState();
