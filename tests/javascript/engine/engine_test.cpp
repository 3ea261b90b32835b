// What scripts can't see from inside: messages of the parser, the heap, host objects, limits.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <stdexcept>

#include "javascript/engine/parser/chunk.h"
#include "javascript/engine/run.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/function.h"
#include "javascript/engine/values/utf8.h"
#include "tests/javascript/engine/script_host.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

std::string Repeat(std::string_view text, int count) {
  std::string result;
  for (int i = 0; i < count; ++i)
    result += text;
  return result;
}

TEST(Parser, SaysWhatItExpectedAndWhere) {
  const struct {
    std::string_view source;
    std::string_view message;
  } cases[] = {
      {"x = 1 y = 2", "syntax error, unexpected TK_IDENT, expecting ',' or ';' (ln 1, col 7)"},
      {"a = (1", "syntax error, unexpected $end, expecting ')' or ',' (ln 1, col 7)"},
      {"\n  o = {a:1,}",
       "syntax error, unexpected '}', expecting TK_INT_LIT or TK_STR_LIT or TK_IDENT or "
       "TK_FLOAT_LIT (ln 2, col 12)"},
      {"class", "syntax error, unexpected TK_UNUSED_KW, expecting $end (ln 1, col 1)"},
      {"throw\n1", "syntax error, unexpected TK_BREAKING_LINECHANGE (ln 1, col 6)"},
      {"x = 'abc\n'", "Closing quote expected in string literal (ln 1, col 5)"},
      {"/* */ x = '\\q'", "Invalid escapement (ln 1, col 11)"},
      {"x = /a\n/", "Line change in regex literal (ln 1, col 5)"},
      {"a @ b", "Invalid character (ln 1, col 3)"},
      {"x = '\xFF'", "Invalid leading UTF8 character byte (ln 1, col 5)"},
      // A statement that is cut off is not one that lacks its semicolon.
      {"function f() { return a + }", "syntax error, unexpected '}'"},
      {"function f() { return g(1, }", "syntax error, unexpected '}'"},
      {"{ var a, b = f(1 }", "syntax error, unexpected '}'"},
      {"return 1", "return not in function"},
      {"for (;;) { function f() { } }", "syntax error, unexpected TK_FUNCTION"},
      {"L: for (;;) L: ;", "nested labeled statement with an already defined label"},
      {"for (;;) { L: ; continue L; }", "continue with label not corresponding to a loop"},
  };
  // Only the start is compared, so a case may leave out the position that follows its message.
  for (const auto& test : cases) {
    EXPECT_THAT(ScriptHost().Run(test.source), StartsWith(std::string(test.message)))
        << test.source;
  }
}

// A line break ends a statement only where the grammar asks for it. After return even one inside a
// comment counts, and a ++ on its own line belongs to the y below it, so x stays 1 and y becomes
// 2. A line that starts with a parenthesis goes on with the one before: the function is called
// with 3, and f is 5.
TEST(Parser, EndsStatementsWithoutSemicolon) {
  const struct {
    std::string_view source;
    std::string_view printed;
  } cases[] = {
      {"var a = 1\nvar b = 2\nprintln(a + b)", "3\n"},
      {"var x = 1, y = 1; x\n++\ny; println(x + '' + y)", "12\n"},
      {"function f() { return\n1 } println(f())", "undefined\n"},
      {"function f() { return /*\n*/ 1 } println(f())", "undefined\n"},
      {"function f() { return // nothing\n1 } println(f())", "undefined\n"},
      {"function f() { return 7 } println(f())", "7\n"},
      {"do var i = 1; while (i > 1)\nprintln(i)", "1\n"},
      {"if (0) println(1)\nelse println(2)", "2\n"},
      {"var f = function(x) { return 5 }\n(3); println(f)", "5\n"},
  };
  for (const auto& test : cases) {
    EXPECT_THAT(ScriptHost().Run(test.source), StartsWith(std::string(test.printed)))
        << test.source;
  }
}

TEST(Errors, TellWhereTheyLeftTheScript) {
  ScriptHost host;
  EXPECT_EQ(host.Run("function f() {\n  return none;\n}\n\nf();"),
            "ReferenceError: undeclared identifier: none (at \"test\", line 2, column 10)");
  // Column 2 is the first dot: reading y from the undefined x fails before z matters.
  EXPECT_EQ(host.Run("var x;\nx.y.z"),
            "TypeError: Cannot convert 'undefined' to object (at \"test\", line 2, column 2)");
  // Thrown again, it keeps its first place.
  EXPECT_EQ(host.Run("try {\n  throw new Error('m');\n} catch (e) {\n\n  throw e; }"),
            "Error: m (at \"test\", line 2, column 3)");
  // A thrown value that is no Error is answered as its bare text, without a place.
  EXPECT_EQ(host.Run("throw 'text'"), "text");
  // The error object itself still knows the line of the throw, even when the function was entered
  // through call.
  const auto failure = JSRunScript(host.Heap(), "function f() {\n  throw 5; }\nf.call()", "test");
  EXPECT_EQ(failure.value().position.line, 2);
  EXPECT_EQ(host.Run("throw { toString: function() { throw 1; } }"),
            "(no specific error message available, because error.toString() failed)");
}

