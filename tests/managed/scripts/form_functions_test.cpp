// The AF functions as a user meets them, and util.
#include "tests/managed/scripts/scripted_form.h"

namespace {

TEST(FormFunctions, FormatAndCheckWhatIsEntered) {
  struct Case {
    std::string kind;       // AF<kind>_Format and AF<kind>_Keystroke ...
    std::string arguments;  // ... get these
    std::string typed;
    std::string value;  // "refused" when it is
    std::string shown = {};
  };
  const Case cases[] = {
      {"Number", "(2,0,0,0,'',true)", "1234567.891", "1234567.891", "1,234,567.89"},
      {"Number", "(0,0,0,0,'',true)", "76543.6", "76543.6", "76,544"},
      {"Number", "(2,0,0,0,'',true)", "24.6", "24.6", "24.60"},
      {"Number", "(2,1,0,0,'',true)", "1.005", "1.005", "1.01"},
      {"Number", "(0,0,0,0,'',true)", "-999.5", "-999.5", "-1,000"},
      {"Number", "(2,1,0,0,'',true)", "12345678901234567890", "12345678901234567890",
       "12345678901234567890.00"},
      {"Number", "(2,2,0,0,' €',false)", "1234,5", "1234.5", "1.234,50 €"},
      {"Number", "(2,3,1,0,'',false)", "-1234", "-1234", "1234,00"},
      {"Number", "(2,4,0,0,'',false)", "+1234", "+1234", "1'234.00"},
      {"Number", "(2,0,2,0,'$',true)", "-1234.5", "-1234.5", "($1,234.50)"},
      {"Number", "(2,1,0,0,'$',true)", "-1234", "-1234", "-$1234.00"},
      {"Number", "(2,0,0,0,'',true)", "12a", "refused"},
      {"Number", "(2,0,0,0,'',true)", "1,5", "refused"},
      {"Number", "(2,0,0,0,'',true)", "1.2.3", "refused"},
      {"Number", "(2,0,0,0,'',true)", "1-2", "refused"},
      {"Percent", "(2,0)", "0.125", "0.125", "12.50%"},
      {"Percent", "(-1,2,true)", "-12,5", "-12.5", "%-1.250,0"},
      {"Special", "(0)", "12345", "12345", "12345"},
      {"Special", "(0)", "1234", "refused"},
      {"Special", "(1)", "123456789", "123456789", "12345-6789"},
      {"Special", "(2)", "5551234", "5551234", "555-1234"},
      {"Special", "(2)", "5551234567", "5551234567", "(555) 123-4567"},
      {"Special", "(2)", "55512345", "refused"},
      {"Special", "(3)", "123456789", "123456789", "123-45-6789"},
      {"Special", "Ex('999-99-9999')", "123456789", "123-45-6789", "123-45-6789"},
      {"Special", "Ex('(AX) O')", "(aä) 1", "(aä) 1", "(aä) 1"},
      {"Special", "Ex('AA-9')", "a1-1", "refused"},
      {"Special", "Ex('maxl:17')", "any text", "any text", "any text"},
      {"Date", "Ex('mm/dd/yyyy')", "01052020", "01/05/2020", "01/05/2020"},
      {"Date", "Ex('mm/dd/yyyy')", "1/5/2020", "1/5/2020", "01/05/2020"},
      {"Date", "Ex('mm/dd/yyyy')", "1-5-49", "1-5-49", "01/05/2049"},
      {"Date", "Ex('mm/dd/yyyy')", "13/45/2020", "refused"},
      {"Date", "Ex('dd.mm.yyyy')", "31.12.2020", "31.12.2020", "31.12.2020"},
      {"Date", "Ex('dd/mm/yyyy')", "12/31/2020", "refused"},
      {"Date", "Ex('m/d/yyyy')", "12/05/20", "12/05/20", "12/5/2020"},
      {"Date", "Ex('m/d/yyyy')", "2/29/2021", "refused"},
      {"Date", "Ex('m/d/yyyy')", "1/5/2020 14:30", "1/5/2020 14:30", "1/5/2020"},
      {"Date", "Ex('mmmm-yyyy')", "11/23/2031", "refused"},
      {"Date", "Ex('mm/dd/yyyy')", "05/2024", "refused"},
      {"Date", "Ex('m/d')", "02/29", "02/29", "2/29"},
      {"Date", "Ex('dd-mmm-yy')", "5-dec-1999", "5-dec-1999", "05-Dec-99"},
      {"Date", "Ex('mmm d, yyyy')", "january 5, 2020", "january 5, 2020", "Jan 5, 2020"},
      {"Date", "Ex('dd-mmm-yyyy')", "January 5, 2020", "January 5, 2020", "05-Jan-2020"},
      {"Date", "Ex('m/d/yyyy')", "5-Jan-2020", "5-Jan-2020", "1/5/2020"},
      {"Date", "Ex('dddd, mmmm d, yyyy')", "Sunday, January 5, 2020", "Sunday, January 5, 2020",
       "Sunday, January 5, 2020"},
      {"Date", "Ex('yyyymmdd')", "20200105", "20200105", "20200105"},
      {"Date", "Ex('TT.MM.JJJJ')", "whenever", "whenever", "whenever"},
      {"Date", "(2)", "1/5/2020", "1/5/2020", "01/05/20"},
      {"Date", "(9)", "3/2020", "3/2020", "March-20"},
      {"Date", "(13)", "1/5/2020 2:30 PM", "1/5/2020 2:30 PM", "1/5/20 14:30"},
      {"Date", "(13)", "1/5/2020 24:00", "refused"},
      {"Time", "(1)", "13:05", "1:05 PM", "1:05 PM"},
      {"Time", "Ex('HH:MM:ss')", "12:5:7 am", "00:05:07", "00:05:07"},
      {"Time", "(0)", "25:00", "refused"},
      {"Time", "Ex('h:MM tt')", "noon", "refused"},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.kind + test.arguments + " " + test.typed);
    FormField field{"a", {{"K", "AF" + test.kind + "_Keystroke" + test.arguments}}};
    if (test.kind != "Special" || !test.arguments.starts_with("Ex"))
      field.scripts["F"] = "AF" + test.kind + "_Format" + test.arguments;
    ScriptedForm form({.fields = {field}});
    EXPECT_EQ(form.Enter("a", test.typed) ? form.Value("a") : "refused", test.value);
    EXPECT_EQ(form.Shown(), test.shown);
    EXPECT_EQ(form.TakeConsole(), "");
  }
}

