// One script as it was parsed: its text, its name and its syntax tree.
#pragma once

#include <memory>
#include <memory_resource>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "javascript/engine/parser/ast.h"

// Why a script can't be run, and where that shows.
struct JSSyntaxError {
  std::string text;
  int line = 0;
  int column = 0;
};

class JSCode;
class JSHeap;
class JSLocalRoots;

enum class JSCodeUse : std::uint8_t {
  Script,          // its value doesn't matter
  Eval,            // the code's value is that of its last statement that has one
  EvalInFunction,  // the same, with the variables of a function in sight
};

// The code that was made of a chunk; its heap keeps it as long as the chunk lives.
struct JSCompiledCode {
  const JSHeap* heap;
  JSCode* codes[3] = {};  // for each use
};

class JSCodeChunk {
 public:
  // The name is what error messages call the script.
  JSCodeChunk(std::string source, std::string name)
      : source_(std::move(source)), name_(std::make_shared<const std::string>(std::move(name))) {}
  JSCodeChunk(const JSCodeChunk&) = delete;
  JSCodeChunk& operator=(const JSCodeChunk&) = delete;

  // Parses the source. False when it isn't a script; the error says why.
  bool Parse(JSSyntaxError& error);

  const std::string& Source() const { return source_; }
  const std::shared_ptr<const std::string>& Name() const { return name_; }
  // The statements; null until a parse succeeds.
  ASTNodeList* Program() const { return program_; }

  // The parsed script compiled for a heap, the first time; later the same code. Null, with an
  // error, when it has a break, continue or return out of place.
  JSCode* Code(JSCodeUse use, JSLocalRoots& roots, JSSyntaxError& error);

  // ---- For the parser and the passes after it ----
  // Makes a part of the tree. It is never destroyed, only forgotten with the chunk.
  template <class T, class... Arguments>
  T* New(Arguments&&... arguments) {
    return new (memory_.allocate(sizeof(T), alignof(T))) T(std::forward<Arguments>(arguments)...);
  }
  template <class List>
  List* NewList() {
    return New<List>(&memory_);
  }
  // Text that lasts as long as the tree.
  std::string_view Keep(std::string_view text);
  void SetProgram(ASTNodeList* statements) { program_ = statements; }

 private:
  std::string source_;
  std::shared_ptr<const std::string> name_;
  std::pmr::monotonic_buffer_resource memory_;
  ASTNodeList* program_ = nullptr;
  std::shared_ptr<JSCompiledCode> compiled_;
};
