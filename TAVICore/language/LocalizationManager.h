#pragma once

#include "Platform/values/Published.h"

/// Posted when the person has chosen another language.
struct LanguageDidChange {};

/// The language that the program speaks: the person's choice, or else the system's. Made first thing in
/// main(), so that every text from then on (see Texts) is in it.
class LocalizationManager {
public:
    LocalizationManager();
    static LocalizationManager &shared();

    /// "de", or "zh-Hans" for Chinese.
    QString currentLanguageCode() const;
    /// The one that it speaks until the person chooses.
    static QString systemLanguageCode();
    /// For the service, which may speak languages that the interface doesn't.
    QString apiLanguageCode() const;

    void setLanguage(const QString &code);
    /// Rises with each choice: for those who show texts that they don't look up themselves.
    Published<int> languageVersion{0};
};
