#pragma once

#include "platform/forms/form.h"

/// What a program is and which version, with the copyright notice and the way to the system's information.
class AboutBox : public Form {
public:
    struct Line {
        const char *name;
        QString text;
    };
    struct Content {
        QString title;
        std::vector<Line> lines;  // beside the program's picture
        QString ok = "OK";
        LayoutItems moreButtons = {};
        QString failureTitle = {};  // of the message that there is no system information
        QString failurePlace = {};  // behind that message
    };
    AboutBox(const Content &content, QWidget *parent);
};
