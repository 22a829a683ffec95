#include "devtools/fuzz/damage.h"

#include <QtEndian>

#include <cmath>
#include <limits>

namespace {

template <class T, size_t N>
T OneOf(const T (&choices)[N], Dice& dice) {
    return choices[dice() % N];
}

template <class T>
T OtherNumber(T old, Dice& dice) {
    using Limits = std::numeric_limits<T>;
    const auto small = T(dice() % 20);
    if constexpr (std::is_floating_point_v<T>) {
        const auto power = T(std::pow(10, int(dice() % 19) - 8));
        return OneOf<T>({0, small, -small, -old, old * 2, old / 2, old * power, power, power,
                         -power, T(1e30), T(1e-30), Limits::max(), Limits::lowest(),
                         Limits::infinity(), Limits::quiet_NaN()},
                        dice);
    } else {
        const auto power = int64_t(1) << dice() % Limits::digits;
        return T(OneOf<int64_t>({0, 1, -1, small, small, -small, old + 1LL, old - 1LL, old * 2LL,
                                 old / 2, power, power - 1, -power, Limits::max(), Limits::min()},
                                dice));
    }
}

template <class T>
bool ChangeAt(QByteArray& bytes, qsizetype place, Dice& dice) {
    if (place + qsizetype(sizeof(T)) > bytes.size())
        return false;
    const auto old = qFromUnaligned<T>(bytes.constData() + place);
    // What stands there tells what it is, and whether a field begins here at all.
    const double size = std::abs(double(old));
    const bool likely = old == 0 || (size > 1e-6 && size < (std::is_integral_v<T> ? 65536 : 1e7));
    if (!likely && dice() % 32)
        return false;
    qToUnaligned(OtherNumber(old, dice), bytes.data() + place);
    return true;
}

void ChangeNumber(QByteArray& bytes, Dice& dice) {
    for (int tries = 0; tries < 20 && !bytes.isEmpty(); ++tries) {
        // Long rows of samples have their counts at one end.
        const auto reach =
            size_t(dice() % 2 ? bytes.size() : std::min<qsizetype>(bytes.size(), 64));
        auto place = qsizetype(dice() % reach);
        if (dice() % 8)
            place -= place % (dice() % 2 ? 4 : 2);
        if (dice() % 4 == 0)
            place = std::max<qsizetype>(bytes.size() - place - 4, 0);
        if (OneOf<decltype(&ChangeAt<float>)>({ChangeAt<int16_t>, ChangeAt<int32_t>,
                                               ChangeAt<int32_t>, ChangeAt<float>, ChangeAt<float>,
                                               ChangeAt<double>},
                                              dice)(bytes, place, dice))
            return;
    }
}

/// The hundred parameters of a channel must not crowd out the few fields of a scan.
double WeightOf(const FilePart& part) {
    if (part.Is == FilePart::Text)
        return 0.15;
    double inside = double(part.Bytes.size());
    for (const FilePart& each : part.Parts)
        inside += std::pow(WeightOf(each), 2) * 2;
    return std::sqrt(std::min(inside, part.Is == FilePart::Plain ? 400.0 : 4000.0)) + 0.1;
}

} // namespace

void Damage(FilePart& file, Dice& dice, const std::function<void(QByteArray&)>& scramble) {
    std::vector<FilePart>& parts = file.Parts;
    if (parts.empty()) {
        if (file.Is == FilePart::Plain && dice() % 5)
            return ChangeNumber(file.Bytes, dice);
        return scramble(file.Bytes);
    }
    std::vector<double> weights;
    for (const FilePart& part : parts)
        weights.push_back(WeightOf(part));
    const auto chosen =
        parts.begin() + std::discrete_distribution(weights.begin(), weights.end())(dice);
    switch (dice() % 150) {
    case 0:
        return void(parts.erase(chosen));
    case 1:
        return void(parts.erase(chosen, parts.end()));
    case 2:
        return void(parts.insert(chosen, FilePart(*chosen)));
    case 3:
        return std::swap(*chosen, parts[dice() % parts.size()]);
    case 4: // sizes, checksums and packed bytes themselves
        *chosen = {FilePart::Plain, chosen->Joined()};
        [[fallthrough]];
    default:
        Damage(*chosen, dice, scramble);
    }
}
