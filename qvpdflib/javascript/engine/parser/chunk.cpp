/*
 * Copies text into the tree's memory and compiles a chunk on demand, keeping one code for each
 * use.
 */
#include "javascript/engine/parser/chunk.h"

#include <algorithm>

#include "javascript/engine/compiler/compiler.h"

std::string_view JSCodeChunk::Keep(std::string_view text) {
  if (text.empty()) return {};
  char* copy = static_cast<char*>(Allocate(text.size(), 1));
  std::copy(text.begin(), text.end(), copy);
  return {copy, text.size()};
}

JSCode* JSCodeChunk::Code(JSCodeUse use, JSLocalRoots& roots, JSSyntaxError& error) {
  JSHeap& heap = roots.Heap();
  // Codes belong to one heap, so another heap starts with empty slots.
  if (!compiled_ || compiled_->heap != &heap) {
    compiled_ = std::make_shared<JSCompiledCode>();
    compiled_->heap = &heap;
    heap.KeepCode(compiled_);
  }
  JSCode*& code = compiled_->codes[static_cast<std::size_t>(use)];
  if (code != nullptr) return code;
  // The tree is gone when the text was used otherwise before.
  if (Program() == nullptr && !Parse(heap, error)) return nullptr;
  // When this gives null the slot stays empty, and the next call parses the source again.
  code = JSCompile(*this, use, roots, error);
  tree_.reset();
  return code;
}
