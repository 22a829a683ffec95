#pragma once

#include "ui/file_dialog.h"

// What the file dialogs for a channel's settings and templates have in common.

FileKind SettingsFileKind(const char* extension);
FileKind TemplateFileKind();
QString SelectFileTitle();
/// Where they lie until the operator chooses another folder. It exists afterwards.
QString PulserReceiverFolder();
