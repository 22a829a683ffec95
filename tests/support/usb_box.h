#pragma once

#include "platform/usb_pipe.h"

#include <QByteArray>
#include <QStringList>

#include <atomic>
#include <deque>
#include <mutex>

/// Stands in for a box on USB: keeps what it is sent, and answers from a list, or with zeros.
class UsbBox : public IUsbPipe {
public:
    std::atomic<bool> Plugged = true;
    std::atomic<int> Opens = 0; ///< attempts

    /// As hexadecimal texts.
    QStringList Received() const {
        const std::scoped_lock lock(m_lock);
        return m_received;
    }
    /// For the next question that begins with this byte.
    void Answer(uint8_t command, const char* hex) {
        const std::scoped_lock lock(m_lock);
        m_answers.emplace_back(command, QByteArray::fromHex(hex));
    }

    bool Open() override {
        if (!m_open)
            ++Opens;
        return m_open = m_open || Plugged;
    }
    bool IsOpen() const override { return m_open; }
    void Close() override { m_open = false; }
    bool Write(std::span<const uint8_t> bytes, std::chrono::milliseconds) override {
        if (!(m_open = m_open && Plugged))
            return false;
        const std::scoped_lock lock(m_lock);
        m_received << QByteArray(reinterpret_cast<const char*>(bytes.data()),
                                 qsizetype(bytes.size()))
                          .toHex();
        m_command = bytes.front();
        return true;
    }
    bool Read(std::span<uint8_t> bytes, std::chrono::milliseconds) override {
        const std::scoped_lock lock(m_lock);
        std::ranges::fill(bytes, 0);
        if (m_answers.empty() || m_answers.front().first != m_command)
            return m_open;
        const QByteArray answer = m_answers.front().second.left(qsizetype(bytes.size()));
        m_answers.pop_front();
        std::ranges::copy(answer, bytes.begin());
        return size_t(answer.size()) == bytes.size();
    }

private:
    bool m_open = false;
    uint8_t m_command = 0;
    mutable std::mutex m_lock;
    QStringList m_received;
    std::deque<std::pair<uint8_t, QByteArray>> m_answers;
};
