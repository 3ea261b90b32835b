// Conditions, loops, and leaving them. A loop is a frame on the execution stack that starts its
// body anew each time it comes to the top.
#include <algorithm>
#include <array>

#include "psinterpreter/files/file.h"
#include "psinterpreter/operators/tables.h"

namespace {

void Exec(psInterpreter& ps) {
  ps.Schedule(ps.Pop());
}

void If(psInterpreter& ps) {
  ps.Require(2);
  const psObject body = ps.PopProcedure();
  if (ps.PopBoolean()) ps.PushProcedure(body);
}

void IfElse(psInterpreter& ps) {
  ps.Require(3);
  // The procedure for false lies on top, so it is popped first, and the boolean comes last.
  const psObject otherwise = ps.PopProcedure(), body = ps.PopProcedure();
  ps.PushProcedure(ps.PopBoolean() ? body : otherwise);
}

// Tests before running, so the body may not run at all. "1 2 6 {...} for" pushes 1, 3 and 5, then
// ends as 7 is past the limit. An increment of 0 is treated as counting upwards.
template <bool in_integers>
void ResumeFor(psInterpreter& ps, psFrame& loop) {
  if (loop.increment < 0 ? loop.control < loop.limit : loop.control > loop.limit)
    return ps.PopFrame();
  if constexpr (in_integers) {
    ps.PushInteger(static_cast<std::int64_t>(loop.control));
    loop.control += loop.increment;
  } else {
    ps.PushReal(loop.control);
    // Steps in single precision, so rounding errors add up as they do in a sum of the program's
    // own reals.
    loop.control = static_cast<float>(loop.control) + static_cast<float>(loop.increment);
  }
  ps.PushProcedure(loop.body);
}

void ResumeRepeat(psInterpreter& ps, psFrame& loop) {
  // A count of zero or less ends the loop before the body has run once.
  if (loop.index++ >= loop.count) return ps.PopFrame();
  ps.PushProcedure(loop.body);
}

void ResumeLoop(psInterpreter& ps, psFrame& loop) {
  // The frame doesn't pop itself, so the loop goes on until something else removes it, such as
  // exit.
  ps.PushProcedure(loop.body);
}

void ResumeForAllElements(psInterpreter& ps, psFrame& loop) {
  if (loop.index == loop.object.Length()) return ps.PopFrame();
  const auto index = static_cast<std::size_t>(loop.index++);
  ps.Push(loop.object.Is(psType::Array) ? loop.object.AsArray()[index]
                                        : psObject::Integer(loop.object.AsBytes()[index]));
  ps.PushProcedure(loop.body);
}

// Entries that the body adds aren't visited.
void ResumeForAllEntries(psInterpreter& ps, psFrame& loop) {
  // Fetched anew for each entry, because the body may change the dictionary and move its storage.
  // The smaller of the old and the present number of places bounds the index.
  const std::span<const psDict::Entry> places = loop.object.AsDict().Places();
  while (loop.index < std::min<std::int64_t>(loop.count, std::ssize(places))) {
    const psDict::Entry& entry = places[static_cast<std::size_t>(loop.index++)];
    // A null key marks an unused place. It is passed over within the same call, so the body isn't
    // run for it.
    if (entry.key.IsNull()) continue;
    ps.Push(entry.key);
    ps.Push(entry.value);
    return ps.PushProcedure(loop.body);
  }
  ps.PopFrame();
}

// This frame comes to the top when the object above it has finished in the ordinary way, hence
// false.
void ResumeStopped(psInterpreter& ps, psFrame&) {
  ps.PopFrame();
  ps.PushBoolean(false);
}

constexpr auto loop_role = psFrameKind::Role::Loop;
// The names are what psExecutionStack reports, so both kinds of "for" and both kinds of "forall"
// look alike to the program. The role tells loops from the frame of stopped.
constexpr psFrameKind integer_for_frame = {"for", ResumeFor<true>, loop_role};
constexpr psFrameKind real_for_frame = {"for", ResumeFor<false>, loop_role};
constexpr psFrameKind repeat_frame = {"repeat", ResumeRepeat, loop_role};
constexpr psFrameKind loop_frame = {"loop", ResumeLoop, loop_role};
constexpr psFrameKind elements_frame = {"forall", ResumeForAllElements, loop_role};
constexpr psFrameKind entries_frame = {"forall", ResumeForAllEntries, loop_role};
constexpr psFrameKind stopped_frame = {"stopped", ResumeStopped, psFrameKind::Role::Stopped};

void For(psInterpreter& ps) {
  ps.Require(4);
  const psObject body = ps.PopProcedure();
  // The body is already popped, so these are the increment and the initial value. The limit's type
  // doesn't count: "1 1 2.5 {...} for" pushes the integers 1 and 2.
  const bool in_integers = ps.Top(1).Is(psType::Integer) && ps.Top(2).Is(psType::Integer);
  const double limit = ps.PopNumber(), increment = ps.PopNumber(), initial = ps.PopNumber();
  psFrame& loop = ps.PushFrame(in_integers ? integer_for_frame : real_for_frame);
  loop.body = body;
  loop.control = loop.initial = in_integers ? initial : static_cast<float>(initial);
  loop.increment = increment;
  // Holds the limit within 32 bits, so an integer loop ends before it could push a larger number.
  // The control is a double, so stepping past 2147483647 doesn't wrap and is seen as past the
  // limit.
  loop.limit = in_integers ? std::clamp(limit, double{INT32_MIN}, double{INT32_MAX}) : limit;
}

void Repeat(psInterpreter& ps) {
  ps.Require(2);
  const psObject body = ps.PopProcedure();
  const std::int32_t count = ps.PopInteger();
  psFrame& loop = ps.PushFrame(repeat_frame);
  loop.body = body;
  loop.count = count;
}

void Loop(psInterpreter& ps) {
  const psObject body = ps.PopProcedure();
  ps.PushFrame(loop_frame).body = body;
}

void ForAll(psInterpreter& ps) {
  ps.Require(2);
  const psObject body = ps.PopProcedure(), walked = psReadable(ps.Pop());
  const bool is_dict = walked.Is(psType::Dict);
  if (!is_dict && !walked.Is(psType::Array) && !walked.Is(psType::String))
    psThrow(psErrorCode::TypeCheck);
  psFrame& loop = ps.PushFrame(is_dict ? entries_frame : elements_frame, walked);
  loop.body = body;
  // The number of places at the start, which ResumeForAllEntries uses as its bound. Arrays and
  // strings go by their own length and need no count.
  if (is_dict) loop.count = std::ssize(walked.AsDict().Places());
}

void Stopped(psInterpreter& ps) {
  const psObject object = ps.Pop();
  // The frame has to lie beneath the scheduled object, so that it is still there when the object
  // ends or is stopped.
  ps.PushFrame(stopped_frame);
  ps.Schedule(object);
}

void Exit(psInterpreter& ps) {
  ps.Exit();
}

void Stop(psInterpreter& ps) {
  ps.Stop();
}

void Quit(psInterpreter& ps) {
  ps.Quit();
}

void CountExecStack(psInterpreter& ps) {
  ps.PushInteger(std::ssize(ps.Frames()));
}

void ExecStack(psInterpreter& ps) {
  // The list is a temporary that lives until the end of this expression, long enough for the copy.
  // The program gets back the part of its array that was filled.
  ps.Push(psCopyIntoArray(ps.Pop(), psExecutionStack(ps)));
}

void Skip(psInterpreter& ps) {
  // Moves the current file forward, so the program text up to and including the given string isn't
  // executed.
  ps.CurrentFile().AsFile().SkipPast(ps.Pop(psType::String).AsText());
}

// Takes the operands with which a program asks for a dump; nothing is dumped.
void Debug(psInterpreter& ps) {
  const psObject request = ps.Top();
  if (request.Is(psType::Integer)) {
    ps.Drop(1);
    // Checks that as many operands as the number says are there, but leaves them on the stack. A
    // negative number counts as 0.
    return ps.Require(static_cast<std::size_t>(std::max(request.AsInteger(), 0)));
  }
  for (const std::string_view subject : {"gstate", "matrix", "stack", "font"}) {
    if (request.Is(psType::String) && request.Spells(subject)) ps.Drop(1);
  }
}

void RecordAndStop(psInterpreter& ps) {
  // The code is the entry's place in the handler table plus one, so the third handler stands for
  // code 3. This works only while the current operator refers into that very array and not to a
  // copy of its entry.
  const auto code = static_cast<psErrorCode>(&ps.CurrentOperator() - psErrorHandlers().data() + 1);
  if (code != psErrorCode::HandleError) {
    // The object on top is taken as the one that caused the error. With an empty stack, the
    // operator itself is recorded.
    ps.RecordError(code, ps.Count() > 0 ? ps.Pop() : psObject::Operator(ps.CurrentOperator()));
  } else if (!ps.HasNewError()) {
    return;  // nothing to report
  }
  ps.Stop();
}

constexpr psOperatorEntry control_operators[] = {
    {"exec", Exec},
    {"if", If, psCalculator},
    {"ifelse", IfElse, psCalculator},
    {"for", For},
    {"repeat", Repeat},
    {"loop", Loop},
    {"forall", ForAll},
    {"stopped", Stopped},
    {"exit", Exit},
    {"stop", Stop},
    {"quit", Quit},
    {"countexecstack", CountExecStack},
    {"execstack", ExecStack},
    {"start", psDropOperands<0>, psWeak},
    {"terminate", Quit, psWeak},
    {"skip", Skip, psWeak},
    {"break", psDropOperands<1>, psWeak},
    {"trace", psDropOperands<1>, psWeak},
    {"debug", Debug, psWeak},
    {"debugfont", psDropOperands<1>, psWeak},
    {"dump", psDropOperands<0>, psWeak},
    {"dumpobj", psDropOperands<0>, psWeak},
};

}  // namespace

