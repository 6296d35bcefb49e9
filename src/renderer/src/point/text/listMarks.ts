// Bullets and numbers look like the words that they stand before, as in other programs.

import { bulletOf, type RichText } from '../model'

/** Of a paragraph with a bullet of its own: the same. */
export function ownMarkStyle({ attrs }: RichText): string | undefined {
  const { sign, color, percent } = bulletOf(attrs?.bullet) ?? {}
  const rules = [
    sign && `--bullet: ${JSON.stringify(sign)}`,
    color && `--mark-color: ${color}`,
    percent && `--mark-scale: ${percent / 100}`,
  ]
  return rules.filter(Boolean).join('; ') || undefined
}

const firstRun = ({ type, content = [] }: RichText): RichText | undefined =>
  type === 'paragraph' ? content.find(({ type }) => type === 'text') : content[0] && firstRun(content[0])

/** Of a list's item: what the style sheet draws its mark with. */
export function listMarkStyle(item: RichText): string | undefined {
  const { fontSize, color } = firstRun(item)?.marks?.find(({ type }) => type === 'textStyle')?.attrs ?? {}
  const rules = [fontSize && `--mark-size: ${fontSize}`, color && `--mark-color: ${color}`]
  return rules.filter(Boolean).join('; ') || undefined
}
