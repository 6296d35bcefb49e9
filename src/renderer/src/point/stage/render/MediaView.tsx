// Video and sound on a slide: players in the show, still pictures everywhere else.
// biome-ignore-all lint/a11y/useMediaCaption: the user's own media come without captions

import { type MouseEvent, use } from 'react'
import { embedAddress, thumbnailAddress } from '../../../lib/videoService'
import { Icon } from '../../../ui/icons/Icon'
import { mediaUrl, youtubeId } from '../../media'
import type { SlideElement } from '../../model'
import { SlideContext } from './context'

interface MediaProps {
  el: SlideElement
  live: boolean
}

const keepClick = (event: MouseEvent) => event.stopPropagation()

function togglePlaying(event: MouseEvent<HTMLVideoElement>): void {
  const video = event.currentTarget
  keepClick(event)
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

export function VideoView({ el, live }: MediaProps) {
  const { noControls } = use(SlideContext)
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
  return (
    <div className="slide-video">
      {poster ? (
        <img src={poster} alt={el.alt ?? ''} draggable={false} />
      ) : (
        src && <video src={mediaUrl(src)} muted preload="metadata" />
      )}
      <PlayBadge size={28} />
    </div>
  )
}

function AudioView({ el, live }: MediaProps) {
  if (live && el.src)
    return <audio className="slide-player" src={mediaUrl(el.src)} controls onClick={keepClick} />
  return (
    <div className="slide-sound">
      <Icon name="sound" size={Math.min(48, 0.7 * el.h)} />
    </div>
  )
}

export function MediaView({ el }: { el: SlideElement }) {
  const View = el.media === 'audio' ? AudioView : VideoView
  return <View el={el} live={use(SlideContext).live === true} />
}
