// The operators with which programs of the first language level speak to a printer. They read and
// write the parameter dictionaries, or make requests of the page device; the rest have fixed
// answers.
#include <algorithm>

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

using ParameterDict = psDict* psInterpreter::StandardDicts::*;
// Pointers to members, so that the constant table below can name a dictionary before there is an
// interpreter. They are resolved with ps.Dicts().*dictionary at the time of the call.
constexpr ParameterDict in_system = &psInterpreter::StandardDicts::system_parameters;
constexpr ParameterDict in_user = &psInterpreter::StandardDicts::user_parameters;
constexpr ParameterDict in_device = &psInterpreter::StandardDicts::page_device_parameters;

// ---- Operators that stand for one parameter

struct ParameterRow {
  std::string_view name;  // of the operator
  ParameterDict dictionary;
  std::string_view key;
  psType type;
  // Lets a reading operator push 0 where it would otherwise raise undefined. AccessParameter then
  // looks for an integer whatever the row's type says, so it suits integer rows alone.
  bool defaults_to_zero = false;
};
// Adding a row is enough to define an operator, since parameter_accessors is built from this
// table. The prefix "set" decides the direction: such a row writes its key, any other reads it.
// The lookup takes the first row with a matching name, so names mustn't repeat.
constexpr ParameterRow parameter_rows[] = {
    {"accuratescreens", in_user, "AccurateScreens", psType::Boolean},
    {"setaccuratescreens", in_user, "AccurateScreens", psType::Boolean},
    {"doprinterrors", in_system, "DoPrintErrors", psType::Boolean},
    {"setdoprinterrors", in_system, "DoPrintErrors", psType::Boolean},
    {"dostartpage", in_system, "DoStartPage", psType::Boolean},
    {"setdostartpage", in_system, "DoStartPage", psType::Boolean},
    {"setdosysstart", in_system, "StartupMode", psType::Boolean},
    {"duplexmode", in_system, "Duplex", psType::Boolean},
    {"jobname", in_user, "JobName", psType::String},
    {"jobtimeout", in_user, "JobTimeout", psType::Integer},
    {"setjobtimeout", in_system, "JobTimeout", psType::Integer},
    {"mirrorprint", in_device, "MirrorPrint", psType::Boolean},
    {"tumble", in_device, "Tumble", psType::Boolean},
    {"pagecount", in_system, "PageCount", psType::Integer},
    {"ramsize", in_system, "RamSize", psType::Integer},
    {"revision", in_system, "Revision", psType::Integer},
    {"realformat", in_system, "RealFormat", psType::String},
    {"setprintername", in_system, "PrinterName", psType::String},
    {"buildtime", in_system, "BuildTime", psType::Integer, true},
    {"byteorder", in_user, "ByteOrder", psType::Integer, true},
    {"waittimeout", in_device, "WaitTimeout", psType::Integer, true},
};

psObject RequiredParameter(psInterpreter& ps, ParameterDict dictionary, std::string_view key,
                           psType type) {
  const auto value = (ps.Dicts().*dictionary)->Find(key, type);
  if (!value) psThrow(psErrorCode::Undefined);
  return *value;
}

psObject IntegerOrZero(psInterpreter& ps, ParameterDict dictionary, std::string_view key) {
  return (ps.Dicts().*dictionary)->Find(key, psType::Integer).value_or(psObject::Integer(0));
}

// Changes a parameter that the dictionary already has. For an unknown key the value is dropped
// without an error, and the callers have popped it by then, so the operand is consumed either way.
void ReplaceParameter(psInterpreter& ps, ParameterDict dictionary, std::string_view key,
                      const psObject& value) {
  if ((ps.Dicts().*dictionary)->Find(key)) (ps.Dicts().*dictionary)->Put(key, value);
}

