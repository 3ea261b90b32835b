// The Math object.
function show(v) { return v === 0 && 1 / v < 0 ? "-0" : "" + v; }
function all(name, values) {
  var texts = [];
  for (var i = 0; i < values.length; i++) texts.push(show(values[i]));
  println(name + ": " + texts.join(" "));
}
all("min, max", [Math.min(19.99, 20), Math.max(1, 2.5, 9), Math.min(), Math.max(), Math.max(1, NaN, 3), Math.min(0, -0), Math.max(-0, 0), Math.max("3", 2)]);
all("round", [Math.round(2.5), Math.round(-2.5), Math.round(-0.4), Math.round(-0.6), Math.round(0.49999999999999994), Math.round(4503599627370497), Math.round("x")]);
all("pow", [Math.pow(2, 10), Math.pow(1, 1 / 0), Math.pow(1, NaN), Math.pow(NaN, 0), Math.pow(-8, 1 / 3), Math.pow()]);
all("one argument", [Math.abs(-0), Math.ceil(-0.5), Math.floor(-1.5), Math.sqrt(-1), Math.log(0), Math.exp(0), Math.atan2(1, -0) * 2 == Math.PI, Math.cos()]);
Math.E = 3;
all("constants", [Math.E, delete Math.PI, Math.SQRT2]);
var sum = 0, steps = true;
for (var i = 0; i < 1000; i++) {
  var r = Math.random();
  steps = steps && r >= 0 && r < 1 && Math.abs(r * 32767 - Math.round(r * 32767)) < 1.0e-9;
  sum += r;
}
all("random", [steps, sum > 400 && sum < 600]);
