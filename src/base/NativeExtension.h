#pragma once

#include "runtime/device/Device.h"

#include <memory>
#include <stdexcept>
#include <string>

namespace hollyfen {

// Gives access to one native module of the device, for example to the store's billing. Call `init` before `dispatcher` or `call`.
class NativeExtension {
public:
    using NativeModulePtr = std::shared_ptr<rt::devices::NativeModule>;

    // `module` says which member of rt::Device is the module, for example `&rt::Device::referrer`.
    NativeExtension(const char* name, NativeModulePtr rt::Device::*module) : name_(name), module_(module) {}
    bool isSupported() const { return nativeModule()->supported(); }
    bool isInited() const { return dispatcher_ != nullptr; }
    bool isConnected() const { return !connection_.expired(); }
    rt::EventDispatcher& dispatcher() const;
    // Throws an exception if the device does not support the module.
    rt::Value call(const char* function, const rt::Value& arguments = rt::Value::list()) const;

    // After this call, `dispatcher()` dispatches the module's events as objects of the class `Report`.
    template <class Report>
    void init() {
        dispatcher_ = std::make_unique<rt::EventDispatcher>();
        if (!isSupported()) return;
        connection_ = nativeModule();
        for (const char* const type : Report::all)
            nativeModule()->on(type, dispatcher_.get(),
                               [this](rt::Event& report) { dispatcher_->dispatch(Report(report.type, report.data)); });
    }

private:
    const NativeModulePtr& nativeModule() const { return rt::device().*module_; }

    const char* name_;
    NativeModulePtr rt::Device::*module_;
    std::unique_ptr<rt::EventDispatcher> dispatcher_;
    std::weak_ptr<rt::devices::NativeModule> connection_;
};

} // namespace hollyfen
