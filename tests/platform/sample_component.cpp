/*
 * Implements SampleComponent with a fixed answer and names both classes to HALCYON_COMPONENT.
 */
#include "sample_component.h"

#include "platform/system/component.h"

namespace {
class Sample : public SampleComponent {
    int answer() const override { return 42; }
};
}  // namespace
HALCYON_COMPONENT(SampleComponent, Sample)
