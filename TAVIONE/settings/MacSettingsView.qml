import QtQuick
import TAVIUIKit

EmptyPage {}