// A file or a host may give a field a value that no keystroke script has seen.
TEST(FormFunctions, ShowAndCountWhateverIsAnAmount) {
  const struct {
    std::string style;
    std::string value;
    std::string shown;
    std::string plus_one;
  } cases[] = {
      {"2, 0", "-1,234.56", "-1,234.56", "-1233.56"},
      {"2, 0", "1,234", "1,234.00", "1235"},
      {"1, 2", "1.234.567,89", "1.234.567,9", "1234568.89"},
      {"2, 2", "2000,50", "2.000,50", "2001.5"},
      {"2, 2", "1.234", "1,23", "2.234"},  // a stored value always has a point
      {"2, 2", "1 234,50 €", "1.234,50", "1235.5"},
      {"2, 0", "$5", "5.00", "6"},
      {"2, 0", "5.551115123125783e-17", "0.00", "1"},
      {"2, 0", "0.31499999999999995", "0.32", "1.315"},
      {"2, 0", "5 apples", "5.00", "6"},
      {"2, 0", "EUR 5", "5.00", "6"},
      {"2, 0", "($5.50)", "-5.50", "-4.5"},
      {"2, 0", "5-", "-5.00", "-4"},
      {"2, 2", "5,-", "5,00", "6"},
      {"2, 0", "5-7", "5-7", "1"},
      {"2, 0", "12,34,567", "12,34,567", "1"},
      {"2, 0", "5/1/2020", "5/1/2020", "1"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.style + ": " + test.value);
    ScriptedForm form(
        {.fields = {{"a", {{"F", "AFNumber_Format(" + test.style + ", 0, 0, '', true)"}}},
                    {"one", {}, "/FT /Tx /V (1)"},
                    {"sum", {{"C", "AFSimple_Calculate('SUM', ['a', 'one'])"}}}}});
    EXPECT_TRUE(form.document.ObjectByName("a").Attribute("Value").SetValue(test.value));
    EXPECT_EQ(form.Shown(), test.shown + "\n1\n" + test.plus_one);
  }
}

// A comma in a field without a format is read as the total is shown.
TEST(FormFunctions, CountPlainTextAsTheTotalIsShown) {
  for (const auto& [style, shown] : {std::pair{"2, 0", "1,234.00"}, {"2, 2", "1,23"}}) {
    const std::string format = "AFNumber_Format(" + std::string(style) + ", 0, 0, '', true)";
    ScriptedForm form(
        {.fields = {
             {"a"},
             {"sum", {{"C", "AFSimple_Calculate('SUM', ['a'])"}, {"F", format}}},
             {"own", {{"C", "event.value = AFMakeNumber(getField('a').value)"}, {"F", format}}}}});
    EXPECT_TRUE(form.Enter("a", "1,234"));
    EXPECT_EQ(form.Shown(), "1,234\n" + std::string(shown) + "\n" + shown);
  }
}

