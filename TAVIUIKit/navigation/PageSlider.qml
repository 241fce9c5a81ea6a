import QtQuick
import QtQuick.Templates as T

/// Shows one page and slides to the next whenever `page` changes, always the same way. The content is made anew
/// for each page and gets it as its own `page`.
///
///     PageSlider {
///         page: viewModel.page
///         OnboardingPage {}
///     }
T.StackView {
    id: slider

    property var page
    default property Component content

    clip: true
    onPageChanged: if (depth) replace(content, { page })
    Component.onCompleted: push(content, { page }, T.StackView.Immediate)

    replaceEnter: Transition {
        NumberAnimation {
            property: "x"
            from: slider.mirrored ? -slider.width : slider.width
            to: 0
            duration: 300
            easing.type: Easing.InOutQuad
        }
    }
    replaceExit: Transition {
        NumberAnimation {
            property: "x"
            from: 0
            to: slider.mirrored ? slider.width : -slider.width
            duration: 300
            easing.type: Easing.InOutQuad
        }
    }
}
