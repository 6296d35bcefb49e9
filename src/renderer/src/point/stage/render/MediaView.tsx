// Video and sound on a slide: players in the show, still pictures everywhere else, an exported film included.
// biome-ignore-all lint/a11y/useMediaCaption: the user's own media come without captions

import { type MouseEvent, use } from 'react'
import { embedAddress, thumbnailAddress } from '../../../lib/videoService'
import { Icon } from '../../../ui/icons/Icon'
import { mediaUrl, youtubeId } from '../../media'
import { type SlideElement, STAGE_H, WIDE_STAGE_W } from '../../model'
import { SlideContext } from './context'

interface MediaProps {
  el: SlideElement
  live: boolean
}

/**
 * Keeps a click on a player from also reaching handlers further up, such as the one that `Player`
 * puts around an element.
 */
const keepClick = (event: MouseEvent) => event.stopPropagation()

function togglePlaying(event: MouseEvent<HTMLVideoElement>): void {
  const video = event.currentTarget
  keepClick(event)
  // `play` returns a promise that is rejected when playback cannot start. It is caught here so
  // that it does not end as an unhandled rejection.
  if (video.paused) video.play().catch(error => console.warn('[video]', error))
  else video.pause()
}

function PlayBadge({ size }: { size: number }) {
  return (
    <span className="slide-play" style={{ width: size + 36, height: size + 36 }}>
      <Icon name="play" size={size} />
    </span>
  )
}

function OnlineVideo({ el, live }: MediaProps) {
  // Without an id there is no player even when live: the badge then stands on a cover without a
  // picture.
  const id = youtubeId(el.online ?? '')
  if (live && id) {
    return (
      <iframe
        className="slide-video"
        src={embedAddress(id)}
        title={el.alt || 'video'}
        allow="autoplay; encrypted-media; fullscreen"
      />
    )
  }
  return (
    <div
      className="slide-video cover"
      style={id ? { backgroundImage: `url("${thumbnailAddress(id)}")` } : undefined}
    >
      <PlayBadge size={56} />
    </div>
  )
}

/**
 * An online video goes before a stored `src`. Live, a click on the video is kept from the slide
 * either way, but it toggles playing only where the browser's controls are left out.
 */
export function VideoView({ el, live }: MediaProps) {
  const { noControls, exporting } = use(SlideContext)
  const { src, poster } = el
  if (el.online) return <OnlineVideo el={el} live={live} />
  if (live && src) {
    return (
      <video
        className="slide-video"
        src={mediaUrl(src)}
        poster={poster}
        playsInline
        controls={!noControls}
        onClick={noControls ? togglePlaying : keepClick}
      />
    )
  }
  // The poster spares loading the video. Without one, the video element itself gives the still
  // picture, and an exported film leaves out the badge.
  return (
    <div className="slide-video">
      {poster ? (
        <img src={poster} alt={el.alt ?? ''} draggable={false} />
      ) : (
        src && <video src={mediaUrl(src)} muted preload="metadata" />
      )}
      {!exporting && <PlayBadge size={28} />}
    </div>
  )
}

/** With less width the browser leaves out buttons. At the window's very edge it lays them out wrongly: hence the gap. */
const PLAYER = { w: 300, h: 54, gap: 16 }

/** Over the icon, and whole on the slide also where that stands in a corner. */
function AudioView({ el, live }: MediaProps) {
  const { stageW = WIDE_STAGE_W } = use(SlideContext)
  if (live && el.src) {
    const width = Math.max(PLAYER.w, el.w)
    // The outer `max` wins, so the gap at the start holds even where the whole is too short. With
    // x 0 and w 60, a player 300 wide would start at -120 and is moved to 16.
    const inside = (start: number, length: number, whole: number) =>
      Math.max(PLAYER.gap, Math.min(start, whole - PLAYER.gap - length))
    // The place is worked out on the slide, then `el.x` is taken off because the player is
    // positioned inside the element's own box. On a stage 1000 wide, an icon at x 940 with w 60
    // gives 684 - 940 = -256.
    const left = inside(el.x + (el.w - width) / 2, width, stageW) - el.x
    const top = inside(el.y, PLAYER.h, STAGE_H) - el.y
    return (
      <audio
        className="slide-player"
        style={{ left, top, width }}
        src={mediaUrl(el.src)}
        controls
        onClick={keepClick}
      />
    )
  }
  return (
    <div className="slide-sound">
      <Icon name="sound" size={Math.min(48, 0.7 * el.h)} />
    </div>
  )
}

export function MediaView({ el }: { el: SlideElement }) {
  const { live, exporting } = use(SlideContext)
  const View = el.media === 'audio' ? AudioView : VideoView
  // Only an exact `true` gives players. Any other value of `live`, and every export, gets the
  // still pictures.
  return <View el={el} live={live === true && !exporting} />
}
