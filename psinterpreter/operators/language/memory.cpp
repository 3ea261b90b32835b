// Save and restore, local and global memory, and user objects.
#include "psinterpreter/operators/tables.h"

namespace {

void Save(psInterpreter& ps) {
  // Room for the result is asked for before anything is saved, so the push at the end finds it.
  ps.Reserve(1);
  const std::uint32_t number = ps.Memory().Save();
  try {
    // Memory and graphics must agree on the saves that are open. If the graphics refuse this one,
    // the memory's save is undone before the error goes on.
    ps.Graphics().PushFloor(number);
  } catch (const psError&) {
    ps.Memory().Restore(number);
    throw;
  }
  // One entry for each open save, in order, which is what Restore relies on when it uses the level
  // as an index.
  ps.registers.saved_modes.push_back(ps.registers.modes);
  ps.Push(psObject::Save(number));
}

// What was made since the save stays as long as something refers to it.
void Restore(psInterpreter& ps) {
  const std::uint32_t number = ps.Pop().AsSave();
  ps.Memory().Restore(number);
  ps.Graphics().UnwindSave(number);
  // Read after the memory is restored, the level counts the saves still open and so points at the
  // modes of the save just undone. With three open, restoring the second leaves level 1:
  // saved_modes[1] is put back and the list shrinks to one.
  const std::size_t level = ps.Memory().SaveLevel();
  ps.registers.modes = ps.registers.saved_modes[level];
  ps.registers.saved_modes.resize(level);
}

void SetGlobal(psInterpreter& ps) {
  ps.Memory().SetGlobal(ps.PopBoolean());
}

void CurrentGlobal(psInterpreter& ps) {
  ps.PushBoolean(ps.Memory().IsGlobal());
}

void Gcheck(psInterpreter& ps) {
  const psObject object = ps.Pop();
  // A save object never counts as global, whatever it says itself.
  ps.PushBoolean(object.IsGlobal() && !object.Is(psType::Save));
}

void StartJob(psInterpreter& ps) {
  // The request is always declined: both operands go and false is the answer.
  ps.Drop(2);
  ps.PushBoolean(false);
}

void VmStatus(psInterpreter& ps) {
  ps.PushInteger(static_cast<std::int64_t>(ps.Memory().SaveLevel()));
  // Only the save level is measured; the two numbers after it are fixed.
  psPushIntegers<0, 50'000'000>(ps);
}

void VmReclaim(psInterpreter& ps) {
  const std::int32_t request = ps.PopInteger();
  // 0 turns automatic collection on, -1 and -2 turn it off. 1 and 2 leave that setting alone and
  // collect at once; other numbers do nothing.
  if (request >= -2 && request <= 0) ps.registers.collects = request == 0;
  if (request != 1 && request != 2) return;
  ps.Collect();
  ps.CheckTime();
}

void SetVmThreshold(psInterpreter& ps) {
  // The threshold is checked but not kept.
  if (ps.PopInteger() < -1) psThrow(psErrorCode::RangeCheck);
}

std::optional<psObject> FindUserObjects(psInterpreter& ps) {
  return ps.Dicts().userdict->Find("UserObjects", psType::Array);
}

void UserObjects(psInterpreter& ps) {
  if (const auto objects = FindUserObjects(ps)) ps.Push(*objects);
}

void DefineUserObject(psInterpreter& ps) {
  const psObject object = ps.Pop();
  const std::int64_t index = ps.PopInteger();
  if (index < 0) psThrow(psErrorCode::RangeCheck);
  std::optional<psObject> objects = FindUserObjects(ps);
  // The array grows just far enough: index 5 with 3 objects present makes a new array of 6, copies
  // the 3 and replaces the entry in userdict.
  if (!objects || index >= objects->Length()) {
    // The new array is made in local memory, whatever setglobal has chosen.
    const psMemory::Area local(ps.Memory(), false);
    const psObject longer = ps.Memory().NewArray(index + 1);
    if (objects) psCopyIntoArray(longer, objects->AsArray());
    ps.Dicts().userdict->Put("UserObjects", longer);
    objects = longer;
  }
  objects->Set(index, object);
}

void ExecUserObject(psInterpreter& ps) {
  const std::int32_t index = ps.PopInteger();
  const auto objects = FindUserObjects(ps);
  if (!objects) psThrow(psErrorCode::Undefined);
  ps.Schedule(objects->Interval(index, 1).AsArray()[0]);
}

void UndefineUserObject(psInterpreter& ps) {
  const std::int32_t index = ps.PopInteger();
  const auto objects = FindUserObjects(ps);
  // An index outside the array is ignored. Inside it the place is set to null and the array keeps
  // its length.
  if (objects && index >= 0 && std::cmp_less(index, objects->Length())) objects->Set(index, {});
}

constexpr psOperatorEntry memory_operators[] = {
    {"save", Save},
    {"restore", Restore},
    {"setglobal", SetGlobal},
    {"setshared", SetGlobal},
    {"currentglobal", CurrentGlobal},
    {"currentshared", CurrentGlobal},
    {"gcheck", Gcheck},
    {"scheck", Gcheck},
    {"startjob", StartJob},
    {"vmstatus", VmStatus},
    {"vmreclaim", VmReclaim},
    {"setvmthreshold", SetVmThreshold},
    {"UserObjects", UserObjects, psWeak},
    {"defineuserobject", DefineUserObject},
    {"execuserobject", ExecUserObject},
    {"undefineuserobject", UndefineUserObject},
};

}  // namespace

psOperatorTable psMemoryOperators() {
  return memory_operators;
}
