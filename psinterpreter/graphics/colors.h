// Colour spaces and colours, from the objects that a program names them with.
#pragma once

#include <array>
#include <span>

#include "psinterpreter/output/paints.h"

// A tint procedure that is no calculator function can be run for each single colour. Where the
// samples of a picture or a shading go through it, a table has to be made of it.
enum class psTints { OnlyCalculators, Sampled };

// Of a name, a string or an array. An unknown family is the error `undefined`.
psColorSpaceRef psNewColorSpace(psInterpreter& ps, const psObject& object, psTints tints);
// The present one, fit for samples.
psColorSpaceRef psCurrentSpaceForSamples(psInterpreter& ps);
std::string_view psColorFamilyName(psColorFamily family);
bool psIsDeviceSpace(const psColorSpace& space);

// `object` is what the space was made from. Runs the tint procedure, if there is one.
psColorRef psNewColor(psInterpreter& ps, const psColorSpaceRef& space, const psObject& object,
                      std::vector<float> values);
// What a space starts with.
std::vector<float> psInitialColorValues(const psColorSpace& space);
// The colour as a record may carry it: in the alternate space where its own has no function.
psColorRef psColorForRecords(psColorRef color);

inline float psClampedComponent(float value) {
  return value < 0.00001f ? 0 : value > 0.99999f ? 1 : value;
}

// One, three or four device components, as near as they come without any profile.
std::vector<float> psDeviceValues(const psColor& color);
float psToGray(std::span<const float> device);
std::array<float, 3> psToRGB(std::span<const float> device);
std::array<float, 4> psToCMYK(std::span<const float> device);
// The hue too runs from 0 to 1.
std::array<float, 3> psHSBToRGB(std::array<float, 3> hsb);
std::array<float, 3> psRGBToHSB(std::array<float, 3> rgb);
