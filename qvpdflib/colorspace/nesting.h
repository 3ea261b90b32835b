// Functions made of functions and colour spaces on top of others: real ones are a few levels
// deep, hostile ones as deep as their file is long.
#pragma once

class qvNesting {
 public:
  qvNesting() { ++Depth(); }
  ~qvNesting() { --Depth(); }
  qvNesting(const qvNesting&) = delete;
  qvNesting& operator=(const qvNesting&) = delete;
  explicit operator bool() const { return Depth() <= deepest; }

 private:
  static constexpr int deepest = 24;
  static int& Depth() {
    thread_local int depth = 0;
    return depth;
  }
};
