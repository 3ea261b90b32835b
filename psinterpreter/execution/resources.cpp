#include "psinterpreter/execution/resources.h"

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/filters.h"
#include "psinterpreter/operators/tables.h"

namespace {

constexpr std::string_view categories[] = {"Category",
                                           "Generic",
                                           "Font",
                                           "CIDFont",
                                           "CMap",
                                           "FontSet",
                                           "Encoding",
                                           "Form",
                                           "Pattern",
                                           "ProcSet",
                                           "ColorSpace",
                                           "Halftone",
                                           "IdiomSet",
                                           "InkParams",
                                           "TrapParams",
                                           "OutputDevice",
                                           "ControlLanguage",
                                           "Localization",
                                           "PDLResource",
                                           "HWOptions",
                                           "Filter",
                                           "ColorSpaceFamily",
                                           "ColorRendering",
                                           "Emulator",
                                           "IODevice",
                                           "ColorRenderingType",
                                           "FMapType",
                                           "FontType",
                                           "FormType",
                                           "HalftoneType",
                                           "ImageType",
                                           "PatternType",
                                           "FunctionType",
                                           "ShadingType",
                                           "TrappingType"};

constexpr psOperatorEntry color_rendering_procedures[] = {
    {"GetHalftoneName", psOperatorNotImplemented},
    {"GetPageDeviceName", psOperatorNotImplemented},
    {"GetSubstituteCRD", psOperatorNotImplemented},
};
constexpr psOperatorEntry trapping_procedures[] = {
    {"currenttrapparams", psOperatorNotImplemented},
    {"settrapparams", psOperatorNotImplemented},
    {"settrapzone", psOperatorNotImplemented},
};

// Prologs choose their road by these lists, so they name only what works.
void DefineImplicitResources(psInterpreter& ps) {
  const auto names = [&](std::string_view category, std::span<const std::string_view> keys) {
    for (const std::string_view key : keys)
      psDefineResource(ps, category, ps.Name(key), ps.Name(key));
  };
  const auto numbers = [&](std::string_view category, std::initializer_list<int> keys) {
    for (const int key : keys)
      psDefineResource(ps, category, psObject::Integer(key), psObject::Integer(key));
  };
  constexpr std::string_view families[] = {"DeviceGray", "DeviceRGB",  "DeviceCMYK", "Pattern",
                                           "Indexed",    "Separation", "DeviceN"};
  constexpr std::string_view devices[] = {"%FolvaneEngine%", "%FolvaneConverter%",
                                          "%FolvaneViewer%", "%FolvanePrinter%"};
  names("Filter", psFilterNames());
  names("ColorSpaceFamily", families);
  names("IODevice", devices);
  numbers("ColorRenderingType", {1});
  numbers("FMapType", {2, 3, 4, 5, 6, 7, 8, 9});
  numbers("FontType", {0, 1, 2, 3, 9, 10, 11, 42});
  numbers("FormType", {1});
  numbers("HalftoneType", {1, 2, 3, 4, 5, 6, 9, 10, 16, 100});
  numbers("ImageType", {1, 3, 4});
  numbers("PatternType", {1, 2});
  numbers("FunctionType", {0, 2, 3});
  numbers("ShadingType", {1, 2, 3, 4, 5, 6, 7});
  for (const char* intent :
       {"AbsoluteColorimetric", "RelativeColorimetric", "Saturation", "Perceptual"}) {
    psDefineResource(ps, "ColorRendering", ps.Name(intent), psObject::Dict(&ps.Memory().NewDict()));
  }
}

}  // namespace

void psCreateResourceRoots(psInterpreter& ps) {
  for (const std::string_view category : categories) {
    psDict& implementation = ps.Memory().NewDict();
    ps.DefineOperators(implementation, psGenericCategoryOperators());
    implementation.Put("Category", ps.Name(category));
    psDefineResource(ps, "Category", ps.Name(category), psObject::Dict(&implementation));
  }
  DefineImplicitResources(ps);
  psInstallProcSet(ps, "ColorRendering", color_rendering_procedures);
  psInstallProcSet(ps, "Trapping", trapping_procedures);
}

void psDefineResource(psInterpreter& ps, std::string_view category, const psObject& key,
                      const psObject& instance) {
  // A local instance would hide the new one.
  if (ps.Memory().IsGlobal()) {
    if (psDict* local = ps.Dicts().local_resources->FindDict(category)) local->Remove(key);
  }
  psDict& root =
      ps.Memory().IsGlobal() ? *ps.Dicts().global_resources : *ps.Dicts().local_resources;
  if (!root.FindDict(category)) root.Put(category, psObject::Dict(&ps.Memory().NewDict()));
  root.FindDict(category)->Put(key, instance);
}

void psUndefineResource(psInterpreter& ps, std::string_view category, const psObject& key) {
  if (psDict* local = ps.Dicts().local_resources->FindDict(category)) local->Remove(key);
  if (!ps.Memory().IsGlobal()) return;
  if (psDict* global = ps.Dicts().global_resources->FindDict(category)) global->Remove(key);
}

std::vector<const psDict*> psVisibleInstances(psInterpreter& ps, std::string_view category) {
  std::vector<const psDict*> visible;
  for (const psDict* root : {ps.Dicts().local_resources, ps.Dicts().global_resources}) {
    if (ps.Memory().IsGlobal() && !root->IsGlobal()) continue;
    if (const psDict* instances = root->FindDict(category)) visible.push_back(instances);
  }
  return visible;
}

std::optional<psObject> psFindResource(psInterpreter& ps, std::string_view category,
                                       const psObject& key) {
  for (const psDict* instances : psVisibleInstances(ps, category)) {
    if (const psObject* instance = instances->Find(key)) return *instance;
  }
  return std::nullopt;
}

void psFillProcSet(psInterpreter& ps, psDict& dictionary, std::span<const psOperatorEntry> rows) {
  for (const psOperatorEntry& row : rows) {
    const psObject entry = psObject::Operator(row);
    dictionary.Put("Varkel_" + std::string(row.name), entry);
    // Bound already: programs take such procedures out of a dictionary that isn't on the stack.
    dictionary.Put(row.name, ps.Memory().NewArray({entry}).Executable());
  }
}

psDict& psInstallProcSet(psInterpreter& ps, std::string_view name,
                         std::span<const psOperatorEntry> rows) {
  psDict& dictionary = ps.Memory().NewDict();
  psFillProcSet(ps, dictionary, rows);
  psDefineResource(ps, "ProcSet", ps.Name(name), psObject::Dict(&dictionary));
  return dictionary;
}
