#include "support/private_home.h"

#include <QCoreApplication>

#include <gtest/gtest.h>

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    PrivateHome home;
    QCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
