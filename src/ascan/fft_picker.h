#pragma once

#include "ascan/fft_menu.h"

class CPulrec;

// Carries out what the operator asks of the FFT menu, on a spectrum that begins at 0 MHz: the menu
// gets the markers that follow.

/// During a pick he takes this point, the first of two or the last one.
void TakePoint(CFFTMenu& menu, const CFFTMenu::Marker& point, const CPulrec& channel,
               std::span<const int16_t> spectrum);

/// Marks where the spectrum has fallen by so many decibels on both sides of the menu's peak.
void MarkBand(CFFTMenu& menu, int db, const CPulrec& channel, std::span<const int16_t> spectrum);
