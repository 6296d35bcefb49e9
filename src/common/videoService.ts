// Where the online-video service lives. Each address can be set in the host's environment.

export interface VideoService {
  host: string // of watch pages
  shortHost: string // of short links
  player: string // origin of the embedded player that sets no cookies
  thumbnails: string // origin of the videos' pictures
}

export function videoServiceOf(env: Record<string, string | undefined> = {}): VideoService {
  return {
    host: env.QUORVEL_VIDEO_HOST || 'youtube.com',
    shortHost: env.QUORVEL_VIDEO_SHORT_HOST || 'youtu.be',
    player: new URL(env.QUORVEL_VIDEO_PLAYER_URL || 'https://www.youtube-nocookie.com').origin,
    thumbnails: new URL(env.QUORVEL_VIDEO_THUMBNAILS_URL || 'https://img.youtube.com').origin,
  }
}
