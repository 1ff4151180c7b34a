#include "engine/Application.h"

int main(int argumentCount, char** arguments) {
    return engine::Application::Run(argumentCount, arguments,
                                    {
                                        .name = "wainwright",
                                        .title = "Wainwright",
                                        .about = "Wainwright: an idle economy on a map of hexagons.",
                                        .start = [] {},
                                    });
}
