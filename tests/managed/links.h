// Links as another program finds them.
#pragma once

#include "tests/managed/host.h"

// Each with its page, its edges in points from the top left corner, and where it leads.
inline std::string LinksOf(const std::filesystem::path& file) {
  return RunOnDocument(file, R"(
      for (var page = 0; page < file.countPages(); ++page)
        file.loadPage(page).getLinks().forEach(function(link) {
          print(page + 1, boundsOf(link).map(Math.round), uriOf(link).split('&')[0]); }))");
}
inline std::string LinksOf(const SavedFile& file) {
  return LinksOf(file.Path());
}
