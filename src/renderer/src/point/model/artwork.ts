// The artwork of a file's masters and layouts in the Slide Master, where it is changed like the deck's own elements there.
// The design keeps what the file had, and beside it what is another one by now.

import { sameValue } from '../../../../common/bothChanges'
import type { FileBacking, FileDesign, SlideElement } from './records'

const layersOf = ({ masters, layouts }: FileDesign): FileBacking[] => [...masters, ...layouts]

const known = new WeakMap<FileDesign, ReadonlyMap<string, string>>()

/** The master or the layout of each piece of artwork that the file had. */
export function artworkLayers(design: FileDesign | undefined): ReadonlyMap<string, string> {
  if (!design) return new Map()
  if (!known.has(design))
    known.set(
      design,
      new Map(layersOf(design).flatMap(({ id, els }) => els.map((el): [string, string] => [el.id, id]))),
    )
  return known.get(design)!
}

/** Each with its place among those of its master or layout. */
export const artworkOf = (design: FileDesign): SlideElement[] =>
  layersOf(design).flatMap(({ els }) => els.map((el, z) => ({ ...el, z })))

export const isArtworkChanged = (design: FileDesign | undefined): boolean =>
  !!(design?.changed?.length || design?.gone?.length)

/** The design with all its artwork in another form. */
export function mappedArtwork(design: FileDesign, change: (el: SlideElement) => SlideElement): FileDesign {
  const mapped = <Layer extends FileBacking>(layer: Layer): Layer => ({
    ...layer,
    els: layer.els.map(change),
  })
  return {
    ...design,
    masters: design.masters.map(mapped),
    layouts: design.layouts.map(mapped),
    changed: design.changed?.map(change),
  }
}

/** `els` as the file had them, with what was changed. */
export function changedArtwork(
  els: readonly SlideElement[],
  { changed = [], gone = [] }: FileDesign,
): SlideElement[] {
  const now = new Map(changed.map(el => [el.id, el]))
  return els
    .map((el, z) => now.get(el.id) ?? { ...el, z })
    .filter(({ id }) => !gone.includes(id))
    .sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
}

const isSame = (one: SlideElement, other: SlideElement) =>
  [...new Set([...Object.keys(one), ...Object.keys(other)])].every(field =>
    sameValue(one[field as keyof SlideElement], other[field as keyof SlideElement]),
  )

/** `came` is the design as the file had it, in the size that the slides have now, and `els` what stands in the Slide Master. */
export function withArtwork(design: FileDesign, came: FileDesign, els: readonly SlideElement[]): FileDesign {
  const standing = new Map(els.map(el => [el.id, el]))
  const changed: SlideElement[] = []
  const gone: string[] = []
  for (const el of artworkOf(came)) {
    const now = standing.get(el.id)
    if (!now) gone.push(el.id)
    else if (!isSame(now, el)) changed.push(now)
  }
  return changed.length || gone.length ? { ...design, changed, gone } : design
}
