/*
 * Evaluates formulas and compares the results as text, and checks how containers look for named
 * objects. The objects that formulas name are echoes whose members answer with their own names, so
 * a result shows which object was asked for what. The formulas share one evaluator, which gets its
 * container and context object before the table is run. The containers are linked into a ring to
 * show that a search ends.
 */
#include "evaluator/evaluator.h"

#include <gtest/gtest.h>

#include "evaluator/conversions.h"
#include "platform/text.h"

namespace {

// Each of its members is its own name behind a prefix.
class Echo final : public qvComObject<IDispatch> {
 public:
  explicit Echo(std::u16string prefix) : prefix_(std::move(prefix)) {}

  HRESULT GetProperty(std::u16string_view name, VARIANT& value) override {
    value = VARIANT(prefix_ + BSTR(name));
    // The value is set even here, so the table shows that a failing call's value isn't used.
    return name == u"missing" ? E_FAIL : S_OK;
  }
  HRESULT SetProperty(std::u16string_view, const VARIANT&) override { return E_FAIL; }

 private:
  std::u16string prefix_;
};

// Texts stand between single quotes.
std::string Show(const VARIANT& value) {
  if (value.Type() == VT_BOOL) return std::get<bool>(value.value) ? "true" : "false";
  const std::string text = WideToUTF8(*qvVariantToText(value));
  return value.Type() == VT_BSTR ? "'" + text + "'" : text;
}

TEST(Evaluator, GivesTheValuesOfFormulas) {
  const std::string error = "'\"!error\"'";
  // Comparisons bind tighter than plus, so 1 + 2 = 3 is 1 + (2 = 3), or 1 + 0. AND binds tighter
  // still: 0 = 1 AND 0 is 0 = 0. True counts as -1 in sums.
  const std::pair<std::string, std::string> cases[] = {
      {"1+2 * 3", "7"},
      {"-2 * 3", "-6"},
      {"-2 + 3", "1"},
      {"(1+2) * 3", "9"},
      {"10/4", "2.5"},
      {"10/0", "'error: division by zero'"},
      {"10/0 + 1", error},
      {"1 + 2 = 3", "1"},
      {"(1 + 2) = 3", "true"},
      {"0 = 1 AND 0", "true"},
      {"NOT 0", "true"},
      {"NOT 0 = TRUE", "true"},
      {"!2 * 3", "0"},
      {"true || 1 && fAlSe", "false"},
      {"(1 <> 2) + (2 >= 2) + (2 <= 1) + (2 > 1)", "-3"},
      {"(1 < 2 ? \"yes\" : \"no\")", "'yes'"},
      {"(1 = 2 ? 1/0 : 5)", "5"},
      {"1 < 2 ? \"yes\" : \"no\"", error},
      {"(1 ? 2 : nobody.x)", error},
      {"'abc'\r", "'abc'"},
      {"TRUEX & \"ä\\\"\" & 1.5 & TRUE", "'TRUEXä\\\"1.5-1'"},
      {"\" 1,000.5 \" * 2", "2001"},
      {"x = 1", error},
      {"\"\\\"1\\\"", "1"},
      {"Pages[0+1][2]", "'Pages[1][2]'"},
      {"1.2.3", "1.2"},
      {"1 2", error},
      {"  ", error},
      {"", ""},
      {"a.b[1] & a.\"c d\"", "'a:b[1]a:c d'"},
      {"a.missing", error},
      {"A.b", error},
      {std::string(5000, '(') + "1" + std::string(5000, ')'), "1"},
      {std::string(20000, '(') + "1" + std::string(20000, ')'), error},
  };
  qvContainer container;
  container.AddNamedObject(u"a", qvMakeRef<Echo>(u"a:"));
  qvEvaluator evaluator;
  EXPECT_EQ(Show(evaluator.Evaluate(u"a.b")), error);
  evaluator.SetContainer(&container);
  // Its empty prefix makes names that only the context knows, such as Pages, come back as they
  // are.
  const auto context = qvMakeRef<Echo>(u"");
  evaluator.SetContextObject(context);
  EXPECT_EQ(evaluator.GetContextObject(), context);
  for (const auto& [formula, value] : cases)
    EXPECT_EQ(Show(evaluator.Evaluate(UTF8ToWide(formula))), value) << formula.substr(0, 50);
}

TEST(Container, AsksThoseAroundItUntilTheyEnd) {
  qvContainer inner, middle;
  auto outer = std::make_unique<qvContainer>(
      nullptr, qvContainer::Factories{{u"Echo", [] { return qvMakeRef<Echo>(u""); }}});
  inner.SetOuterContainer(&middle);
  middle.SetOuterContainer(outer.get());
  // Closes the ring inner, middle, outer, inner; without a check for it, looking for b would never
  // end.
  outer->SetOuterContainer(&inner);
  EXPECT_EQ(outer->CreateNamedObject(u"a", u"Unknown"), E_INVALIDARG);
  EXPECT_EQ(outer->CreateNamedObject(u"a", u"Echo"), S_OK);

  qvRef<IDispatch> found;
  EXPECT_EQ(inner.LookupNamedObject(u"a", qvContainer::Search::Outer, found), S_OK);
  EXPECT_EQ(inner.LookupNamedObject(u"a", qvContainer::Search::Own, found), S_FALSE);
  EXPECT_EQ(inner.RemoveNamedObject(u"a"), S_FALSE);
  EXPECT_EQ(inner.LookupNamedObject(u"b", qvContainer::Search::Outer, found), S_FALSE);
  // middle still has outer set as its outer container, so the end of outer has to reach it before
  // the next search.
  outer.reset();
  EXPECT_EQ(inner.LookupNamedObject(u"a", qvContainer::Search::Outer, found), S_FALSE);
}

}  // namespace
