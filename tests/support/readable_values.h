#pragma once

// What a failed test says about the values that it compares. Each test program begins with it, see
// tests/CMakeLists.txt.

#include <QDateTime>
#include <QDebug>
#include <QRect>

#include <array>
#include <concepts>
#include <gtest/gtest.h>
#include <string_view>
#include <utility>

class QColor;

template <class T, class... Others>
concept OneOf = (std::same_as<T, Others> || ...);

/// Texts in quotes, the others as QRect(0,0 8x6). Of a whole file the beginning is enough.
template <OneOf<QString, QByteArray, QPoint, QPointF, QSize, QSizeF, QRect, QRectF, QDate, QTime,
                QDateTime, QColor>
              T>
void PrintTo(const T& value, std::ostream* out) {
    QString text;
    QDebug(&text).nospace() << value;
    constexpr int longest = 4000;
    *out << text.left(longest).toStdString() << (text.size() > longest ? " ..." : "");
}

/// "ResultCode::Damaged", as the compiler writes it where it names this function.
template <auto Value>
constexpr std::string_view EnumeratorName() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_prefix(text.find("Value = ") + 8);
    return text.substr(0, text.find_first_of(";]"));
}

template <class Enum, int... Number>
constexpr auto EnumeratorNames(std::integer_sequence<int, Number...>) {
    return std::array{EnumeratorName<Enum(Number)>()...};
}

template <class T>
concept AnyEnum = std::is_enum_v<T>;

/// By name up to 99, behind that as a number.
template <AnyEnum T>
void PrintTo(const T& value, std::ostream* out) {
    static constexpr auto names = EnumeratorNames<T>(std::make_integer_sequence<int, 100>());
    const auto number = int64_t(value);
    if (number >= 0 && number < int64_t(names.size()))
        *out << names[size_t(number)];
    else
        *out << number;
}
