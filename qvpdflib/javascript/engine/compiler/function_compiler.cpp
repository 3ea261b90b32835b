/*
 * Turns a resolved syntax tree into register code held in one JSCode. JSCompile first lets the
 * resolver bind names, then compiles the program. For a function, BeginFunction gives variables
 * their places and fills parameters, arguments and inner functions before any statement is
 * compiled. Instructions are appended through Emit, and labels patch jumps once their target is
 * known. Finish must come last, because it ends the code and records its length.
 */
#include "javascript/engine/compiler/function_compiler.h"

#include <algorithm>
#include <utility>

#include "javascript/engine/names/names.h"

JSFunctionCompiler::JSFunctionCompiler(const JSCodeChunk& chunk, JSLocalRoots& roots)
    : chunk_(chunk),
      roots_(roots),
      heap_(roots.Heap()),
      code_(*roots.Make<JSCode>()),
      memory_(heap_) {
  code_.chunk_name = chunk.Name();
}

JSCode* JSFunctionCompiler::CompileProgram(const JSProgramScope& program,
                                           const ASTNodeList& statements, JSCodeUse use) {
  for (const ASTIdentifier* variable : program.variables) {
    EmitLong(JSOpcode::DeclareVariable, 0, NameConstant(variable->name));
  }
  // Functions get their values before the first statement runs, so a script can call them above
  // their declaration. One temporary register at a time is enough.
  for (const ASTFunction* function : program.functions) {
    Temporaries temporaries(*this);
    const Register value = Take();
    FunctionTo(function, value);
    EmitLong(JSOpcode::DeclareFunction, value, NameConstant(function->name));
  }
  // The result register is taken before the statements, so it stays below their temporaries. A
  // plain script has none and runs on to the ReturnUndefined of Finish.
  if (use != JSCodeUse::Script) {
    result_ = Take();
    ConstantTo(JSValue(), result_);
  }
  Statements(statements);
  if (result_ != none) Emit(JSOpcode::Return, result_);
  code_.has_eval = true;
  code_.is_eval = use != JSCodeUse::Script;
  Finish();
  return &code_;
}

JSCode* JSFunctionCompiler::CompileFunction(const ASTFunction& function) {
  BeginFunction(function);
  Statements(*function.body);
  Finish();
  return &code_;
}

void JSFunctionCompiler::Finish() {
  // Execution that runs off the end lands here, and so does a jump to a label placed after the
  // last statement.
  Emit(JSOpcode::ReturnUndefined);
  // Natives are called with registers above those of the function.
  if (code_.registers > most_operands) TooBig();
  code_.length = static_cast<std::uint32_t>(code_.instructions.size());
  heap_.CountMemory(code_.OuterSize());
}

// Gives every variable its place: a slot of the function's scope or a register.
void JSFunctionCompiler::DeclareVariables(JSFunctionScope& scope) {
  // Parameters own registers 0 upwards, in order, and other variables follow. For parameters a, b
  // and a local c, none captured, the places are 0, 1 and 2. With a parameter name given twice,
  // the later position wins.
  code_.parameters = static_cast<std::uint32_t>(scope.parameters.size());
  Take(static_cast<int>(code_.parameters));
  for (std::size_t i = 0; i < scope.parameters.size(); ++i) {
    if (!scope.parameters[i]->captured) scope.parameters[i]->place = static_cast<int>(i);
  }
  for (JSVariable* variable : scope.variables) {
    if (!variable->captured && variable->place == none) variable->place = Take();
  }
  if (scope.arguments) {
    // A captured arguments object still needs a register, from which BeginFunction copies it to
    // its slot.
    code_.arguments = scope.arguments->captured ? Take() : scope.arguments->place;
  }
  code_.variables = static_cast<std::uint32_t>(next_register_);
}

void JSFunctionCompiler::BeginFunction(const ASTFunction& function) {
  JSFunctionScope& scope = *function.scope;
  scope_ = &scope;
  code_.has_eval = scope.has_eval;
  DeclareVariables(scope);
  scope.on_heap = scope.NeedsHeap();
  // The scope must be entered before the PutSlot calls below, and AddLayout must have numbered the
  // slots they use.
  if (scope.on_heap) {
    EmitLong(JSOpcode::EnterScope, 0, AddLayout(scope, JSScopeLayout::Function));
  }
  for (std::size_t i = 0; i < scope.parameters.size(); ++i) {
    if (scope.parameters[i]->captured) PutSlot(scope.parameters[i], static_cast<Register>(i));
  }
  // Mapping captures every parameter, so each place is a slot number here, not a register.
  if (scope.maps_arguments) {
    for (const JSVariable* parameter : scope.parameters) {
      code_.parameter_slots.push_back(static_cast<std::uint32_t>(parameter->place));
    }
    Emit(JSOpcode::MapArguments, code_.arguments);
  }
  if (scope.arguments && scope.arguments->captured) PutSlot(scope.arguments, code_.arguments);
  Temporaries temporaries(*this);
  const Register value = Take();
  const auto initialize = [&](const JSVariable* variable) {
    if (variable->captured) {
      PutSlot(variable, value);
    } else {
      Move(variable->place, value);
    }
  };
  if (scope.own_name) {
    Emit(JSOpcode::LoadCallee, value);
    initialize(scope.own_name);
  }
  // In source order, so the last of several functions with one name stays. It also replaces a
  // parameter of that name.
  for (const ASTFunction* inner : scope.functions) {
    FunctionTo(inner, value);
    initialize(inner->variable);
  }
}

