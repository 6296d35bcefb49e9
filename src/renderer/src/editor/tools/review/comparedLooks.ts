// The letters of a translation that is compared with its original, or of a text in two scripts. A document's text has the
// font and size of its design, which are those of the script that most of it is in; the comparison has the original's design.
import { type Design, designOf } from '../../design'
import type { DocLayout } from '../../pageLayout'
import { hasMark } from '../../review/compare/inline'
import type { DocumentJson, MarkJson, NodeJson } from '../../schema'
import { hasLetters } from '../../schema/inlineFormat'
import { contentsSide, isParagraph, ownSide } from '../../schema/sides'
import { type NamedStyle, userStyles } from '../../styles/model'

interface Side {
  content: DocumentJson
  layout: Partial<DocLayout>
}

interface Letters {
  fontFamily: string
  fontSize: string
}

export const wordsOf = ({ text = '', content = [] }: NodeJson): string => text + content.map(wordsOf).join('')

const mostlySide = ({ content }: DocumentJson) =>
  contentsSide(content.map(node => ({ text: wordsOf(node) })).filter(({ text }) => ownSide(null, text)))

/** Whose letters its design is for. A file may tell it (`fileLooks`); in others it is that of most text. */
function designSide({ content, layout }: Side) {
  const others = layout.fileLooks?.find(({ kind }) => kind === 'text')?.others
  if (others) return others.side === 'rtl' ? 'ltr' : 'rtl'
  return mostlySide(content)
}

interface Looks {
  design: Design
  styles: readonly NamedStyle[]
}

const looksOf = ({ layout }: Side): Looks => ({
  design: designOf(layout),
  styles: userStyles(layout.namedStyles ?? []),
})

/** Those of a line whose text says nothing else. */
function lettersOf({ design, styles }: Looks, { type, attrs }: NodeJson): Letters {
  const { fonts, set, bodySize } = design
  if (type === 'heading') {
    const { font = fonts.heading, size } = set.headings[attrs?.level - 1] ?? set.headings[0]
    return { fontFamily: font, fontSize: `${size}pt` }
  }
  const { font = fonts.body, size = bodySize } = styles.find(({ id }) => id === attrs?.namedStyle) ?? {}
  return { fontFamily: font, fontSize: `${size}pt` }
}

function dressed(marks: readonly MarkJson[], was: Letters, now: Letters): MarkJson[] {
  const style: Record<string, unknown> = { ...marks.find(({ type }) => type === 'textStyle')?.attrs }
  for (const name of ['fontFamily', 'fontSize'] as const) {
    const shown = style[name] ?? was[name]
    style[name] = shown === now[name] ? null : shown
  }
  const others = marks.filter(({ type }) => type !== 'textStyle')
  return Object.values(style).some(Boolean) ? [...others, { type: 'textStyle', attrs: style }] : others
}

/** The text of `other` as it looks in its own document, under the design of `original`. */
export function inOwnLetters(other: Side, original: Side): DocumentJson {
  if (designSide(other) === designSide(original)) return other.content
  const looks = [other, original].map(looksOf)
  const visit = <T extends NodeJson>(node: T, isNote: boolean): T => {
    const { type, attrs, content } = node
    if (type === 'noteRef') return { ...node, attrs: { ...attrs, content: noteWith(attrs?.content) } }
    if (!content) return node
    if (!isParagraph(type)) return { ...node, content: content.map(child => visit(child, isNote)) }
    const [was, now] = looks.map(own => lettersOf(own, node))
    // Notes have a size of their own.
    if (isNote) was.fontSize = now.fontSize = ''
    const lettered = (child: NodeJson): NodeJson =>
      !hasLetters({ type: { name: child.type } }) || hasMark(child, 'code')
        ? visit(child, isNote)
        : { ...child, marks: dressed(child.marks ?? [], was, now) }
    return { ...node, content: content.map(lettered) }
  }
  const noteWith = (stored: unknown): unknown => {
    try {
      return JSON.stringify(visit(JSON.parse(String(stored)), true))
    } catch {
      return stored // an empty note holds no JSON
    }
  }
  return visit(other.content, false)
}
