#include "TAVIONE/shell/Questions.h"

#include "Platform/desktop/DesktopWindow.h"
#include "Platform/tasks/Promise.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIONE/shell/Interface.h"

namespace {

class QuestionModel : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QStringList answers MEMBER answers CONSTANT)

public:
    explicit QuestionModel(const Question &question)
        : title(question.title), text(question.text), answers(question.answers)
    {
    }
    Q_INVOKABLE void answer(int number) const { answered.finish(number); }
    Q_INVOKABLE void dismiss() const { answer(int(answers.size()) - 1); }

    const QString title;
    const QString text;
    const QStringList answers;
    const Promise<int> answered;
};

} // namespace

Questions &Questions::shared()
{
    return World::shared<Questions>();
}

Task<int> Questions::ask(Question question)
{
    QuestionModel model(question);
    // Until it is answered, the application's other windows take no click, wherever the person has gone.
    DesktopWindow window(Interface::shared(), {.title = localized("app_name"), .onAllWorkspaces = true});
    window.setModality(Qt::ApplicationModal);
    window.setFlag(Qt::WindowStaysOnTopHint);
    window.setInitialProperties({{"viewModel", QVariant::fromValue<QObject *>(&model)}});
    window.setSource(QUrl("qrc:/qml/TAVIONE/QuestionView.qml"));
    QObject::connect(&window, &DesktopWindow::closed, &model, &QuestionModel::dismiss);
    window.present();
    co_return co_await model.answered;
}

#include "Questions.moc"
