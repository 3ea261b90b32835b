// The dots that lead to the numbers of a contents page, or are there to be written on: the library
// takes them for letters, and loses the words beside them.
#pragma once

#include <memory>

class qvCanvas;

// The picture itself where there are none. Sideways lines go as well.
std::shared_ptr<const qvCanvas> qvRemoveDottedLines(const std::shared_ptr<const qvCanvas>& picture);
