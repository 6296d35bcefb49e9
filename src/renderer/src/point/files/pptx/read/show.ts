// A deck's custom shows and the settings of its show.

import { type DeckData, newId, type ShowSettings } from '../../../model'
import { colorIn } from './colors'
import { attr, child, children, flag, num, prefixed } from './nodes'
import { type Part, relatedPart, type Source } from './source'

/** `idByRelationship` holds the slides that were read. */
export function readShows(
  source: Source,
  presentation: Part,
  idByRelationship: ReadonlyMap<string | undefined, string>,
): Pick<DeckData, 'show' | 'customShows'> {
  const nodes = children(child(presentation.root, 'custShowLst'), 'custShow')
  const customShows = nodes.map(node => ({
    id: newId(),
    name: attr(node, 'name') ?? '',
    slides: children(child(node, 'sldLst')).flatMap(
      slide => idByRelationship.get(prefixed(slide, 'id')) ?? [],
    ),
  }))

  const settings = child(source.part(relatedPart(presentation, 'presProps')).root, 'showPr')
  const [kiosk, browse, range, chosen, pen] = ['kiosk', 'browse', 'sldRg', 'custShow', 'penClr'].map(name =>
    child(settings, name),
  )
  const isOff = (name: string) => flag(settings, name) === false
  const isChosen = (_show: unknown, i: number) => (num(nodes[i], 'id') ?? 0) === (num(chosen, 'id') ?? 0)
  const show: ShowSettings = {
    type: kiosk ? 'kiosk' : browse && 'window',
    loop: (flag(settings, 'loop') && !kiosk) || undefined,
    noNarration: isOff('showNarration') || undefined,
    noAnimation: isOff('showAnimation') || undefined,
    useTimings: isOff('useTimings') ? false : undefined,
    range: range && { from: num(range, 'st') ?? 1, to: num(range, 'end') ?? idByRelationship.size },
    custom: chosen && customShows.find(isChosen)?.id,
    penColor: child(pen, 'srgbClr') && colorIn(pen),
  }
  return {
    show: Object.values(show).some(value => value !== undefined) ? show : undefined,
    customShows: customShows.length ? customShows : undefined,
  }
}
