/*
 * Creates the settings that the process shares at the first call.
 */
#include "report/document/enginestate.h"

EngineState& qvEngineState() {
  static EngineState state;
  return state;
}
