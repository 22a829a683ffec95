#include "simulator/simulated_instrument.h"

#include <QCommandLineParser>
#include <QCoreApplication>

#include <cstdio>
#include <iostream>
#include <string>
#include <thread>

/// pelvista-simulator: an instrument without hardware. Orders come line by line from the standard
/// input; the program ends with "quit".
int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Simulates an instrument with its probe on a virtual plate, pipe, floor or weld.\n"
        "Type orders while it runs; \"help\" lists them, \"quit\" ends it.");
    parser.addHelpOption();
    parser.addOptions({
        {"address", "Listen on this address only.", "address"},
        {"name", "Name of the instrument.", "name", "SIMULATOR"},
        {"generation", "Hardware generation; 1 sends the older data format.", "number", "2"},
        {"type", "Hardware type.", "number", "8"},
        {"channels", "Number of channels.", "number", "1"},
        {"incompatible", "Answer that the program may not connect."},
        {"water", "Millimetres of water between probe and specimen.", "mm", "0"},
        {"habit",
         "A habit of real instruments, such as \"cycles 2.5\"; can be given several times. The "
         "order \"help\" lists them.",
         "habit"},
    });
    parser.process(application);

    CSimulatedInstrument::Options options;
    options.Address = QHostAddress(parser.value("address"));
    options.Name = parser.value("name");
    options.Generation = parser.value("generation").toShort();
    options.HardwareType = parser.value("type").toShort();
    options.ChannelCount = int16_t(std::clamp(parser.value("channels").toInt(), 1, 8));
    options.Compatible = !parser.isSet("incompatible");
    options.Plate.WaterPath = parser.value("water").toDouble();
    CSimulatedInstrument instrument(options);
    QString error;
    for (const QString& habit : parser.values("habit"))
        if (!instrument.TakeHabit(habit))
            error = "There is no such habit: " + habit;
    if (!error.isEmpty() || !instrument.Start(&error)) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(error));
        return 1;
    }
    std::puts("Ready");
    std::fflush(stdout);

    // A thread of its own waits for the keyboard; without one the program simply goes on.
    std::thread([&] {
        for (std::string line; std::getline(std::cin, line);) {
            if (line == "quit")
                return QMetaObject::invokeMethod(&application, &QCoreApplication::quit,
                                                 Qt::QueuedConnection);
            QMetaObject::invokeMethod(&instrument, [&instrument, line] {
                std::fputs(qUtf8Printable(instrument.Order(QString::fromStdString(line))), stdout);
                std::fflush(stdout);
            });
        }
        return true;
    }).detach();
    return application.exec();
}
