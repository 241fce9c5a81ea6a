import QtQuick
import TAVIONE
import TAVIUIKit

/// The mascot, in a band of the given height. It plays once when it comes into view, and again with a burst of colour
/// at a click or a new `playToken`.
Item {
    id: hero

    property int playToken: 0
    property int bursts: 0

    function play(withBurst) {
        if (!Motion.allowed)
            return
        movie.currentFrame = 0
        movie.playing = true
        if (withBurst) {
            ++bursts
            burst.fire()
        }
    }

    width: parent?.width ?? height
    height: 210
    onPlayTokenChanged: play(playToken !== 0)
    Motion.onChanged: Motion.allowed ? play(false) : movie.playing = false
    Component.onCompleted: play(false)

    AnimatedImage {
        id: movie
        objectName: "mascot"
        anchors.fill: parent
        source: "qrc:/pardixHero.webp"
        fillMode: Image.PreserveAspectFit
        playing: false
    }
    PardixTapBurst {
        id: burst
        anchors.centerIn: parent
        size: hero.height
        seed: hero.bursts
    }
    MouseArea {
        anchors.fill: parent
        onClicked: hero.play(true)
    }
}
