// One interpreter with all its state. Operators are functions of it: they pop their operands,
// check them (the `As` functions of psObject), do their work and push the results. One that throws
// a psError before it has pushed or called anything gets its operands back on the stack.
#pragma once

#include <cstdlib>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "psinterpreter/execution/font_machinery.h"
#include "psinterpreter/execution/instance.h"
#include "psinterpreter/graphics/graphics_state.h"
#include "psinterpreter/objects/dictionary.h"
#include "psinterpreter/objects/memory.h"
#include "psinterpreter/output/mark_namespaces.h"
#include "psinterpreter/output/output.h"

struct psFrame;

// What a frame of the execution stack is.
struct psFrameKind {
  enum class Role : std::uint8_t { Plain, Loop, Stopped, Call };
  std::string_view name;
  // Takes the next step when the frame is on top; the last one pops it.
  void (*resume)(psInterpreter&, psFrame&);
  Role role = Role::Plain;
  // Cleans up when `stop` or `exit` has taken the frame away. Must not throw.
  void (*unwind)(psInterpreter&, const psFrame&) = nullptr;
};

struct psFrame {
  const psFrameKind* kind;  // null for a running procedure
  psObject object;          // the procedure, the file, or what a loop walks
  const psObject* next;     // of a running procedure
  const psObject* end;
  psObject body;  // of a loop
  std::int64_t index, count;
  double control, increment, limit, initial;  // of `for`
};

class psInterpreter {
 public:
  static constexpr std::size_t max_operands = 1'000'000;
  static constexpr std::size_t max_frames = 25'000;
  static constexpr std::size_t max_dictionaries = 2'000;

  psInterpreter(psClient* client, psMode mode, const psSettings& settings);
  ~psInterpreter();

  psMemory& Memory() { return memory_; }
  psObject Name(std::string_view text) { return memory_.Name(text); }
  psGraphics& Graphics() { return graphics_; }
  psGState& GState() { return graphics_.State(); }
  psOutput& Output() { return output_; }
  psMode Mode() const { return mode_; }
  const psSettings& Settings() const { return settings_; }

  // ---- The operand stack
  void Push(const psObject& object) {
    if (top_ == ceiling_) [[unlikely]]
      psThrow(psErrorCode::StackOverflow);
    *top_++ = object;
  }
  void PushBoolean(bool value) { Push(psObject::Boolean(value)); }
  void PushInteger(std::int64_t value) {
    Push(psObject::Integer(static_cast<std::int32_t>(value)));
  }
  void PushReal(double value) { Push(psObject::Real(value)); }
  void PushPoint(psPoint point);
  void Push(psDict& dictionary) { Push(psObject::Dict(&dictionary)); }

  psObject Pop() {
    Require(1);
    return *--top_;
  }
  psObject Pop(psType type);
  bool PopBoolean() { return Pop().AsBoolean(); }
  std::int32_t PopInteger() { return Pop().AsInteger(); }
  double PopNumber() { return Pop().AsNumber(); }
  psPoint PopPoint();
  psDict& PopDict() { return Pop().AsDict(); }
  // Any array will do.
  psObject PopProcedure() { return Pop(psType::Array).Executable(); }

  // 0 is the top.
  psObject& Top(std::size_t depth = 0) {
    Require(depth + 1);
    return top_[-1 - static_cast<std::ptrdiff_t>(depth)];
  }
  bool TopIs(psType type) const { return Count() > 0 && top_[-1].Is(type); }
  std::size_t Count() const { return static_cast<std::size_t>(top_ - operands_.get()); }
  // Throws stackunderflow unless there are as many.
  void Require(std::size_t count) const {
    if (Count() < count) [[unlikely]]
      psThrow(psErrorCode::StackUnderflow);
  }
  // The topmost ones, the deepest first.
  std::span<psObject> Operands(std::size_t count) {
    Require(count);
    return {top_ - count, count};
  }
  void Drop(std::size_t count) {
    Require(count);
    top_ -= count;
  }
  // Throws unmatchedmark when there is none.
  std::size_t CountToMark() const;
  // Throws stackoverflow unless as many more fit.
  void Reserve(std::size_t count) const {
    if (count > max_operands - Count()) psThrow(psErrorCode::StackOverflow);
  }

  // ---- Dictionaries
  struct StandardDicts {
    psDict *systemdict, *globaldict, *userdict, *internaldict, *statusdict;
    psDict *errordict, *error_state;  // the latter is $error
    psDict *font_directory, *global_font_directory;
    psDict *system_parameters, *user_parameters, *page_device_parameters;
    psDict *local_resources, *global_resources;
  };
  const StandardDicts& Dicts() const { return dicts_; }
  // The rows must be constant data. In calculator mode only those with that flag count.
  void DefineOperators(psDict& dictionary, std::span<const psOperatorEntry> rows);

  // The bottom first.
  std::span<psDict* const> DictStack() const { return dict_stack_; }
  psDict& CurrentDict() const { return *dict_stack_.back(); }
  void Begin(psDict& dictionary);
  void End();
  // Dictionaries leave the stack down to that many, but never the three permanent ones.
  void EndAllAbove(std::size_t count);
  // These search the dictionary stack, and answer null when the key is missing.
  psDict* Where(const psObject& key) const;
  const psObject* Lookup(const psName* name) const {
    return name->epoch == epoch_ ? name->value : LookUpAnew(name);
  }

