// Calls, closures, the arguments object, code from text.
function attempt(f) {
  try { return f(); } catch (e) { return e.name + ", " + e.message; }
}
function test(name, f) { println(name + ": " + attempt(f)); }

test("hoisting", function() { return typeof later + typeof f; var later = 1; function f() {} });
test("counter", function() {
  function make() { var n = 0; return function() { return ++n; }; }
  var a = make(), b = make();
  return [a(), a(), b(), a()];
});
test("own name", function() { var f = function me(n) { me = null; return n ? n * me(n - 1) : 1; }; return f(5) + typeof me; });
test("caught variables outlive the block", function() {
  var f = [];
  for (var i = 0; i < 3; i++) try { throw i; } catch (e) { f[i] = function() { return e++ * 10; }; }
  collect();
  return [f[0](), f[1](), f[1](), f[2]()];
});

test("arguments", function() { return (function() { return arguments.length + ":" + arguments[1] + typeof arguments.callee; })(5, 6); });
test("change an argument", function() { return (function(a) { arguments[0] = 9; return a; })(1); });
test("change a parameter", function() { return (function(a) { a = 9; return arguments[0]; })(1); });
test("none was given", function() { return (function(a) { arguments[0] = 9; return a; })(); });
test("unmapped", function() { return (function(a) { delete arguments[0]; arguments[0] = 9; return a; })(1); });
test("escaped", function() { function set(list) { list[0] = 9; } return (function(a) { set(arguments); return a; })(1); });
test("listed", function() { return (function() { var s = ""; for (var i in arguments) s += i; return s; })(4, 5); });

test("this", function() {
  var o = { f: function() { return this === o; } }, f = o.f;
  return [o.f(), o["f"](), (0, o.f)(), f.call(o), f.apply(o, []), typeof (function() { return this; }).call(5)];
});
test("new", function() {
  function A(x) { this.x = x; }
  A.prototype.get = function() { return this.x; };
  function B() { return { x: "other" }; }
  return [new A(3).get(), new A instanceof A, new B().x, new (function() { return 5; }) instanceof Object];
});
test("call", function() { return (function(a, b) { return this.x + a + b; }).call({ x: 1 }, 2, 3); });
test("apply", function() { return (function() { return (function(a, b) { return a - b; }).apply(null, arguments); })(5, 3); });
test("apply to a text", function() { (function() {}).apply(null, "ab"); });
test("functions are objects", function() { function f(a, b) {} f.length = 9; f.x = 1; return [f.length, f.x, f.prototype.constructor === f]; });

test("eval sees variables", function() { var x = 1; eval("x += 4; var made = x"); return x + made; });
test("eval has the same this", function() { return (function() { return eval("this.x"); }).call({ x: 7 }); });
test("eval's variables can go", function() { eval("var made = 1"); return [typeof made, delete made, typeof made]; });
test("eval inside eval", function() { var x = 2; return eval("(function() { return eval('x * 3'); })")(); });
test("values of eval", function() {
  return [eval("1; 2"), eval("3; if (0) 4"), eval("for (var i = 0; i < 3; i++) i * 2"), eval("try { 5 } finally { 6 }"), eval("var x = 1"), eval(7)];
});
test("eval of nonsense", function() { eval("}"); });
test("eval of a stray break", function() { eval("break"); });
test("Function", function() { var x = 5; return [new Function("a, b", "c", "return a + b + c + x")(1, 2, 3), Function()(), new Function("a", "b", "").length]; });
test("Function with too much text", function() { new Function("}); f(); (function() {"); });

var declared = 1;
undeclared = 2;
println([delete declared, typeof declared, delete undeclared, typeof undeclared]);
