// Dates in local time; the zone is that of the process.
function fields(d) {
  return [d.getFullYear(), d.getMonth(), d.getDate()].join("/") + " " + [d.getHours(), d.getMinutes(), d.getSeconds()].join(":") + " " + d.getDay();
}
function test(name, f) {
  var result;
  try { result = f(); } catch (e) { result = e.name + ", " + e.message; }
  println(name + ": " + (result instanceof Date ? fields(result) : result));
}
test("fields", function() { return new Date(2020, 1, 29, 13, 14, 15, 16); });
test("fields carry over", function() { return new Date(2020, 12, 0, 25, -1, 61); });
test("two digits", function() { return [new Date(50, 0).getFullYear(), new Date(99.5, 0).getFullYear(), new Date(100, 0).getFullYear()]; });
test("before 1970", function() { return new Date(1969, 11, 31, 0, 30); });
test("long ago", function() { return new Date(-1, 1, 29); });

function changed(name, change) {
  test(name, function() { var d = new Date(2020, 0, 31, 10, 20, 30, 40); change(d); return fields(d) + " " + d.getTime() % 1000; });
}
changed("setFullYear", function(d) { d.setFullYear(2021, 1, 28); });
changed("setMonth", function(d) { d.setMonth(1); });
changed("setDate", function(d) { d.setDate(d.getDate() + 30); });
changed("setHours", function(d) { d.setHours(9); });
changed("setHours and all after it", function(d) { d.setHours(25, 1, 2, 3); });
changed("setMinutes", function(d) { d.setMinutes(-1, 5); });
changed("setSeconds", function(d) { d.setSeconds(90, 7); });
test("setHours without hours", function() { new Date().setHours(); });
test("a throwing argument changes nothing", function() {
  var d = new Date(2020, 0, 1);
  try { d.setFullYear(2000, { valueOf: function() { throw 1; } }); } catch (e) {}
  return d;
});

test("invalid", function() {
  var d = new Date("soon"), seen = [d + "", d.getTime(), d.getDay(), d.setDate(1), new Date(2020, NaN).getTime(), new Date(8640000000000001).getTime()];
  d.setFullYear(2020);
  seen.push(d.getFullYear(), Date.prototype.getTime(), Date.prototype);
  return seen;
});
test("not a date", function() { Date.prototype.getTime.call({}); });

test("text and back", function() {
  var d = new Date(2001, 2, 3, 4, 5, 6);
  return [/^Sat Mar 03 2001 04:05:06 GMT[-+]\d{4} \([-+]\d{4}\)$/.test(d), Date.parse(d) == d.getTime(), Date.parse("Xyz Mar 03 2001 04:05:06 whatever") == d.getTime(), new Date(d) - d];
});
var texts = ["3/4/2001", "3-4-2001 5:06", "3/4/2001 5:06:07", "1/2/", "1/2/99", "3/4/1850", "2020-01-02", "3/4/2001 5", "3//2001", "Mar/4/2001", " 3/4/2001", "Sat mar 03 2001 04:05:06", ""];
for (var i = 0; i < texts.length; i++) test("'" + texts[i] + "'", function() { var d = new Date(texts[i]); return isNaN(d) ? "no date" : d; });
function isNaN(d) { return d.getTime() != d.getTime(); }

test("formats", function() {
  var now = new Date(), year = now.getFullYear(), month = now.getMonth() + 1, day = now.getDate();
  return [Date.format(2) == month + "/" + day + "/" + year, Date.formatEx("m/d/yyyy") == Date.format(2), /^[A-Z][a-z]{2} \d\d?, \d\d$/.test(Date.format(18)), /^[A-Z][a-z]{2} \d\d?, \d{4}$/.test(Date.formatEx("mmm d, yyyy")), /  \d\d?:\d\d [AP]M$/.test(Date.format(20))];
});
test("no formats", function() { return [Date.format(24), Date.format(-1), Date.format(), Date.formatEx("M/D")]; });
test("primitive", function() { var d = new Date(5); return [+d, d + 1 == d.toString() + "1", d - 1, typeof Date(2020)]; });
