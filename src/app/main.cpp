#include "app/PrePreloaderMobile.h"
#include "assets/Deployment.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/display/Stage.h"

#include <algorithm>
#include <iostream>

int main(int argc, char** argv) {
    rt::App::Options options;
    options.arguments.assign(argv + 1, argv + argc);
    if (std::ranges::find(options.arguments, "--help") != options.arguments.end()) {
        std::cout << "hollyfen [--servers FILE] [NAME=VALUE...] [LINK]\n"
                     "  --servers FILE  a deployment's settings, in the form of data/servers.json; also HOLLYFEN_SERVERS\n"
                     "  NAME=VALUE      a start parameter: network, referrer, ab_test\n";
        return 0;
    }
    try {
        hollyfen::Deployment::choose(options.arguments);
    } catch (const std::runtime_error& failure) {
        std::cerr << failure.what() << '\n';
        return 2;
    }
    if (!rt::app().start(options)) return 1;
    rt::stage().above().add(rt::make<hollyfen::PrePreloaderMobile>());
    const int code = rt::app().run();
    rt::shutDown();
    rt::endProcess(code);
}
