// Runs the execution stack, and hands errors to errordict. Procedures and loops are frames on that
// stack, so the machine's own stack grows only where an operator uses Call.
#include <algorithm>
#include <new>

#include "platform/page_work.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/execution/scanner.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

using Role = psFrameKind::Role;

// Between two looks at the clock and at the memory.
constexpr int steps_between_pauses = 50;

// `stop` has left a Call; the executor around it goes on looking for a `stopped`.
struct StopSignal {};
// Passes every `stopped` and every entry of errordict.
struct JobEnd {
  std::optional<psFailure> failure;
};

// The executor returns before it would resume these.
constexpr psFrameKind call_frame = {"%call", nullptr, Role::Call};
constexpr psFrameKind loop_call_frame = {"%loopcall", nullptr, Role::Call};

bool HasDefaultHandler(const psDict* errordict, psErrorCode code) {
  // A missing errordict and a missing entry both count as the default. Codes start at 1 and the
  // table of handlers at 0, so code 1 has handler 0.
  const psObject* handler = errordict ? errordict->Find(psDescribeError(code).name) : nullptr;
  return !handler || handler->IsIdentical(
                         psObject::Operator(psErrorHandlers()[static_cast<std::size_t>(code) - 1]));
}

// What procedures do to give up, a job's own text says when it is complete.
bool IsPlainQuit(psInterpreter& ps, const psObject& token) {
  if (!token.Is(psType::Name) || !token.IsExecutable() || !token.Spells("quit")) return false;
  // A job that has defined its own `quit` gets that one. A frame without a kind is a procedure,
  // and with one on the stack the quit is not plain.
  const psObject* const value = ps.Lookup(token.AsName());
  return value && value->Is(psType::Operator) && value->AsOperator().name == "quit" &&
         std::ranges::all_of(ps.Frames(), [](const psFrame& frame) { return frame.kind; });
}

// Its bytes fall into words at random, the first of which no dictionary knows.
bool IsBinaryToken(const psName& name) {
  constexpr std::uint8_t first = 128, last = 159;
  const std::uint8_t byte = name.text.empty() ? 0 : static_cast<std::uint8_t>(name.text[0]);
  return byte >= first && byte <= last;
}

}  // namespace

const psFrameKind psInterpreter::text_frame = {"%text", ResumeText};
const psFrameKind psInterpreter::object_frame = {"%object", ResumeObject};

// ---- Steps ---------------------------------------------------------------------

inline void psInterpreter::RunOperator(const psOperatorEntry& entry) {
  // Should the function throw, both stay set: HandleError puts the top of the operand stack back
  // to `top_before_`, and Offender names the operator.
  operator_ = &entry;
  top_before_ = top_;
  entry.function(*this);
  top_before_ = nullptr;
}

inline void psInterpreter::ExecuteName(const psObject& name) {
  const psObject* value = Lookup(name.AsName());
  if (!value) [[unlikely]] {
    // Where the program is ready for the error it gets it: that is how prologs probe.
    const auto catches = [](const psFrame& frame) {
      return frame.kind && frame.kind->role == Role::Stopped;
    };
    if (std::ranges::none_of(Frames(), catches) &&
        HasDefaultHandler(dicts_.errordict, psErrorCode::Undefined)) {
      value = SearchEverywhere(name.AsName());
    }
    if (!value && IsBinaryToken(*name.AsName()))
      psThrow(psErrorCode::SyntaxError, "The job has binary tokens, which are not supported.");
    if (!value) Blame(psErrorCode::Undefined, name);
  }
  if (!value->IsExecutable()) return Push(*value);
  if (value->Is(psType::Operator)) return RunOperator(value->AsOperator());
  // Checked before the push, so that the error blames the name and not the operator that ran last.
  if (frames_top_ == frames_ceiling_) [[unlikely]]
    Blame(psErrorCode::ExecStackOverflow, name);
  if (value->Is(psType::Array)) return PushProcedure(*value);
  Schedule(*value);
}

void psInterpreter::Execute(const psObject& object) {
  if (!object.IsExecutable()) return Push(object);
  switch (object.Type()) {
    case psType::Name:
      return ExecuteName(object);
    case psType::Operator:
      return RunOperator(object.AsOperator());
    case psType::Array:
    case psType::String:
    case psType::File:
      return Schedule(object);
    case psType::Null:
      return;
    default:
      return Push(object);
  }
}

