// Function dictionaries and tint procedures, as the functions that records carry.
#pragma once

#include <optional>
#include <string>

#include "psinterpreter/output/paints.h"

// As the text of a calculator function; nothing when it uses more than such a function may.
std::optional<std::string> psProcedureToText(psInterpreter& ps, const psObject& procedure);

// All values lie between 0 and 1. Null when the procedure has no text.
psFunctionRef psCalculatorFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                   int outputs);
// The same from running the procedure at the points of a grid.
psFunctionRef psSampledFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                int outputs);
// Runs the procedure on the values, and answers what it leaves, held between 0 and 1.
std::vector<float> psRunOnValues(psInterpreter& ps, const psObject& procedure,
                                 std::span<const float> inputs, int outputs);

psFunctionRef psReadFunction(psInterpreter& ps, const psObject& dictionary);

// The bytes of a string, or up to `most` of a file; one that can be read again from its start.
Bytes psReadDataSource(const psObject& source, psCharge& charge, std::uint64_t most = UINT64_MAX);
