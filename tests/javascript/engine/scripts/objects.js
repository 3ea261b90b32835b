// Properties, arrays and the methods of the plain objects.
function attempt(f) {
  try { return f(); } catch (e) { return e.name + ", " + e.message; }
}
function test(name, f) { println(name + ": " + attempt(f)); }
function names(o) { var list = []; for (var name in o) list.push(name); return list.join(); }

test("literals", function() { return names({ b: 1, "c d": 2, 0x10: 3, 1.5: 4, a: 5, a: 6 }) + [1, , 3].length + [, ].length + [1, 2, ].length; });
test("many properties", function() {
  var o = {}, sum = 0;
  for (var i = 0; i < 200; i++) o["p" + i] = i;
  for (var i = 0; i < 200; i += 2) delete o["p" + i];
  for (var name in o) sum += o[name];
  o.p0 = 1000;
  return [sum, o.p199, o.p198, o.p0, "p1" in o, "p2" in o];
});
test("prototypes that change", function() {
  function A() {}
  var a = new A, seen = [];
  for (var i = 0; i < 4; i++) {
    if (i == 1) A.prototype.x = "proto";
    if (i == 2) a.x = "own";
    if (i == 3) { delete a.x; delete A.prototype.x; }
    seen.push(a.x);
  }
  return seen;
});
test("isPrototypeOf", function() { var o = {}; return [o.isPrototypeOf(o), Object.prototype.isPrototypeOf(o), o.isPrototypeOf(5)]; });
test("own", function() { var o = { a: undefined }; return [o.hasOwnProperty("a"), o.hasOwnProperty("toString"), o.propertyIsEnumerable("a"), [].propertyIsEnumerable("length")]; });
test("classes", function() { var s = Object.prototype.toString; return [s.call([]), s.call(test), s.call(5), s.call(new Error), (function() { return s.call(arguments); })()]; });
test("plain values have methods", function() { String.prototype.twice = function() { return this + this; }; var n = 5; n.x = 1; return ["ab".twice(), typeof n.x, (255).toString(16), true.toString()]; });
test("radix", function() { return [(-255).toString(2), (10.75).toString(2), (35).toString(36), (0).toString(3), NaN.toString(99)]; });
test("wrong radix", function() { (5).toString(1); });
test("wrong this", function() { Number.prototype.toString.call({}); });

test("length", function() { var a = [1, 2, 3]; a.length = 1; a[4] = 5; return a + ":" + a.length; });
test("far elements", function() { var a = []; a[4000000000] = 1; a[5] = 2; var l = a.length; a.length = 10; return [l, a.length, names(a)]; });
test("filled from the end", function() { var a = []; for (var i = 3000; i >= 0; i--) a[i] = i; return [a.length, a[0] + a[2999]]; });
test("names that aren't indexes", function() { var a = []; a[-1] = a[4294967295] = a["1.5"] = 1; return a.length; });
test("no length", function() { [].length = 1.5; });
test("no length either", function() { new Array(-1); });
test("push, pop, reverse", function() { var a = [1]; return [a.push(2, 3), a.pop(), a.length, a.reverse(), [1, , 3, 4].reverse(), [].pop()].join("|"); });
test("join", function() { return [1, null, undefined, [2, 3]].join("-") + new Array(3).join("x"); });
test("anything with a length", function() { var o = { length: 1, 0: "a" }; Array.prototype.push.call(o, "b", "c"); return Array.prototype.join.call(o) + o.length; });
test("holes show the prototype", function() { Array.prototype[1] = "p"; var a = [0]; a.length = 2; var r = [0, , 2].join() + a.join("-"); delete Array.prototype[1]; return r; });

test("parseInt", function() { return [parseInt("0x1A"), parseInt("010"), parseInt("010", 10), parseInt("12abc"), parseInt(" -42"), parseInt("z", 36), parseInt("0x"), parseInt("1", 37)]; });
test("parseFloat", function() { return [parseFloat("3.14abc"), parseFloat(".5"), parseFloat("-Infinity"), parseFloat("1e3"), parseFloat("--5"), parseFloat("abc")]; });

test("errors", function() {
  var e = new RangeError("r"), plain = Error("x");
  return [e, e instanceof RangeError, e instanceof Error, plain, new TypeError().hasOwnProperty("message"), new Error(null).message];
});
test("renamed", function() { var e = new Error("m"); e.name = "Mine"; return e; });
