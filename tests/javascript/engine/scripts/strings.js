// Methods of strings. Positions count characters, whatever room they take.
function show(v) {
  if (v instanceof Array) return "[" + v.join("|") + "]";
  return typeof v == "string" ? "'" + v + "'" : "" + v;
}
function all(name, values) {
  var texts = [];
  for (var i = 0; i < values.length; i++) texts.push(show(values[i]));
  println(name + ": " + texts.join(" "));
}
function attempt(f) {
  try { return f(); } catch (e) { return e.name + ", " + e.message; }
}
var s = "a€😀b";  // 1, 3, 4 and 1 bytes

all("characters", [s.length, s.charAt(2), s.charAt(4), s.charAt(-1), s.charCodeAt(2), s.charCodeAt(9), s.charAt()]);
all("halves of a pair", [String.fromCharCode(0xD83D, 0xDE00).length, String.fromCharCode(65, 65602), String.fromCharCode(65, 0, 66).length, "\x00" == String.fromCharCode(0)]);
all("slice", ["hello".slice(-2), s.slice(1, -1), s.slice(3, 1), s.slice(undefined, 2), s.slice(2, 99)]);
all("substring", ["hello".substring(3, 1), s.substring(NaN, 2), s.substring(2), s.substring(-5, 1 / 0)]);
all("substr", ["hello".substr(-3, 2), s.substr(1, 2), s.substr(1, -1), s.substr(-99, 1), s.substr(2)]);
all("indexOf", [s.indexOf("b"), s.indexOf("b", 3), s.indexOf("x"), s.indexOf("", 2), s.indexOf("", 99), s.indexOf("a", -1), "undefined".indexOf()]);
all("lastIndexOf", ["abcabc".lastIndexOf("c"), "abcabc".lastIndexOf("c", 4), "abcabc".lastIndexOf("c", -1), s.lastIndexOf("b"), "abc".lastIndexOf(""), "ab".lastIndexOf("abc")]);
var pairs = "";
for (var i = 0; i < 40; i++) pairs += "ab";
all("long searches", [(pairs + "c" + pairs).indexOf(pairs + "c"), ("c" + pairs + "c").lastIndexOf(pairs), (pairs + pairs).lastIndexOf(pairs, 33)]);
all("case", ["Straße €ÀÉ".toUpperCase(), "ÀÉ İ".toLowerCase(), "\u01C4\u01C5\u01C6".toUpperCase(), "a\u0001b".toUpperCase().length]);
all("trim", ["  a b  ".trim(), "\ta\t".trim().length, "   ".trim()]);
all("concat", ["a".concat(1, null, undefined, [2, 3]), "".concat()]);

all("split", ["a,b,".split(","), "a,b,c".split(",", 2), "a,b".split(",", 0), "a,b".split(",", 1, 2), "".split(","), "ab".split(""), "a😀b😀c".split("😀")]);
all("split at matches", ["a , b;c".split(/\s*[,;]\s*/), "a1b2".split(/(\d)/), "abc".split(/(?:)/), "a1b2c3".split(/\d/, 2)]);
println(attempt(function() { return "a".split(); }));

all("replace", ["a.b.c".replace(".", "-"), "a.b.c".replace(/\./g, "-"), "abc".replace("x", "y"), "abc".replace("b", undefined)]);
all("marks", ["John Smith".replace(/(\w+) (\w+)/, "$2, $1"), "abc".replace("b", "[$`|$&|$'|$$|$1|$]"), "abc".replace(/(b)(x)?/, "<$01$2$10$3>")]);
all("matches without text", ["ab😀".replace(/x*/g, "-"), "axb".replace(/x*/g, "-")]);
all("functions", [
  "€10 and €20".replace(/€(\d)(\d)/g, function(all, one, two, at, text) { return one + two + "@" + at + "/" + text.length; }),
  "abc".replace("b", function() { return "$&" + arguments.length; }),
  // A search inside does not disturb the one outside.
  "a1b2".replace(/[a-z]\d/g, function(m) { return m.replace(/\d/g, function(d) { return d * 2; }); })]);

all("wrappers", [typeof String(1), typeof new String(1), String(), new String("ab").length, new String("a") == "a", String.prototype.concat.call(12, 3)]);
println(attempt(function() { return String.prototype.toString.call({}); }));

// As long as a text can be, and not longer.
println(attempt(function() {
  var text = "0123456789abcdef";
  while (text.length < 65536) text += text;
  return text.replace(/./g, text);
}));
