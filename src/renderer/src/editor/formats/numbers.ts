// The numbers of lists: their forms by Word's names, and what each shows.
import type { NodeJson } from '../schema/json'
import { BY_DEPTH, formOfLevel, levelApart, NUMBERS, shownStyle, styleParts } from '../schema/numberForm'
import { BULLETS } from './docx/names'

export {
  formOfLevel,
  fullStyle,
  LAST_BARE,
  LIST_STEP,
  levelApart,
  NUMBERS,
  numberForm,
  shownStyle,
  styleParts,
} from '../schema/numberForm'

/** px: what a file keeps of a level's room for the mark. */
export const MARK_ROOM = 24

/** Numbers that repeat those above find no room before the text, which then follows after a space. */
export const isWide = (style: unknown, level: number): boolean =>
  level > 0 && styleParts(style).name === 'multilevel'

/** Files count all lists around one, for which its level may have another mark than on the page. */
function hasOtherMark(type: string, shown: string, around: readonly NodeJson[]): boolean {
  if (shown === 'multilevel') return false
  const giver = around.findLastIndex(({ attrs }) => attrs?.listStyle)
  const style = String(around[giver]?.attrs?.listStyle)
  const depth = around.length + levelApart(around[0])
  return [depth, around.length - Math.max(0, giver)].some(level => {
    if (type === 'orderedList') return formOfLevel(style, level).format !== NUMBERS[shown][0]
    const marks = BULLETS[Object.hasOwn(BULLETS, style) ? style : 'disc']
    return marks[level % 3] !== BULLETS.disc[BY_DEPTH.bullets.indexOf(shown)]
  })
}

/** A copy whose lists in lists have a style where a file would give them other marks than the page. */
export function withShownMarks<Node extends NodeJson>(node: Node, around: readonly NodeJson[] = []): Node {
  if (!node.content) return node
  let list: NodeJson = node
  const isMarked = node.type === 'bulletList' || node.type === 'orderedList'
  if (isMarked && around.length && !node.attrs?.listStyle) {
    const listStyle = shownStyle(node.type, around)
    if (hasOtherMark(node.type, listStyle, around)) list = { ...node, attrs: { ...node.attrs, listStyle } }
  }
  const inside = isMarked || node.type === 'taskList' ? [...around, list] : around
  return { ...(list as Node), content: node.content.map(child => withShownMarks(child, inside)) }
}
