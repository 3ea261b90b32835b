// Filling a form that computes, beside another program that does the same.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "managed/folvane.h"
#include "tests/support/make_pdf.h"

using namespace Varkel::Folvane;

namespace {

// Times the filling of one field on which all the totals of a form depend, from opening the file
// to saving it, and the same job done by mutool. MakeForm writes the form into the temporary
// folder and returns its path; the filled copy goes to a second file there, which each round
// writes over. ManyEntries keeps one document open instead, enters value after value and reports
// how far the peak of memory rose.
const std::filesystem::path folder = std::filesystem::temp_directory_path();

// Of each 20 fields, three are totals of five others and of the very first. A page has 40.
std::string MakeForm(int count) {
  const auto name = [](int field) { return "f" + std::to_string(field); };
  // The text becomes a PDF string in parentheses. Its own parentheses are balanced, so they need
  // no escapes.
  const auto script = [](const std::string& text) { return "<</S/JavaScript/JS(" + text + ")>>"; };
  NumberedObjects objects;
  std::string fields, order, pages, annotations;
  const auto add = [&](int number, const std::string& keys) {
    objects[number] = "<<" + keys + ">>";
  };
  // Object 1 is the catalog, 2 the page tree, and field i is object i + 3. A page is numbered
  // after its last field: with 40 fields, these are 3 to 42 and the page is 82. The count must be
  // a multiple of 40, or the last fields are on no page.
  for (int i = 0; i < count; ++i) {
    std::string actions = "/F" + script("AFNumber_Format(2,0,0,0,'',true)") + "/K" +
                          script("AFNumber_Keystroke(2,0,0,0,'',true)");
    // The totals are fields 17, 18 and 19 of each 20. For i = 38 the parts are 20 + 1 * 5 + 1 to
    // 5, so f38 adds f26 to f30 and f0. Parts reach only to the 15th field of the 20, so no total
    // depends on another.
    if (i % 20 >= 17) {
      std::string names = "'f0'";
      for (int part = 1; part <= 5; ++part)
        names += ",'" + name(i - i % 20 + (i % 20 - 17) * 5 + part) + "'";
      actions += "/C" + script("AFSimple_Calculate('SUM',[" + names + "])");
      order += MakeReference(i + 3);
    }
    add(i + 3, "/Subtype/Widget/FT/Tx/F 4/T(" + name(i) + ")/AA<<" + actions + ">>/Rect[50 " +
                   std::to_string(i % 40 * 20) + " 200 " + std::to_string(i % 40 * 20 + 18) + "]");
    fields += MakeReference(i + 3);
    annotations += MakeReference(i + 3);
    if (i % 40 != 39) continue;
    add(count + i + 3, "/Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Annots[" + annotations + "]");
    pages += MakeReference(count + i + 3);
    annotations.clear();
  }
  add(2, "/Type/Pages/Kids[" + pages + "]/Count " + std::to_string(count / 40));
  add(1, "/Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[" + fields + "]/CO[" +
             order + "]>>");

  // Saved once, its fields have their pictures.
  const std::string path = folder / ("folvane_form_" + std::to_string(count) + ".pdf");
  // The temporary stream closes at the end of this statement, so the file is complete before it is
  // opened below.
  std::ofstream(path) << MakeNumberedPDF(objects);
  IqvDocument document;
  document.Open(path);
  // Differs from the value entered later, so that filling is a real change.
  document.ObjectByName("f0").Attribute("Value").SetValue("1");
  document.Save(path);
  return path;
}

void FillAndSave(benchmark::State& state) {
  const std::string form = MakeForm(static_cast<int>(state.range()));
  for (auto _ : state) {
    IqvDocument document;
    document.Open(form);
    document.ObjectByName("f0").Attribute("EnteredValue").SetValue("76543");
    if (!document.Save(folder / "folvane_filled.pdf")) state.SkipWithError("not saved");
  }
}

void FillAndSaveWithMutool(benchmark::State& state) {
  const std::string script = folder / "folvane_fill.js";
  // f0 is the first widget of the first page. All pages are then updated, since each has totals
  // that depend on it.
  std::ofstream(script) << "var form = new PDFDocument(scriptArgs[0]); form.enableJS();"
                           "form.loadPage(0).getWidgets()[0].setTextValue('76543');"
                           "for (var i = 0; i < form.countPages(); ++i) form.loadPage(i).update();"
                           "form.save(scriptArgs[1]);";
  const std::string command = "mutool run " + script + " " +
                              MakeForm(static_cast<int>(state.range())) + " " +
                              (folder / "folvane_filled.pdf").native();
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) return state.SkipWithError("no mutool here");
  }
}

// On Linux ru_maxrss is in kilobytes. It is a peak and never falls, even when memory is given
// back.
long MostKilobytes() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

// It comes first, while the most that the process ever held is what it holds.
void ManyEntries(benchmark::State& state) {
  IqvDocument document;
  document.Open(MakeForm(40));
  // Otherwise the steps kept for undoing could count as growth.
  document.Attribute("UndoRedoEnabled").SetValue(false);
  const IqvAttribute value = document.ObjectByName("f0").Attribute("EnteredValue");
  int entries = 0;
  long settled = 0;
  for (auto _ : state) {
    value.SetValue(std::to_string(++entries));
    // The first 10000 entries may fill caches; growth is counted over the other 90000. With fewer
    // iterations settled would stay 0 and the whole peak be reported.
    if (entries == 10000) settled = MostKilobytes();
  }
  state.counters["grown_kB"] = static_cast<double>(MostKilobytes() - settled);
}

BENCHMARK(ManyEntries)->Iterations(100000)->Unit(benchmark::kMicrosecond);
BENCHMARK(FillAndSave)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond)->UseRealTime();
// The CPU time of this process leaves out what mutool uses as a child, so both are measured by the
// clock.
BENCHMARK(FillAndSaveWithMutool)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
