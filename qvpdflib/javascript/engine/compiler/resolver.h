// Finds out, before a script is compiled, what each of its names means: which function's variable
// it is, and whether that variable can stand in a register or must outlive its call. On the way
// it checks what the grammar can't: that every break and continue has where to go, and that only
// functions return.
#pragma once

#include <deque>
#include <string_view>
#include <vector>

#include "javascript/engine/memory/heap.h"
#include "javascript/engine/parser/ast.h"
#include "javascript/engine/parser/chunk.h"

struct JSVariable {
  std::string_view name;
  JSStaticScope* scope = nullptr;
  // Functions made in its scope use it, or code that finds it by its name: it lives on the heap,
  // in a slot of its scope. Otherwise it stands in a register.
  bool captured = false;
  bool assigned = false;
  bool read_only = false;  // the name that a function expression has for itself
  int place = -1;          // the slot or register, given by the compiler
};

// A piece of source in which names have a meaning of their own.
struct JSStaticScope {
  enum Kind { Function, Catch, With };

  Kind kind = Function;
  JSStaticScope* outer = nullptr;  // null: the program
  std::vector<JSVariable*> variables;
  // Code in it may call eval or make functions from text: whatever is in sight there can be used
  // by its name.
  bool has_eval = false;

  // Does it need a JSScope at run time?
  bool NeedsHeap() const;
  bool on_heap = false;  // the compiler made one
};

struct JSFunctionScope : JSStaticScope {
  // For each parameter; a repeated name has the same variable.
  std::vector<JSVariable*> parameters;
  std::vector<ASTFunction*> functions;  // declared in the function, in their order
  JSVariable* arguments = nullptr;      // when the function uses its arguments object
  JSVariable* own_name = nullptr;       // when a function expression uses its own name
  // Changes of the arguments object and of the parameters must show in each other.
  bool maps_arguments = false;
};

// What a script declares, and all that was found out about it.
struct JSProgramScope {
  std::vector<ASTIdentifier*> variables;
  std::vector<ASTFunction*> functions;

  std::deque<JSVariable> all_variables;
  std::deque<JSFunctionScope> all_functions;
  std::deque<JSStaticScope> all_blocks;
};

// Resolves a parsed script. Names that it doesn't declare itself belong to the global scope
// object, or are looked for at run time when the script is to run inside a function (eval).
// False when something is wrong with the script. Throws a RangeError for one that is nested too
// deeply.
bool JSResolve(JSCodeChunk& chunk, bool inside_function, JSProgramScope& program,
               JSSyntaxError& error, JSLocalRoots& roots);
