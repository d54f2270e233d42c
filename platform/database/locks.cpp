// Keeps SQLite's file locks from being lost, in every program that links this library.
//
// SQLite takes POSIX record locks. They belong to the process, which loses all of them on a file when it
// closes any descriptor of that file, as a file dialog does after looking into it. Other programs then take
// the database for unused, and reset its log under our feet.
//
// So SQLite's calls are turned into open file description locks, which only their own description can drop.
// Other programs can't tell the two kinds apart. SQLite settles locks between the connections of a process
// itself, and may release through one descriptor what it took through another: all its descriptors of a file
// must therefore lock through one description.

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>
#include <cstdarg>
#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace {
using FileId = std::pair<dev_t, ino_t>;

/// The description that holds this process's locks on one file.
class LockOwner {
public:
    LockOwner(FileId file, int descriptor) : file(file), descriptor(descriptor) {}
    ~LockOwner() {
        // Closing is not enough while a program that is being started still has a copy of the descriptor.
        struct flock all = {};
        all.l_type = F_UNLCK;
        ::fcntl(descriptor, F_OFD_SETLK, &all);
        ::close(descriptor);
    }
    LockOwner(const LockOwner &) = delete;

    const FileId file;
    const int descriptor;
};

/// For writing where that is allowed: a connection that writes may follow one that only reads.
int openAgain(int descriptor) {
    const int writable = ::open(("/proc/self/fd/" + std::to_string(descriptor)).c_str(), O_RDWR | O_CLOEXEC);
    return writable >= 0 ? writable : ::fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
}

class LockOwners {
public:
    /// The descriptor to lock through in place of SQLite's; -1 with errno where there is none.
    int of(int descriptor) {
        const std::lock_guard guard(m_mutex);
        if (const auto known = m_owners.find(descriptor); known != m_owners.end())
            return known->second->descriptor;

        struct stat status;
        if (::fstat(descriptor, &status) != 0) return -1;
        const FileId file(status.st_dev, status.st_ino);
        for (const auto &[other, owner] : m_owners) {
            if (owner->file != file) continue;
            m_owners[descriptor] = owner;
            return owner->descriptor;
        }
        const int opened = openAgain(descriptor);
        if (opened >= 0) m_owners[descriptor] = std::make_shared<LockOwner>(file, opened);
        return opened;
    }

    void forget(int descriptor) {
        const std::lock_guard guard(m_mutex);
        m_owners.erase(descriptor);
    }

private:
    std::mutex m_mutex;
    std::map<int, std::shared_ptr<LockOwner>> m_owners;  // by SQLite's descriptors
};

LockOwners &owners = *new LockOwners;  // never destroyed: databases may close as late as the process ends

int controlFile(int descriptor, int command, ...) {
    va_list arguments;
    va_start(arguments, command);
    void *argument = va_arg(arguments, void *);
    va_end(arguments);
    if (command != F_GETLK && command != F_SETLK && command != F_SETLKW)
        return ::fcntl(descriptor, command, argument);

    const int owner = owners.of(descriptor);
    if (owner < 0) return -1;
    auto *lock = static_cast<struct flock *>(argument);
    lock->l_pid = 0;  // required for this kind of lock
    if (command == F_GETLK) return ::fcntl(owner, F_OFD_GETLK, lock);
    return ::fcntl(owner, command == F_SETLK ? F_OFD_SETLK : F_OFD_SETLKW, lock);
}

int closeFile(int descriptor) {
    owners.forget(descriptor);
    return ::close(descriptor);
}

bool setUpSqlite() {
    sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);  // counting its memory takes a mutex for every allocation
    sqlite3_vfs *files = sqlite3_vfs_find("unix");
    files->xSetSystemCall(files, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(controlFile));
    files->xSetSystemCall(files, "close", reinterpret_cast<sqlite3_syscall_ptr>(closeFile));
    return true;
}

[[maybe_unused]] const bool isSetUp = setUpSqlite();  // before any database is opened
}  // namespace