// Each script must end in an error that it can catch itself.
TEST(Hostile, ScriptsCanCatchWhatTheyCause) {
  // These run out of stack, text length, memory or nesting depth. For the parser, new
  // Array(50000).join('[') makes 49999 open brackets, one for each gap between the elements.
  const std::string_view cases[] = {
      "function f() { f(); } f();",
      "function f() { return [f()]; } f();",
      "function F() { new F(); } new F();",
      "function f() { f.call(null); } f();",
      "function f() { eval('f()'); } f();",
      "var a = []; a[0] = a; a.join();",
      "var o = { toString: function() { return '' + this; } }; '' + o;",
      "var s = 'x'; for (;;) s += s;",
      "var s = 'x'; while (s.length < 100000000) s += s; var a = []; for (;;) a.push(s + "
      "a.length);",
      "new Array(4294967295).join();",
      "eval(new Array(50000).join('['));",
      "eval('x = ' + new Array(50000).join('!') + '1');",
      "(function() {}).apply(null, new Array(4000000000));",
  };
  for (const std::string_view source : cases) {
    // No Limits are passed, so even the endless loops must end by an error of the engine and not
    // by the clock.
    ScriptHost host;
    // The catch stands outside of the function, so it runs after the deep calls are unwound.
    // Without an exception nothing would be printed, and with one that can't be caught Run would
    // answer its text instead of "true".
    const std::string guarded = "function test() {" + std::string(source) +
                                "} try { test() } catch (e) { println(e instanceof Error) }";
    EXPECT_EQ(host.Run(guarded), "true\n") << source;
  }
}

TEST(Hostile, LongSourcesAndListsAreFine) {
  ScriptHost host;
  EXPECT_EQ(host.Run("println(0" + Repeat("+1", 500000) + ")"), "500000\n");
  // Each else holds the next if, so the source nests a thousand levels deep. With x at 999 even
  // the last test, x < 1, fails, and the final else is reached.
  EXPECT_EQ(host.Run("var x = 999; if (x < 0);" + Repeat("else if (x < 1);", 1000) +
                     "else println('end')"),
            "end\n");
  // Each object is reachable only through the one made after it, so the collection has to follow a
  // chain of 100000 links and keep them all.
  EXPECT_EQ(host.Run("var list = null, n = 0;"
                     "for (var i = 0; i < 100000; i++) list = { next: list };"
                     "collect(); for (var l = list; l; l = l.next) n++; println(n)"),
            "100000\n");
}

TEST(Limits, EndAScriptThatRunsForTooLong) {
  Limits limits;
  limits.Set({.time = std::chrono::milliseconds(50)});
  ScriptHost host(&limits);
  // The catch and the continue in finally would swallow an ordinary exception and loop on. Running
  // out of time has to pass through both.
  EXPECT_EQ(host.Run("for (;;) try { for (;;); } catch (e) {} finally { continue; }"),
            "the script ran for too long");
  // A new start gives the same host and heap a fresh span, so the earlier timeout doesn't stick.
  limits.Start();
  EXPECT_EQ(host.Run("println(1)"), "1\n");
}

