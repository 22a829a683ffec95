// Makes "dgs.bin" from the readable list of probes: the general DGS diagram of a circular
// transducer, computed, and the probes that it is used with.
//
//     make_dgs probes.txt dgs.bin

#include <array>
#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <fstream>
#include <iostream>
#include <sstream>
#include <string>
#include <vector>

static_assert(std::endian::native == std::endian::little);

namespace {

// Reflector diameters in crystal diameters and distances in near-field lengths. Nearer than about
// 0.7 near-field lengths an echo says nothing about the reflector's size.
constexpr std::array<float, 14> DiameterRatios = {0.04f, 0.06f, 0.08f, 0.1f, 0.125f, 0.15f, 0.2f,
                                                  0.25f, 0.3f,  0.35f, 0.4f, 0.5f,   0.6f,  0.8f};
constexpr std::array<float, 21> DistanceRatios = {
    0.7f, 0.85f, 1, 1.25f, 1.5f, 2, 2.5f, 3, 4, 5, 6, 8, 10, 12, 15, 20, 25, 30, 40, 60, 100};

/// The echo of a flat-bottomed hole on the axis, as a fraction of the transmitted pressure: the
/// piston's field averaged over the hole, and the hole's field averaged over the piston. Both are
/// the integral of exp(i(1 + G^2)v/2) J1(Gv)/v from 0 to 2 pi / A (G: diameter, A: distance).
double HoleEcho(double diameter, double distance) {
    constexpr int Steps = 2000; // even, for Simpson's rule
    const double width = 2 * M_PI / distance / Steps;
    std::complex<double> sum;
    for (int i = 0; i <= Steps; ++i) {
        const double v = i * width;
        const double value = i == 0 ? diameter / 2 : std::cyl_bessel_j(1, diameter * v) / v;
        const double weight = i == 0 || i == Steps ? 1 : i % 2 ? 4 : 2;
        sum += weight * value * std::polar(1.0, (1 + diameter * diameter) * v / 2);
    }
    return std::norm(sum * width / 3.0);
}

/// The echo of a plane back wall: the piston receives its own field from twice the distance.
double BackWallEcho(double distance) {
    return std::sqrt(HoleEcho(1, 2 * distance));
}

float GainFor(double echo) {
    return float(-20 * std::log10(echo));
}

struct Probe {
    std::string name;
    float frequency, crystal, delayPath, delayVelocity, velocity, angle, range, offset;
};

std::vector<Probe> ReadProbes(std::istream& in) {
    std::vector<Probe> probes;
    std::string line;
    for (int number = 1; std::getline(in, line); ++number) {
        if (line.empty() || line[0] == '#')
            continue;
        std::istringstream columns(line);
        Probe p;
        if (!(columns >> p.name >> p.frequency >> p.crystal >> p.delayPath >> p.delayVelocity >>
              p.velocity >> p.angle >> p.range >> p.offset) ||
            p.frequency <= 0 || p.crystal <= 0 || p.delayVelocity <= 0 || p.velocity <= 0)
            throw std::runtime_error("line " + std::to_string(number) + " is no probe");
        probes.push_back(p);
    }
    return probes;
}

template <class T>
void Put(std::ostream& out, T value) {
    out.write(reinterpret_cast<const char*>(&value), sizeof value);
}

void WriteTable(std::ostream& out, const std::vector<Probe>& probes) {
    for (float ratio : DiameterRatios)
        Put(out, ratio);
    for (float ratio : DistanceRatios)
        Put(out, ratio);
    for (float distance : DistanceRatios)
        Put(out, GainFor(BackWallEcho(distance)));
    for (float diameter : DiameterRatios)
        for (float distance : DistanceRatios)
            Put(out, GainFor(HoleEcho(diameter, distance)));

    Put(out, int16_t(probes.size()));
    for (const Probe& p : probes) {
        Put(out, int16_t(p.name.size() + 1));
        for (char c : p.name)
            Put(out, char16_t(c));
        Put(out, char16_t(0));
        const float rangeCode = 4 - p.range / 100;
        for (float value : {p.frequency, p.crystal, p.delayPath, p.offset, rangeCode,
                            p.delayVelocity, p.velocity, p.angle})
            Put(out, value);
    }
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "usage: make_dgs <probes.txt> <dgs.bin>\n";
        return 2;
    }
    try {
        std::ifstream in(argv[1]);
        if (!in)
            throw std::runtime_error("cannot be read");
        const std::vector<Probe> probes = ReadProbes(in);
        std::ofstream out(argv[2], std::ios::binary);
        WriteTable(out, probes);
        out.close();
        if (!out)
            throw std::runtime_error(std::string(argv[2]) + " cannot be written");
    } catch (const std::exception& e) {
        std::cerr << argv[1] << ": " << e.what() << '\n';
        return 1;
    }
}
