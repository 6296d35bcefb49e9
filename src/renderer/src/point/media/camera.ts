// The camera: one stream for all who show it, on while anyone does.

export const CAMERA_PICTURE = { width: 1280, height: 720 }

let cameraStream: Promise<MediaStream | undefined> | undefined
let cameraUsers = 0

export function stopTracks(stream?: MediaStream): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

function requestCamera(): Promise<MediaStream | undefined> {
  const request = navigator.mediaDevices
    .getUserMedia({ video: CAMERA_PICTURE, audio: false })
    .catch(error => {
      console.warn('[camera]', error)
      if (cameraStream === request) cameraStream = undefined // the next user asks again
      return undefined
    })
  return request
}

/** Hands over the stream once it is there. Answers the function that lets go of it. */
export function holdCamera(onStream: (stream: MediaStream) => void): () => void {
  let isHeld = true
  cameraUsers++
  cameraStream ??= requestCamera()
  void cameraStream.then(stream => isHeld && stream && onStream(stream))
  return () => {
    isHeld = false
    if (--cameraUsers > 0) return
    void cameraStream?.then(stopTracks)
    cameraStream = undefined
  }
}
