/*
 * An abstract interface that carries its own name and can be deleted through its base.
 */
#pragma once

class SampleComponent {
public:
    static constexpr const char *Component = "SampleComponent";
    virtual ~SampleComponent() = default;
    virtual int answer() const = 0;
};
