/*
 * Builds the one settings object of the process on first use.
 */
#include "report/document/engine_state.h"

EngineState& qvEngineState() {
  static EngineState state;
  return state;
}
