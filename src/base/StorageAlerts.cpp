#include "base/StorageAlerts.h"

#include "runtime/device/Device.h"

#include <fmt/format.h>

namespace hollyfen {
namespace {

constexpr std::int64_t megabyte = 1 << 20;

struct Texts {
    const char *title, *message, *button;
};
struct Alert {
    Texts english, russian;
};
constexpr Alert fullDiskAlert{
    {"Not enough disk space!",
     "To work correctly, the application must also {} mb of memory. Please free up space on the device and "
     "press \"{}\".",
     "Refresh"},
    {"Недостаточно места на диске!",
     "Для корректной работы приложения нужно еще {} Мб памяти. Пожалуйста, освободите место на устройстве и "
     "нажмите \"{}\".",
     "Обновить"}};
constexpr Alert readOnlyAlert{
    {"Nothing can be saved!", "The game may not write to its folder. You can play, but what you reach is lost when you leave.",
     "OK"},
    {"Сохранить ничего нельзя!", "Игре нельзя записывать в свою папку. Играть можно, но при выходе всё достигнутое пропадёт.",
     "OK"}};
constexpr Alert unwritableFolderAlert{{"The game cannot start!", "It may not write to its folder {}.", "OK"},
                                      {"Игра не может запуститься!", "Ей нельзя записывать в свою папку {}.", "OK"}};
constexpr Alert damagedSaveAlert{
    {"Your saved game is damaged!", "It has been put aside on this device, and you begin anew.", "OK"},
    {"Сохранённая игра повреждена!", "Она отложена на этом устройстве, а вы начинаете заново.", "OK"}};
constexpr Alert lockedSaveAlert{
    {"Your saved game is in use!",
     "Another program holds it. Close that program and start the game again, and your progress is back.", "OK"},
    {"Сохранённая игра занята!", "Её держит другая программа. Закройте её и запустите игру снова, и ваши успехи вернутся.",
     "OK"}};

const Texts& textsOf(const Alert& alert) { return rt::device().info->language() == "ru" ? alert.russian : alert.english; }

void showAlert(const Texts& texts, const std::string& message, std::function<void(int)> answered = {}) {
    rt::device().systemServices->showAlert(texts.title, message, {texts.button}, rt::permanentCallbackOwner(),
                                           std::move(answered));
}
void showAlert(const Alert& alert) { showAlert(textsOf(alert), textsOf(alert).message); }

} // namespace

// Tells the player that the disk is full, and how many megabytes the game needs. When the player has freed some space and presses
// "Refresh", calls `refresh`, which tries again.
void StorageAlerts::showDiskFull(std::int64_t bytesNeeded, std::function<void()> refresh) {
    const Texts& texts = textsOf(fullDiskAlert);
    const std::int64_t megabytesNeeded = (bytesNeeded + megabyte - 1) / megabyte; // rounded up
    showAlert(texts, fmt::format(fmt::runtime(texts.message), megabytesNeeded, texts.button),
              [refresh = std::move(refresh)](int /*pressedButton*/) { refresh(); });
}

void StorageAlerts::showCannotSave() { showAlert(readOnlyAlert); }
void StorageAlerts::showCannotStart(const std::string& folder, std::function<void()> answered) {
    const Texts& texts = textsOf(unwritableFolderAlert);
    showAlert(texts, fmt::format(fmt::runtime(texts.message), folder), [answered = std::move(answered)](int) { answered(); });
}
void StorageAlerts::showSaveDamaged() { showAlert(damagedSaveAlert); }
void StorageAlerts::showSaveLocked() { showAlert(lockedSaveAlert); }

} // namespace hollyfen
