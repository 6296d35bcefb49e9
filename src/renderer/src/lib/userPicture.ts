// The user's picture: a small square kept on this computer, for every window.

import { useSyncExternalStore } from 'react'

const PICTURE_SIZE = 192 // px: the large badge at three times its size
const PICTURE_CHANGED = 'quorvel-picture'
const QUALITY = 0.86
const pictureKey = (userId: string) => `quorvel:picture:${userId}`

function readPicture(userId: string): string | null {
  try {
    const picture = localStorage.getItem(pictureKey(userId))
    return picture?.startsWith('data:image/') ? picture : null
  } catch {
    return null // storage is unreliable: the initial stands in
  }
}

function subscribe(listener: () => void): () => void {
  window.addEventListener(PICTURE_CHANGED, listener)
  window.addEventListener('storage', listener) // from another window
  return () => {
    window.removeEventListener(PICTURE_CHANGED, listener)
    window.removeEventListener('storage', listener)
  }
}

export function usePicture(userId: string): string | null {
  return useSyncExternalStore(subscribe, () => readPicture(userId))
}

/** Fails when the file is no picture, or the storage has no room for it. */
export async function savePicture(userId: string, file: Blob): Promise<void> {
  const bitmap = await createImageBitmap(file)
  const side = Math.min(bitmap.width, bitmap.height)
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = PICTURE_SIZE
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no canvas')
  context.fillStyle = '#ffffff' // shows through transparent pixels
  context.fillRect(0, 0, PICTURE_SIZE, PICTURE_SIZE)
  context.imageSmoothingQuality = 'high'
  const left = (bitmap.width - side) / 2
  const top = (bitmap.height - side) / 2
  context.drawImage(bitmap, left, top, side, side, 0, 0, PICTURE_SIZE, PICTURE_SIZE)
  bitmap.close()
  localStorage.setItem(pictureKey(userId), canvas.toDataURL('image/jpeg', QUALITY))
  window.dispatchEvent(new Event(PICTURE_CHANGED))
}

export function removePicture(userId: string): void {
  try {
    localStorage.removeItem(pictureKey(userId))
  } catch (error) {
    console.error('[picture]', error)
  }
  window.dispatchEvent(new Event(PICTURE_CHANGED))
}
