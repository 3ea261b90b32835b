// What a job finds when it begins.
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/execution/resources.h"
#include "psinterpreter/operators/tables.h"

namespace {

// CreateDictionaries calls this with global memory current, so the empty arrays are global
// although the dictionary that holds them is local.
void FillErrorState(psMemory& memory, psDict& state) {
  for (const char* key : {"newerror", "recordstacks", "binary"})
    state.Put(key, psObject::Boolean(false));
  for (const char* key : {"errorinfo", "ostack", "estack", "dstack"})
    state.Put(key, memory.NewArray(0));
  state.Put("errorname", memory.Name(""));
  state.Put("command", psObject());
}

}  // namespace

void psInterpreter::CreateDictionaries() {
  // Global memory is current until the function returns; own_area in `create` overrides that for
  // one dictionary at a time.
  const psMemory::Area area(memory_, true);
  constexpr bool global = true, local = false;
  // Those with a name stand in systemdict.
  const auto create = [this](bool is_global, std::string_view name = {}) {
    const psMemory::Area own_area(memory_, is_global);
    psDict& dictionary = memory_.NewDict();
    Keep(psObject::Dict(&dictionary));
    if (!name.empty()) dicts_.systemdict->Put(name, psObject::Dict(&dictionary));
    return &dictionary;
  };
  // A calculator gets the operators and a dictionary stack. Its empty names keep globaldict and
  // userdict out of systemdict, and the return below skips all the rest.
  const bool is_calculator = mode_ == psMode::Calculator;
  // Must come first and without a name: `create` puts names into systemdict, whose pointer is set
  // only here.
  psDict& systemdict = *(dicts_.systemdict = create(global));
  dicts_.globaldict = create(global, is_calculator ? "" : "globaldict");
  dicts_.userdict = create(local, is_calculator ? "" : "userdict");
  dicts_.internaldict = create(global);
  dict_stack_ = {dicts_.systemdict, dicts_.globaldict, dicts_.userdict};
  for (const auto table : psOperatorTables)
    DefineOperators(systemdict, table());
  if (is_calculator) return;

  systemdict.Put("systemdict", psObject::Dict(&systemdict));
  systemdict.Put("languagelevel", psObject::Integer(settings_.language_level));
  dicts_.font_directory = create(local, "FontDirectory");
  dicts_.global_font_directory = create(global, "GlobalFontDirectory");
  dicts_.errordict = create(local, "errordict");
  dicts_.error_state = create(local, "$error");
  dicts_.statusdict = create(local, "statusdict");
  dicts_.system_parameters = create(global, "SystemParameters");
  dicts_.user_parameters = create(local, "UserParameters");
  dicts_.page_device_parameters = create(global, "PageDeviceParameters");
  dicts_.local_resources = create(local);
  dicts_.global_resources = create(global);
  // internaldict has no entry in systemdict. It holds itself so that `//InternalDict` finds it,
  // through the second lookup in the scanner's ScanSlashedName.
  dicts_.internaldict->Put("InternalDict", psObject::Dict(dicts_.internaldict));
  create(global, "pdfMark");
  create(global, "fontElement");

  DefineOperators(*dicts_.errordict, psErrorHandlers());
  FillErrorState(memory_, *dicts_.error_state);
  psFillParameters(*this, *create(global, "currentdistillerparams"));
  psStatusDictFill(*this);
  psCreateResourceRoots(*this);
  psInstallFonts(*this);
  // Stands last because each `create` with a name, down to currentdistillerparams, still puts an
  // entry into systemdict.
  systemdict.SetAccess(psAccess::ReadOnly);
}
