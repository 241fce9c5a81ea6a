#pragma once

/// What may be shown of HTML from outside: its text, headings, lists, tables, emphasis, and links to the web or to
/// mail. Qt would load the pictures and style sheets that it names, local files too, so every tag is written anew.
QString plainHTML(const QString &html);
