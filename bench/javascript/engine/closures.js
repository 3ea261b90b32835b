// Functions that remember, and garbage.
function counter() {
  var n = 0;
  return function() { return ++n; };
}
var sum = 0;
for (var i = 0; i < 100000; i++) {
  var next = counter();
  for (var j = 0; j < 10; j++) sum += next();
}
