/*
 * Gives a test its own user and data folders below a fresh temporary root, with helpers that
 * write, read and pack files. The constructor points the program's folders there; the destructor
 * sets them to empty paths and deletes the root, so whatever still needs the files must end before
 * the object does.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <stdlib.h>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/files/folders.h"
#include "core/files/pack.h"
#include "core/files/settings.h"

// An empty user folder and an empty data folder for one test.
class TestFolders {
  public:
    TestFolders() {
        // mkdtemp replaces the six X in place, so it needs the string's own writable buffer.
        std::string pattern = testing::TempDir() + "foldersXXXXXX";
        m_root = std::string(mkdtemp(pattern.data())) + "/";
        SetUserFolder(m_root + "user");
        SetDataFolder(m_root + "data");
        std::filesystem::create_directories(Data());
    }
    ~TestFolders() {
        SetUserFolder("");
        SetDataFolder("");
        std::filesystem::remove_all(m_root);
    }
    TestFolders(const TestFolders&) = delete;
    TestFolders& operator=(const TestFolders&) = delete;

    std::string User() const { return m_root + "user/"; }
    std::string Data() const { return m_root + "data/"; }
    std::string Log() const { return Text(User() + "Fatal.txt"); }

    static std::string Text(const std::string& path) {
        std::ostringstream text;
        // A file that can't be opened gives an empty text and no error.
        text << std::ifstream(path, std::ios::binary).rdbuf();
        return text.str();
    }
    static void Put(const std::string& path, const std::string& text) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path, std::ios::binary) << text;
    }

    // An archive of files by their names.
    void PutPack(const std::string& archive, const std::map<std::string, std::string>& files) const {
        // The files lie here only until they are packed. The folder is then removed, so that the
        // next archive doesn't take them in as well.
        const std::string source = m_root + "packed/";
        for (const auto& [name, text] : files) Put(source + name, text);
        std::filesystem::create_directories(std::filesystem::path(archive).parent_path());
        WritePackArchive(source, archive, PackKey.Get());
        std::filesystem::remove_all(source);
    }

  private:
    std::string m_root;
};
