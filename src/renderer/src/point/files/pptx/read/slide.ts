// One slide: its background, its objects, its notes and its motion.

import type { SlideData } from '../../../model'
import { areaOf } from '../slideSize'
import { backgroundOf } from './backgrounds'
import { narrationsOf } from './clips'
import { artworkScope, type Designs, layoutIdOf } from './design'
import { all, child, flag } from './nodes'
import { readObjects } from './objects'
import { plainTextOf } from './paragraphs'
import type { DeckScope, SlideScope } from './scope'
import { type Part, relatedPart, type Source } from './source'
import { ownColorMap, phOf, readTemplate, type Template } from './template'
import { readTiming } from './timing'
import { readTransition } from './transition'

function notesOf(slide: Part, source: Source): string | undefined {
  const name = relatedPart(slide, 'notesSlide')
  if (!name) return undefined
  const { root } = source.part(name)
  if (!root) source.losses.add('notes')
  const body = all(root, 'sp').findLast(shape => phOf(shape)?.type === 'body')
  return plainTextOf(child(body, 'txBody')).trim() || undefined
}

export function templateOf(
  layout: string | undefined,
  { source, presentation, templates }: DeckScope,
): Template {
  if (!templates.has(layout)) templates.set(layout, readTemplate(source, presentation, layout))
  return templates.get(layout)!
}

export function readSlide(part: Part, place: number, deck: DeckScope, designs: Designs): SlideData {
  const { source, fit, slideIds } = deck
  const { root } = part
  const template = templateOf(relatedPart(part, 'slideLayout'), deck)
  const look = { ...template.look, map: ownColorMap(root) ?? template.look.map }
  const fileLayout = designs.layoutOf(template)
  const backing = designs.backingOf(fileLayout)
  const own = backgroundOf(root, { part, theme: template.theme, look }, deck)
  const ground = own ?? backing ?? {}
  const hidesArtwork = flag(root, 'showMasterSp') === false
  const scope: SlideScope = {
    ...artworkScope(part, template, deck),
    place,
    look,
    isArtwork: false,
    bg: ground.backdrop ? undefined : (ground.bg ?? deck.theme.bg),
    beneath: hidesArtwork ? [] : (backing?.els ?? []),
    narrations: narrationsOf(root),
  }
  readObjects(child(root, 'cSld', 'spTree'), { mapping: fit.mapping }, scope)
  if (relatedPart(part, 'comments')) source.losses.add('comments')
  const anims = readTiming(root, scope.elsByShape, areaOf(fit))
  return {
    id: slideIds[place],
    layout: layoutIdOf(template) ?? 'blank',
    fileLayout: fileLayout?.id,
    els: scope.els,
    ...own,
    hideMaster: hidesArtwork || undefined,
    notes: notesOf(part, source),
    narration: scope.narration,
    hidden: flag(root, 'show') === false || undefined,
    transition: readTransition(part, source),
    anims: anims.length ? anims : undefined,
  }
}
