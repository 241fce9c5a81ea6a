#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

class LoopbackPage;

/// What the person's desktop does for the program, and how it wants things to be. A test sees in its
/// TestDesktop what was opened and copied.
class Desktop {
public:
    static Desktop &shared();
    virtual ~Desktop() = default;

    /// Opens a page of the web, or a link in one of our own schemes, with the person's program for it.
    /// False when that failed, and for any other text: it might start anything.
    bool open(const QString &link);
    /// The same for a web link that may hold a key: other users of the computer can read what the browser is started
    /// with, and find only the address of a LoopbackPage there.
    bool openPrivately(const QString &link);
    /// Whether a program for web pages has registered. Without one, open() mostly does nothing, and can't tell.
    virtual bool knowsBrowser() const = 0;
    QStringList ownSchemes;
    /// Begins a mail to the address of a "mailto:" link; false for any other text.
    bool writeMail(const QString &link);

    /// Puts a text on the clipboard.
    virtual void copy(const QString &text) = 0;

    /// Whether the person works with one of our windows.
    Published<bool> isActive{true};

    enum class Scheme { Unknown, Dark, Light };
    Published<Scheme> scheme;
    Published<bool> reducesMotion;

protected:
    virtual bool openChecked(const QUrl &url) = 0;

private:
    std::shared_ptr<LoopbackPage> page_;
    Timer pageEnd_;
};
