// Marks that stand in a text without being part of it: where the text goes on in another column, or in other margins,
// they go along. Looks of the text itself do not reach them.
import type { PageContributor, Pass } from '../contributor'
import { leaningParts } from '../draw/looks'
import { COLUMN_TURN, TURN } from '../measure/elements'
import { type Lean, ofKind } from '../model/pageFlow'

const TURNS = `.${TURN}, .${COLUMN_TURN}`
/** Not what the pages themselves put between the lines. */
const MARKS = '.ProseMirror-widget:not(.pw-floats, .pw-narrowing, .pw-joint:not(.pw-hyphen))'
const LEANING = 'leaning'

function lean(mark: HTMLElement, { left, top = 0 }: Pick<Lean, 'left' | 'top'>): void {
  const look = `${left},${top}`
  if (mark.dataset[LEANING] === look) return
  mark.dataset[LEANING] = look
  Object.assign(mark.style, { position: 'relative', left: `${left}px`, top: `${top}px` })
}

function standUp(mark: HTMLElement): void {
  delete mark.dataset[LEANING]
  Object.assign(mark.style, { position: '', left: '', top: '' })
}

function leanMarks({ view, flow }: Pass): void {
  const { doc } = view.state
  const { texts } = leaningParts(doc, ofKind(flow, 'lean'))
  const moved = new Set<Element>()
  const blocks = new Set(texts.map(({ from }) => doc.resolve(from).before()))
  for (const pos of blocks) {
    const block = view.nodeDOM(pos)
    if (!(block instanceof HTMLElement)) continue
    let now: Lean | undefined
    for (const part of block.querySelectorAll<HTMLElement>(`${TURNS}, ${MARKS}`)) {
      if (part.matches(TURNS)) {
        const at = view.posAtDOM(part, 0)
        now = texts.find(({ from }) => from === at)
      } else if (now && !part.closest(TURNS)) {
        lean(part, now)
        moved.add(part)
      }
    }
  }
  for (const mark of view.dom.querySelectorAll<HTMLElement>(`[data-${LEANING}]`))
    if (!moved.has(mark)) standUp(mark)
}

export const leaningMarks: PageContributor = { name: 'leaningMarks', afterwards: leanMarks }
