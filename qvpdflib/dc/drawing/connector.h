// The line that joins the rectangles of two objects. Only tests use it.
#pragma once

#include <cstdint>

#include "platform/geometry.h"

// Numbers as files know them.
enum class ConnectorStyle : std::int32_t { Straight = 0, Arc = 1, Elbow = 2 };
enum class ElbowOrder : std::int32_t { Automatic = 0, AcrossFirst = 1, DownFirst = 2 };

// From the border of a to the border of b, in the direction of their centres. Empty when there is
// no way between them. Draw it with DrawPath, test hits with StrokeContains.
qvPathRef qvConnectorPath(const qvRectF& a, const qvRectF& b, ConnectorStyle style,
                          ElbowOrder order = ElbowOrder::Automatic);
