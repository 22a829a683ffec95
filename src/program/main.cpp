#include <QApplication>
#include <QLabel>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    QLabel window(QStringLiteral("Pelvista"));
    window.resize(800, 600);
    window.show();
    return application.exec();
}
