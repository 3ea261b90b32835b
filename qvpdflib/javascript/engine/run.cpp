/*
 * Runs script text for the host and turns each failure it catches into a JSScriptFailure.
 * JSRunScript wraps Run in JSRunGuarded, so a failure comes back in one of two ways: text that
 * can't be parsed or compiled is returned by Run, and what is thrown on the way is caught by the
 * guard. A chunk that parsed and compiled goes to the heap's storage, where the same text can find
 * it next time.
 */
#include "javascript/engine/run.h"

#include <new>

#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/parser/chunk.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/utf8.h"

namespace {

JSScriptFailure At(const JSSyntaxError& error) {
  return {error.text + " (ln " + std::to_string(error.line) + ", col " +
              std::to_string(error.column) + ")",
          {}};
}

std::string TextOf(JSValue thrown, JSLocalRoots& roots) {
  // The collection that follows may reclaim what nothing holds, so the thrown value is protected
  // first.
  roots.Protect(thrown);
  roots.Heap().Collect();
  try {
    return std::string(thrown.ToString(roots)->Text());
  } catch (...) {
    return "(no specific error message available, because error.toString() failed)";
  }
}

std::optional<JSScriptFailure> Run(JSHeap& heap, std::string source, std::string name,
                                   JSLocalRoots& roots) {
  JSParsedCodeStorage& storage = heap.ParsedCode();
  // Only the text is looked up, so the name goes unused when a chunk is found.
  JSCodeChunk* chunk = storage.FindParsedCode(source);
  std::unique_ptr<JSCodeChunk> parsed;
  JSSyntaxError error;
  if (chunk == nullptr) {
    parsed = std::make_unique<JSCodeChunk>(std::move(source), std::move(name));
    chunk = parsed.get();
    if (!chunk->Parse(heap, error)) return At(error);
  }
  JSCode* code = chunk->Code(JSCodeUse::Script, roots, error);
  if (code == nullptr)
    return JSScriptFailure{error.text, {error.line, error.column, chunk->Name()}};
  if (parsed) storage.StoreParsedCode(std::move(parsed));
  heap.Interpreter().Run(code, nullptr, heap.GetGlobalScopeObject(), roots);
  return std::nullopt;
}

}  // namespace

std::string JSScriptFailure::Describe() const {
  if (position.line < 0) return text;
  return text + " (at line " + std::to_string(position.line) + ", column " +
         std::to_string(position.column) + ")";
}

std::optional<JSScriptFailure> JSRunScript(JSHeap& heap, std::string source, std::string name) {
  std::optional<JSScriptFailure> refused;
  const std::optional<JSScriptFailure> thrown = JSRunGuarded(heap, [&](JSLocalRoots& roots) {
    // Stays empty when Run throws, so at most one of the two results is set.
    refused = Run(heap, std::move(source), std::move(name), roots);
  });
  return thrown ? thrown : refused;
}

std::optional<JSScriptFailure> JSRunGuarded(JSHeap& heap,
                                            const std::function<void(JSLocalRoots&)>& work) {
  JSLocalRoots roots(heap);
  try {
    work(roots);
    return std::nullopt;
  } catch (const JSThrow& thrown) {
    const auto* error = JSCast<JSError>(thrown.value);
    // An error with a position of its own leaves the failure's unset, and Describe then adds none.
    // ThrownAt is read before TextOf, whose ToString can throw anew.
    const bool tells = error && error->Position().line >= 0;
    const JSPosition position = tells ? JSPosition() : heap.Interpreter().ThrownAt();
    return JSScriptFailure{TextOf(thrown.value, roots), position};
  } catch (const JSInterrupted&) {
    return JSScriptFailure{"the script ran for too long", {}};
  } catch (const JSEngineException& failure) {
    return JSScriptFailure{failure.what(), {}};
  } catch (const std::bad_alloc&) {
    return JSScriptFailure{"out of memory", {}};
  }
}
