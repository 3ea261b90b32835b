// Formulas in cells, which read the document.
#include "tests/managed/host.h"

namespace {

const std::string formula_error = "\"!error\"";

class Formulas : public testing::Test {
 protected:
  Formulas() { document.InitTable(2, 2); }

  IqvObject Cell(const std::string& place) { return document.ObjectByName("Cells[" + place + "]"); }
  std::string Evaluate(const std::string& formula, const std::string& place = "1,1") {
    Cell(place).Attribute("_Value").SetValue(formula);
    return Cell(place).Attribute("Result").Value().ToString();
  }

  IqvDocument document;
};

TEST_F(Formulas, ReadTheDocumentAndOtherCells) {
  document.Attribute("Title").SetValue("Größe");
  EXPECT_EQ(Evaluate("=Document.Title & Pages[1].Name & Document.PageCount"), "GrößePages[1]1");
  EXPECT_EQ(Evaluate("=6 * 7", "2,2"), "42");
  EXPECT_EQ(Evaluate(R"(="Cells[2,2]".Result / 4)"), "10.5");
  EXPECT_EQ(Evaluate("=Nobody.Name"), formula_error);
  EXPECT_EQ(Evaluate(R"(="Cells[1,1]".Result & "Cells[1,1]".Result)"), formula_error);
}

TEST_F(Formulas, CompareWithSignsThatBeginTagsElsewhere) {
  for (const char* const formula : {"=(5<>6) & (3>2)", "=(5\\<\\>6) & (3\\>2)"}) {
    EXPECT_TRUE(Cell("1,1").Attribute("Value").SetValue(formula));
    EXPECT_EQ(Cell("1,1").Attribute("Result").Value().ToString(), "-1-1");
  }
}

TEST_F(Formulas, AreShownInTheFormatOfTheirCell) {
  const std::tuple<int, const char*, const char*, const char*> cases[] = {
      {2, "$#,##0.00", "=-1234.567", "-$1,234.57"},
      {2, "00.0#%", "=0.05", "05.0%"},
      {3, "mmm d, yyyy", "=43835", "Jan 5, 2020"},
      {1, "0.00", "=1 / 4", "0.25"}};
  for (const auto& [type, mask, formula, shown] : cases) {
    Cell("1,1").Attribute("Width").SetValue(3000);
    Cell("1,1").Attribute("DataType").SetValue(type);
    Cell("1,1").Attribute("Format").SetValue(mask);
    Cell("1,1").Attribute("_Value").SetValue(formula);
    EXPECT_THAT(document.GetPageText(1), HasSubstr(shown));
  }
}

TEST_F(Formulas, ReadNoPassword) {
  document.Encrypt256("owner", "user");
  document.Attribute("HttpPassword").SetValue("web");
  const IqvObject field = document.CreateObjectEx(qvObjectTypeField, "secret", 0, 1);
  field.Attribute("Value").SetValue("sesame");
  EXPECT_EQ(Evaluate("=secret.Value"), "sesame");
  field.Attribute("Password").SetValue(true);
  for (const char* formula : {"=Document.OwnerPassword", "=Document.userpassword",
                              "=Document.HttpPassword", "=secret.Value", "=secret.EnteredValue"}) {
    EXPECT_EQ(Evaluate(formula), formula_error) << formula;
  }
}

TEST_F(Formulas, AreOfferedToTheHostFirst) {
  document.Events().EvaluateExpression.Add([](auto*, IqvEventArgsEvaluateExpression& question) {
    question.result = "1+1 in " + question.qvObject.Name();
    return question.expression != "Mine";
  });
  EXPECT_EQ(Evaluate("=Mine"), "1+1 in Cells[1,1]");
  EXPECT_EQ(Evaluate("=1+1"), "2");
}

}  // namespace
