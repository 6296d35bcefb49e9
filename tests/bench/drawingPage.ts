// What the measurements of drawings, pictures and fonts do inside the page.
import { renderDrawing, setDrawingTheme } from '../../src/renderer/src/drawing'
import { availableFonts, startFonts } from '../../src/renderer/src/fonts'
import { bakePictures } from '../../src/renderer/src/pictures'
import { drawingSamples } from '../drawing/samples'

const theme = (accent: string) => ({ accent, font: 'Arial', effect: 'subtle', isDefault: false })

export function timeDrawings(): { median: number; themeChange: number } {
  const specs = [...drawingSamples('ar'), ...drawingSamples('en')].map(({ spec }) => spec)
  const times: number[] = []
  for (let round = 0; round < 5; round++) {
    for (const spec of specs) {
      const start = performance.now()
      for (let i = 0; i < 4; i++) renderDrawing(spec) // a page's clock is too coarse for one
      times.push((performance.now() - start) / 4)
    }
  }
  times.sort((a, b) => a - b)

  const start = performance.now()
  setDrawingTheme(theme('#3366cc'))
  for (let i = 0; i < 200; i++) renderDrawing(specs[i % specs.length])
  return { median: times[times.length >> 1], themeChange: performance.now() - start }
}

/** A fresh list, as after a download. */
export async function timeFonts(): Promise<number> {
  await startFonts()
  const start = performance.now()
  const { length } = availableFonts()
  const time = performance.now() - start
  if (length < 1500) throw new Error(`only ${length} families`)
  return time
}

/** Twelve million pixels with the fine grain of a camera. */
async function photograph(seed: number): Promise<string> {
  const grain = new OffscreenCanvas(1000, 750)
  const grainContext = grain.getContext('2d')!
  const pixels = grainContext.createImageData(1000, 750)
  let state = seed
  for (let i = 0; i < pixels.data.length; i++) {
    state = (state * 1103515245 + 12345) & 0x7fffffff
    pixels.data[i] = i % 4 === 3 ? 255 : 96 + ((state >> 16) & 63)
  }
  grainContext.putImageData(pixels, 0, 0)
  const photo = new OffscreenCanvas(4000, 3000)
  const context = photo.getContext('2d')!
  const light = context.createLinearGradient(0, 0, 4000, 3000)
  light.addColorStop(0, `hsl(${seed * 40} 60% 70%)`)
  light.addColorStop(1, '#40302a')
  context.drawImage(grain, 0, 0, 4000, 3000)
  context.globalAlpha = 0.7
  context.fillStyle = light
  context.fillRect(0, 0, 4000, 3000)
  const blob = await photo.convertToBlob({ type: 'image/jpeg', quality: 0.92 })
  return new Promise(resolve => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    // Whole groups of three bytes, so that the text can be made longer.
    reader.readAsDataURL(new Blob([blob, new Uint8Array(3 - (blob.size % 3))], { type: blob.type }))
  })
}

/** Bakes a document of photographs and gives the longest time for which the page stood still. */
export async function bakePhotographs(
  count: number,
): Promise<{ stall: number; seconds: number; photoMb: number }> {
  const photos = await Promise.all([1, 2, 3].map(photograph))
  const content = Array.from({ length: count }, (_, i) => {
    const attrs = {
      src: photos[i % 3],
      width: 600,
      height: 450,
      fx: '{"brightness":20,"shadow":"outer"}',
      crop: null,
    }
    // Each a text of its own, as in a document.
    return { type: 'image', attrs: { ...attrs, src: `${attrs.src}AAA${i % 10}` } }
  })
  let last = performance.now()
  let stall = 0
  const watch = setInterval(() => {
    const now = performance.now()
    stall = Math.max(stall, now - last)
    last = now
  }, 4)
  const start = performance.now()
  const baked = await bakePictures({ type: 'doc', content })
  clearInterval(watch)
  if (baked.content.some(({ attrs }) => attrs.fx)) throw new Error('a photograph was not baked')
  return { stall, seconds: (performance.now() - start) / 1000, photoMb: photos[0].length / 1e6 }
}
