// Documents that are opened from a server, and saved to one. Only a host that has switched
// "UseHTTPForOpenOrSave" on has its file names taken for addresses.
#pragma once

#include <filesystem>

#include "platform/system/http.h"
#include "report/document/report_doc.h"

inline bool qvIsWebAddress(qvReportDoc& document, const std::filesystem::path& path) {
  const std::string& text = path.native();
  return (text.starts_with("http://") || text.starts_with("https://")) &&
         document.GetSetting(u"UseHTTPForOpenOrSave").ToInteger() != 0;
}

inline qvHttpOptions qvGetHttpOptions(qvReportDoc& document) {
  return {.user = document.GetSetting(u"HttpUsername").ToString().ToUTF8(),
          .password = document.GetSetting(u"HttpPassword").ToString().ToUTF8()};
}
