// Objects with methods, in the manner of forms that add their lines up.
function Line(amount, price) {
  this.amount = amount;
  this.price = price;
}
Line.prototype.total = function() { return this.amount * this.price; };
function sum(lines) {
  var result = { total: 0, count: 0 };
  for (var i = 0; i < lines.length; i++) {
    result.total += lines[i].total();
    result.count++;
  }
  return result;
}
var lines = [];
for (var i = 0; i < 1000; i++) lines.push(new Line(i, 1.5));
for (var i = 0; i < 1000; i++) sum(lines);
