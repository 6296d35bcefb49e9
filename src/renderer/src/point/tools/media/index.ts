// Inserting pictures, drawings, the camera, video, sound and recordings.
export { mediaCommands } from './commands'
export { DRAWING_OPENER } from './drawings'
export { CameraGroup, IllustrationsGroup, MediaGroup, PicturesGroup } from './groups'
export { RecordingBar } from './RecordingBar'
