// A signature as a picture: cropped to its ink, drawn or typed, and kept on this computer.

import type { StampPicture } from '../model/edits'

const SAVED_SIGNATURE = 'pagora.signature'
const INK_ALPHA = 16
const EDGE = 6 // px around the ink
const MAX_HEIGHT = 30 // two lines
const MAX_WIDTH = 180 // points on the page
const TYPED = { width: 1400, height: 360, room: 1360, size: 120 }
const RTL_NAME = /[\u0600-\u06ff]/

/** An Arabic name is handwritten under a Latin face too. */
export const scriptStack = (font: string) => `"${font}", "Segoe Script", "Aldhabi", cursive`

export const nameDirection = (name: string) => (RTL_NAME.test(name) ? 'rtl' : 'ltr')

/** None when the canvas holds no ink. */
export function trimmed(canvas: HTMLCanvasElement): StampPicture | null {
  const { width, height } = canvas
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data
  if (!pixels) return null
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (pixels[4 * (y * width + x) + 3]! <= INK_ALPHA) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  if (right < 0) return null
  const [x, y] = [Math.max(0, left - EDGE), Math.max(0, top - EDGE)]
  const part = document.createElement('canvas')
  part.width = Math.min(width, right + EDGE + 1) - x
  part.height = Math.min(height, bottom + EDGE + 1) - y
  part.getContext('2d')?.drawImage(canvas, -x, -y)
  return signature(part.toDataURL('image/png'), part.width / 2, part.height / 2)
}

/** No larger than the place that a form leaves for it. */
function signature(src: string, width: number, height: number): StampPicture {
  const scale = Math.min(1, MAX_WIDTH / width, MAX_HEIGHT / height)
  return { src, w: width * scale, h: height * scale, what: 'signature' }
}

/** None when the name is blank. */
export function typedSignature(name: string, font: string, ink: string): StampPicture | null {
  const text = name.trim()
  const canvas = document.createElement('canvas')
  canvas.width = TYPED.width
  canvas.height = TYPED.height
  const context = canvas.getContext('2d')
  if (!text || !context) return null
  context.font = `${TYPED.size}px ${scriptStack(font)}`
  context.fillStyle = ink
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.direction = nameDirection(text)
  context.fillText(text, TYPED.width / 2, TYPED.height / 2, TYPED.room)
  return trimmed(canvas)
}

export function readSaved(): StampPicture | null {
  try {
    const kept = JSON.parse(localStorage.getItem(SAVED_SIGNATURE) ?? 'null')
    if (typeof kept?.src !== 'string' || !kept.src.startsWith('data:image/png')) return null
    if (!(kept.w > 0 && kept.h > 0)) return null
    return signature(kept.src, kept.w, kept.h)
  } catch {
    return null // unreadable: there is none to offer
  }
}

/** Null forgets it. Without storage the signature still serves this once. */
export function keepSignature(picture: StampPicture | null): void {
  try {
    if (picture) localStorage.setItem(SAVED_SIGNATURE, JSON.stringify(picture))
    else localStorage.removeItem(SAVED_SIGNATURE)
  } catch (error) {
    console.warn('[storage]', error)
  }
}
