#include "runtime/anim/Timers.h"
#include "runtime/device/AlertBox.h"
#include "runtime/device/Desktop.h"
#include "runtime/display/Stage.h"

#include <malloc.h>

namespace rt::desktop {

namespace {

class SystemServices : public devices::SystemServices {
public:
    bool openLink(const std::string& url) override { return openInBrowser(url); }
    bool composeEmail(const std::string& to, const std::string& subject, const std::string& body,
                      const std::vector<std::string>& attachments) override {
        return openMailProgram(to, subject, body, attachments);
    }

    void showAlert(const std::string& title, const std::string& message, const std::vector<std::string>& buttons,
                   CallbackOwner* owner, std::function<void(int button)> answered) override {
        const auto onPressed = [this, weakOwner = Weak(owner), answered = std::move(answered)](int button) {
            alerts_.pop_back(); // the player can only close the last alert, because it covers all others
            CallbackOwner* const livingOwner = weakOwner.get();
            if (!livingOwner) return;
            timers().afterMilliseconds(0, livingOwner, [answered, button] {
                if (answered) answered(button);
            });
        };
        alerts_.push_back(make<AlertBox>(title, message, buttons, onPressed));
        stage().overlay().add(alerts_.back());
    }
    std::vector<std::string> alertButtons() const override {
        return alerts_.empty() ? std::vector<std::string>() : alerts_.back()->buttons();
    }
    bool pressAlertButton(int button) override {
        if (button < 0 || button >= int(alertButtons().size())) return false;
        const auto alert = alerts_.back();
        alert->pressButton(button);
        return true;
    }

    void closeAlerts() override {
        for (const auto& alert : std::exchange(alerts_, {})) alert->dispose();
    }

    void releaseUnusedMemory() override { malloc_trim(0); }

private:
    std::vector<std::shared_ptr<AlertBox>> alerts_; // open alerts; the last alert is on top
};

} // namespace

std::shared_ptr<devices::SystemServices> systemServices() { return std::make_shared<SystemServices>(); }

} // namespace rt::desktop
