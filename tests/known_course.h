/*
 * Gathers lines under chapters while a test runs, then compares them with the text file kept for
 * that name. Begin opens a chapter, and Say, SayLast and Count fill it; counts and last lines wait
 * in members until the next Begin or Compare closes the chapter and writes them out. Compare comes
 * last: it reads the kept file, describes the differences by subject and either fails the test or
 * rewrites the file.
 */
#pragma once

// What is known to happen in a match or to stand on a screen: a text in words, kept beside the tests. A change that is
// meant to alter it is accepted with "./check --accept", which tells what is different now.

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "build_folders.h"

class KnownCourse {
  public:
    explicit KnownCourse(const std::string& name) : m_file(std::string(SourceFolder) + "/tests/" + name + ".txt") {}

    // Closes the chapter before, so that its counts don't slip into the new one. A name that comes
    // again gets a number, "Night" and then "Night (2)", because Describe finds chapters by name
    // and needs them to be distinct.
    void Begin(const std::string& chapter) {
        EndChapter();
        const int times = ++m_times[chapter];
        m_now.push_back({times == 1 ? chapter : chapter + " (" + std::to_string(times) + ")", {}});
    }
    // Each becomes a part of the line about its subject: "France builds: Tank 3, Frigate 2".
    void Count(const std::string& subject, const std::string& what, int64_t times = 1) {
        m_counts[subject][what] += times;
    }
    // Needs a chapter that has begun: with none, there is no last element to add to.
    void Say(const std::string& line) { m_now.back().lines.push_back(line); }
    void SayLast(const std::string& line) { m_last.push_back(line); }  // behind all that was counted

    // Fails with what differs, or accepts it.
    void Compare() {
        EndChapter();
        // Happens after EndChapter, since a chapter may have nothing but counts, which become
        // lines only there.
        std::erase_if(m_now, [](const Chapter& chapter) { return chapter.lines.empty(); });
        // If the file doesn't exist yet, nothing is read from it and every chapter is told as new.
        std::string differences = Describe(Read(m_file), m_now);
        if (differences.empty()) return;
        differences = "--- " + std::filesystem::path(m_file).stem().string() + "\n" + differences;
        if (!getenv("ACCEPT_COURSES")) {
            ADD_FAILURE() << differences << "If that is meant, \"./check --accept\" keeps it in " << m_file;
            return;
        }
        std::cout << differences << std::flush;
        // Opening it empties the file, so all chapters are written anew, not just the changed
        // ones.
        std::ofstream file(m_file);
        for (const Chapter& chapter : m_now) {
            file << "== " << chapter.name << '\n';
            for (const std::string& line : chapter.lines) file << line << '\n';
        }
    }

  private:
    struct Chapter {
        std::string name;
        std::vector<std::string> lines;
    };
    using Chapters = std::vector<Chapter>;

    void EndChapter() {
        for (const auto& [subject, counts] : m_counts) {
            std::string line = subject + ":";
            for (const auto& [what, times] : counts) line += " " + what + " " + std::to_string(times) + ",";
            // Takes off the last comma. Count never leaves a subject without a part, so there is
            // one to take.
            line.pop_back();
            Say(line);
        }
        m_counts.clear();
        for (const std::string& line : std::exchange(m_last, {})) Say(line);
    }

