// The page device, the end of a page, and the sizes of paper.
#include <algorithm>
#include <array>

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

// Keeps the page device in the graphics state and runs the cycle of pages. psShowPage ends one
// page and begins the next, while psSetPageDevice merges a request into the device, installs it
// and begins a page without ending the one before. Changes are made to a copy of the device that
// then replaces the pointer in the state, so whoever still holds the old device sees it unchanged.
// The program's own procedures are looked up in the device's parameters and called within these
// steps. One table of papers serves the size operators and the lookups by name and by size.
struct Paper {
  std::string_view name;
  int width;  // points
  int height;
};
// The order matters twice. The head of the table becomes operators, and a search by size stops at
// the first match, so 612 by 792 is "letter" and not "lettersmall", and 499 by 709 is "isob5" and
// not "b5".
constexpr Paper papers[] = {
    {"11x17", 792, 1224},    {"ledger", 1224, 792},     {"legal", 612, 1008},
    {"letter", 612, 792},    {"lettersmall", 612, 792}, {"archE", 2592, 3456},
    {"archD", 1728, 2592},   {"archC", 1296, 1728},     {"archB", 864, 1296},
    {"archA", 648, 864},     {"a0", 2384, 3370},        {"a1", 1684, 2384},
    {"a2", 1191, 1684},      {"a3", 842, 1191},         {"a4", 595, 842},
    {"a4small", 595, 842},   {"a5", 420, 595},          {"a6", 297, 420},
    {"a7", 210, 297},        {"a8", 148, 210},          {"a9", 105, 148},
    {"a10", 73, 105},        {"isob0", 2835, 4008},     {"isob1", 2004, 2835},
    {"isob2", 1417, 2004},   {"isob3", 1001, 1417},     {"isob4", 709, 1001},
    {"isob5", 499, 709},     {"isob6", 354, 499},       {"c0", 2599, 3677},
    {"c1", 1837, 2599},      {"c2", 1298, 1837},        {"c3", 918, 1298},
    {"c4", 649, 918},        {"c5", 459, 649},          {"c6", 323, 459},
    {"b5", 499, 709},        {"flsa", 612, 936},        {"flse", 612, 936},
    {"halfletter", 396, 612}};
// Ends with "c6". The rows from "b5" on can be looked up but have no operator, so a row inserted
// before them pushes "c6" out unless this count grows too.
constexpr std::size_t papers_in_systemdict = 36;

// An array of another length, or one holding something that is not a number, counts the same as an
// absent key.
std::optional<psPoint> PairIn(const psDict& request, std::string_view key) {
  const auto array = request.Find(key, psType::Array);
  if (!array || array->Length() != 2 || !std::ranges::all_of(array->AsArray(), &psObject::IsNumber))
    return std::nullopt;
  return psPoint{array->AsArray()[0].AsNumber(), array->AsArray()[1].AsNumber()};
}

std::optional<psObject> DeviceProcedure(psInterpreter& ps, std::string_view key) {
  const psObject& parameters = ps.GState().device->parameters;
  return parameters.IsNull() ? std::nullopt : parameters.AsDict().Find(key, psType::Array);
}

// What it leaves of the matrix is the device's from now on.
void Install(psInterpreter& ps) {
  const auto procedure = DeviceProcedure(ps, "Install");
  if (!procedure) return;
  ps.Graphics().InitGraphics();
  ps.Call(*procedure);
  // Copied after the call, so that a device which the procedure itself put in the state is the one
  // carried on.
  auto device = std::make_shared<psPageDevice>(*ps.GState().device);
  device->default_matrix = ps.GState().ctm;
  ps.GState().device = std::move(device);
}

void BeginPage(psInterpreter& ps) {
  ps.Graphics().InitGraphics();
  if (const auto procedure = DeviceProcedure(ps, "BeginPage")) {
    // What the procedure paints does not count as drawing on the page, so the flag gets its
    // earlier value back.
    const bool is_drawn_on = ps.Output().is_drawn_on;
    ps.PushInteger(ps.Graphics().shown_count);
    ps.Call(*procedure);
    ps.Output().EndTiles();
    ps.Output().is_drawn_on = is_drawn_on;
  }
}

enum class AfterPage { IsErased, Stays };

void EndPage(psInterpreter& ps, int reason, AfterPage after = AfterPage::IsErased) {
  // Leaves both counts alone and calls no procedure.
  if (ps.GState().null_device || ps.Output().IsCapturing()) return;
  if (ps.Mode() == psMode::Picture) ps.Finish();
  // Counted before the procedure is asked: jobs that put several pages on a sheet go by it.
  const int number = ps.Graphics().shown_count++;
  if (const auto procedure = DeviceProcedure(ps, "EndPage")) {
    ps.PushInteger(number);
    ps.PushInteger(reason);
    ps.Call(*procedure);
    // On false the page is not emitted, though shown_count has already gone up. If the procedure
    // agrees to every second page, four calls raise shown_count by 4 and page_count by 2.
    if (!ps.PopBoolean()) return;
  }
  ps.Output().EmitPageEnd(after == AfterPage::Stays);
  ++ps.Graphics().page_count;
}

