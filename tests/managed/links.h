// Links as another program finds them.
#pragma once

#include "tests/managed/host.h"

// Each with its page, its edges in points from the top left corner, and where it leads.
inline std::string LinksOf(const std::filesystem::path& file) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "links.js",
                 "var file = new Document(scriptArgs[0]);"
                 "for (var page = 0; page < file.countPages(); ++page)"
                 "  file.loadPage(page).getLinks().forEach(function(link) {"
                 "    print(page + 1, link.bounds.map(Math.round), link.uri.split('&')[0]); })");
  const CommandResult links =
      RunCommand("mutool run " + ShellQuote(folder / "links.js") + " " + ShellQuote(file));
  EXPECT_EQ(links.status, 0) << links.output;
  return links.output;
}
inline std::string LinksOf(const SavedFile& file) {
  return LinksOf(file.Path());
}
