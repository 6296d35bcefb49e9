// The one player of slides, for the show, the previews and the video.

export { Player } from './Player'
export type { Cue } from './playback'
