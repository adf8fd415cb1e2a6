#include "session/network_frame.h"

#include "ai/threads.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "net/common_pace.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/messages/construction.h"
#include "net/messages/pause.h"
#include "net/messages/ratings.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "seams/turns.h"
#include "session/replay.h"
#include "state/world_state.h"
#include "warplan/world_lock.h"

static bool Receiving = false;  // a message may load a map, whose progress screen comes here again

void PumpNetworkCallbacks() {
    if (IsMainThread() && !Receiving) Session.retiredLayer.reset();
}

void ProcessNetworkFrame() {
    PumpNetworkCallbacks();
    if (!IsMainThread() || !ClaimHeadWorld()) return;  // the simulation fills the queue
    if (Receiving) return;
    // What comes may replace a world, or end the game: not in the middle of a tick.
    if (Session.layer && !(referenceWorld && referenceWorld->tickInProgress)) {
        Receiving = true;
        Session.layer->ReceiveMessages();
        Receiving = false;
        if (!Session.layer) return;
        AnswerConstructionRequests();
        EndPauseWait();
        if (Session.sessionState == InGame) PublishOwnRating();
        KeepCommonPace();
        if (Session.isHost && Session.keepAliveEnabled) SendKeepAlive();
    }
    RunWaitingRequests();  // before the player's next one
    const WorldState* world = GetCurrentWorld();
    if (!world || world->isHead) return;
    AIHold hold(AIHold::IfIdle);
    if (!hold) return;
    const PlanWorldHold plans;
    FeedReplay();
    ApplyDueMessages();
}
