// Regular expressions: what they match, and the objects.
function show(m) { return m ? "[" + m.join("|") + "]" : "" + m; }
function match(expression, text) { println(expression + " " + show(expression.exec(text))); }
function attempt(f) {
  try { return f(); } catch (e) { return e.name + ", " + e.message; }
}

match(/a|ab/, "abc");
match(/((a)|(ab))((c)|(bc))/, "abc");
match(/a[a-z]{2,4}?/, "abcdefghi");
match(/(?=(a+))a*b\1/, "baaabac");
match(/(.*?)a(?!(a+)b\2c)\2(.*)/, "baaabaac");
match(/(\w+) \1/i, "so the The end");
match(/é\b.\b€/, "éa€ éaa€é€€");
match(/^.$/, "\u2028");
match(/^[^]$/, "😀");
match(/[]|x{0}y/, "y");
match(/[\w-.]+@[^\s@]+\.\w{2,}/, "mail to a.b-c@d.org.");
match(/\x41\u0042[\b\-\]]\cI\//, "AB-\t/");
match(/{a}]/, "{a}]");

// Groups are forgotten from one turn of a loop to the next, and a turn without text is none.
match(/(z)((a+)?(b+)?(c))*/, "zaacbbbcac");
match(/(?:(a)|(b)|c)+/, "abc");
match(/(?:(a)|b\1)+/, "abab");
match(/(a*)*/, "aab");
match(/(a*)+/, "b");
match(/(?:|a)+/, "aaa");
match(/(?:(?=(a))|b)*c/, "bc");
match(/^(a\1?){4}$/, "aaaa");
match(/^(a\1?){4}$/, "aaaaa");

// Letters are the same when their upper case is; ASCII has a case of its own.
match(/[à-ö]+k?/i, "ÀÉÖK");
match(/[^k]\W/i, "K\u212A");
match(/σ+/i, "Σσς");

println("b\nab\r\nb".replace(/^b$/gm, "-").replace(/\s+/g, "_"));
println("b\nab\nb".replace(/^b/g, "-").replace(/\s/g, "_"));
println("hello world".replace(/\b\w/g, function(c) { return c.toUpperCase(); }));

// The objects.
var r = new RegExp("a/[b]\\/", "gmix");
println([r, r.source, r.global, r.ignoreCase, r.multiline, r.lastIndex]);
r.source = r.global = 1;
println([r.source, r.global, new RegExp(r), RegExp(r) === r, new RegExp(r) === r, RegExp("a", "i")]);
r = /X/g;
var seen = [r.exec("€XbX"), r.lastIndex, RegExp.leftContext, RegExp.rightContext, RegExp.lastMatch, r.test("€XbX"), r.lastIndex, RegExp.leftContext, r.exec("€XbX"), r.lastIndex, RegExp.leftContext];
println(seen);
r = /./g;
r.lastIndex = 2;  // inside the first character
println([r.exec("€X"), r.lastIndex]);
println([show("a1b2".match(/[a-z](\d)/g)), show("a1b2".match(/[a-z](\d)/)), show("abc".match("z")), show("abc".match(/z/g)), "€a".search(/a/g), "a".search("b")]);

var wrong = ["(", ")", "a**", "x{1}{1,}", "a{2,1}", "[b-a]", "[", "\\", "(?<a>b)", "\\2(a)", "|*"], refused = 0;
for (var i = 0; i < wrong.length; i++) attempt(function() { new RegExp(wrong[i]); }) == "SyntaxError, Invalid regular expression pattern" && refused++;
println(refused == wrong.length);
println(attempt(function() { new RegExp(/a/, "g"); }));
println(attempt(function() { r.exec.call("a"); }));

// Searches that would never end.
var many = "";
for (var i = 0; i < 5000; i++) many += "a";
println(attempt(function() { return /^(a|a)*b?$/.test(many + "c"); }));
println(attempt(function() { return /(x+x+)+y/.test(many); }));
println(attempt(function() { return /.*b/.test(many) + "" + /(?:a|b)*/.exec(many)[0].length; }));
