#pragma once

/// Makes a state of each file in sheets/, which show components side by side.
void addSheets();

/// Makes a state of a type of the markup by itself, in a world where nothing has happened.
void addBarePage(const QString &type);