  // ---- Running the program from an operator
  // Executes the object as `exec` does, and comes back when it is done. When the program stops or
  // ends inside, that is thrown through the caller: clean up with destructors, catch nothing but
  // psError. Calls within calls count against the nesting limit.
  void Call(const psObject& object);
  // Calls the body of a loop; false when it has run `exit`.
  bool CallInLoop(const psObject& object);
  // Executes it when the operator has returned, without deepening the machine's stack.
  void Schedule(const psObject& object);
  // For long loops inside operators: ends the job when its time is over.
  void CheckTime();
  const psOperatorEntry& CurrentOperator() const { return *operator_; }

  // ---- The execution stack
  psFrame& PushFrame(const psFrameKind& kind, const psObject& object = {}) {
    psFrame& frame = NewFrame();
    frame.kind = &kind;
    frame.object = object;
    frame.body = {};
    frame.index = 0;
    return frame;
  }
  // Schedule for what is known to be an array.
  void PushProcedure(const psObject& procedure) {
    const std::span<const psObject> elements = procedure.AsArray();
    if (elements.empty()) return;
    psFrame& frame = NewFrame();
    frame.kind = nullptr;
    frame.object = procedure;
    frame.next = elements.data();
    frame.end = elements.data() + elements.size();
  }
  void PopFrame() { --frames_top_; }
  // The bottom first.
  std::span<psFrame> Frames() const { return {frames_.get(), frames_top_}; }
  // The file that the innermost running text comes from; a closed one when there is none.
  psObject CurrentFile();
  void Exit();
  void Stop();
  [[noreturn]] void Quit();
  // Ends the job as a success.
  [[noreturn]] void Finish();
  // What the default entries of errordict do.
  void RecordError(psErrorCode code, const psObject& command);
  // Whether $error holds an error that the program hasn't dealt with.
  bool HasNewError() const;
  // Throws the error with this object as its command, in place of the operator.
  [[noreturn]] void Blame(psErrorCode code, const psObject& offender);

  // Runs the object as a whole job of that many bytes, which decide its time.
  std::optional<psFailure> RunJob(const psObject& object, std::size_t size);
  // Only for operators that hold no object which isn't on a stack.
  void Collect();
  // Collects when it is due, or when that many bytes wouldn't fit.
  void MakeRoom(std::int64_t bytes);
  // Keeps the object for the life of the interpreter.
  void Keep(const psObject& object) { kept_.push_back(object); }

  // ---- State of single operators
  std::unique_ptr<psFontMachinery> fonts;
  psDSCInfo document_info;
  struct Modes {
    bool packing = false;
    std::int32_t object_format = 0;
  };
  struct Registers {
    Modes modes;
    std::vector<Modes> saved_modes;  // one for each level of `save`
    bool collects = true;            // by itself; `vmreclaim` switches it
    std::int32_t random_seed = 1;
    std::int64_t created = 0;    // ticks
    psObject output_file;        // "ps_stdout.txt", once it is open
    psCharge written;            // to files
    psObject job;                // the file of the running job
    int embedded_documents = 0;  // open "%%BeginDocument" comments
    // How much of the job's end is known to hold no "%%EndDisabled".
    std::size_t enabled_rest = 0;
  } registers;
  psMarkNamespaces marks;

 private:
  struct FreeBlock {
    void operator()(void* block) const { std::free(block); }
  };

  psFrame& NewFrame() {
    if (frames_top_ == frames_ceiling_) [[unlikely]]
      psThrow(psErrorCode::ExecStackOverflow);
    return *frames_top_++;
  }
  void CreateDictionaries();
  const psObject* LookUpAnew(const psName* name) const;
  void ForgetLookups(const psDict& dictionary);
  const psObject* SearchEverywhere(const psName* name);

  bool CallUnder(const psFrameKind& kind, const psObject& object, std::size_t spared);
  void Run(const psFrame* base);
  void Dispatch(const psFrame* base);
  void Execute(const psObject& object);
  void ExecuteName(const psObject& name);
  void RunOperator(const psOperatorEntry& entry);
  void Pause();
  void HandleError(const psError& error);
  void DropFrames(const psFrame* first);
  psObject Offender();
  psFailure FailureOf(const psError& error);
  std::optional<psFailure> RecordedFailure() const;
  static void ResumeText(psInterpreter& ps, psFrame& frame);
  static void ResumeObject(psInterpreter& ps, psFrame& frame);
  static const psFrameKind text_frame;
  static const psFrameKind object_frame;

  psMode mode_;
  psSettings settings_;
  psMemory memory_;
  psGraphics graphics_;
  psClient nobody_;
  psOutput output_;
  StandardDicts dicts_{};
  std::vector<psObject> kept_;

  // Both stacks have their whole room from the start, untouched until it is used: nothing moves.
  std::unique_ptr<psObject, FreeBlock> operands_;
  psObject* top_;
  psObject* ceiling_;
  std::unique_ptr<psFrame, FreeBlock> frames_;
  psFrame* frames_top_;
  psFrame* frames_ceiling_;
  std::vector<psDict*> dict_stack_;
  std::uint64_t epoch_ = 1;

  // For the error that the present step may meet.
  const psOperatorEntry* operator_ = nullptr;
  psObject offender_;               // in place of the operator
  psObject* top_before_ = nullptr;  // null once the operands can't be put back
  psError last_error_ = {psErrorCode::Unregistered};

  int steps_to_pause_ = 0;
  std::size_t spared_ = 0;  // storage that operators in a Call may hold
};

// The body of the operators that exist only by name.
void psOperatorNotImplemented(psInterpreter& ps);
