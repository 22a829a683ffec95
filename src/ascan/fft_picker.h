#pragma once

#include "ascan/fft_menu.h"

#include <span>

class CPulrec;

/// Carries out what the operator asks of the FFT menu, on a spectrum: he takes one point or two,
/// and the menu gets the markers that follow from them.
class CFftPicker {
public:
    explicit CFftPicker(CFFTMenu& menu) : m_menu(menu) {}

    /// After the menu's Command: a pick has begun.
    void Begin() { m_takenPoints = 0; }
    bool IsPicking() const;

    /// The operator is at this frequency.
    void MoveTo(float frequency) { m_menu.SetMarkerFrequency(frequency, m_takenPoints); }
    /// He takes it. The spectrum begins at 0 MHz.
    void Take(const CFFTMenu::Marker& point, const CPulrec& channel,
              std::span<const int16_t> spectrum);

    /// Marks where the spectrum has fallen by so many decibels on both sides of the menu's peak.
    void MarkBand(int db, const CPulrec& channel, std::span<const int16_t> spectrum);

private:
    CFFTMenu& m_menu;
    int m_takenPoints = 0;
    float m_firstFrequency = 0;
};
