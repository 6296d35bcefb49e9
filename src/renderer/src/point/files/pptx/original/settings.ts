// What was set for the presentation as a whole, in the parts that say it: its shows, and how it is shown.
import { elementsIn, parseXml, type Relationship } from '../../../../office'
import type { DeckData } from '../../../model'
import { child, children, prefixed } from '../read/nodes'
import { customShowsXml, showXml } from '../write/presentation'
import { withLook } from './changedLooks'

const PROPERTIES = ['htmlPubPr', 'webPr', 'prnPr', 'showPr', 'clrMru', 'extLst']
const BEFORE_SHOWS = [
  ...['sldMasterIdLst', 'notesMasterIdLst', 'handoutMasterIdLst', 'sldIdLst', 'sldSz', 'notesSz'],
  ...['smartTags', 'embeddedFontLst'],
]

/** The part of the presentation's properties. */
export const withShowSettings = (part: string, deck: DeckData): string =>
  withRoot(part, root => withLook(root, { children: { showPr: showXml(deck) } }, PROPERTIES))

/** `slides` are their parts, in order. */
export function withCustomShows(
  main: string,
  deck: DeckData,
  slides: readonly string[],
  related: ReadonlyMap<string, Pick<Relationship, 'target'>>,
): string {
  const root = parseXml(main)
  const ids = new Map(
    children(child(root, 'sldIdLst'), 'sldId').map(entry => {
      const id = prefixed(entry, 'id') ?? ''
      return [related.get(id)?.target, id]
    }),
  )
  const xml = customShowsXml(
    deck,
    slides.map(part => ids.get(part) ?? ''),
  )
  const rest = elementsIn(root).map(({ local }) => local)
  const after = rest.filter(local => !BEFORE_SHOWS.includes(local) && local !== 'custShowLst')
  const order = [...BEFORE_SHOWS, 'custShowLst', ...after]
  return withRoot(main, text => withLook(text, { children: { custShowLst: xml } }, order))
}

/** The declaration before it stays. */
function withRoot(part: string, change: (root: string) => string): string {
  const at = part.search(/<(?![?!])/)
  return part.slice(0, at) + change(part.slice(at))
}
