#pragma once

#include "runtime/device/Device.h"

#include <memory>
#include <stdexcept>
#include <string>

namespace hollyfen {

// Gives access to one native module of the device, for example to the store's billing. Call `init` before `dispatcher` or `call`.
class OrvoExtension {
public:
    using Module = std::shared_ptr<rt::devices::NativeModule>;

    // `module` says which member of rt::Device is the module, for example `&rt::Device::referrer`.
    OrvoExtension(const char* name, Module rt::Device::*module) : name_(name), module_(module) {}
    bool isSupported() const { return module()->supported(); }
    bool isInited() const { return events_ != nullptr; }
    bool isConnected() const { return !connection_.expired(); }
    rt::Dispatcher& dispatcher() const;
    // Throws an exception if the device does not support the module.
    rt::Value call(const char* function, const rt::Value& arguments = rt::Value::list()) const;

    // After this call, `dispatcher()` dispatches the module's events as objects of the class `Report`.
    template <class Report>
    void init() {
        events_ = std::make_unique<rt::Dispatcher>();
        if (!isSupported()) return;
        connection_ = module();
        for (const char* const type : Report::all)
            module()->on(type, events_.get(), [this](rt::Event& report) { events_->dispatch(Report(report.type, report.data)); });
    }

private:
    const Module& module() const { return rt::device().*module_; }

    const char* name_;
    Module rt::Device::*module_;
    std::unique_ptr<rt::Dispatcher> events_;
    std::weak_ptr<rt::devices::NativeModule> connection_;
};

} // namespace hollyfen
