// The notes of a slide with what was changed in them.
import { edited, parseXml, spansOf } from '../../../../office'
import { type SlideData, textOf } from '../../../model'
import { all, child } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { phOf } from '../read/template'
import type { SlideContext } from '../write/context'
import { paragraphsXml } from '../write/text'
import { Unpatchable } from './unpatchable'
import { wordsEdits } from './words'

const BOX = { id: '', kind: 'text', x: 0, y: 0, w: 0, h: 0, size: 12 } as const

export function notesWith(context: SlideContext, source: string, { notes = '' }: SlideData): string {
  const root = parseXml(source)
  const holder = all(root, 'sp').findLast(one => phOf(one)?.type === 'body')
  const body = child(holder, 'txBody')
  if (!body) throw new Unpatchable('notes without a body')
  const lines = (text: string) => textOf(text.split('\n'))
  const edits = wordsEdits(
    body,
    { text: lines(plainTextOf(body)) },
    { text: lines(notes) },
    {
      ...{ source, spans: spansOf(source, root) },
      write: one => paragraphsXml(context, BOX, { type: 'doc', content: [one] }),
    },
  )
  return edited(source, edits)
}
