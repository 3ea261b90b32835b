// One script: its text, its name, and the code that was made of it. In between there is a syntax
// tree, which takes many times as much memory as the text.
#pragma once

#include <cstddef>
#include <memory>
#include <memory_resource>
#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "javascript/engine/memory/heap.h"
#include "javascript/engine/parser/ast.h"

// Why a script can't be run, and where that shows.
struct JSSyntaxError {
  std::string text;
  int line = 0;
  int column = 0;
};

class JSCode;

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

  // Parses the source. False when it isn't a script; the error says why. Throws as
  // JSHeap::CountMemory does.
  bool Parse(JSHeap& heap, JSSyntaxError& error);

  const std::string& Source() const { return source_; }
  const std::shared_ptr<const std::string>& Name() const { return name_; }
  // The statements, from a parse that succeeds until there is code; else null.
  ASTNodeList* Program() const { return tree_ ? tree_->program : nullptr; }

  // The parsed script compiled for a heap, the first time; later the same code. Null, with an
  // error, when it has a break, continue or return out of place.
  JSCode* Code(JSCodeUse use, JSLocalRoots& roots, JSSyntaxError& error);

  // ---- For the parser and the passes after it ----
  // Makes a part of the tree. It is never destroyed, only forgotten with the chunk.
  template <class T, class... Arguments>
  T* New(Arguments&&... arguments) {
    return new (Allocate(sizeof(T), alignof(T))) T(std::forward<Arguments>(arguments)...);
  }
  template <class List>
  List* NewList() {
    return New<List>(&tree_->memory);
  }
  // Text that lasts as long as the tree.
  std::string_view Keep(std::string_view text);
  void* Allocate(std::size_t size, std::size_t alignment = alignof(std::max_align_t)) {
    return tree_->memory.allocate(size, alignment);
  }
  void SetProgram(ASTNodeList* statements) { tree_->program = statements; }

 private:
  class CountedMemory final : public std::pmr::memory_resource {
   public:
    explicit CountedMemory(JSHeap& heap) : memory_(heap) {}

   private:
    void* do_allocate(std::size_t size, std::size_t alignment) override {
      memory_.Take(size);
      return std::pmr::new_delete_resource()->allocate(size, alignment);
    }
    void do_deallocate(void* place, std::size_t size, std::size_t alignment) override {
      std::pmr::new_delete_resource()->deallocate(place, size, alignment);
    }
    bool do_is_equal(const memory_resource& other) const noexcept override {
      return this == &other;
    }
    JSWorkingMemory memory_;
  };
  struct Tree {
    explicit Tree(JSHeap& heap) : counted(heap) {}
    CountedMemory counted;
    std::pmr::monotonic_buffer_resource memory{&counted};
    ASTNodeList* program = nullptr;
  };

  std::string source_;
  std::shared_ptr<const std::string> name_;
  std::unique_ptr<Tree> tree_;
  std::shared_ptr<JSCompiledCode> compiled_;
};