void psInterpreter::Schedule(const psObject& object) {
  if (object.IsProcedure()) return PushProcedure(object);
  const bool is_text = object.Is(psType::String) || object.Is(psType::File);
  // Nothing runs yet: Dispatch resumes the frame at a later step. A literal string gets an object
  // frame, and is pushed as an operand then.
  PushFrame(is_text && object.IsExecutable() ? text_frame : object_frame, object);
}

void psInterpreter::ResumeObject(psInterpreter& ps, psFrame& frame) {
  // A copy, since Execute may push a frame into the slot that PopFrame frees.
  const psObject object = frame.object;
  ps.PopFrame();
  ps.Execute(object);
}

void psInterpreter::ResumeText(psInterpreter& ps, psFrame& frame) {
  // An error of the scanner must not be blamed on the operator that ran before.
  ps.operator_ = nullptr;
  const bool is_file = frame.object.Is(psType::File);
  const std::optional<psObject> token =
      is_file ? psNextToken(ps, frame.object.AsFile()) : psNextToken(ps, frame.object);
  // A string that its last token has emptied leaves before that token runs, so strings that end by
  // running another do not pile up frames. A file stays until it has no token left.
  if (!token || (!is_file && frame.object.Length() == 0)) ps.PopFrame();
  if (!token) return;
  if (token->Is(psType::Array)) return ps.Push(*token);
  if (IsPlainQuit(ps, *token)) ps.Finish();
  ps.Execute(*token);
}

void psInterpreter::Dispatch(const psFrame* base) {
  while (frames_top_ > base) {
    if (--steps_to_pause_ < 0) [[unlikely]]
      Pause();
    psFrame& frame = frames_top_[-1];
    if (frame.kind) {
      frame.kind->resume(*this, frame);
      continue;
    }
    // The element is taken before the end is compared, so a procedure's frame must have at least
    // one left. In `{a b}` the frame is already gone when `b` runs.
    const psObject element = *frame.next++;
    // A call in the last place takes the place of its caller.
    if (frame.next == frame.end) PopFrame();
    if (!element.IsExecutable() || element.Is(psType::Array)) {
      Push(element);
    } else if (element.Is(psType::Operator)) {
      RunOperator(element.AsOperator());
    } else if (element.Is(psType::Name)) {
      ExecuteName(element);
    } else {
      Execute(element);
    }
  }
}

void psInterpreter::Pause() {
  steps_to_pause_ = steps_between_pauses;
  if (registers.collects && memory_.WantsCollection()) Collect();
  CheckTime();
}

void psInterpreter::CheckTime() {
  // Thrown as a JobEnd, since a job could catch an error with `stopped` and go on running.
  if (memory_.GetLimits().TimeIsOver() || qvPageWork::IsOver())
    throw JobEnd{FailureOf({psErrorCode::Timeout})};
}

void psInterpreter::Run(const psFrame* base) {
  std::optional<psError> error;
  bool stops = false;
  for (;;) {
    try {
      // Errors are handled here and not in the catch clauses, so that what HandleError and Stop
      // throw meets these same clauses.
      if (error) HandleError(*std::exchange(error, std::nullopt));
      if (std::exchange(stops, false)) Stop();
      return Dispatch(base);
    } catch (const psError& thrown) {
      error = thrown;
    } catch (const std::bad_alloc&) {
      error = psError{psErrorCode::VMError};
    } catch (const StopSignal&) {
      // Stop has dropped the barrier just below `base`, so this executor has nothing left to run,
      // and the signal goes on to the one around it, or to RunJob. In an outer executor the top is
      // not below its base, and the search for a `stopped` continues there.
      if (frames_top_ < base) throw;
      stops = true;
    }
  }
}

// ---- Calls from operators ------------------------------------------------------

