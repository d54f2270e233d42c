/*
 * Loads components from shared libraries in the program folder and makes objects from them. A
 * loaded one must go on serving after its file is renamed, and each that cannot be made must end
 * in one error naming its library.
 */
#include "platform/system/component.h"

#include "platform/system/error.h"
#include "platform/system/files.h"
#include "sample_component.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QScopeGuard>

namespace {
struct Missing {
    static constexpr const char *Component = "NoSuchComponent";
};
struct Damaged {
    static constexpr const char *Component = "DamagedComponent";
};
struct WithoutMaker {
    static constexpr const char *Component = "platform";
};

template <class T>
void expectMissing() {
    try {
        createComponent<T>();
        FAIL() << T::Component;
    } catch (const Error &error) {
        EXPECT_EQ(error.number(), ErrorNumber::ComponentMissing);
        EXPECT_TRUE(error.text().contains(programFolder() + "lib" + T::Component)) << error.what();
    }
}
}  // namespace

TEST(Component, ThatIsLoadedServesOnAfterAnUpdateOfItsFile) {
    const QString file = programFolder() + "libSampleComponent.so", old = file + ".old";
    loadComponent(SampleComponent::Component);
    ASSERT_TRUE(QFile::rename(file, old));
    // Puts the library back however the test ends, even by an exception, since later runs load it.
    const auto putBack = qScopeGuard([&] { QFile::rename(old, file); });
    EXPECT_EQ(createComponent<SampleComponent>()->answer(), 42);
}

TEST(Component, ThatIsMissingOrBrokenIsNamed) {
    QFile damaged(programFolder() + "libDamagedComponent.so");
    // The file has to exist, so that it is the loader that refuses its content.
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("no library") > 0);
    damaged.close();

    expectMissing<Missing>();
    expectMissing<Damaged>();
    expectMissing<WithoutMaker>();
    damaged.remove();
}
