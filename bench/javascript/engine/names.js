// An object used as a dictionary.
var words = {};
for (var i = 0; i < 200000; i++) {
  var word = "w" + (i * 7919) % 5000;
  words[word] = (words[word] || 0) + 1;
}
var n = 0;
for (var word in words) n += words[word];
