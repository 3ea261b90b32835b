// The wavy outline of comments whose border is a cloud.
#pragma once

#include "platform/geometry.h"

// Bumps of that radius all along the figure, which lies in a space with y upwards.
qvPathBuilder qvMakeCloud(const qvPath& figure, float radius);
