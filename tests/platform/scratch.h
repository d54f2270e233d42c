#pragma once

#include "platform/system/error.h"

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>
#include <QFile>
#include <QTemporaryDir>

/// A folder that goes with the test, for the databases that it makes.
class Scratch {
public:
    QString path(const QString &name) const { return m_folder.filePath(name); }

    /// A new database, made by the given statements.
    QString database(const QString &name, const char *sql) const {
        sqlite3 *db = nullptr;
        EXPECT_EQ(sqlite3_open(path(name).toUtf8(), &db), SQLITE_OK);
        EXPECT_EQ(sqlite3_exec(db, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(db);
        sqlite3_close(db);
        return path(name);
    }

    QString file(const QString &name, const QByteArray &content) const {
        QFile file(path(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return path(name);
    }

private:
    QTemporaryDir m_folder;
};

/// The number of the Error that the work ends with; 0 when there is none.
template <class Work>
int errorOf(Work work) {
    try {
        work();
    } catch (const Error &error) {
        return error.number();
    }
    return 0;
}

/// Another process that does some work and ends. Start it before the test opens a database itself.
class Child {
public:
    template <class Work>
    explicit Child(Work work) : m_process(fork()) {
        if (m_process) return;
        int status = 1;
        try {
            work();
            status = 0;
        } catch (const Error &error) {
            fprintf(stderr, "child: %s\n", error.what());
        }
        _exit(status);
    }
    ~Child() {
        if (m_process) wait();
    }

    void kill() { ::kill(m_process, SIGKILL); }
    /// The exit status; that of a killed process is minus the signal.
    int wait() {
        int status = 0;
        waitpid(std::exchange(m_process, 0), &status, 0);
        return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
    }

private:
    pid_t m_process;
};
