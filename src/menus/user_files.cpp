/*
 * Runs a writer under a guard, so that a DataError becomes a logged warning and a false result,
 * and keeps the reason until ShowWriteFailure puts it before the player.
 */
#include "menus/user_files.h"

#include <utility>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "ui/message_popup.h"
#include "ui/texts.h"

static std::string LastWriteFailure;

bool TryWriting(const std::function<void()>& write) {
    try {
        const GuardedLoad guard;
        write();
        return true;
    } catch (const DataError& error) {
        LogWarning("%s\n", error.what());
        LastWriteFailure = error.what();
        return false;
    }
}

bool WriteUserFile(const std::string& name, const std::function<void(FileStruct& file)>& write) {
    return TryWriting([&] {
        FileStruct file;
        file.Open(name.c_str(), "wb", true);
        write(file);
        // Closed inside the guard, so that an error raised here makes the result false too.
        file.Close();
    });
}

bool WriteUserText(const std::string& name, std::string_view text) {
    return WriteUserFile(name, [text](FileStruct& file) { file.Write(text.data(), text.size()); });
}

void ShowWriteFailure(const std::string& name) {
    // Taken even if no popup can be shown, so that a later failure isn't blamed on this reason.
    const std::string reason = std::exchange(LastWriteFailure, {});
    if (!InterfaceReady) return;
    const std::string text = FormatText(GetUIString(CannotWriteText), UserFolder() + name);
    ShowErrorPopup("%s", (reason.empty() ? text : text + "\n" + reason).c_str());
}
