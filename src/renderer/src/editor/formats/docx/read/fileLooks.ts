// How the styles of a Word file set its text, headings and captions, also where it has none of them yet.
import { withoutGaps } from '../../../../../../common/cleaning'
import { elementsIn, textIn, type XmlElement } from '../../../../office'
import type { MarkJson } from '../../../schema/json'
import { cleanLetterLook, cleanLineLook, type FileLook, type LineKind } from '../../../styles/model/fileLooks'
import { hasRtlLetters } from '../../cssTerms'
import { PARAGRAPH_STYLES } from '../names'
import { allNamed, child, isOn, valueIn } from './elements'
import { sampleOf } from './headingNumbers'
import type { Reading } from './reading'

export function fileLooks(body: XmlElement, reading: Reading): FileLook[] {
  const { headings, styles, dialect, mostlyRtl } = reading
  if (dialect.stylesNameBlocks) return []
  const hasOwnLooks = mostlyRtl || !leavesArabicUnmarked(body)
  const kinds: [LineKind, string][] = [
    ['text', usedStyles(body, reading)[0] ?? ''],
    ['caption', styles.findByName(PARAGRAPH_STYLES.caption.name)],
    ...headings.styleIds.map((id, i): [LineKind, string] => [`h${i + 1}` as LineKind, id]),
  ]
  const looks = kinds.flatMap(([kind, id]) => {
    const [own, other] = [mostlyRtl, !mostlyRtl].map(rtl => (id ? sampleOf(id, reading, rtl) : undefined))
    const { attrs = {} } = (!own?.isItem && own?.line) || {}
    const { indent, textIndent, ...rest } = attrs
    const line = cleanLineLook({
      ...rest,
      ...(!attrs.numbered && { indent, textIndent }), // which goes with the number
    })
    const marks = own?.line?.content?.[0].marks ?? []
    const has = (name: string) => marks.some(({ type }) => type === name) || undefined
    const { color, ...font } = styleIn(marks)
    const letters = cleanLetterLook({
      ...font,
      ...(kind === 'caption' && { color, bold: has('bold'), italic: has('italic') }),
    })
    // Numbered clauses may be most of a text: their letters are those of all of it.
    const { fontFamily, fontSize } = styleIn(other?.line?.content?.[0].marks ?? [])
    const others = withoutGaps({ side: mostlyRtl ? 'ltr' : 'rtl', fontFamily, fontSize } as const)
    const look = {
      kind,
      ...(line && Object.keys(line).length && { line }),
      ...(letters && Object.keys(letters).length && { letters }),
      ...(hasOwnLooks && (fontFamily || fontSize) && { others }),
    }
    return Object.keys(look).length > 1 ? [look] : []
  })
  const known = kinds.flatMap(([kind, id]) => (kind === 'caption' ? [] : id))
  const used = usedStyles(body, reading)
  const others = hasOwnLooks ? styleLooks(used, known, reading) : []
  for (const id of used.slice(1).filter(id => isBeforeText(id, used[0], reading))) {
    const look = others.find(other => other.id === id)
    if (look) look.isBeforeText = true
    else others.push({ kind: 'style', id, isBeforeText: true })
  }
  return [...looks, ...others]
}

/** Whether the file's text follows a line of this style, as it does under a title. */
function isBeforeText(id: string, text: string, { styles }: Reading): boolean {
  const next = styles.styles.get(id)?.next
  return !!next && next !== id && [text, styles.defaultPara].includes(next)
}

/** Those whose letters are not those of most text in both scripts. */
function styleLooks([text, ...others]: readonly string[], known: readonly string[], reading: Reading) {
  const { mostlyRtl } = reading
  const side = mostlyRtl ? 'ltr' : 'rtl'
  const lettersOf = (id: string) =>
    [mostlyRtl, !mostlyRtl].map(rtl => {
      const { fontFamily, fontSize } = styleIn(sampleOf(id, reading, rtl).line?.content?.[0].marks ?? [])
      return withoutGaps({ fontFamily, fontSize })
    })
  const usual = text === undefined ? '' : JSON.stringify(lettersOf(text))
  return others.flatMap((id): FileLook[] => {
    const [letters, other] = known.includes(id) ? [] : lettersOf(id)
    if (!letters || JSON.stringify([letters, other]) === usual) return []
    const look = Object.keys(letters).length ? { letters } : {}
    return [{ kind: 'style', id, ...look, others: { side, ...other } }]
  })
}

/** Many programs write Arabic text as if it were Latin: then it has the fonts and sizes of that. */
function leavesArabicUnmarked(body: XmlElement): boolean {
  let unmarked = 0
  for (const paragraph of allNamed(body, 'p')) {
    const isRtl = isOn(child(child(paragraph, 'pPr'), 'bidi'))
    for (const run of allNamed(paragraph, 'r')) {
      const text = elementsIn(run)
        .map(one => (one.local === 't' ? textIn(one) : ''))
        .join('')
      if (hasRtlLetters(text)) unmarked += isRtl || isOn(child(child(run, 'rPr'), 'rtl')) ? -1 : 1
    }
  }
  return unmarked > 0
}

const styleIn = (marks: readonly MarkJson[]): Record<string, any> =>
  marks.find(({ type }) => type === 'textStyle')?.attrs ?? {}

/** Of the text that stands under no heading's style, that of most words first. */
function usedStyles(body: XmlElement, { headings, styles }: Reading): string[] {
  const letters = new Map<string, number>()
  for (const paragraph of allNamed(body, 'p')) {
    const id = valueIn(child(paragraph, 'pPr'), 'pStyle') || styles.defaultPara
    if (headings.levelOf(id, styles.resolve(id).para)) continue
    const length = allNamed(paragraph, 't').reduce((sum, one) => sum + textIn(one).length, 0)
    letters.set(id, (letters.get(id) ?? 0) + length)
  }
  return [...letters].sort(([, a], [, b]) => b - a).map(([id]) => id)
}
