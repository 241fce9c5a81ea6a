import QtQuick
import TAVIUIKit

/// A page of settings: FormSections, one below the other.
ScrollArea {
    spacing: 22
    maximumWidth: 620
}