TEST(FormFunctions, ShowRedOnlyWhatIsNegative) {
  ScriptedForm form({.fields = {{"a", {{"F", "AFNumber_Format(2, 0, 1, 0, '', true)"}}}}});
  const IqvAttribute color = form.document.ObjectByName("a").Attribute("TextColor");
  EXPECT_TRUE(form.Enter("a", "-5"));
  EXPECT_EQ(color.Value().ToInt(), IqvColor(255, 0, 0));
  EXPECT_TRUE(form.Enter("a", "5"));
  EXPECT_EQ(color.Value().ToInt(), 0);
}

// An item is shown under one name, and counts by another.
TEST(FormFunctions, CountWhatAChoiceExports) {
  const std::string size =
      "/FT /Ch /Ff 131072 /Opt [[(10) (Small)] [(20) (Large)]] /V (10) /DV (10)";
  ScriptedForm form(
      {.fields = {{"size", {{"K", "getField('log').value = event.change + event.changeEx"}}, size},
                  {"count", {}, "/FT /Tx /V (3)"},
                  {"log"},
                  {"total", {{"C", "AFSimple_Calculate('PRD', ['size', 'count'])"}}},
                  {"own", {{"C", "event.value = getField('size').value * 2"}}}}});
  EXPECT_TRUE(form.Enter("size", "Large"));
  EXPECT_EQ(form.Shown(), "Large\n3\n20\n60\n40");
  form.Expect({{"var f = getField('size'); [f.value, f.valueAsString, f.getItemAt(0),"
                " f.getItemAt(0, false)]",
                "20,20,10,Small"},
               {"f.value = f.getItemAt(0); f.value", "10"}});
}