psOperatorTable psControlOperators() {
  return control_operators;
}

psOperatorTable psErrorHandlers() {
  // Static, so all callers share one array, as the pointer arithmetic in RecordAndStop requires.
  // Its size is the value of VMError, so a code added after that one would get no handler.
  static const auto handlers = [] {
    std::array<psOperatorEntry, static_cast<std::size_t>(psErrorCode::VMError)> rows;
    for (std::size_t i = 0; i < rows.size(); ++i)
      rows[i] = {psErrorTable()[i].name, RecordAndStop};
    return rows;
  }();
  return handlers;
}

std::vector<psObject> psExecutionStack(psInterpreter& ps) {
  std::vector<psObject> objects;
  for (const psFrame& frame : ps.Frames()) {
    // A frame without a kind is a procedure under way, listed as the part still to run: after two
    // of five elements, the interval starts at 2 and has length 3. Plain frames give their object,
    // and loops and stopped give their name.
    if (!frame.kind) {
      objects.push_back(frame.object.Interval(frame.next - frame.object.AsArray().data(),
                                              frame.end - frame.next));
    } else if (frame.kind->role == psFrameKind::Role::Plain && !frame.object.IsNull()) {
      objects.push_back(frame.object);
    } else {
      objects.push_back(ps.Name(frame.kind->name).Executable());
    }
  }
  return objects;
}
