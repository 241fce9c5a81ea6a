#include "Platform/tasks/TaskErrors.h"

QString describe(const std::exception_ptr &error)
{
    try {
        std::rethrow_exception(error);
    } catch (const std::exception &known) {
        return QString::fromUtf8(known.what());
    } catch (...) {
        return QStringLiteral("an unknown error");
    }
}

void tasks::logUnseenError(const std::exception_ptr &error)
{
    try {
        std::rethrow_exception(error);
    } catch (const TaskCancelled &) {
    } catch (const TaskEnded &) {
    } catch (...) {
        qWarning("A task ended with an error that nobody waited for: %s", qPrintable(describe(error)));
    }
}
