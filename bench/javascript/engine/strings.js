// Texts that grow, are looked at and cut up.
function build(count) {
  var text = "";
  for (var i = 0; i < count; i++) text += "line " + i + ";";
  return text;
}
var text = build(5000), semicolons = 0;
for (var i = 0; i < text.length; i++) if (text.charAt(i) == ";") semicolons++;
var parts = text.split(";"), upper = 0;
for (var i = 0; i < parts.length; i++) upper += parts[i].toUpperCase().substring(0, 4).length;
