// Lengths. Objects and devices count in twips, PDF files in points.
#pragma once

inline constexpr double qvTwipsPerPoint = 20, qvTwipsPerInch = 1440;

// In the type of what they are given; whole numbers are cut.
template <class Number>
constexpr Number qvTwipsToPoints(Number twips) {
  return twips / Number{20};
}
template <class Number>
constexpr Number qvPointsToTwips(Number points) {
  return points * Number{20};
}
