#pragma once

// Keeps texts in order where scripts that run to the left meet those that run to the right. Tables need no marks of
// their own for that.

Qt::LayoutDirection directionOf(const QString &language);

/// Makes a table's text run from the right in such a language, also when it begins with a Latin name or an argument.
QString directed(const QString &text, const QString &language);

/// Lets an address, a code or a name keep its own direction inside a sentence that runs from the right.
QString isolated(const QString &text, const QString &language);
