// The presenter's camera on a slide: its live picture, or the clip that was recorded.

import { type SyntheticEvent, use, useCallback, useEffect, useState } from 'react'
import { Icon } from '../../../ui/icons/Icon'
import { holdCamera, mediaUrl } from '../../media'
import type { SlideElement } from '../../model'
import { SlideContext } from './context'

/** The shared stream while `on`, once it is granted. */
export function useCamera(on: boolean): MediaStream | undefined {
  const [stream, setStream] = useState<MediaStream>()
  useEffect(() => {
    if (!on) return
    const release = holdCamera(setStream)
    return () => {
      release()
      setStream(undefined)
    }
  }, [on])
  return on ? stream : undefined
}

function LivePicture({ stream }: { stream: MediaStream }) {
  const attach = useCallback(
    (video: HTMLVideoElement | null) => {
      if (video) video.srcObject = stream
    },
    [stream],
  )
  return <video className="mirrored" ref={attach} autoPlay muted playsInline />
}

const FASTEST_CATCH_UP = 4

/** In a video its sound is mixed in from the slide's start, so a picture that begins late must catch up. */
function FilmedClip({ src }: { src: string }) {
  const [drawnAt] = useState(() => performance.now())
  const keepTime = ({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) => {
    const behind = (performance.now() - drawnAt) / 1000 - video.currentTime
    video.playbackRate = Math.min(FASTEST_CATCH_UP, Math.max(0.5, 1 + 2 * behind))
  }
  return <video src={mediaUrl(src)} autoPlay playsInline muted onPlaying={keepTime} onTimeUpdate={keepTime} />
}

function Clip({ src }: { src: string }) {
  const { live, exporting } = use(SlideContext)
  if (live === true && exporting) return <FilmedClip src={src} />
  // biome-ignore lint/a11y/useMediaCaption: the user's own recording comes without captions
  if (live === true) return <video src={mediaUrl(src)} autoPlay playsInline />
  return (
    <>
      <video src={mediaUrl(src)} muted preload="metadata" />
      <span className="slide-recorded" />
    </>
  )
}

export function CameraView({ el }: { el: SlideElement }) {
  const { live, exporting } = use(SlideContext)
  const clip = el.src?.startsWith('data:video') ? el.src : undefined
  const stream = useCamera(!!live && !clip && !exporting)
  return (
    <div className={el.shape === 'ellipse' ? 'slide-camera round' : 'slide-camera'}>
      {clip && <Clip src={clip} />}
      {stream && <LivePicture stream={stream} />}
      {!clip && !stream && <Icon name="camera" size={Math.min(64, el.h / 3)} />}
    </div>
  )
}
