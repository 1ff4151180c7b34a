#include "engine/device/Clipboard.h"
#include "engine/device/OpenLink.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/saves/SaveGameTools.h"
#include "game/saves/SaveText.h"

namespace game {

/// Hands the stored game to somebody by mail. It is too long for a link, so the player pastes it himself.
class ShareSaveGame final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] { Share(); });
    }
    void OnEnabled() override { button_->SetInteractable(SaveGameTools::HasSaveGame()); }

private:
    static void Share() {
        std::string save = SaveGameTools::GetSaveGameRaw();
        SaveText::ProcessTamperProtection(save);
        engine::Clipboard::Set(CompressionUtil::CompressToBase64(save));
        Notices::Tell(T("Notification/SaveCopied"));
        engine::OpenLink("mailto:?subject=Savegame%20Dump");
    }

    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<ShareSaveGame> kShareSaveGame{"ShareSaveGame"};

}  // namespace game
