// Lengths. Objects and devices count in twips, PDF files in points.
#pragma once

inline constexpr double qvTwipsPerPoint = 20, qvTwipsPerInch = 1440;