bool psInterpreter::CallUnder(const psFrameKind& kind, const psObject& object, std::size_t spared) {
  const Limits::Level level(memory_.GetLimits());
  if (!level) psThrow(psErrorCode::ExecStackOverflow);
  struct Caller {
    // Runs on return and on a throw alike, and gives the calling operator its frames and its name
    // back. `top_before_` becomes null because the code called may have changed the operands: an
    // error after it must not move the top back.
    ~Caller() {
      ps.frames_top_ = std::min(ps.frames_top_, base);
      ps.operator_ = entry;
      ps.spared_ = spared;
      ps.top_before_ = nullptr;
    }
    psInterpreter& ps;
    psFrame* base;
    const psOperatorEntry* entry;
    std::size_t spared;
  } const caller{*this, frames_top_, operator_, spared_};

  const psFrame& barrier = PushFrame(kind);
  Schedule(object);
  spared_ = spared;
  top_before_ = nullptr;
  Run(&barrier + 1);
  // Run has returned with the barrier as the top frame, so it can still be read here. Its `index`
  // is no longer 0 when Exit has left the loop from inside the call.
  const bool has_exited = barrier.index != 0;
  return !has_exited;
}

void psInterpreter::Call(const psObject& object) {
  CallUnder(call_frame, object, memory_.StorageCount());
}

bool psInterpreter::CallInLoop(const psObject& object) {
  return CallUnder(loop_call_frame, object, memory_.StorageCount());
}

std::optional<psFailure> psInterpreter::RunJob(const psObject& object, std::size_t size) {
  Limits& limits = memory_.GetLimits();
  Limits::Settings bounds = limits.Get();
  // A job of 2,500,000 bytes gets the basic time and 2.5 times the time per megabyte.
  bounds.time =
      settings_.time + std::chrono::duration_cast<std::chrono::milliseconds>(
                           settings_.time_per_megabyte * (static_cast<double>(size) / 1e6));
  limits.Set(bounds);
  limits.Start();
  // Otherwise RecordedFailure could report an error of an earlier job.
  if (dicts_.error_state) dicts_.error_state->Put("newerror", psObject::Boolean(false));

  std::optional<psFailure> failure;
  try {
    CallUnder(call_frame, object, 0);
  } catch (const StopSignal&) {
    failure = RecordedFailure();
  } catch (JobEnd& end) {
    failure = std::move(end.failure);
  }
  try {
    output_.EndTiles();
  } catch (const psError& error) {
    if (!failure) failure = FailureOf(error);
  }
  return failure;
}

// ---- Leaving -------------------------------------------------------------------

psObject psInterpreter::CurrentFile() {
  // Finds the innermost file that is being run. Without one the answer is a new file, closed at
  // once, so that callers get a file object in this case too.
  for (const psFrame* frame = frames_top_; frame-- != frames_.get();) {
    if (frame->kind == &text_frame && frame->object.Is(psType::File))
      return frame->object.Literal();
  }
  auto& none = memory_.New<psFile>();
  none.Close();
  return psObject::File(&none);
}

void psInterpreter::DropFrames(const psFrame* first) {
  while (frames_top_ > first) {
    const psFrame& frame = *--frames_top_;
    if (frame.kind && frame.kind->unwind) frame.kind->unwind(*this, frame);
  }
}

void psInterpreter::Exit() {
  // The search has no lower bound of its own: it relies on the barrier that CallUnder has put
  // below the running code.
  for (psFrame* frame = frames_top_ - 1;; --frame) {
    if (!frame->kind || frame->kind->role == Role::Plain) continue;
    if (frame->kind->role == Role::Loop) return DropFrames(frame);
    if (frame->kind != &loop_call_frame) psThrow(psErrorCode::InvalidExit);
    // The barrier stays as the top frame, which ends Dispatch; CallInLoop then answers false,
    // which tells its operator that the loop is over.
    frame->index = 1;
    return DropFrames(frame + 1);
  }
}

void psInterpreter::Stop() {
  top_before_ = nullptr;
  for (const psFrame* frame = frames_top_ - 1;; --frame) {
    const Role role = frame->kind ? frame->kind->role : Role::Plain;
    if (role != Role::Stopped && role != Role::Call) continue;
    DropFrames(frame);
    if (role == Role::Call) throw StopSignal();
    return PushBoolean(true);
  }
}

void psInterpreter::Quit() {
  // Reports the error that is still marked as new, if there is one. Finish reports none, even
  // after an error that a `stopped` has caught.
  throw JobEnd{RecordedFailure()};
}

