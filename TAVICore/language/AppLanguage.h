#pragma once

/// A language that the interface speaks, for the picker and wherever a code is matched.
struct AppLanguage {
    QString code;
    /// In English and in the language itself; the same whatever the interface speaks.
    QString displayName;
    QString nativeName;
    /// Whose flag stands for it.
    QString country;

    /// All of them, sorted by their English names.
    static const QList<AppLanguage> &all();
    /// By its exact code; nothing for "zh-Hans" or "DE".
    static const AppLanguage *find(const QString &code);
};
