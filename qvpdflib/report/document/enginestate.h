// Settings that count for all documents of a process. They stand here and nowhere else, so that
// tests can put them back:
//   qvEngineState() = {};
#pragma once

struct EngineState {
  bool use_system_fonts = false;
  bool keep_original_colors = true;  // write unchanged objects with the colours of their file
  bool allow_javascript = true;
  bool hide_advanced_attributes = false;  // from property lists
};

EngineState& qvEngineState();
