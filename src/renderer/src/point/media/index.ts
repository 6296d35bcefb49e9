// Sounds, videos and recordings of a deck.
export { blobToDataUrl, mediaUrl, youtubeId } from './addresses'
export { MEDIA_BUDGET, roomLeft } from './budget'
export { holdCamera } from './camera'
export { posterOf } from './poster'
export {
  type RecordingHandle,
  type RecordRequest,
  startCameraRecording,
  startRecording,
} from './recording'
