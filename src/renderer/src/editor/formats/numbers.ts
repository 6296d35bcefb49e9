// The numbers of lists: their forms by Word's names, and what each shows.
import type { NodeJson } from '../schema/json'
import {
  BY_DEPTH,
  LIST_STEP,
  levelApart,
  type NumberForm,
  numberForm,
  shownStyle,
} from '../schema/numberForm'
import { BULLETS } from './docx/names'

export { LIST_STEP, levelApart, numberForm, shownStyle }

/** Number formats of the levels in turn; "multilevel" also repeats the numbers of the levels above. */
export const NUMBERS: Record<string, readonly string[]> = {
  decimal: ['decimal', 'lowerLetter', 'lowerRoman'],
  alpha: ['lowerLetter', 'lowerRoman', 'lowerRoman'],
  roman: ['lowerRoman', 'lowerLetter'],
  arabic: ['hindiNumbers'],
  multilevel: ['decimal'],
}

/** px: what a file keeps of a level's room for the mark. */
export const MARK_ROOM = 24

/** The deepest level that lists here may have their first number without a stop on. */
export const LAST_BARE = 2

/**
 * The style of a list together with the level, counted from the list at `depth`, from which on its numbers have no stop:
 * "multilevel/1" is 1. and 1.1, "decimal/0" is 1 2 3.
 */
export function fullStyle({ attrs = {} }: NodeJson, depth = 0): string | null {
  const { listStyle, bareFrom } = attrs
  const isBare = (listStyle === 'multilevel' || listStyle === 'decimal') && bareFrom <= LAST_BARE
  return isBare && typeof bareFrom === 'number' ? `${listStyle}/${depth + bareFrom}` : (listStyle ?? null)
}

/** Its name as in `NUMBERS`, and what stands behind the numbers of a level. */
export function styleParts(style: unknown): { name: string; stopAt: (level: number) => string } {
  const [, name = String(style ?? ''), from] = /^(multilevel|decimal)\/(\d)$/.exec(String(style)) ?? []
  const isBare = (level: number) =>
    from !== undefined && (name === 'multilevel' ? level >= Number(from) : level === Number(from))
  return { name, stopAt: level => (isBare(level) ? '' : '.') }
}

/** Numbers that repeat those above find no room before the text, which then follows after a space. */
export const isWide = (style: unknown, level: number): boolean =>
  level > 0 && styleParts(style).name === 'multilevel'

/** What a list's level shows around its number: of a list in a list with that style, counted from 0. */
export function formOfLevel(style: unknown, level: number): NumberForm {
  const form = numberForm(style)
  if (form && !level) return form
  const { name, stopAt } = styleParts(style)
  const formats = !form && Object.hasOwn(NUMBERS, name) ? NUMBERS[name] : NUMBERS.decimal
  return { format: formats[level % formats.length], before: '', after: stopAt(level) }
}

/** Files count all lists around one, for which its level may have another mark than on the page. */
function hasOtherMark(type: string, shown: string, around: readonly NodeJson[]): boolean {
  if (shown === 'multilevel') return false
  const giver = around.findLastIndex(({ attrs }) => attrs?.listStyle)
  const style = String(around[giver]?.attrs?.listStyle)
  return [around.length, around.length - Math.max(0, giver)].some(level => {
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
