// How the styles of a Word file set its text, headings and captions, also where it has none of them yet.
import { textIn, type XmlElement } from '../../../../office'
import { cleanLetterLook, cleanLineLook, type FileLook, type LineKind } from '../../../styles/model/fileLooks'
import { PARAGRAPH_STYLES } from '../names'
import { allNamed, child, valueIn } from './elements'
import { sampleOf } from './headingNumbers'
import type { Reading } from './reading'

export function fileLooks(body: XmlElement, reading: Reading): FileLook[] {
  const { headings, styles, dialect } = reading
  if (dialect.stylesNameBlocks) return []
  const kinds: [LineKind, string][] = [
    ['text', textStyle(body, reading)],
    ['caption', styles.findByName(PARAGRAPH_STYLES.caption.name)],
    ...headings.styleIds.map((id, i): [LineKind, string] => [`h${i + 1}` as LineKind, id]),
  ]
  return kinds.flatMap(([kind, id]) => {
    const { attrs = {}, content } = (id && sampleOf(id, reading)) || {}
    const { indent, textIndent, textAlign, ...others } = attrs
    const isStart = textAlign === (attrs.dir === 'rtl' ? 'right' : 'left')
    const line = cleanLineLook({
      ...others,
      ...(!isStart && { textAlign }),
      ...(!attrs.numbered && { indent, textIndent }), // which goes with the number
    })
    const marks = (kind === 'caption' && content?.[0].marks) || []
    const style = marks.find(({ type }) => type === 'textStyle')?.attrs
    const has = (name: string) => marks.some(({ type }) => type === name) || undefined
    const letters = cleanLetterLook({ ...style, bold: has('bold'), italic: has('italic') })
    const look = {
      kind,
      ...(line && Object.keys(line).length && { line }),
      ...(letters && Object.keys(letters).length && { letters }),
    }
    return look.line || look.letters ? [look] : []
  })
}

/** That of most words which stand under no heading's style. */
function textStyle(body: XmlElement, { headings, styles }: Reading): string {
  const letters = new Map<string, number>()
  for (const paragraph of allNamed(body, 'p')) {
    const id = valueIn(child(paragraph, 'pPr'), 'pStyle') || styles.defaultPara
    if (headings.levelOf(id, styles.resolve(id).para)) continue
    const length = allNamed(paragraph, 't').reduce((sum, one) => sum + textIn(one).length, 0)
    letters.set(id, (letters.get(id) ?? 0) + length)
  }
  const [most = ['']] = [...letters].sort(([, a], [, b]) => b - a)
  return most[0]
}