// What takes its time without a loop of its own must look at the clock too.
TEST(Limits, HoldInsideOfOperatorsAndBuiltInFunctions) {
  // Doubling stops at 2 to the power of 20, so s has 1048576 characters and t one more.
  constexpr std::string_view text =
      "var s = 'a'; while (s.length < 1000000) s += s; var t = s + 'b';";
  // Each case spends its time in a different place: calls, backtracking, searching, comparing,
  // converting, parsing, listing names. In the one with F every new object has the former as its
  // prototype, so looking for the missing x walks through 20000 objects.
  const std::string cases[] = {
      "function f(n) { return n < 2 ? n : f(n - 1) + f(n - 2); } f(90);",
      "function f(n) { if (n) f(n - 1); } for (;;) f(9000);",
      "for (;;) try { /(a+)+$/.test('aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaab') } catch (e) {}",
      "/(a*)\\1[0-9]/.test(new Array(50000).join('a'));",
      std::string(text) + "for (;;) s.indexOf('b');",
      std::string(text) + "s = 'b' + s; for (;;) t.lastIndexOf(s);",
      std::string(text) + "t = 'b' + s; s += 'b'; for (;;) s == t || s < t;",
      std::string(text) + "for (;;) s * 1;",
      std::string(text) + "for (;;) try { s.replace(/a/g, '$`') } catch (e) {}",
      std::string(text) + "for (;;) try { eval('\"' + s + '\" +') } catch (e) {}",
      "var o = {}; for (var i = 0; i < 20000; i++) o['n' + i] = i; for (;;) for (var k in o) "
      "break;",
      "var o = {}; function F() {} for (var i = 0; i < 20000; i++) { F.prototype = o; o = new F; }"
      "for (;;) o.x;",
      "var a = new Array(100000); function f() {} for (;;) f.apply(null, a);",
  };
  for (const std::string& source : cases) {
    Limits limits({.time = std::chrono::milliseconds(50)});
    ScriptHost host(&limits);
    // The clock starts only here, so that setting up the host doesn't use up the 50 milliseconds.
    limits.Start();
    const auto started = std::chrono::steady_clock::now();
    EXPECT_EQ(host.Run(source), "the script ran for too long") << source;
    // A busy machine may take some of it.
    EXPECT_LT(std::chrono::steady_clock::now() - started, std::chrono::seconds(5)) << source;
  }
}

TEST(Limits, CountATextWhileItIsBuilt) {
  // The text has 32768 characters, and the limit is 8388608 bytes. Replacing each a by all that
  // stands before it would give 0 + 1 + ... + 32767, about 537 million characters, so the check
  // can't wait for the finished result. In the last case the source stays below a million
  // characters, and evaluating the undeclared a would give a ReferenceError, so the RangeError
  // must come from parsing.
  const std::string_view cases[] = {
      "text.replace(/a/g, '$`')",
      "new Array(100000).join(text.substring(0, 500))",
      // A collection in between doesn't forget what there is already.
      "text.replace(/a/g, function() { collect(); return text; })",
      "Function(text, text, text, text + new Array(2000).join(text))",
      "eval(text.replace(/a/g, 'a+a+a+a+a+a+a+a+a+a+a+') + 1)",
  };
  for (const std::string_view source : cases) {
    Limits limits({.memory = 8 << 20});
    ScriptHost host(&limits);
    EXPECT_THAT(
        host.Run("var text = 'a'; while (text.length < 30000) text += text;" + std::string(source)),
        StartsWith("RangeError: out of memory"))
        << source;
  }
}

TEST(Heap, CollectsWhatNobodyRefersTo) {
  ScriptHost host;
  JSHeap& heap = host.Heap();
  host.Run("var kept = []; for (var i = 0; i < 1000; i++) kept.push({ n: i });");
  heap.Collect();
  const std::size_t count = heap.ValueCount();
  // This leaves a text in each object, and the next script overwrites them all with numbers, so
  // that none of the texts is reachable when the heap is counted again.
  host.Run("for (var i = 0; i < 1000; i++) kept[i].n = 'text ' + i + {};");
  host.Run("for (var i = 0; i < 1000; i++) kept[i].n = i;");
  heap.Collect();
  EXPECT_LE(heap.ValueCount(), count + 20);  // the scripts themselves
  EXPECT_EQ(host.Run("println(kept[999].n)"), "999\n");
  {
    // The object is held by a plain pointer and no script refers to it. Only the roots keep it
    // alive over the collection, so it must not be used after their scope.
    JSLocalRoots roots(heap);
    JSObject* object = roots.NewObject();
    object->Put("text", roots.NewString("still there"), roots);
    heap.Collect();
    EXPECT_EQ(object->Get("text", roots).ToString(roots)->Text(), "still there");
  }
  host.Run("kept = null");
  heap.Collect();
  // A thousand objects lose their last reference; the margin of 100 leaves room for what the later
  // scripts added.
  EXPECT_LT(heap.ValueCount(), count - 900);
}

// A document that answers some names itself.
class Document final : public JSObject {
 public:
  explicit Document(JSHeap& heap) : JSObject(heap, heap.GetObjectPrototype(), JSClass::Host) {
    HasComputedProperties();
  }
  std::string_view ClassName() const override { return "Doc"; }

 protected:
  // The answer says whether the name was handled here. For others it is false, and they are kept
  // as ordinary properties, as doc.other is. Each read of pages also counts it up.
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots&) override {
    if (name.Text() == "pages") value = pages_++;
    return name.Text() == "pages";
  }
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override {
    if (name.Text() == "pages") pages_ = value.ToInt32(roots);
    return name.Text() == "pages";
  }
  // Answers -1 for a name that isn't computed; 0 means that pages exists without special flags, so
  // that "in" finds it and a loop lists it.
  int ComputedFlags(JSName name) override { return name.Text() == "pages" ? 0 : -1; }
  void AddComputedNames(std::vector<JSName>& names) override {
    names.push_back(Heap().Name("pages"));
  }

 private:
  int pages_ = 1;
};

