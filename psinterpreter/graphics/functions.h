// Function dictionaries and tint procedures, as the functions that records carry.
#pragma once

#include <optional>
#include <string>

#include "psinterpreter/output/paints.h"

// As the text of a calculator function; nothing when it uses more than such a function may.
std::optional<std::string> psProcedureToText(psInterpreter& ps, const psObject& procedure);

// From values between 0 and 1 to a colour of that space. Null when the procedure has no text.
psFunctionRef psCalculatorFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                   const psColorSpace& space);
// The same from running the procedure at the points of a grid.
psFunctionRef psSampledFunction(psInterpreter& ps, const psObject& procedure, int inputs,
                                const psColorSpace& space);
// Runs the procedure on the values, and answers what it leaves, held to the colours of the space.
std::vector<float> psRunOnValues(psInterpreter& ps, const psObject& procedure,
                                 std::span<const float> inputs, const psColorSpace& space);
// The topmost operands, likewise; they stay where they are.
std::vector<float> psColorOnStack(psInterpreter& ps, const psColorSpace& space);
// Adds a byte for each component, which says where in its range it lies.
void psAppendColorBytes(Bytes& bytes, std::span<const float> values, const psColorSpace& space);

psFunctionRef psReadFunction(psInterpreter& ps, const psObject& dictionary);

// The bytes of a string, or up to `most` of a file; one that can be read again from its start.
Bytes psReadDataSource(const psObject& source, psCharge& charge, std::uint64_t most = UINT64_MAX);
