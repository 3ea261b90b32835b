// What forms do with what is typed into them: check it, take it apart, format it.
var valid = 0, total = 0;
for (var i = 0; i < 50000; i++) {
  var text = "1,234," + (100 + i % 900) + ".50";
  if (/^\d{1,3}(,\d{3})*(\.\d+)?$/.test(text)) valid++;
  total += text.replace(/,/g, "") * 1;
  var date = /(\d+)\/(\d+)\/(\d+)/.exec("due 12/" + i % 28 + "/2024");
  total += date[2] * 1;
}
