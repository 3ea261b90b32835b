// Parameters of the system, the user and the caches. They are kept for the program to read back;
// none of them changes how the interpreter works.
#include "psinterpreter/operators/tables.h"

namespace {

using StandardDict = psDict* psInterpreter::StandardDicts::*;
// Pointers to members pick the dictionary at compile time, so one pair of templates serves both
// the system's and the user's parameters. Which interpreter they belong to is settled only when
// the operator runs.
constexpr StandardDict of_system = &psInterpreter::StandardDicts::system_parameters;
constexpr StandardDict of_user = &psInterpreter::StandardDicts::user_parameters;

template <StandardDict parameters>
void CurrentParameters(psInterpreter& ps) {
  // The program gets a copy. Putting keys into it doesn't change the stored parameters; for that
  // it has to go through the matching set operator.
  ps.Push((ps.Dicts().*parameters)->Copy());
}

template <StandardDict parameters>
void SetParameters(psInterpreter& ps) {
  (ps.Dicts().*parameters)->PutAll(ps.PopDict());
}

void SetDeviceParameters(psInterpreter& ps) {
  const psDict& given = ps.PopDict();
  // The device's name lies below the dictionary and is taken off whether or not statusdict knows
  // it. Parameters for an unknown device are dropped without an error.
  if (psDict* device = ps.Dicts().statusdict->FindDict(ps.Pop().AsText())) device->PutAll(given);
}

void CurrentDeviceParameters(psInterpreter& ps) {
  const psDict* device = ps.Dicts().statusdict->FindDict(ps.Pop().AsText());
  // An unknown device answers with a new, empty dictionary, so the program finds one on the stack
  // in either case.
  ps.Push(device ? device->Copy() : ps.Memory().NewDict());
}

void UserPathCacheStatus(psInterpreter& ps) {
  const psDict& system = *ps.Dicts().system_parameters;
  // Leaves a mark and five numbers. With the values from psFillParameters they are 1 1 0 0 0; the
  // two in the middle are fixed, while the others follow what a program has set since. A missing
  // parameter reads as 0.
  psPushMark(ps);
  ps.PushInteger(system.GetInteger("CurUPathCache", 0));
  ps.PushInteger(system.GetInteger("MaxUPathCache", 0));
  psPushIntegers<0, 0>(ps);
  ps.PushInteger(ps.Dicts().user_parameters->GetInteger("MaxUPathItem", 0));
}

// All keys get the same object. For a string that means shared storage, which doesn't matter for
// the one used below, as it has no bytes to write to.
void PutUnderAll(psDict& dictionary, const psObject& value,
                 std::initializer_list<std::string_view> keys) {
  for (const std::string_view key : keys)
    dictionary.Put(key, value);
}

// Nothing is cached under these names: cachestatus reports seven zeros, currentcacheparams leaves
// a mark with nothing above it, and the set operators just clear away their operands.
constexpr psOperatorEntry parameter_operators[] = {
    {"currentsystemparams", CurrentParameters<of_system>},
    {"setsystemparams", SetParameters<of_system>},
    {"currentuserparams", CurrentParameters<of_user>},
    {"setuserparams", SetParameters<of_user>},
    {"currentdevparams", CurrentDeviceParameters},
    {"setdevparams", SetDeviceParameters},
    {"cachestatus", psPushIntegers<0, 0, 0, 0, 0, 0, 0>},
    {"currentcacheparams", psPushMark},
    {"setcacheparams", psClearToMark},
    {"setcachelimit", psDropOperands<1>},
    {"setucacheparams", psClearToMark},
    {"ucachestatus", UserPathCacheStatus},
};

}  // namespace

psOperatorTable psParameterOperators() {
  return parameter_operators;
}

// The three dictionaries reached through ps.Dicts() must exist before this is called; the fourth
// is the caller's. Putting replaces what is there, so a second call would bring these keys back to
// their first values and leave other keys alone.
void psFillParameters(psInterpreter& ps, psDict& distiller) {
  const psObject no = psObject::Boolean(false), zero = psObject::Integer(0);
  const psObject empty = ps.Memory().NewString(0);

  // CurUPathCache and MaxUPathCache, set to 1 here, are the ones UserPathCacheStatus reads back.
  psDict& system = *ps.Dicts().system_parameters;
  PutUnderAll(system, no, {"ByteOrder", "FactoryDefaults"});
  PutUnderAll(system, psObject::Integer(1),
              {"BuildTime",
               "CurDisplayList",
               "CurFontCache",
               "CurFormCache",
               "CurOutlineCache",
               "CurPatternCache",
               "CurScreenStorage",
               "CurSourceList",
               "CurStoredScreenCache",
               "CurUPathCache",
               "MaxDisplayAndSourceList",
               "MaxDisplayList",
               "MaxFontCache",
               "MaxFormCache",
               "MaxImageBuffer",
               "MaxOutlineCache",
               "MaxPatternCache",
               "MaxScreenStorage",
               "MaxSourceList",
               "MaxStoredScreenCache",
               "MaxUPathCache",
               "PageCount",
               "Revision"});
  PutUnderAll(system, zero, {"StartupMode"});
  PutUnderAll(system, empty,
              {"FontResourceDir", "GenericResourceDir", "GenericResourcePathStep", "LicenseID",
               "PrinterName", "RealFormat", "StartJobPassword", "SystemParamsPassword"});

  // MaxUPathItem in this list is the last number UserPathCacheStatus pushes.
  psDict& user = *ps.Dicts().user_parameters;
  PutUnderAll(user, no, {"AccurateScreens", "IdiomRecognition"});
  PutUnderAll(user, zero,
              {"HalftoneMode", "MaxDictStack", "MaxExecStack", "MaxFontItem", "MaxFormItem",
               "MaxLocalVM", "MaxOpStack", "MaxPatternItem", "MaxScreenItem", "MaxSuperScreen",
               "MaxUPathItem", "MinFontCompress", "VMReclaim", "VMThreshold"});
  PutUnderAll(user, empty, {"JobName"});

  // The operators in the table above don't reach this dictionary: they work on the system's and
  // the user's parameters and on the devices in statusdict.
  psDict& device = *ps.Dicts().page_device_parameters;
  PutUnderAll(device, no,
              {"InsertSheet", "ManualFeed", "TraySwitch", "DeferredMediaSelection", "RollFedMedia",
               "MirrorPrint", "NegativePrint", "Duplex", "Tumble", "Collate", "OutputFaceUp",
               "Separations", "UseCIEColor", "Trapping"});
  PutUnderAll(device, zero,
              {"MediaWeight", "LeadingEdge", "MediaPosition", "Orientation", "AdvanceMedia",
               "AdvanceDistance", "CutMedia", "NumCopies", "Jog", "MaxSeparations", "Policies"});
  PutUnderAll(device, empty, {"MediaColor", "MediaType", "MediaClass", "OutputType"});

  PutUnderAll(distiller, no,
              {"AntiAliasColorImages", "AntiAliasGrayImages", "AntiAliasMonoImages",
               "DownsampleColorImages", "DownsampleGrayImages", "DownsampleMonoImages"});
  distiller.Put("CoreDistVersion", psObject::Integer(5000));
}
