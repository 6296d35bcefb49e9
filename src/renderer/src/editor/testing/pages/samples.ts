// Long documents in both scripts for trying out pages.
import type { DocumentJson, NodeJson } from '../../schema'

const ARABIC =
  'تعد الكتابة بالعربية على الحاسوب رحلة طويلة بدأت بالحروف المنفصلة وانتهت بخطوط جميلة تصل الحروف بعضها ببعض وتضع علامات التشكيل في مواضعها فوق السطر وتحته دون أن يختل ارتفاعه أو تتداخل كلماته مع ما يليه من الأسطر في الصفحة نفسها'.split(
    ' ',
  )
const ENGLISH =
  'Typesetting a document means deciding where each line ends and where every page begins so that readers never notice the machinery behind their book and can follow an argument across hundreds of carefully measured pages'.split(
    ' ',
  )

/** Numbers from 0 to 1 that come again with the same seed. */
function numbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1103515245 + 12345) & 0x7fffffff
    return state / 0x7fffffff
  }
}

export interface SampleOptions {
  blocks: number
  /** Every so many blocks; 0 for none. */
  tables?: number
  notes?: number
  pictures?: number
  english?: boolean
  /** Words in each paragraph; without it they differ. */
  words?: number
}

export const DOT =
  'data:image/svg+xml;charset=utf-8,' +
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="160"><rect width="300" height="160" fill="#9cc"/></svg>',
  )

export const text = (words: string): NodeJson[] => (words ? [{ type: 'text', text: words }] : [])
export const paragraph = (words: string, attrs?: Record<string, unknown>): NodeJson => ({
  type: 'paragraph',
  ...(attrs && { attrs }),
  content: text(words),
})

export function sampleWords(count: number, random: () => number, isEnglish = false): string {
  const words = isEnglish ? ENGLISH : ARABIC
  return Array.from({ length: count }, () => words[Math.floor(random() * words.length)]).join(' ')
}

export function note(id: string, words: string, kind = 'footnote'): NodeJson {
  return {
    type: 'noteRef',
    attrs: { id, kind, content: JSON.stringify({ type: 'doc', content: [paragraph(words)] }) },
  }
}

export function table(rows: number, columns: number, cell: (r: number, c: number) => string): NodeJson {
  return {
    type: 'table',
    content: Array.from({ length: rows }, (_, r) => ({
      type: 'tableRow',
      attrs: { repeatHeader: r === 0 },
      content: Array.from({ length: columns }, (_, c) => ({
        type: r ? 'tableCell' : 'tableHeader',
        content: [paragraph(cell(r, c))],
      })),
    })),
  }
}

export function sampleDocument(options: SampleOptions): DocumentJson {
  const { blocks, tables = 0, notes = 0, pictures = 0, english, words } = options
  const random = numbers(7)
  const content: NodeJson[] = []
  for (let i = 0; i < blocks; i++) {
    const isEnglish = english ?? i % 5 === 3
    if (i % 25 === 0)
      content.push({
        type: 'heading',
        attrs: { level: 1 + ((i / 25) % 2) },
        content: text(`${isEnglish ? 'Chapter' : 'الفصل'} ${i / 25 + 1}`),
      })
    else if (tables && i % tables === tables - 1)
      content.push(table(6, 4, () => sampleWords(3, random, isEnglish)))
    else {
      const block = paragraph(sampleWords(words ?? 20 + Math.floor(random() * 70), random, isEnglish))
      if (notes && i % notes === notes - 1)
        block.content!.push(note(`n${i}`, sampleWords(14, random, isEnglish)))
      if (pictures && i % pictures === pictures - 1)
        block.content!.push({ type: 'image', attrs: { src: DOT, width: 300, height: 160 } })
      content.push(block)
    }
  }
  return { type: 'doc', content }
}
