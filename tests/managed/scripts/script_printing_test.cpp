// What the print method of a document's scripts puts on paper.
#include "tests/managed/printing/printed_file.h"
#include "tests/managed/scripts/scripted_form.h"

namespace {

// Page N says "pN". The jobs of `params` go into out.pdf.
FormFile MakeFormToPrint() {
  // The pages have no content but their fields, so the words on a sheet also tell whether fields
  // were printed. Entering something in c prints from within a validation.
  return {.fields = {{"a", {}, "/FT /Tx /V (p1)", 0},
                     {"b", {}, "/FT /Tx /V (p2)", 1},
                     {"c", {{"V", "print(params())"}}, "/FT /Tx /V (p3)", 2}},
          .script =
              "function params(more) { var all = {fileName: 'out.pdf', interactive: 2};"
              "  for (var name in more || {}) all[name] = more[name]; return all; }",
          .pages = {"", "", ""}};
}

TEST(ScriptPrinting, PutsThePagesThatWereAskedForOnSheets) {
  ScriptedForm form(MakeFormToPrint());
  // Page numbers in these calls count from 1, and a last page of 9 ends at page 3. The "|" of the
  // fourth case stands for two sheets without words, as the fields are left out there.
  const std::pair<std::string, std::string> cases[] = {
      {"print(params())", "p1|p2|p3"},
      {"print(true, 2, 3, false, false, false, false, true, params())", "p2|p3"},
      {"print(params({reversePages: true}))", "p3|p2|p1"},
      {"print(false, 0, 0, true, true, false, false, false, params({lastPage: 2}))", "|"},
      {"print(params({reversePages: true, firstPage: 2, lastPage: 9, NumCopies: 2}))",
       "p3|p3|p2|p2"},
      {"print(params({lastPage: 1, NumCopies: 3}))", "p1|p1|p1"}};
  for (const auto& [script, words] : cases) {
    EXPECT_EQ(form.Run(script), "") << script;
    EXPECT_EQ(WordsOnSheets(form.folder / "out.pdf"), words) << script;
    // Without this, a print that wrote nothing could pass on the file of the case before.
    std::filesystem::remove(form.folder / "out.pdf");
  }
  // The file name and the copies of a script's job must not stay behind as settings of the
  // document.
  EXPECT_EQ(form.document.PrintFileName(), "");
  EXPECT_EQ(form.document.Copies(), 1);
}

TEST(ScriptPrinting, NeedsTheConsentOfHostAndUser) {
  ScriptedForm form(MakeFormToPrint());
  EXPECT_EQ(form.Run("print(); print(params({interactive: 0}))"),
            "print: cancelled|print: cancelled");
  EXPECT_THAT(form.Run("for (var i = 0; i < 20; ++i) print()"), HasSubstr("may not print now"));

  form.document.SetPrintFileName(form.folder / "host.pdf");
  // The host's own job is open from here to EndPrint, and a script that prints in between is
  // turned away.
  ASSERT_TRUE(form.document.StartPrint() && form.document.PrintPageIndex(0));
  form.Enter("c", "new");
  EXPECT_THAT(form.TakeConsole(), HasSubstr("may not print now"));
  EXPECT_TRUE(form.document.EndPrint());

  form.document.Attribute("AllowScriptPrinting").SetValue(false);
  form.Run("print(params())");
  // No earlier print in this test was carried out, so the file can't be a leftover.
  EXPECT_FALSE(std::filesystem::exists(form.folder / "out.pdf"));
}

}  // namespace
