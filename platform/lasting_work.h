// While it lives, the time of a page (page_work.h) runs on, but ends nothing: for reading what a
// document keeps for all its pages, such as a font. Whoever kept the part that was done when one
// page's time ended would lack the rest on every other page, and in what is saved. Only for what
// has limits of its own.
#pragma once

class qvLastingWork {
 public:
  qvLastingWork();
  ~qvLastingWork();
  qvLastingWork(const qvLastingWork&) = delete;
  qvLastingWork& operator=(const qvLastingWork&) = delete;
};