void psInterpreter::Finish() {
  throw JobEnd();
}

// ---- Errors --------------------------------------------------------------------

void psInterpreter::Blame(psErrorCode code, const psObject& offender) {
  offender_ = offender;
  psThrow(code);
}

psObject psInterpreter::Offender() {
  // Taken once, so that an offender is not blamed for a later error as well.
  if (!offender_.IsNull()) return std::exchange(offender_, {});
  return operator_ ? psObject::Operator(*operator_) : psObject();
}

void psInterpreter::HandleError(const psError& thrown) {
  if (top_before_) top_ = std::exchange(top_before_, nullptr);
  // Compared after the top is back in its place. A full stack has no room for the command, so an
  // error on it becomes an overflow, which empties it.
  const psError error = top_ == ceiling_ ? psError{psErrorCode::StackOverflow} : thrown;
  if (!dicts_.errordict) throw JobEnd{FailureOf(error)};
  const psObject command = Offender();
  if (error.code == psErrorCode::VMError) memory_.AskForCollection();
  try {
    // A stack that has overflowed is emptied, so that a handler has room; an array stands for it.
    if (error.code == psErrorCode::StackOverflow) Drop(Count());
    if (error.code == psErrorCode::DictStackOverflow) EndAllAbove(0);
    if (error.code == psErrorCode::StackOverflow || error.code == psErrorCode::DictStackOverflow) {
      Push(memory_.NewArray(0));
    }
    last_error_ = error;
    // The job's own handler runs as scheduled code, with the command on top of the operands. With
    // no room for its frame the error is recorded as by default, and Stop follows.
    if (!HasDefaultHandler(dicts_.errordict, error.code) && frames_top_ != frames_ceiling_) {
      Push(command);
      return Schedule(dicts_.errordict->Get(psDescribeError(error.code).name));
    }
    RecordError(error.code, command);
  } catch (const psError&) {
    // The handling itself has failed: the job ends with the first error, and FailureOf takes the
    // command from here again.
    offender_ = command;
    throw JobEnd{FailureOf(error)};
  }
  Stop();
}

void psInterpreter::RecordError(psErrorCode code, const psObject& command) {
  psDict& state = *dicts_.error_state;
  state.Put("newerror", psObject::Boolean(true));
  state.Put("errorname", Name(psDescribeError(code).name));
  state.Put("command", command);
  const auto records = state.Find("recordstacks", psType::Boolean);
  // The snapshots need three new arrays, which cannot be counted on when memory has run out.
  if (!records || !records->AsBoolean() || code == psErrorCode::VMError) return;
  state.Put("ostack", memory_.NewArray(Operands(Count())));
  state.Put("estack", memory_.NewArray(psExecutionStack(*this)));
  state.Put("dstack", memory_.NewArray(psDictionaryStack(*this)));
}

bool psInterpreter::HasNewError() const {
  const auto is_new =
      dicts_.error_state ? dicts_.error_state->Find("newerror", psType::Boolean) : std::nullopt;
  return is_new && is_new->AsBoolean();
}

psFailure psInterpreter::FailureOf(const psError& error) {
  psFailure failure = psFailure::Of(error);
  if (const psObject command = Offender(); !command.IsNull())
    failure.command = psObjectToText(command);
  failure.page = graphics_.page_count + 1;
  return failure;
}

std::optional<psFailure> psInterpreter::RecordedFailure() const {
  if (!HasNewError()) return std::nullopt;
  const auto text_of = [&](std::string_view key) {
    constexpr std::size_t longest = 200;
    const psObject* value = dicts_.error_state->Find(key);
    return value && !value->IsNull() ? psObjectToText(*value).substr(0, longest) : std::string();
  };
  psFailure failure = {text_of("errorname"), text_of("command"), "", graphics_.page_count + 1};
  for (const psErrorEntry& entry : psErrorTable()) {
    if (entry.name != failure.name) continue;
    // The name comes from a dictionary and may not be that of the last error, so the detail is
    // used only where both fit. A name that is not in the table leaves the message empty.
    const bool has_detail = last_error_.detail && &entry == &psDescribeError(last_error_.code);
    failure.message = has_detail ? last_error_.detail : entry.message;
  }
  return failure;
}
