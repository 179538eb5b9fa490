#include "app/App.h"

int main(int argc, char** argv) {
    rt::App::Options options;
    options.arguments.assign(argv + 1, argv + argc);
    if (!rt::app().start(options)) return 1;
    const int code = rt::app().run();
    rt::shutDown();
    return code;
}
