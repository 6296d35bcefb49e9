// Addresses of the online-video service: the video that one names, its picture and its player.

import { bridge } from '../../../bridge'
import { literal } from '../../../common/literal'
import { videoServiceOf } from '../../../common/videoService'

const { host, shortHost, player, thumbnails } = bridge?.videoService ?? videoServiceOf()

/** For placeholders and messages. */
export const EXAMPLE_VIDEO = `https://www.${host}/watch?v=…`

const playerHost = new URL(player).host.replace(/^www\./, '')
const PATHS = String.raw`watch\?(?:[^#]*?&)?v=|embed/|shorts/|live/`
const VIDEO = new RegExp(
  String.raw`(?:${literal(shortHost)}/|(?:${literal(host)}|${literal(playerHost)})/(?:${PATHS}))([\w-]{6,})`,
  'i',
)

/** The id in a watch, short, embed or live address; null for any other. */
export const youtubeId = (address: string): string | null => VIDEO.exec(address)?.[1] ?? null

export const thumbnailAddress = (id: string): string => `${thumbnails}/vi/${id}/hqdefault.jpg`
export const embedAddress = (id: string): string => `${player}/embed/${id}`
