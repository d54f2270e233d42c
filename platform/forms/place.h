#pragma once

#include <QSize>

class QWidget;

/// The largest size that a window can have beneath another one, or on that one's screen where it stands low.
QSize roomBelow(const QWidget *window);

/// For a window that is about to appear with its top edge on a bar like the console's main window: moves it
/// beneath the bar. How high the bar's frame is, and where a panel has pushed it, is known only once it
/// shows.
void keepBelow(QWidget *window, const QWidget *bar);

/// For each window as it appears: fits it to the screen, and keeps a dialog without a place of its own
/// off a splash and away from the edge at which a bar like the console's main window stands.
void placeWell(QWidget *window);
