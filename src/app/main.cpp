#include "app/PrePreloaderMobile.h"
#include "runtime/app/App.h"
#include "runtime/app/Process.h"
#include "runtime/display/Stage.h"

int main(int argc, char** argv) {
    rt::App::Options options;
    options.arguments.assign(argv + 1, argv + argc);
    if (!rt::app().start(options)) return 1;
    rt::stage().above().add(rt::make<hollyfen::PrePreloaderMobile>());
    const int code = rt::app().run();
    rt::shutDown();
    rt::endProcess(code);
}