TEST(FormFunctions, JudgeSingleKeystrokes) {
  ScriptedForm form({.script = R"(
      function key(call, value, change, start, end) {
        event = {value: value, change: change, selStart: start, selEnd: end, rc: true};
        eval(call);
        return event.rc ? event.change : 'refused';
      }
      var number = 'AFNumber_Keystroke(2, 0)', date = 'AFDate_KeystrokeEx("mm/dd/yyyy")';)"});
  form.Expect({
      {"key(number, '-5', '1', 0, 0)", "refused"},
      {"key(number, '-5', '7', 0, 2)", "7"},
      {"key(number, '1.5', '.', 3, 3)", "refused"},
      {"key(number, '1.5', '2.5', 0, 3)", "2.5"},
      {"key(number, '12', '5', 1, 1); event.value", "152"},
      {"key(date, '01', '0', 2, 2)", "/0"},
      {"key(date, '1', '/', 1, 1)", "/"},
      {"key(date, '1/5', '2', 3, 3)", "2"},
      {"key(date, '', 'x', 0, 0)", "refused"},
      {"key(date, '01/05/2020', '5', 10, 10)", "refused"},
      {"key('AFSpecial_KeystrokeEx(\"XX-9\")', 'äö', '4', 2, 2)", "-4"},
      {"key('AFParseDateEx(\"March 5, 99\", \"mmmm d, yyyy\")', ''); event.value", "March 5, 1999"},
      {"event = {value: '1/5/2020 14:30'}; AFDate_FormatEx('m/d/yyyy h:MM tt'); event.value",
       "1/5/2020  2:30 PM"},
      {"event = {value: '12', change: '3', selStart: 1, selEnd: 2}; AFMergeChange(event)", "13"},
      {"[AFMakeNumber('-3,5'), AFMakeNumber(''), AFMakeNumber('x'), AFMakeNumber(7)]", "-3.5,,,7"},
      {"event = {name: 'Validate', value: '1'}; AFSimple('SUM', 1, 2) + event.value", "31"},
      {"[(2.5).toFixed(0), (1.005).toFixed(2), (-7).toFixed(1), isNaN('x'), isFinite(1 / 0)]",
       "3,1.00,-7.0,true,false"},
      {"AFSpecial_Format()", "TypeError: Function takes 1 arguments  "},
      {"event = null; AFSpecial_Format(0)", "TypeError: Cannot Get event Object "},
  });
}

TEST(FormFunctions, CalculateAndValidate) {
  ScriptedForm form(
      {.fields = {{"a", {{"V", "AFRange_Validate(true, -2, true, 100)"}}},
                  {"b, too"},
                  {"empty"},
                  {"words", {}, "/FT /Tx /V (5 apples)"},
                  {"sum", {{"C", "AFSimple_Calculate('SUM', ['a', 'none', 'b, too'])"}}},
                  {"mean", {{"C", "AFSimple_Calculate('AVG', 'a, empty, words, sum')"}}},
                  {"least", {{"C", "AFSimple_Calculate('MIN', ['a,sum'], 'mean')"}}},
                  {"nothing", {{"C", "AFSimple_Calculate('PRD', ['empty'])"}}},
                  {"twice", {{"C", "AFSimple('PRD', getField('sum').value, 2)"}}}}});
  EXPECT_FALSE(form.Enter("a", "100.5"));
  EXPECT_TRUE(form.Enter("a", "-2"));
  EXPECT_TRUE(form.Enter("b, too", "7"));
  EXPECT_EQ(form.Shown(), "-2\n7\n5 apples\n5\n2\n-2\n0\n10");
}

TEST(Util, WritesAndReadsTexts) {
  ScriptedForm({.script = "var sunday = new Date(2020, 0, 5, 14, 5, 9);"
                          "function day(d) { return util.printd('yyyy-mm-dd', d); }"})
      .Expect({
          {"util.printf('%d apples, %5.2f and %s, %d', 5, 3.14159, 'ä')",
           "5 apples,  3.14 and ä, %d"},
          {"util.printf('Sum: %,2.2f, %d items', -1234.5, 1234)", "Sum: -1.234,50, 1.234 items"},
          {"util.printf('%,0.4f %,3f %#x', 1234.56789, 1234.5, 255)",
           "1,234.5679 1234,500000 0xff"},
          {"util.printf('%n%*d%.1s|%-3s|', 'äö', 'b')", "%n%*dä|b  |"},
          {"util.printf('%999999999999d', 1).length", "10000"},
          {"[util.printf('%,5d', 1), util.printf('%s', null), util.printf('%s', NaN)]", ",,NaN"},
          {"util.printf('%x', 'ff')", "Error: invalid stoi argument"},
          {"util.printf('%d', 3000000000)", "Error: stoi argument out of range"},
          {"util.printd('dddd ddd, mmmm mmm d yy yyy\\\\m h:MM:ss tt H t', sunday)",
           "Sunday Sun, January Jan 5 20 m 2:05:09 pm 14 p"},
          {"util.printd('m', '')", "TypeError: util.printd called without a Date object"},
          {"[util.printx('>A-abc', 'x'), util.printx('>A-a9', 'x1'), util.printx('99-99', '1'),"
           " util.printx('99-99', '1a'), util.printx('9 (9)', '1'), util.printx('X<*', '-A-B'),"
           " util.printx('\\\\9?', '-')]",
           "X-ABC,X-a1,1-,1,1 (),A-b,9-"},
          {"day(util.scand('m/d/yy', '12/25/50'))", "1950-12-25"},
          {"day(util.scand('dddd d mmmm yyyy', 'miércoles 3 février 2021'))", "2021-02-03"},
          {"day(util.scand('yyyy', '2020'))", "2020-01-01"},
          {"[day(util.scand('dd.mm.yyyy', '5.1.26')), day(util.scand('m/d/yy', '1/5/2026')),"
           " day(util.scand('yymmdd', '260105'))]",
           "2026-01-05,2026-01-05,2026-01-05"},
          {"util.scand('mmm', 'JANV')", "TypeError: Error in JS: month name  \"JANV\"  not found"},
          {"util.scand('dd', 'x')", "Error: invalid stoi argument"},
          {"util.scand('mm/dd/yyyy', ' ')", "null"},
          {"util.scand('HH:MM', '16:45') - util.scand('H:MM:ss', '8:15')", "30600000"},
          {"util.printd('d HH:MM:ss', util.scand('d.m.yyyy h:MM tt', '5.1.2020 12:07 AM'))",
           "5 00:07:00"},
          {"var u = util.crackURL('http://me:p%40@host:8080/a%20b?q=1#end');"
           "[u.scheme, u.user, u.password, u.host, u.port, u.path, u.querry, u.fragment, "
           "u.urlnType]",
           "http,me,p@,host,8080,/a b,q=1,end,1"},
          {"util.crackURL('https://[::1]').port", "443"},
          {"util.crackURL('HTTP://host')",
           "TypeError: Error: Supported schemes are file, http, and https. Scheme is:HTTP"},
          {"util.crackURL('http://host/%2')",
           "TypeError: Error in JS: The URL is missing, or it is not well-formed"},
          {"'' + util.iconStreamFromIcon() + util.streamFromString() + util.xmlToSpans() + "
           "util.spansToXML() + util.stringFromStream()",
           "nullnullnull"},
      });
}

}  // namespace
