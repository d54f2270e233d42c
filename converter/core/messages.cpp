/*
 * Gives the text of a number from one table, built at the first call.
 */
#include "messages.h"

#include "platform/forms/texts.h"

QString message(int id) {
    static const Texts texts("transmute");
    return texts(id);
}
