// Picture jobs inside the page, where pictures can be decoded.
import { savedWatermarks, saveWatermark } from '../../src/renderer/src/editor/design'
import {
  bakePictures,
  compressPicture,
  loadPicture,
  NO_CROP,
  pictureEffect,
  readPicture,
  removeBackground,
  setTransparentColor,
} from '../../src/renderer/src/pictures'
import { fitsFile, redrawn } from '../../src/renderer/src/pictures/forFiles'
import { samplePicture } from './looksPage'

/**
 * The type begins after the 11 characters of data:image/ and ends at the first semicolon. The size
 * comes from decoding the picture, not from what its maker claims.
 */
async function facts(src: string) {
  const { naturalWidth, naturalHeight } = await loadPicture(src)
  return `${src.slice(11, src.indexOf(';'))} ${naturalWidth}x${naturalHeight}`
}

/**
 * x and y are shares of the picture from 0 to 1, and taking 1 from the size keeps 1 on the last
 * pixel. In a picture of 300 by 200, 0.7 and 0.3 land on column 209 and row 59.
 */
async function alphaAt(src: string, x: number, y: number): Promise<number> {
  const picture = await loadPicture(src)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.width, height: picture.height })
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0)
  return context.getImageData(x * (picture.width - 1), y * (picture.height - 1), 1, 1).data[3]
}

/** Each effect's result, told by kind and size. */
export async function runEffects() {
  const [png, jpeg] = [samplePicture(3000, 2000), samplePicture(300, 200, 'image/jpeg')]
  const results: Record<string, unknown> = {}
  for (const effect of ['pencil', 'blur', 'mosaic', 'poster', 'emboss', 'negative', 'sharpen', 'soften']) {
    results[effect] = await facts(await pictureEffect(jpeg, effect))
  }
  results.large = await facts(await pictureEffect(png, 'negative'))
  // The corner of a blurred opaque picture must stay fully opaque, so a blur that fades out at the
  // edges would show here.
  results.blurredEdge = await alphaAt(await pictureEffect(png, 'blur'), 0, 0)
  const cleared = await removeBackground(jpeg, 30)
  // The first point lies in the green ground, which starts at 0.7 of the height, and is expected
  // to be clear. The second is the centre of the bright disc and must stay opaque.
  results.background = [
    await facts(cleared),
    await alphaAt(cleared, 0.3, 0.9),
    await alphaAt(cleared, 0.7, 0.3),
  ]
  const spot = await setTransparentColor(jpeg, 100, 100)
  results.spot = [await facts(spot), await alphaAt(spot, 1, 1), await alphaAt(spot, 0.7, 0.3)]
  // A rejection becomes a plain word, so the test sees that the broken picture was refused. A
  // picture coming back instead would not match.
  results.broken = await pictureEffect('data:image/png;base64,AAAA', 'blur').catch(() => 'refused')
  return results
}

export async function runCompression() {
  const photo = samplePicture(2000, 1000)
  // Half the width is cut off on the right. With 480 px shown at 96 ppi, dropping the cut part
  // leaves 480 by 480, while keeping it needs twice the width, 960 by 480, for the visible half to
  // be as sharp.
  const crop = { t: 0, r: 50, b: 0, l: 0 }
  const compress = (dropCropped: boolean, src = photo) =>
    compressPicture(src, { crop, shownWidth: 480, ppi: 96, dropCropped }).then(facts)
  const clear = await setTransparentColor(photo, 100, 100)
  return {
    cropped: await compress(true),
    whole: await compress(false),
    clear: await compressPicture(clear, {
      crop: NO_CROP,
      shownWidth: null,
      ppi: 150,
      dropCropped: false,
    }).then(facts),
  }
}

/** What a camera writes that was held upright: the px lie on their side. */
const HELD_UPRIGHT = Uint8Array.from([
  ...[0xff, 0xe1, 0, 34, ...new TextEncoder().encode('Exif\0\0MM\0*'), 0, 0, 0, 8, 0, 1],
  ...[1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
])

export async function runInsertion() {
  const fileOf = async (width: number, height: number, type: string) =>
    (await fetch(samplePicture(width, height, type))).blob()
  // The first two exceed 4096 on their longer side and are scaled to it: 500 by 5120 becomes 400
  // by 4096. The third is exactly 4096 wide and must come back with the same number of bytes.
  const [large, tall, small] = [
    await fileOf(4600, 2300, 'image/jpeg'),
    await fileOf(500, 5120, 'image/png'),
    await fileOf(4096, 100, 'image/png'),
  ]
  const original = await readPicture(small)
  const lying = await fileOf(300, 200, 'image/jpeg')
  // The orientation segment is put in after the first two bytes, the marker every JPEG starts
  // with; it would not be found as valid data in front of it.
  const photo = new Blob([lying.slice(0, 2), HELD_UPRIGHT, lying.slice(2)], { type: lying.type })
  // The stored picture is 300 by 200, and both ways must yield 200 by 300. The second is given a
  // shown size of the same upright proportions.
  const upright = [await readPicture(photo), await redrawn(photo, { width: 30, height: 45 })]
  return {
    upright: await Promise.all(upright.map(facts)),
    fits: upright.map(src => fitsFile(src, ['image/jpeg'])),
    large: await facts(await readPicture(large)),
    tall: await facts(await readPicture(tall)),
    small: (await (await fetch(original)).blob()).size === small.size,
  }
}

export async function runBaking() {
  const src = samplePicture(400, 200)
  // Whatever is in more comes last and replaces the defaults, which is how one image gets a broken
  // src and another loses its size.
  const image = (fx: unknown, crop?: object, more = {}) => ({
    type: 'image',
    attrs: {
      src,
      width: 200,
      height: 100,
      fx: fx && JSON.stringify(fx),
      crop: crop && JSON.stringify(crop),
      ...more,
    },
  })
  // This image cannot be decoded. It is expected to keep its look and its size, while the other
  // three are still drawn.
  const broken = { src: 'data:image/png;base64,AAAA' }
  const doc = {
    type: 'doc',
    content: [
      image({ shadow: 'outer' }),
      image({ shadow: 'outer', reflect: 0.5 }),
      image({ soft: 5000 }, { t: 0, r: 50, b: 0, l: 0 }, { width: null, height: null }),
      image({ glow: 'blue' }, undefined, broken),
    ],
  }
  // The document is kept as text, since comparing the object with itself afterwards would not show
  // a change made in place.
  const before = JSON.stringify(doc)
  const baked = await bakePictures(doc, 150)
  return {
    untouched: JSON.stringify(doc) === before,
    sizes: baked.content.map(({ attrs }) => `${attrs.width}x${attrs.height} ${attrs.fx ? 'look' : 'drawn'}`),
  }
}

export async function runWatermark() {
  // Emptied first, so that the first entry read back is the one saved here.
  localStorage.clear()
  const src = samplePicture(2400, 1600)
  await saveWatermark('u', { kind: 'picture', src, scale: 0, washout: true })
  const [saved] = savedWatermarks('u')
  return saved.kind === 'picture' && facts(saved.src)
}