TEST(HostObjects, ComputeSomeOfTheirProperties) {
  ScriptHost host;
  JSLocalRoots roots(host.Heap());
  host.Global().Put("doc", roots.Make<Document>(), roots);
  // Three reads give 1, 2 and 3. The assignment sets the counter to 7, which the loop then reads.
  // The stored name other is listed before the computed one, and "Doc" in the last text comes from
  // ClassName.
  EXPECT_EQ(host.Run("var s = ''; for (var i = 0; i < 3; i++) s += doc.pages;"
                     "doc.pages = 7; doc.other = 8;"
                     "for (var name in doc) s += ' ' + name + doc[name];"
                     "println(s + ('pages' in doc) + doc);"),
            "123 other8 pages7true[object Doc]\n");
}

TEST(NativeFunctions, MayFailInTheirOwnWay) {
  ScriptHost host;
  // One function hands over a byte that can't begin a character, the other throws a C++ exception.
  // Both must reach the script as errors with a message.
  constexpr JSMethod functions[] = {
      {"decode", 1,
       [](JSEnvironment&, JSArguments, JSLocalRoots& roots) -> JSValue {
         return roots.NewString("\xFF");
       }},
      {"fill", 1,
       [](JSEnvironment&, JSArguments, JSLocalRoots&) -> JSValue { throw std::bad_alloc(); }},
  };
  JSLocalRoots roots(host.Heap());
  JSPutMethods(&host.Global(), functions, 0, roots);
  EXPECT_EQ(host.Run("try { decode() } catch (e) { println(e.message) }"),
            "Invalid leading UTF8 character byte\n");
  EXPECT_EQ(host.Run("try { fill() } catch (e) { println(e.message) }"), "out of memory\n");
}

// Keeps nothing: functions must not need the text they came from.
class ForgetfulStorage final : public JSParsedCodeStorage {
 public:
  JSCodeChunk* FindParsedCode(std::string_view) override { return nullptr; }
  // Taking the pointer by value destroys the chunk on return, while functions made from it can
  // still be called.
  void StoreParsedCode(std::unique_ptr<JSCodeChunk>) override {}
};

TEST(ParsedCode, FunctionsOutliveTheirText) {
  ForgetfulStorage storage;
  // The heap gets the address of the storage, so the storage is declared first and destroyed last.
  JSHeap heap(&storage);
  JSLocalRoots roots(heap);
  heap.SetGlobalScopeObject(roots.NewObject());
  EXPECT_FALSE(JSRunScript(heap, "function f(o) { return o.a + 'text' + /* */ 1.5; }", "one"));
  heap.Collect();
  EXPECT_FALSE(JSRunScript(heap, "var x = f({ a: 1 });", "two"));
  EXPECT_EQ(heap.GetGlobalScopeObject()->Get("x", roots).ToString(roots)->Text(), "1text1.5");
}

TEST(UTF8, CountsAndDecodesWithinTheText) {
  // A sequence that breaks off counts as one character and decodes as U+FFFD. In the last text the
  // lone E2 is one, and the quote and b are two more, which makes 3: the byte that breaks the
  // sequence isn't swallowed.
  const struct {
    std::string_view text;
    std::uint32_t characters;
    std::uint32_t first;
  } cases[] = {
      {"a", 1, 'a'},           {"\xE2\x82\xAC", 1, 0x20AC}, {"\xF0\x9F\x98\x80", 1, 0x1F600},
      {"\xE2\x82", 1, 0xFFFD},  // cut off by the end
      {"\xE2'b", 3, 0xFFFD},    // and by the next character
  };
  for (const auto& test : cases) {
    EXPECT_EQ(JSCountCodePoints(test.text), test.characters) << test.text;
    EXPECT_EQ(JSDecodeUTF8(test.text).code, test.first) << test.text;
  }
  EXPECT_THROW(JSDecodeUTF8("\x82"), JSEngineException);
  std::string text;
  // The answer is the number of bytes appended. 0x200000 has 22 bits, one more than four bytes can
  // hold, so nothing is added and the text keeps its three bytes.
  EXPECT_EQ(JSEncodeUTF8(0x20AC, text), 3);
  EXPECT_EQ(JSEncodeUTF8(0x200000, text), 0);
  EXPECT_EQ(text, "\xE2\x82\xAC");
}

}  // namespace
