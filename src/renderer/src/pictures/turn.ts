// Turned and mirrored pictures for files that hold pictures only as they stand.
import type { PictureAttrs } from './look'
import { layer, release, toAddress } from './surface'
import { loadPicture } from './work'

interface TreeNode {
  type?: string
  attrs?: PictureAttrs
  content?: TreeNode[]
}

const MOST_EDGE = 4000 // px

/** A copy whose pictures are drawn as they stand; one that cannot be drawn stays upright. */
export async function turnPictures<Tree extends TreeNode>(tree: Tree): Promise<Tree> {
  const { type, attrs, content } = tree
  // A full turn leaves remainder 0 and a missing angle gives NaN, so neither causes a redraw.
  if (type === 'image' && attrs && (Number(attrs.rotate) % 360 || attrs.flipH || attrs.flipV)) {
    try {
      // Awaited inside the try, so that a failed drawing is caught here and the node falls through
      // unchanged.
      return { ...tree, attrs: await turned(attrs) }
    } catch (error) {
      console.warn('[pictures]', error)
    }
  }
  return content ? { ...tree, content: await Promise.all(content.map(turnPictures)) } : tree
}

async function turned(attrs: PictureAttrs): Promise<PictureAttrs> {
  const picture = await loadPicture(String(attrs.src))
  const [naturalWidth, naturalHeight] = [picture.naturalWidth || 300, picture.naturalHeight || 150]
  const width = Number(attrs.width) || Math.min(620, naturalWidth)
  const height = Number(attrs.height) || (width * naturalHeight) / naturalWidth
  const angle = ((Number(attrs.rotate) || 0) * Math.PI) / 180
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  // The upright box around the turned picture: 200 x 100 at 90 degrees needs 100 x 200.
  const [across, down] = [width * cos + height * sin, width * sin + height * cos]
  // Keeps the picture's own resolution, so 800 px shown at 200 gives scale 4, unless the longer
  // side would pass the limit.
  const scale = Math.min(Math.max(1, naturalWidth / width), MOST_EDGE / Math.max(across, down))
  const surface = layer(across * scale, down * scale)
  const { context, canvas } = surface
  // Canvas transforms reach the picture in reverse order: it is mirrored along its own axes first,
  // then turned, enlarged and moved to the middle.
  context.translate(canvas.width / 2, canvas.height / 2)
  context.scale(scale, scale)
  context.rotate(angle)
  context.scale(attrs.flipH ? -1 : 1, attrs.flipV ? -1 : 1)
  context.drawImage(picture, -width / 2, -height / 2, width, height)
  const src = toAddress(surface)
  // Only after the address is read, since releasing sets the canvas to zero size.
  release(surface)
  // Its centre stays where it was.
  const moved = (at: unknown, by: number) => (typeof at === 'number' ? at - by / 2 : at)
  // At 90 degrees a 200 x 100 picture with posX 50 moves to 100, keeping its centre at 150. Turn
  // and flips are reset because the pixels now contain them.
  return {
    ...attrs,
    src,
    width: Math.round(across),
    height: Math.round(down),
    posX: moved(attrs.posX, across - width),
    posY: moved(attrs.posY, down - height),
    rotate: 0,
    flipH: false,
    flipV: false,
  }
}
