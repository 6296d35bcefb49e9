// The presenter's camera on a slide: its live picture, or the clip that was recorded.

import { use, useCallback, useEffect, useState } from 'react'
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

function Clip({ src }: { src: string }) {
  const { live, exporting } = use(SlideContext)
  if (live === true) return <video src={mediaUrl(src)} autoPlay playsInline muted={exporting} />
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
