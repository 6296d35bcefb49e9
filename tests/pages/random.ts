// Random documents and random changes to them: the same seed gives the same ones.
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { note, paragraph, text } from '../../src/renderer/src/editor/testing/pages/samples'

export const KINDS = ['pictures', 'lists', 'tables', 'notes', 'breaks', 'columns', 'boxes'] as const
export type Kind = (typeof KINDS)[number]

const WRAPS = ['square', 'tight', 'topBottom', 'front', 'behind']
const SPOTS = ['top', 'middle', 'bottom'].flatMap(row =>
  ['left', 'center', 'right'].map(side => `${row}-${side}`),
)

export type Step =
  | { do: 'move'; picture: number; posX: number; posY: number }
  | { do: 'wrap'; picture: number; wrap: string }
  | { do: 'position'; picture: number; spot: string }
  | { do: 'write' | 'add'; at: number; words: string }
  | { do: 'remove'; at: number }
  | { do: 'undo' }

/** Short, so that none is cut in two in a narrow cell. */
export const WORDS = /w[0-9a-f]+x/g

/** A number from 0 to 1 at each call. */
function numbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export interface RandomDocument {
  content: NodeJson[]
  layout: object
  steps: Step[]
}

export function randomDocument(seed: number, kinds: readonly Kind[] = KINDS): RandomDocument {
  const random = numbers(seed)
  const below = (most: number) => Math.floor(random() * most)
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)]
  const has = (kind: Kind, share: number) => kinds.includes(kind) && random() < share
  let count = 0
  // Every word comes once, so that a printed one can be told from a lost one.
  const isArabic = random() < 0.5
  const word = () => `w${(count++).toString(16)}x${isArabic && count % 3 ? ' كلمة' : ''}`
  const words = (most: number) => Array.from({ length: 1 + below(most) }, word).join(' ')
  const attrs = isArabic ? { dir: 'rtl' } : undefined

  const spot = () => ({ posX: 60 + below(500), posY: 60 + below(900) })
  const picture = (): NodeJson => {
    const [width, height] = [60 + below(340), 50 + below(280)]
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"></svg>`
    const placed = random() < 0.6 ? { ...spot(), wrapType: oneOf(WRAPS), z: 1 } : {}
    return {
      type: 'image',
      attrs: { src: `data:image/svg+xml,${encodeURIComponent(svg)}`, width, height, ...placed },
    }
  }
  const block = (i: number): NodeJson => {
    if (has('tables', 0.07))
      return {
        type: 'table',
        content: Array.from({ length: 2 + below(12) }, () => ({
          type: 'tableRow',
          content: Array.from({ length: 3 }, () => ({
            type: 'tableCell',
            content: [paragraph(words(12), attrs)],
          })),
        })),
      }
    if (has('lists', 0.08))
      return {
        type: random() < 0.5 ? 'bulletList' : 'orderedList',
        content: Array.from({ length: 2 + below(10) }, () => ({
          type: 'listItem',
          content: [paragraph(words(30), attrs)],
        })),
      }
    if (has('breaks', 0.03)) return { type: 'pageBreak' }
    if (random() < 0.1)
      return { type: 'heading', attrs: { level: 1 + below(3), ...attrs }, content: text(words(6)) }
    const content = text(words(random() < 0.1 ? 300 : 110))
    if (has('notes', 0.1)) content.push(note(`n${i}`, words(25)))
    return { type: 'paragraph', attrs, content }
  }

  const content = Array.from({ length: 35 + below(20) }, (_, i) => block(i))
  if (kinds.includes('pictures')) {
    const holders = content.filter(({ type }) => type === 'paragraph')
    for (let i = 1 + below(4); i > 0; i--) oneOf(holders).content!.splice(below(2), 0, picture())
  }
  const many = 2 + below(2)
  // In some documents each column has a width of its own.
  const unequal = seed % 7 === 1 && { equal: false, widths: [180, 300, 150].slice(0, many) }
  const columns = { count: many, equal: true, spacing: 40, line: false, ...unequal }
  const layout = has('columns', 0.5) ? { columns } : {}

  const step = (): Step => {
    const picture = below(100)
    const kind = kinds.includes('pictures') ? random() : 0.6 + random() * 0.4
    if (kind < 0.25) return { do: 'move', picture, ...spot() }
    if (kind < 0.4) return { do: 'wrap', picture, wrap: oneOf([...WRAPS, 'inline']) }
    if (kind < 0.6) return { do: 'position', picture, spot: oneOf(SPOTS) }
    if (kind < 0.75) return { do: 'write', at: below(1000), words: `${words(40)} ` }
    if (kind < 0.85) return { do: 'add', at: below(1000), words: words(80) }
    if (kind < 0.95) return { do: 'remove', at: below(1000) }
    return { do: 'undo' }
  }
  const steps = Array.from({ length: 6 }, step)
  if (kinds.includes('boxes')) addBoxes(content, numbers(~seed), () => paragraph(words(12), attrs))
  return { content, layout, steps }
}

/** In every third document text boxes stand beside the text. */
function addBoxes(content: NodeJson[], random: () => number, line: () => NodeJson): void {
  if (random() > 0.33) return
  for (let i = 0; i < 3; i++) {
    const [float, width] = [random() < 0.5 ? 'left' : 'right', 120 + Math.floor(random() * 200)]
    const box = { type: 'textBox', attrs: { float, width }, content: [line(), line()] }
    content.splice(Math.floor(random() * content.length), 0, box)
  }
}
