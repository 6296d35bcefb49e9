// Bullets and numbers look like the words that they stand before, as in other programs.

import { bulletOf, type ParagraphRoom, type RichText, roomOf } from '../model'

/** Of the size of its box or level, whatever its letters were given. */
const ems = (hundredths: number) => `calc(${hundredths / 100} * var(--em, 1em))`

function roomRules({ before, after, start, hang = 0 }: ParagraphRoom): (string | 0 | false | undefined)[] {
  return [
    `--before: ${ems(before)}`,
    `--after: ${ems(after)}`,
    start !== undefined && `margin-inline-start: calc(${ems(start)} - var(--nested, 0em))`,
    // Where the bullet of an item would stand, a line without one begins.
    start !== undefined && hang > 0 && `text-indent: calc(${ems(-hang)} * var(--unlisted, 1))`,
    hang > 0 &&
      `--hang: ${ems(hang)}; --mark-room: var(--hang); --mark-start: calc(-1 * var(--hang)); --mark-gap: 0; --mark-side: start`,
    start !== undefined && !hang && '--mark-room: auto; --mark-start: 0; --mark-gap: 0.2em',
  ]
}

/** Of a paragraph with a bullet or with room of its own: the same. */
export function ownMarkStyle({ attrs }: RichText): string | undefined {
  const { sign, color, percent } = bulletOf(attrs?.bullet) ?? {}
  const room = roomOf(attrs?.room)
  const rules = [
    sign && `--bullet: ${JSON.stringify(sign)}`,
    color && `--mark-color: ${color}`,
    percent && `--mark-scale: ${percent / 100}`,
    percent && !sign && `--number-scale: ${percent / 100}`,
    ...(room ? roomRules(room) : []),
  ]
  return rules.filter(Boolean).join('; ') || undefined
}

/** An item without words has no mark before an audience, and no number of its own. */
export const isBlankItem = ({ type, content }: RichText): boolean =>
  type === 'listItem' && !content?.[0]?.content?.length

const firstRun = ({ type, content = [] }: RichText): RichText | undefined =>
  type === 'paragraph' ? content.find(({ type }) => type === 'text') : content[0] && firstRun(content[0])

/** Of a list's item: what the style sheet draws its mark with. */
export function listMarkStyle(item: RichText): string | undefined {
  const { fontSize, color } = firstRun(item)?.marks?.find(({ type }) => type === 'textStyle')?.attrs ?? {}
  const rules = [
    fontSize && `--mark-size: ${fontSize}`,
    color && `--mark-color: ${color}`,
    item.content?.[0]?.attrs?.room && '--item-gap: 0em',
  ]
  return rules.filter(Boolean).join('; ') || undefined
}
