// A time zone for one test.
#pragma once

#include <time.h>

#include <cstdlib>
#include <string>

// Sets TZ while it lives, then restores what was there; tzset makes the C library notice each
// change.
class ZoneScope {
 public:
  explicit ZoneScope(const char* zone) {
    if (const char* old = getenv("TZ")) old_ = old;
    setenv("TZ", zone, 1);
    tzset();
  }
  ~ZoneScope() {
    if (old_.empty())
      unsetenv("TZ");
    else
      setenv("TZ", old_.c_str(), 1);
    tzset();
  }

 private:
  std::string old_;
};
