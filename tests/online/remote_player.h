/*
 * Starts the running test executable once more as a process of its own and exchanges text with it
 * over a socket pair. Launch keeps one end and hands the child the other; Tell sends a message and
 * Answer waits for one, so a reply must be read before the next question or the answers shift. The
 * other questions build on Ask. The user folder outlives Kill, so a restarted player finds its old
 * files, until the destructor removes it.
 */
#pragma once

#include <csignal>
#include <cstdio>
#include <iterator>
#include <poll.h>
#include <spawn.h>
#include <string>
#include <sys/socket.h>
#include <sys/wait.h>

#include "core_folders.h"
#include "own_loopback.h"

// A whole game program in a process of its own, which does what it is told; see remote_player.cpp for the commands.
// Between them its game goes on.
class RemotePlayer {
  public:
    static constexpr int CommandDescriptor = 9;

    explicit RemotePlayer(const std::string& name) : m_folder(testing::TempDir() + "playerXXXXXX") {
        // mkdtemp writes the final letters over the six X in place; the slash lets file names be
        // appended directly.
        m_folder = std::string(mkdtemp(m_folder.data())) + "/";
        TestFolders::Put(m_folder + "VARN.CFG",
                         "ScreenSize 480 270\nAvailableVideoMem 1024\nKeepFPS false\nPlayerName \"" + name + "\"\n");
        Launch();
    }
    ~RemotePlayer() {
        Kill();
        if (testing::Test::HasFailure()) std::printf("%s", Log().c_str());
        std::filesystem::remove_all(m_folder);
    }

    // As a crash does it; the user folder stays.
    void Kill() {
        // With 0, kill would signal this program's own process group.
        if (!m_process) return;
        kill(m_process, SIGKILL);
        // Waiting reaps the child, and the exchange to 0 makes a second Kill, such as the
        // destructor's, do nothing.
        waitpid(std::exchange(m_process, 0), nullptr, 0);
        m_link = {};
    }
    // It is ready by the time that the others have noticed.
    void Restart() {
        Kill();
        Launch();
    }
    void Launch() {
        int ends[2];
        // SOCK_SEQPACKET keeps message borders, so one send is one recv and needs no length or end
        // mark.
        socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends);
        const Socket theirs(ends[1]);
        m_link = Socket(ends[0]);
        setenv("GLOBALWAR_LOOPBACK", UseOwnLoopback().c_str(), true);
        setenv("REMOTE_PLAYER_FOLDER", m_folder.c_str(), true);
        // This program has its share of the tests already; the player's needs none.
        for (const char* share : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"}) unsetenv(share);
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        // Both ends close on exec; the copy made by dup2 lacks that flag, so it alone reaches the
        // new program.
        posix_spawn_file_actions_adddup2(&actions, ends[1], CommandDescriptor);
        const char* arguments[] = {"player", "--gtest_filter=RemotePlayer.*", "--gtest_also_run_disabled_tests",
                                   "--gtest_brief=1", nullptr};
        posix_spawn(&m_process, "/proc/self/exe", &actions, nullptr, const_cast<char**>(arguments), environ);
        posix_spawn_file_actions_destroy(&actions);
    }

    // MSG_NOSIGNAL keeps a dead player from ending this program by SIGPIPE; the loss shows in
    // Answer instead.
    void Tell(const std::string& command) { send(m_link.Descriptor(), command.data(), command.size(), MSG_NOSIGNAL); }
    std::string Answer() {
        constexpr int PatienceMs = 240000;
        char text[1 << 16];
        pollfd wait{m_link.Descriptor(), POLLIN, 0};
        ssize_t size = poll(&wait, 1, PatienceMs) > 0 ? recv(wait.fd, text, sizeof text, 0) : 0;
        if (size <= 0) throw std::runtime_error("a player's program doesn't answer:\n" + Log());
        // The first byte carries no text: a message of one byte is an empty answer, while a size
        // of 0 means a closed connection or a timeout.
        return {text + 1, size_t(size - 1)};
    }
    std::string Ask(const std::string& command) {
        Tell(command);
        return Answer();
    }
    int64_t Number(const std::string& command) { return std::stoll(Ask(command)); }

    std::vector<double> Numbers(const std::string& command) {
        std::istringstream words(Ask(command));
        return {std::istream_iterator<double>(words), {}};
    }

    testing::AssertionResult Comes(const std::string& command, const std::string& wanted) {
        std::string answer;
        if (Eventually([&] { return (answer = Ask(command)) == wanted; })) return testing::AssertionSuccess();
        return testing::AssertionFailure() << command << " stays \"" << answer << "\"";
    }

    std::string Log() const { return TestFolders::Text(m_folder + "Fatal.txt"); }

  private:
    std::string m_folder;
    pid_t m_process = 0;
    Socket m_link;
};
