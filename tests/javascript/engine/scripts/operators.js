// Conversions, operators and the order in which their operands are evaluated.
function show(v) {
  return typeof v == "string" ? "'" + v + "'" : v === 0 && 1 / v < 0 ? "-0" : "" + v;
}
function all(name, values) {
  var texts = [];
  for (var i = 0; i < values.length; i++) texts.push(show(values[i]));
  println(name + ": " + texts.join(" "));
}

all("typeof", [typeof null, typeof undefined, typeof 1, typeof "", typeof {}, typeof all, typeof nothing]);
all("to number", [+"  12  ", +"12px", +"", +" ", +"0x10", +"-Infinity", +".5", +".", +"1e3", +null, +undefined, +true, +[7], +{}]);
all("number text", [0.1, 1 / 3, 1.0e21, 1.5e-7, 9007199254740992, -0, 0 / 0, -1 / 0, 123456789.125, 0.00001]);
all("plus", [1 + "2", "1" + 2 + 3, 1 + 2 + "3", 1 + null, 1 + undefined, true + 1, [1, 2] + "", "" + {}]);
all("modulo", [-0 % 3, 5 % 3, -5 % 3, 5 % -3, 5.5 % 2, -1 % 1, 5 % 0, 5 % (1 / 0)]);
all("bits", [1 << 31, 1 << 32, -1 >> 31, -1 >>> 0, -1 >>> 31, ~5, 5 & 3, 5 | 3, 5 ^ 3, 4294967297 >> 0, -1.9 >> 0]);
all("order", [1 < 2, "10" < "9", "10" < 9, "a" < "ab", undefined < 1, null >= 0, NaN <= NaN, 2 >= 2]);
all("equal", [null == undefined, null == 0, "1" == 1, "1" === 1, NaN == NaN, 0 === -0, [1, 2] == "1,2", true == "1", 1 == { valueOf: function() { return 1; } }]);
all("logic", [0 || "x", 1 && "x", 0 && nothing, 1 || nothing, !"", !"0", void 1, (1, 2), 1 ? 2 : 3]);
all("in", ["a" in { a: 1 }, 0 in [1], 1 in [1], "toString" in {}, [] instanceof Array, [] instanceof Object, 5 instanceof Number]);

var i = 1;
all("steps", [i++ + i, i + i++, ++i + i--, i += i++ + ++i, i = i++, (i = "5", i++), i]);
var a = [1, 2, 3], k = 0;
a[k++] = k;
a[k] = k = 2;
a[k++] += 10;
all("assigned value first", a);
var x = 1, scope = { x: 2 };
with (scope) { x += (delete scope.x, 4); }
all("place found first", [scope.x, x]);

var log = "";
function value(n) { return { valueOf: function() { log += n; return n; } }; }
function call(n) { log += n; return { p: n, f: function() { return this.p; } }; }
value(1) + value(2) * value(3);
value(4) < value(5);
value(6) > value(7);
call("a").p = call("b").f(call("c"), call("d"));
call("e")[call("f").p] += call("g").p;
println(log);

function attempt(f) {
  try { return f(); } catch (e) { return e.name + ", " + e.message; }
}
println(attempt(function() { return nothing; }));
println(attempt(function() { nothing++; }));
println(attempt(function() { return null.x; }));
println(attempt(function() { return undefined[nothing]; }));
println(attempt(function() { 1(); }));
println(attempt(function() { ({})(); }));
println(attempt(function() { new (function() { return 1; }.call); }));
println(attempt(function() { 1 in 2; }));
println(attempt(function() { 1 instanceof {}; }));
println(attempt(function() { "" + { toString: null, valueOf: null }; }));
println(attempt(function() { attempt() = 1; }));
