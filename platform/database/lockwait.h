#pragma once

#include <functional>
#include <memory>

/// Lets the calling thread show that it waits for another program's lock, such as by a busy pointer. What
/// `makeSign` returns is kept for as long as a statement waits.
void showLockWaits(std::function<std::shared_ptr<void>()> makeSign);
