#pragma once

class QString;

/// Opens a text file with the program that the desktop has for it, or else in a window of our own.
void openTextFile(const QString &path);
