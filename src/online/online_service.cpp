#include "online/online_service.h"

#include <memory>

#include <json/json.h>

#include "core/file.h"
#include "core/folders.h"
#include "core/log.h"

namespace {

constexpr char TitleDataFile[] = "Online/TitleData.json";

std::unique_ptr<AccountStore> Store;

bool ParseJsonText(const std::vector<uint8_t>& text, Json::Value& value) {
    const char* begin = reinterpret_cast<const char*>(text.data());
    std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
    try {
        return reader->parse(begin, begin + text.size(), &value, nullptr);
    } catch (const Json::Exception&) {  // nested too deeply
        return false;
    }
}

}  // namespace

bool LoginToOnlineService(const Identity& own, const std::string& name) {
    Store = std::make_unique<AccountStore>(UserPath("Accounts"), own);
    bool stored = Store->ChangeOwnAccount([&](Account& account) {
        account.name = name;
        if (!account.statistics.contains(RatingStatistic)) account.SetStatistic(RatingStatistic, 0);
    });
    if (!stored) Store.reset();
    return stored;
}

void LogOutOfOnlineService() { Store.reset(); }

std::string GetOnlinePlayerId() { return Store ? Store->OwnId() : ""; }

void OfferAccountsToLan() {
    if (Store) Store->OfferToLan();
}

void FetchAccountsFromLan() {
    if (Store) Store->FetchFromLan();
}

std::optional<std::string> GetOnlineTitleData(const char* key) {
    std::vector<uint8_t> text;
    Json::Value data;
    if (!ReadWholeFile(TitleDataFile, text)) return std::nullopt;
    if (!ParseJsonText(text, data) || !data.isObject()) {
        LogWarning("%s is damaged\n", TitleDataFile);
        return std::nullopt;
    }
    return data[key].isString() ? std::optional(data[key].asString()) : std::nullopt;
}

std::optional<std::string> GetOnlineUserData(const std::string& playerId, const char* key) {
    std::optional<Account> account = Store ? Store->Find(playerId) : std::nullopt;
    return account && account->data.contains(key) ? std::optional(account->data[key]) : std::nullopt;
}

bool SetOnlineUserData(const char* key, const std::string& value) {
    return Store && Store->ChangeOwnAccount([&](Account& account) { account.data[key] = value; });
}

std::optional<int32_t> GetOwnStatistic(const char* statistic) {
    std::optional<Account> own = Store ? Store->Find(Store->OwnId()) : std::nullopt;
    return own && own->statistics.contains(statistic) ? std::optional(own->statistics[statistic].value) : std::nullopt;
}

bool PostStatistic(const char* statistic, int32_t value) {
    return Store && Store->ChangeOwnAccount([&](Account& account) { account.SetStatistic(statistic, value); });
}

std::vector<RankedAccount> GetOnlineRanking(const char* statistic) {
    return Store ? Store->Rank(statistic) : std::vector<RankedAccount>();
}
