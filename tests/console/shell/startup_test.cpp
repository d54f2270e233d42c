#include "console/shell/startup.h"
#include "console/shell/common.h"
#include "console/shell/globals.h"
#include "console/shell/mainwindow.h"
#include "platform/files.h"
#include "platform/forms/messages.h"
#include "platform/maintenance.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFileDialog>
#include <QTemporaryDir>
#include <QTimer>

static const QString DatabaseKey = "Software\\Tarnwell\\Halcyon\\Database";

namespace {
/// An operator before the console starts: notes each message and chooses a file where he is asked for one.
class StartUp : public testing::Test {
protected:
    StartUp() {
        QFile(Settings::file()).remove();
        QObject::connect(&watch, &QTimer::timeout, [this] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            if (!dialog) return;
            if (chosen.isEmpty()) return dialog->reject();
            dialog->selectFile(chosen);
            static_cast<QDialog *>(dialog)->accept();
        });
        watch.start(50);
    }
    ~StartUp() override { CloseApplication(); }

    QString database(const QString &name) {
        const QString path = folder.filePath(name);
        compactDatabase(programFolder() + "hfwtmplt.dat", path);
        return path;
    }

    QTemporaryDir folder;
    QString chosen;
    QStringList told;
    QTimer watch;
    MessageAnswers answers{[this](const ShownMessage &message) {
        told += message.text;
        return QMessageBox::Ok;
    }};
};
}  // namespace

TEST_F(StartUp, EndsWhenTheOperatorChoosesNoDatabase) {
    EXPECT_FALSE(StartUpApplication({}));
    EXPECT_EQ(told, QStringList({text(9005) + "\n" + text(9006) + "\n\n" + text(9044),
                                 text(9003) + "\n" + text(9004)}));
    EXPECT_FALSE(Settings(DatabaseKey).find("Db Path").has_value());
}

TEST_F(StartUp, RemembersTheDatabaseThatTheOperatorChooses) {
    chosen = database("HFW.mdb");
    ASSERT_TRUE(StartUpApplication({}));
    EXPECT_EQ(told.size(), 1);
    EXPECT_TRUE(gMainForm->isVisible());
    EXPECT_EQ(gDBPath, chosen);
    EXPECT_TRUE(fileExists(folder.filePath("HFWErr.mdb")));
    EXPECT_EQ(gWorkspace->open(gDBPath).value("SELECT AnyR410 FROM SystemSettings").toInt(), -1);
    CloseApplication();

    told.clear();
    EXPECT_TRUE(StartUpApplication({}));
    EXPECT_EQ(told, QStringList());
}

TEST_F(StartUp, NamesTheDatabaseThatIsGone) {
    Settings(DatabaseKey).set("Db Path", folder.path());
    Settings(DatabaseKey).set("Db Name", "HFW.mdb");
    chosen = database("moved.mdb");
    EXPECT_FALSE(StartUpApplication({}));
    EXPECT_EQ(told, QStringList(text(9003) + "\n\n" + text(9013) + " " + folder.filePath("HFW.mdb") + "\n" +
                                text(9014)));
    EXPECT_EQ(Settings(DatabaseKey).text("Db Name"), "moved.mdb") << "for the next start";
}

TEST_F(StartUp, TellsWhyADatabaseCannotBeUpdated) {
    chosen = database("HFW.mdb");
    database("Backup of HFW.mdb");
    EXPECT_FALSE(StartUpApplication({}));
    EXPECT_TRUE(told.last().startsWith("Error during update.\n9001\n")) << qPrintable(told.last());
    EXPECT_EQ(gMainForm, nullptr);
}