    static Chapters Read(const std::string& path) {
        Chapters chapters;
        std::ifstream file(path);
        // Lines before the first heading are dropped. No line that is said may begin with "== ",
        // or it would come back as a heading.
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("== "))
                chapters.push_back({line.substr(3), {}});
            else if (!chapters.empty())
                chapters.back().lines.push_back(line);
        return chapters;
    }

    // What one thing leads to fills the later chapters: the first ones say most.
    static std::string Describe(const Chapters& known, const Chapters& now) {
        constexpr int MostLines = 40;
        std::ostringstream text;
        int told = 0, others = 0;
        const auto tell = [&](const std::string& chapter, const std::string& what) {
            told++ < MostLines ? void(text << chapter << ": " << what << '\n') : void(others++);
        };
        for (const Chapter& chapter : now) {
            const auto before = std::ranges::find(known, chapter.name, &Chapter::name);
            if (before == known.end())
                tell(chapter.name, "is new");
            else
                CompareLines(before->lines, chapter.lines, [&](const std::string& what) { tell(chapter.name, what); });
        }
        for (const Chapter& chapter : known)
            if (!std::ranges::count(now, chapter.name, &Chapter::name)) tell(chapter.name, "no longer happens");
        if (others > 0) text << "... and " << others << " lines more\n";
        return text.str();
    }

    // Compares lines as a bag: the balance is above 0 for lines that came and below 0 for those
    // that went. A line that went and one that came with the same subject are told as one change:
    // "France builds: Tank 3" and "France builds: Tank 4" give "France builds: Tank 4, not 3".
    static void CompareLines(const std::vector<std::string>& before, const std::vector<std::string>& now, auto&& tell) {
        if (before == now) return;
        std::map<std::string, int> balance;
        for (const std::string& line : now) balance[line]++;
        for (const std::string& line : before) balance[line]--;
        std::map<std::string, std::string> old;  // lines that are gone, by their subjects
        std::vector<std::string> gone;
        for (const std::string& line : before)
            if (balance[line] < 0 && balance[line]++ && !old.try_emplace(SubjectOf(line), line).second)
                gone.push_back(line);
        bool told = false;
        for (const std::string& line : now) {
            if (balance[line] <= 0 || !balance[line]--) continue;
            told = true;
            // Taking the old line out of the map keeps it from being paired twice and from being
            // told as gone below.
            if (const auto pair = old.extract(SubjectOf(line)))
                tell(SubjectOf(line) + DescribeParts(pair.mapped(), line));
            else
                tell("new: " + line);
        }
        for (const auto& [subject, line] : old) gone.push_back(line);
        for (const std::string& line : gone) tell("no longer: " + line);
        if (!told && gone.empty()) tell("the order has changed");
    }

    static std::string SubjectOf(const std::string& line) { return line.substr(0, line.find(": ")); }

    using Parts = std::map<std::string, std::string>;  // what, and how many
    static Parts SplitParts(const std::string& line) {
        Parts parts;
        // A line without ": " is all subject, and two more would point behind its end, where
        // substr throws. With the limit it simply has no parts.
        std::istringstream rest(line.substr(std::min(line.size(), SubjectOf(line).size() + 2)));
        for (std::string part; std::getline(rest >> std::ws, part, ',');) {
            const size_t space = part.rfind(' ');
            // The count follows the last space, so "Heavy Tank 3" is 3 of "Heavy Tank". A part of
            // one word has no count and is just "there".
            parts[part.substr(0, space)] = space == part.npos ? "there" : part.substr(space + 1);
        }
        return parts;
    }
    static std::string DescribeParts(const std::string& before, const std::string& now) {
        Parts old = SplitParts(before), parts = SplitParts(now);
        // Gives both sides the same parts, so that what vanished is told too: from "Tank 3,
        // Frigate 2" to "Tank 4" makes "Frigate none, not 2, Tank 4, not 3".
        for (const auto& part : old) parts.try_emplace(part.first, "none");
        std::string text;
        for (const auto& [what, count] : parts) {
            const std::string& was = old.try_emplace(what, "none").first->second;
            if (was != count) text += (text.empty() ? ": " : ", ") + what + " " + count + ", not " + was;
        }
        return text.empty() ? " is told in another order" : text;
    }

    const std::string m_file;
    Chapters m_now;
    // Sorted by subject and then by part, so the lines don't depend on the order in which things
    // were counted.
    std::map<std::string, std::map<std::string, int64_t>> m_counts;
    std::vector<std::string> m_last;
    std::map<std::string, int> m_times;  // that a chapter of the name began
};