// One function serves all rows and learns from the name of the running operator which one is
// meant. The result of find isn't compared with the end, which holds as long as this function is
// registered through parameter_accessors and under no other name.
void AccessParameter(psInterpreter& ps) {
  const auto& row =
      *std::ranges::find(parameter_rows, ps.CurrentOperator().name, &ParameterRow::name);
  if (row.name.starts_with("set"))
    return ReplaceParameter(ps, row.dictionary, row.key, ps.Pop(row.type));
  ps.Push(row.defaults_to_zero ? IntegerOrZero(ps, row.dictionary, row.key)
                               : RequiredParameter(ps, row.dictionary, row.key, row.type));
}

// Worked out at compile time, one entry for each row and in the same order, so the operator names
// can't drift apart from the rows that AccessParameter searches.
constexpr auto parameter_accessors = [] {
  std::array<psOperatorEntry, std::size(parameter_rows)> rows{};
  for (std::size_t i = 0; i < rows.size(); ++i)
    rows[i] = {parameter_rows[i].name, AccessParameter};
  return rows;
}();

// ---- Other questions

// In whole numbers.
std::optional<psPoint> DevicePair(psInterpreter& ps, std::string_view key) {
  // A missing entry and an array of fewer than two elements both count as no pair. The caller
  // decides what that means: RequiredPair raises undefined, Resolution and PageParams put in a
  // default.
  const auto array = ps.Dicts().page_device_parameters->Find(key, psType::Array);
  if (!array || array->Length() < 2) return std::nullopt;
  return psPoint{static_cast<double>(array->AsArray()[0].AsInteger()),
                 static_cast<double>(array->AsArray()[1].AsInteger())};
}

psPoint RequiredPair(psInterpreter& ps, std::string_view key) {
  const auto pair = DevicePair(ps, key);
  if (!pair) psThrow(psErrorCode::Undefined);
  return *pair;
}

// The cast cuts off any fraction, so 299.9 would be pushed as 299. The numbers are pushed from
// left to right, and the last one ends up on top.
void PushWhole(psInterpreter& ps, std::initializer_list<double> numbers) {
  for (const double number : numbers)
    ps.PushInteger(static_cast<std::int64_t>(number));
}

void Margins(psInterpreter& ps) {
  const psPoint margins = RequiredPair(ps, "Margins");
  // The device keeps the left margin first, while the operators have the top margin first.
  // SetMargins turns the pair the other way: "10 20 setmargins" requests [20 10], and from that
  // pair this pushes 10 20.
  PushWhole(ps, {margins.y, margins.x});
}

void PageMargin(psInterpreter& ps) {
  PushWhole(ps, {RequiredPair(ps, "PageOffset").x});
}

void Resolution(psInterpreter& ps) {
  // Stands in when the device has no HWResolution. There are 72 points to the inch, so 2 dots per
  // point make 144. Just the horizontal value is pushed.
  const double usual = 72.0 * ps.Settings().dots_per_point;
  PushWhole(ps, {DevicePair(ps, "HWResolution").value_or(psPoint{usual, usual}).x});
}

// The orientation decides the order of the size and which offset goes with it. For a PageSize of
// [612 792] without an offset, orientation 0 gives "792 612 0 0", and any other orientation gives
// "612 792 0 1". Missing pairs count as zeros.
void PageParams(psInterpreter& ps) {
  const psPoint size = DevicePair(ps, "PageSize").value_or(psPoint());
  const psPoint offset = DevicePair(ps, "PageOffset").value_or(psPoint());
  if (IntegerOrZero(ps, in_device, "Orientation").AsInteger() != 0)
    return PushWhole(ps, {size.x, size.y, offset.x, 1});
  PushWhole(ps, {size.y, size.x, offset.y, 0});
}

void PageStackOrder(psInterpreter& ps) {
  // The operator's boolean is the opposite of OutputFaceUp. SetPageStackOrder negates in the same
  // way, so both must change together.
  ps.PushBoolean(!ps.Dicts().page_device_parameters->Get("OutputFaceUp").AsBoolean());
}