int JSFunctionCompiler::AddLayout(JSStaticScope& scope, JSScopeLayout::Kind kind) {
  JSScopeLayout& layout = code_.layouts.emplace_back();
  layout.kind = kind;
  // Only captured variables get slots, numbered without gaps: if a and c are captured but b is
  // not, a gets 0 and c gets 1.
  for (JSVariable* variable : scope.variables) {
    if (!variable->captured) continue;
    variable->place = static_cast<int>(layout.variables.size());
    layout.variables.push_back({heap_.Name(variable->name), variable->read_only});
  }
  return static_cast<int>(code_.layouts.size()) - 1;
}

// ---- Code ----

std::size_t JSFunctionCompiler::Emit(JSOpcode op, Register a, int b, int c) {
  constexpr std::size_t most_memory = 64;  // with its place, its constant, its property
  memory_.Take(most_memory);
  // Operands are stored in 16 bits, so a larger number would silently be cut off.
  if (a > most_operands || b > most_operands || c > most_operands) TooBig();
  JSInstruction instruction;
  instruction.op = op;
  instruction.a = static_cast<std::uint16_t>(a);
  instruction.b = static_cast<std::uint16_t>(b);
  instruction.c = static_cast<std::uint16_t>(c);
  code_.instructions.push_back(instruction);
  return code_.instructions.size() - 1;
}

std::size_t JSFunctionCompiler::EmitLong(JSOpcode op, Register a, std::int64_t d) {
  const std::size_t place = Emit(op, a);
  if (d != static_cast<std::int32_t>(d)) TooBig();
  code_.instructions[place].d = static_cast<std::int32_t>(d);
  return place;
}

void JSFunctionCompiler::JumpTo(Label& label, JSOpcode op, Register a) {
  const std::size_t place = EmitLong(op, a, 0);
  if (label.target < 0) {
    label.jumps.push_back(place);
  } else {
    // Distances count from the instruction after the jump. A jump at 10 back to 4 gets 4 - 10 - 1
    // = -7. A label not yet placed only notes the jump, and PlaceLabel fills it in.
    const std::int64_t distance = label.target - static_cast<std::int64_t>(place) - 1;
    code_.instructions[place].d = static_cast<std::int32_t>(distance);
  }
}

void JSFunctionCompiler::PlaceLabel(Label& label) {
  label.target = static_cast<std::int64_t>(code_.instructions.size());
  for (const std::size_t place : label.jumps) {
    const std::int64_t distance = label.target - static_cast<std::int64_t>(place) - 1;
    code_.instructions[place].d = static_cast<std::int32_t>(distance);
  }
}

// What is emitted from here on stands at this node's place.
void JSFunctionCompiler::At(const ASTNode* node) {
  auto& locations = code_.locations;
  if (!locations.empty() && locations.back().line == node->line &&
      locations.back().column == node->column) {
    return;
  }
  const auto begin = static_cast<std::uint32_t>(code_.instructions.size());
  // The last entry covers no instruction yet, so the new one replaces it.
  if (!locations.empty() && locations.back().begin == begin) locations.pop_back();
  locations.push_back({begin, node->line, node->column});
}

JSFunctionCompiler::Register JSFunctionCompiler::Take(int count) {
  const Register first = next_register_;
  next_register_ += count;
  // This keeps the highest count ever reached, while Temporaries lowers next_register_ again.
  code_.registers = std::max(code_.registers, static_cast<std::uint32_t>(next_register_));
  return first;
}

int JSFunctionCompiler::Constant(JSValue value) {
  // The new index is the size before the value is appended. Values share a constant only when all
  // their bits agree.
  const auto [found, is_new] =
      constants_.try_emplace(std::bit_cast<std::uint64_t>(value), code_.constants.size());
  if (is_new) code_.constants.push_back(value);
  return found->second;
}

int JSFunctionCompiler::NameConstant(std::string_view name) {
  return Constant(heap_.Name(name).String());
}

// A new cache for a property, or -1 when there are too many of them.
int JSFunctionCompiler::Property(std::string_view name) {
  if (code_.properties.size() > most_operands) return -1;
  code_.properties.emplace_back(heap_.Name(name));
  return static_cast<int>(code_.properties.size()) - 1;
}

void JSFunctionCompiler::TooBig() {
  JSThrowError(JSErrorKind::RangeError, "function too complex", roots_);
}

JSCode* JSCompile(JSCodeChunk& chunk, JSCodeUse use, JSLocalRoots& roots, JSSyntaxError& error) {
  // Scopes and variables that the tree points to live in here, so those pointers hold only until
  // this function returns.
  JSProgramScope program;
  const bool inside_function = use == JSCodeUse::EvalInFunction;
  if (!JSResolve(chunk, inside_function, program, error, roots)) return nullptr;
  return JSFunctionCompiler(chunk, roots).CompileProgram(program, *chunk.Program(), use);
}
