#pragma once

#include "app/navigation.h"
#include "careful/answers.h"
#include "careful/pulser_hands.h"
#include "link/active_screen.h"
#include "support/live_case.h"

/// Counts the records that any screen of the road has heard.
inline int RecordsHeard = 0;
template <class Screen>
struct Hearing : Screen {
    intptr_t OnMessage(const Message& message) override {
        const intptr_t answer = Screen::OnMessage(message);
        RecordsHeard += message.id == MessageId::AScanData;
        return answer;
    }
};

/// The program with an instrument, from screen to screen as its buttons lead. Kinds of set-ups that
/// have several screens are walked on it.
class Road {
public:
    explicit Road(const LiveCase& live, const CSimulatedInstrument::Options& options = {});
    ~Road();

    /// The screen that is shown, if it is one of these; else null.
    template <class Screen>
    Screen* Here() const {
        return dynamic_cast<Screen*>(NavigationScreen());
    }
    /// Leaves the screen with this result, as a button of it would. False when he is still there.
    bool Leave(int result) const;
    /// The same by a key, or by a button.
    bool LeaveBy(InstrumentKey key) const;
    bool LeaveBy(int button) const;
    /// All that was set lies in the settings store, and the program begins anew at its menu.
    void Restart();
    bool Listen(int records) const;
    void Order(const QString& order) { Instrument.Simulator.Order(order); }

    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument;
    Answers Told;
    ScreenTable Table = Screens();
    std::optional<CNavigation> Navigation;

private:
    bool Arrives(const QPointer<QWidget>& from) const;
};