void DoSysStart(psInterpreter& ps) {
  ps.PushBoolean(RequiredParameter(ps, in_device, "StartupMode", psType::Integer).AsInteger() == 0);
}

// The job and wait timeouts come from the system parameters, the one for manual feed from the page
// device. SetDefaultTimeouts uses the same places, and pops in the reverse of the order pushed
// here.
void DefaultTimeouts(psInterpreter& ps) {
  ps.Push(IntegerOrZero(ps, in_system, "JobTimeout"));
  ps.Push(IntegerOrZero(ps, in_device, "ManualFeedTimeout"));
  ps.Push(IntegerOrZero(ps, in_system, "WaitTimeout"));
}

void SetDefaultTimeouts(psInterpreter& ps) {
  // Checked before the first pop, so that a stack with too few operands raises its error while all
  // three parameters are still unchanged.
  ps.Require(3);
  ReplaceParameter(ps, in_system, "WaitTimeout", ps.Pop(psType::Integer));
  ReplaceParameter(ps, in_device, "ManualFeedTimeout", ps.Pop(psType::Integer));
  ReplaceParameter(ps, in_system, "JobTimeout", ps.Pop(psType::Integer));
}

void PrinterName(psInterpreter& ps) {
  const auto name = ps.Dicts().system_parameters->Find("PrinterName", psType::String);
  // The program supplies the string to be filled and gets back the part that was written. Without
  // a printer name that part is empty.
  ps.Push(psCopyIntoString(ps.Pop(), name ? name->AsText() : ""));
}

void ProcessColors(psInterpreter& ps) {
  // Counts the components of the current colour space, so the answer changes when the program
  // selects another space.
  ps.PushInteger(ps.GState().color_space->components);
}

void AppleTalkType(psInterpreter& ps) {
  // A new string for each call, so a program that writes into its answer doesn't alter the next
  // one.
  ps.Push(ps.Memory().NewString("SpoolerControlledPrinter"));
}

void CheckPassword(psInterpreter& ps) {
  const std::string given = psObjectToText(ps.Pop());
  // Both sides are compared as text, so the stored password and the operand needn't have the same
  // type. A password that isn't in the dictionary matches nothing, not even an empty operand.
  const auto matches = [&](std::string_view key) {
    const psObject* password = ps.Dicts().system_parameters->Find(key);
    return password && psObjectToText(*password) == given;
  };
  ps.PushBoolean(matches("StartJobPassword") || matches("SystemParamsPassword"));
}

// For questions whose operands make no difference to the answer. They are dropped unread before
// the answer is pushed: checkscreen loses two operands and leaves three zeros.
template <std::size_t operands, void (*answer)(psInterpreter&)>
void DropAndAnswer(psInterpreter& ps) {
  ps.Drop(operands);
  answer(ps);
}

void Emulate(psInterpreter& ps) {
  // The object just below the top tells the two forms apart: if it is a dictionary there are three
  // operands to drop, otherwise two.
  ps.Drop(ps.Top(1).Is(psType::Dict) ? 3 : 2);
}

// ---- Requests of the page device

void Request(psInterpreter& ps,
             std::initializer_list<std::pair<std::string_view, psObject>> entries) {
  // The request holds just the given keys. A null value is put in like any other and isn't left
  // out, so psSetPageDevice gets to see it.
  psDict& request = ps.Memory().NewDict();
  for (const auto& [key, value] : entries)
    request.Put(key, value);
  psSetPageDevice(ps, request);
}

// Each number passes through a real object, so AsInteger converts it by the rule it has for a
// program's own reals, not by a plain C++ cast.
psObject IntegerArray(psInterpreter& ps, std::initializer_list<double> numbers) {
  std::vector<psObject> elements;
  for (const double number : numbers)
    elements.push_back(psObject::Integer(psObject::Real(number).AsInteger()));
  return ps.Memory().NewArray(elements);
}

