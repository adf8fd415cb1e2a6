#include "online/lobby_search.h"

#include <algorithm>

#include "core/text/text_format.h"
#include "online/lobby_data.h"
#include "online/online_screens.h"

void LobbySearch::StartLobbySearch(int stage) {
    std::vector<LobbyFilter> filters{{LobbyStatusKey, LobbyOpen}};
    if (stage != AnyStage) filters.push_back({LobbyStageKey, stage, stage});
    m_stage = stage;
    m_answer = std::async(std::launch::async, SearchLanLobbies, std::move(filters));
}

void LobbySearch::OnLobbyMatchList(std::vector<LobbyListing> lobbies) {
    for (LobbyListing& lobby : lobbies)
        if (std::ranges::none_of(m_found, [&](const LobbyListing& known) { return known.IsSame(lobby); }))
            m_found.push_back(std::move(lobby));
}

bool LobbySearch::Poll() {
    constexpr size_t SurelyAll = 44;
    if (!HasArrived(m_answer)) return false;
    OnLobbyMatchList(m_answer.get());
    if (m_found.size() > SurelyAll && m_stage < LobbySearchStages) StartLobbySearch(std::max(m_stage + 1, 1));
    return true;
}

std::string LobbySearch::GetStatusText() const {
    return m_stage == AnyStage ? "" : FormatText("%d / %d", m_stage, LobbySearchStages);
}
