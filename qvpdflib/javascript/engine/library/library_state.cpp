/*
 * Fills the heap's own library slot once; later calls return it.
 */
#include "javascript/engine/library/library_state.h"

const std::shared_ptr<JSLibraryState>& JSLibrary(JSHeap& heap) {
  std::shared_ptr<JSLibraryState>& state = heap.Library();
  if (!state) state = std::make_shared<JSLibraryState>();
  return state;
}
