// Loops and jumps, also through finally; switch; with; exceptions.
function run(f) {
  var log = [];
  try { log.push(f(function(x) { log.push(x); })); } catch (e) { log.push("threw " + e); }
  println(log.join(" "));
}

run(function(out) { for (var i = 0, j = 5; i < j; i++, j--) { if (i == 1) continue; out(i + j); } return i; });
run(function(out) { var i = 0; do { i++; if (i == 2) continue; out(i); } while (i < 3); });
run(function(out) { outer: for (var i = 0; i < 3; i++) for (var j = 0; j < 3; j++) { if (j == 1) continue outer; if (i == 2) break outer; out(i + "," + j); } });
run(function(out) { L1: L2: for (var i = 0; i < 3; i++) { if (i == 1) continue L1; out(i); } });

for (var n = 0; n < 5; n++) run(function(out) {
  switch (n) { case 1: out("one"); default: out("default"); break; case 3: out("three"); case 4: out("four"); }
});
run(function(out) { switch ("1") { case 1: out("number"); break; case "1": out("text"); } });
run(function(out) { for (var i = 0; i < 3; i++) switch (i) { case 1: continue; default: out(i); } });

run(function(out) { try { out(1); throw 2; } catch (e) { out(e); } finally { out(3); } return 4; });
run(function(out) { try { return 1; } finally { out("finally"); } });
run(function(out) { try { throw 1; } finally { return 2; } });
run(function(out) { for (var i = 0; i < 5; i++) { try { if (i == 1) continue; if (i == 3) break; out(i); } finally { out("f" + i); } } return i; });
run(function(out) { try { try { throw 1; } finally { throw 2; } } catch (e) { return e; } });
run(function(out) { while (true) { try { try { return 1; } finally { break; } } finally { out("outer"); } } return 2; });
run(function(out) { try { throw 1; } catch (e) { var e = 2, inside = 3; } return e + "," + inside; });
run(function(out) { try { throw 1; } catch (e) { try { throw 2; } catch (e) { out(e); } out(e); } });

run(function(out) { var o = { x: 1, f: function() { return this === o; } }; with (o) { x = 2; var y = x; out(f()); } return o.x + "," + y; });
run(function(out) { var x = 1, f; with ({ x: 2 }) { f = function() { return x; }; } return f() + x; });

run(function(out) { for (var name in { b: 1, 10: 1, a: 1, 9: 1 }) out(name); });
run(function(out) { var o = { a: 1, b: 2, c: 3 }; for (var name in o) { out(name); delete o.b; } });
run(function(out) { function A() { this.own = 1; } A.prototype.shared = 2; for (var name in new A) out(name); });
run(function(out) { var a = [], i = 0; for (a[i++] in { x: 1, y: 2 }); return a; });
run(function(out) { for (var name in null); });
