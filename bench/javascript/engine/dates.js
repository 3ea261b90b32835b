// Due dates, month after month.
var days = 0;
for (var i = 0; i < 100000; i++) {
  var date = new Date(2000 + i % 50, i % 12, 1 + i % 28);
  date.setMonth(date.getMonth() + 1);
  days += date.getDate() + date.getDay();
}
