#pragma once

#include "Platform/tasks/Task.h"

/// A question that has to be answered before the person can go on with the application.
struct Question {
    QString title;
    QString text;
    /// The proposed answer first; the last one counts when the person closes the window.
    QStringList answers;
};

/// Asks the person. A test gives the answers itself.
class Questions {
public:
    static Questions &shared();
    virtual ~Questions() = default;

    /// Shows the question and returns the index of the chosen answer.
    virtual Task<int> ask(Question question);
};
