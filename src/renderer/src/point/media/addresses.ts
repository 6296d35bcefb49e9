// Media as a deck stores them, as data addresses, and as the page plays them.

import { youtubeId as anyVideoId } from '../../lib/videoService'
import { dataUrl, readDataUrl } from '../../office/base64'

const MOST_URLS = 40
const urls = new Map<string, string>()

/** Decodes a data address once. What was handed out is never revoked: a player may still have it. */
export function mediaUrl(src: string): string {
  if (!src.startsWith('data:')) return src
  const known = urls.get(src)
  if (known) return known
  const { type, bytes } = readDataUrl(src) ?? { type: '', bytes: new Uint8Array() }
  const url = URL.createObjectURL(new Blob([bytes], { type: type || 'application/octet-stream' }))
  if (urls.size > MOST_URLS) urls.clear()
  urls.set(src, url)
  return url
}

/** The type goes in without its codecs: the comma in "codecs=avc1,opus" would end the head of the address. */
export async function blobToDataUrl(blob: Blob): Promise<string> {
  const type = blob.type.split(';')[0] || 'application/octet-stream'
  return dataUrl(type, new Uint8Array(await blob.arrayBuffer()))
}

export function youtubeId(address: string): string | undefined {
  const id = anyVideoId(address)
  return id?.length === 11 ? id : undefined
}