// BeginPage does not follow, so unlike `showpage` this does not reset the graphics state.
void CopyPage(psInterpreter& ps) {
  if (ps.Settings().language_level >= 3) return EndPage(ps, 0);
  EndPage(ps, 1, AfterPage::Stays);
}

void SetPageDevice(psInterpreter& ps) {
  psSetPageDevice(ps, ps.PopDict());
}

void CurrentPageDevice(psInterpreter& ps) {
  const psPageDevice& device = *ps.GState().device;
  // A new dictionary, so keys that the program puts into it do not reach the device.
  psDict& parameters = ps.Memory().NewDict();
  const psObject dots = psObject::Integer(72 * ps.Settings().dots_per_point);
  // Goes in first, so that a resolution among the device's parameters overrides it. At 2 dots per
  // point it is 144 both ways.
  parameters.Put("HWResolution", ps.Memory().NewArray({dots, dots}));
  if (!device.parameters.IsNull()) parameters.PutAll(device.parameters.AsDict());
  // The paper operators change the device's size but not its parameters, so a PageSize in there
  // can be out of date. An absent one compares as unequal too and is filled in.
  if (PairIn(parameters, "PageSize") != psPoint{device.width, device.height}) {
    parameters.Put("PageSize",
                   psNewRealArray(ps.Memory(), std::array{device.width, device.height}));
  }
  ps.Push(parameters);
}

void NullDevice(psInterpreter& ps) {
  psGState& state = ps.GState();
  // The flag makes EndPage return at once, and the clip to an empty path below leaves no area to
  // paint on.
  state.null_device = true;
  state.ctm = state.device->default_matrix;
  state.clip.reset();
  ps.Graphics().Clip(qvPathBuilder().Finish(), FillRule::Winding);
}

void SetSize(psPageDevice& device, psPoint size) {
  device.width = size.x;
  device.height = size.y;
  // Keeps PageRectangle from growing the page to the document's box.
  device.size_was_set = true;
}

void SelectPaper(psInterpreter& ps) {
  auto device = std::make_shared<psPageDevice>(*ps.GState().device);
  // One function serves all the papers: the name of the running operator is the key into the
  // table. Neither the matrix nor the current page is touched.
  SetSize(*device, psPaperSize(ps.CurrentOperator().name));
  ps.GState().device = std::move(device);
  ps.GState().clip.reset();
}

constexpr auto paper_operators = [] {
  std::array<psOperatorEntry, papers_in_systemdict> rows{};
  for (std::size_t i = 0; i < rows.size(); ++i)
    rows[i] = {papers[i].name, SelectPaper, psWeak};
  return rows;
}();

constexpr psOperatorEntry page_operators[] = {
    {"showpage", psShowPage},         {"copypage", CopyPage},
    {"setpagedevice", SetPageDevice}, {"currentpagedevice", CurrentPageDevice},
    {"nulldevice", NullDevice},
};

}  // namespace

psOperatorTable psPageOperators() {
  return page_operators;
}

psOperatorTable psPaperOperators() {
  return paper_operators;
}

// An unknown name gives a zero size.
psPoint psPaperSize(std::string_view name) {
  const auto paper = std::ranges::find(papers, name, &Paper::name);
  if (paper == std::end(papers)) return {};
  return {static_cast<double>(paper->width), static_cast<double>(paper->height)};
}

// Fractions are cut off, not rounded, so 612.4 by 792 is "letter". The sides are not swapped: 792
// by 612 finds nothing and gives an empty name.
std::string_view psPaperName(psPoint size) {
  const auto paper = std::ranges::find_if(papers, [&](const Paper& one) {
    return one.width == std::trunc(size.x) && one.height == std::trunc(size.y);
  });
  return paper == std::end(papers) ? std::string_view() : paper->name;
}

void psShowPage(psInterpreter& ps) {
  EndPage(ps, 0);
  BeginPage(ps);
}

void psSetPageDevice(psInterpreter& ps, const psDict& request) {
  auto device = std::make_shared<psPageDevice>(*ps.GState().device);
  if (const auto size = PairIn(request, "PageSize")) {
    // Thrown while only the copy has changed, so a refused size leaves the device in the state as
    // it was.
    if (size->x <= 0 || size->y <= 0) psThrow(psErrorCode::RangeCheck);
    SetSize(*device, *size);
  }
  // Each pair found replaces the one before and does not add to it, so of several the last key in
  // this list wins. With none, the earlier shift stays.
  for (const std::string_view key : {"ImageShift", "PageOffset", "Margins"}) {
    if (const auto shift = PairIn(request, key))
      device->shift = qvMatrix::Translation(shift->x, shift->y);
  }
  // Starts again from the shift alone, dropping what an earlier Install left in the matrix.
  device->default_matrix = device->shift;
  // The old dictionary is copied because the old device may still be in use. Keys that the request
  // does not name keep their values, procedures included.
  psDict& parameters =
      device->parameters.IsNull() ? ps.Memory().NewDict() : device->parameters.AsDict().Copy();
  parameters.PutAll(request);
  device->parameters = psObject::Dict(&parameters);
  // Has to come before Install, which looks for its procedure in the state's device. Erasing
  // follows Install, so that marks made by that procedure do not stay on the page.
  ps.GState().device = std::move(device);
  Install(ps);
  ps.Output().ErasePage();
  ps.Output().EmitPageSetup();
  BeginPage(ps);
}