// The operator's name says which: "a4", "a4small", "a4tray"; "note" keeps the size.
void RequestPaper(psInterpreter& ps) {
  constexpr double margin = 25;
  std::string_view name = ps.CurrentOperator().name;
  // "a4tray" becomes "a4" here. The ending "small" stays on, so psPaperSize has to know names such
  // as "a4small" and "lettersmall" in full.
  if (name.ends_with("tray")) name.remove_suffix(4);
  const bool is_note = name == "note";
  const psPageDevice& device = *ps.GState().device;
  // For "note" the size of the current device is needed just to work out the bounding box. The
  // request itself carries a null PageSize.
  const auto [width, height] = is_note ? psPoint{device.width, device.height} : psPaperSize(name);
  // These papers get an imaging box that lies 25 units inside each edge: a page of 612 by 792
  // gives [25 25 587 767]. The others send a null box.
  const bool is_small = is_note || name.ends_with("small");
  // Allocated in the interpreter's memory and not on the C++ stack, because the request below
  // keeps its address.
  psDict& policies = ps.Memory().NewDict();
  policies.Put("PageSize", psObject::Integer(7));
  Request(ps, {{"ImagingBBox",
                is_small ? IntegerArray(ps, {margin, margin, width - margin, height - margin})
                         : psObject()},
               {"PageSize", is_note ? psObject() : IntegerArray(ps, {width, height})},
               {"Policies", psObject::Dict(&policies)}});
}

void SetDuplexMode(psInterpreter& ps) {
  Request(ps, {{"Duplex", psObject::Boolean(ps.PopBoolean())}});
}

void SetMirrorPrint(psInterpreter& ps) {
  Request(ps, {{"MirrorPrint", psObject::Boolean(ps.PopBoolean())}});
}

void SetTumble(psInterpreter& ps) {
  Request(ps, {{"Tumble", psObject::Boolean(ps.PopBoolean())}});
}

void SetPageStackOrder(psInterpreter& ps) {
  Request(ps, {{"OutputFaceUp", psObject::Boolean(!ps.PopBoolean())}});
}

void SetMargins(psInterpreter& ps) {
  const auto [top, left] = ps.PopPoint();
  Request(ps, {{"Margins", IntegerArray(ps, {left, top})}});
}

void SetPageMargin(psInterpreter& ps) {
  // The second element is a fixed 0, so each use also requests a zero offset in that direction.
  // PageMargin reads back the first element alone.
  Request(ps, {{"PageOffset", IntegerArray(ps, {ps.PopNumber(), 0})}});
}

void SetPage(psInterpreter& ps) {
  // The operands are taken from the top of the stack down, so the orientation has to be popped
  // before the size that lies beneath it.
  const psObject orientation = psObject::Integer(ps.PopInteger());
  const auto [width, height] = ps.PopPoint();
  Request(ps, {{"Orientation", orientation}, {"PageSize", IntegerArray(ps, {width, height})}});
}

void SetPageParams(psInterpreter& ps) {
  const psObject orientation = psObject::Integer(ps.PopInteger());
  const psObject offset = psObject::Integer(ps.PopInteger());
  const auto [width, height] = ps.PopPoint();
  Request(ps, {{"Orientation", orientation},
               {"PageOffset", offset},
               {"PageSize", IntegerArray(ps, {width, height})}});
}

void SetResolution(psInterpreter& ps) {
  const double dots = ps.PopNumber();
  // The single operand serves both directions: "300 setresolution" requests [300 300].
  Request(ps, {{"HWResolution", IntegerArray(ps, {dots, dots})}});
}

