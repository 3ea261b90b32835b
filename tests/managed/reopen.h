// A document saved with its design data, and opened again with that.
#pragma once

#include "tests/managed/host.h"

inline IqvDocument ReopenWithDesign(IqvDocument& document) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream, IqvFileSaveOption::qvFileSaveAll));
  stream.SetPosition(0);
  IqvDocument reopened;
  reopened.Attribute("IgnoreDesignInformationOnOpen").SetValue(false);
  EXPECT_TRUE(reopened.Open(stream));
  document.Attribute("IgnoreDesignInformationOnOpen").SetValue(true);  // of the whole process
  return reopened;
}