// An entry for RequestPaper must have a name that psPaperSize knows once "tray" is removed. The
// counts given to psDropOperands and DropAndAnswer must equal the operator's number of operands,
// or the program's stack is left shifted.
constexpr psOperatorEntry status_operators[] = {
    {"a3tray", RequestPaper},
    {"a4tray", RequestPaper},
    {"b5tray", RequestPaper},
    {"ledgertray", RequestPaper},
    {"legaltray", RequestPaper},
    {"lettertray", RequestPaper},
    {"11x17tray", RequestPaper},
    {"margins", Margins},
    {"setmargins", SetMargins},
    {"pagemargin", PageMargin},
    {"setpagemargin", SetPageMargin},
    {"resolution", Resolution},
    {"setresolution", SetResolution},
    {"pageparams", PageParams},
    {"setpageparams", SetPageParams},
    {"setpage", SetPage},
    {"pagestackorder", PageStackOrder},
    {"setpagestackorder", SetPageStackOrder},
    {"setduplexmode", SetDuplexMode},
    {"setmirrorprint", SetMirrorPrint},
    {"settumble", SetTumble},
    {"newsheet", psShowPage},
    {"dosysstart", DoSysStart},
    {"defaulttimeouts", DefaultTimeouts},
    {"setdefaulttimeouts", SetDefaultTimeouts},
    {"printername", PrinterName},
    {"processcolors", ProcessColors},
    {"product", psPushProduct},
    {"appletalktype", AppleTalkType},
    {"checkpassword", CheckPassword},
    {"checkscreen", DropAndAnswer<2, psPushIntegers<0, 0, 0>>},
    {"diskonline", psPushBoolean<true>},
    {"firstside", psPushBoolean<true>},
    {"diskstatus", psPushIntegers<0, 0>},
    {"manualfeed", psPushBoolean<false>},
    {"hardwareiomode", psPushIntegers<0>},
    {"manualfeedtimeout", psPushIntegers<0>},
    {"userdiskpercent", psPushIntegers<0>},
    {"softwareiomode", psPushIntegers<-1>},
    {"sccbatch", DropAndAnswer<1, psPushIntegers<0, 0>>},
    {"sccinteractive", DropAndAnswer<1, psPushIntegers<0, 0>>},
    {"emulate", Emulate},
    {"setsoftwareiomode", psDropOperands<1>},
    {"sethardwareiomode", psDropOperands<1>},
    {"setuserdiskpercent", psDropOperands<1>},
    {"initializedisk", psDropOperands<2>},
    {"setsccbatch", psDropOperands<3>},
    {"setsccinteractive", psDropOperands<3>},
};

constexpr psOperatorEntry user_paper_operators[] = {
    {"a3", RequestPaper, psWeak},      {"a4", RequestPaper, psWeak},
    {"a4small", RequestPaper, psWeak}, {"b5", RequestPaper, psWeak},
    {"ledger", RequestPaper, psWeak},  {"legal", RequestPaper, psWeak},
    {"letter", RequestPaper, psWeak},  {"lettersmall", RequestPaper, psWeak},
    {"note", RequestPaper, psWeak},    {"11x17", RequestPaper, psWeak},
};

// No device is touched. devforall drops its operands without running the procedure, as if there
// were nothing to list.
constexpr psOperatorEntry storage_device_operators[] = {
    {"devdismount", psDropOperands<1>},
    {"devforall", psDropOperands<2>},
    {"devformat", psDropOperands<3>},
    {"devmount", DropAndAnswer<1, psPushBoolean<true>>},
    {"devstatus", DropAndAnswer<1, psPushBoolean<false>>},
};

}  // namespace

// Follows the pointers to statusdict, userdict and systemdict at once, so these must exist before
// the call. The tray operators go into statusdict, the plain paper names into userdict.
void psStatusDictFill(psInterpreter& ps) {
  ps.DefineOperators(*ps.Dicts().statusdict, parameter_accessors);
  ps.DefineOperators(*ps.Dicts().statusdict, status_operators);
  ps.DefineOperators(*ps.Dicts().userdict, user_paper_operators);
  ps.DefineOperators(*ps.Dicts().systemdict, storage_device_operators);
}
