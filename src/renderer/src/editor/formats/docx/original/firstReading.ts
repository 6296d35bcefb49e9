// What the reader made of the file when it was opened, and the document of today in the terms of today's reader.
import { isSameRecord, openAsRead, withSigns } from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import { changedTexts, textsIn, withChangedWords } from '../../../pageLayout/model/bandWords'
import { bandsWhenOpened, cleanCarriedPages } from '../../../pageLayout/model/carried'
import { withComments } from '../../../schema/commented'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { withOpenHeadings } from '../../pageTops'
import { noteContent } from '../../pictures'
import type { CommentThread, SaveInput } from '../../records'
import { withResultFields } from '../../tableResults'
import type { FileWithSources } from '../read'
import { Comparison, haveSameKeys, type SignOf } from './compare'
import { ThreeWay } from './threeWay'

/** Kept in the document's `asRead`. */
export interface FirstReading {
  content: DocumentJson
  layout: Partial<DocLayout>
  comments: readonly CommentThread[]
  /** In which citations were written. */
  citationStyle?: DocLayout['citationStyle']
}

/** What the document holds by itself: the kept file is without it. */
const BESIDE: readonly (keyof DocLayout)[] = ['importedSources', 'citationStyle', 'sensitivity']

const ofFile = (layout: Partial<DocLayout>): Partial<DocLayout> =>
  Object.fromEntries(Object.entries(layout).filter(([name]) => !BESIDE.includes(name as keyof DocLayout)))

/** Undefined where none was kept, or it is damaged. */
export function openFirstReading(packed: Uint8Array | undefined): FirstReading | undefined {
  const { content, layout, comments } = (packed && (openAsRead(packed) as Partial<FirstReading>)) || {}
  return Array.isArray(content?.content) && layout && Array.isArray(comments) && !hasSignedWords(content)
    ? {
        content: withResultFields(content),
        layout: ofFile(layout),
        comments,
        citationStyle: layout.citationStyle,
      }
    : undefined
}

/** Readings were kept in which numbers of the text had given way to the signs of pictures with the same number. */
const hasSignedWords = ({ text, content = [] }: NodeJson): boolean =>
  (text !== undefined && /^#\d+-[\da-f]+$/.test(text)) || content.some(hasSignedWords)

/** `ids` are those that the comments of the file got when it was opened, in their order. */
export function todaysReading(
  { content, layout, comments }: FileWithSources,
  ids: readonly string[],
): FirstReading {
  const idOf = new Map(comments.map(({ id }, i) => [id, ids[i] ?? id]))
  const visit = <T extends NodeJson>(node: T): T => ({
    ...node,
    ...(node.attrs?.comments && { attrs: withComments(node.attrs, id => idOf.get(id)) }),
    ...(node.content && { content: node.content.map(visit) }),
    ...(node.marks && {
      marks: node.marks.map(mark =>
        mark.type === 'comment' ? { ...mark, attrs: { id: idOf.get(mark.attrs?.id) } } : mark,
      ),
    }),
  })
  return {
    content: withOpenHeadings(comments.length ? visit(content) : content, layout),
    layout: ofFile(layout),
    comments: comments.map(thread => ({ ...thread, id: idOf.get(thread.id)! })),
  }
}

export function isSameReading(one: FirstReading, other: FirstReading, signOf: SignOf): boolean {
  const comparison = new Comparison(new Map(), signOf)
  const [text, otherText] = [one, other].map(({ content }) => comparison.linesOf(content.content))
  const rest = ({ layout, comments }: FirstReading) => withSigns([layout, comments.map(written)])
  return haveSameKeys(text, otherText) && isSameRecord(rest(one), rest(other))
}

/** Comments without a date of their own get that of the reading. */
const written = ({ createdAt: _createdAt, replies, ...thread }: CommentThread) => ({
  ...thread,
  replies: replies.map(({ author, text }) => ({ author, text })),
})

/** The document as it would be, had today's reader opened its file. */
export function onReading(
  input: SaveInput,
  was: FirstReading,
  file: FirstReading,
  signOf: SignOf,
): SaveInput {
  const merge = new ThreeWay(new Comparison(new Map(), signOf))
  const content = merge.blocks([input.doc.content, was.content.content, file.content.content])
  const layouts = [input.layout, was.layout, file.layout].map(one => ({ ...DEFAULT_LAYOUT, ...one }))
  return {
    ...input,
    doc: { ...input.doc, content: [...content] },
    layout: withBands(merged(layouts[0], layouts[1], layouts[2]), layouts),
    comments: input.comments?.map(thread => {
      const [then, read] = [was, file].map(({ comments }) => comments.find(({ id }) => id === thread.id))
      const isOther = then && read && !isSameRecord(written(then), written(read))
      return isOther ? merged(thread, then, { ...read, createdAt: then.createdAt }) : thread
    }),
  }
}

/** Field by field: what the readers take for different things, and nobody changed, is as today's has it. */
function merged<T extends object>(now: T, was: T, file: T): T {
  const names = [...new Set([...Object.keys(was), ...Object.keys(file)])] as (keyof T)[]
  const read = names.filter(name => {
    const [is, then, there] = [now, was, file].map(one => withSigns(one[name] ?? null))
    return !isSameRecord(then, there) && isSameRecord(is, then)
  })
  return { ...now, ...Object.fromEntries(read.map(name => [name, file[name]])) }
}

const BANDS = [
  ['header', 'headerLeft', 'headerRight'],
  ['footer', 'footerLeft', 'footerRight'],
] as const

/**
 * The texts of a header or footer go together, since readers may tell their places otherwise: one that was written anew
 * stands alone, and one in which words were changed where the file has it.
 */
function withBands(layout: DocLayout, [now, was, file]: readonly DocLayout[]): DocLayout {
  const texts = BANDS.flatMap((names): [string, string][] => {
    if (names.every(name => now[name] === was[name])) return []
    const [before, after, there] = [was, now, file].map(layout => names.map(name => layout[name]))
    const reworded = isSameRecord(before, there) ? after : rewordedTexts(before, after, there)
    return names.map((name, i) => [name, reworded ? reworded[i] : now[name]])
  })
  return { ...layout, ...Object.fromEntries(texts) }
}

const sameWords = (...sides: (readonly string[])[]) => {
  const [one, other] = sides.map(texts => texts.join(' ').split(/\s+/).filter(Boolean).sort().join(' '))
  return one === other
}

/** `texts` are the same words as `was` in their places, and get what was written into that; null where it is another text. */
function rewordedTexts(
  was: readonly string[],
  now: readonly string[],
  texts: readonly string[],
): string[] | null {
  const lines = texts.map(text => text.split('\n'))
  const [before, after] = [was, now].map(([center, left, right]) => ({ center, left, right }))
  const changes = sameWords(was, texts) ? textsIn(lines.flat(), changedTexts(before, after)) : null
  const changed =
    changes &&
    withChangedWords(
      lines.flat().map(line => [line]),
      changes,
    ).flat()
  const reworded = changed && lines.map(own => changed.splice(0, own.length).join('\n'))
  return reworded && sameWords(now, reworded) ? reworded : null
}

/** Readers that kept no reading learned to read these one after another, or otherwise. */
const LEARNED =
  /^(\w+\.(borderLine|numberLook|bareFrom)|table\.(tableIndent|cellPad)|bulletList\.listStyle|(bullet|ordered)List\.dir|textStyle\.letterCase|contentControl\.language|tableCell\.colwidth|note\.\w+)$/

/** For a document without a first reading: what no part of it has as the file does was not read so at the time. */
export function withoutUnread(input: SaveInput, file: FirstReading): { input: SaveInput; was: FirstReading } {
  const [there, read] = [input.doc, file.content].map(content => {
    const values = new Map<string, string>() // names by what is said
    visitValues(content, (name, value) => LEARNED.test(name) && values.set(name + value, name))
    return values
  })
  const unread = new Set(read.values())
  for (const [value, name] of read) if (there.has(value)) unread.delete(name)
  // Tables are narrower by their indent.
  if (!unread.has('table.tableIndent')) unread.delete('tableCell.colwidth')
  const was = { ...file, layout: layoutWhenOpened(input, file.layout) }
  if (!unread.size) return { input, was: was.layout === file.layout ? file : was }
  return {
    input: { ...input, doc: without(input.doc, unread) },
    was: { ...was, content: without(file.content, unread) },
  }
}

function layoutWhenOpened({ carried }: SaveInput, file: Partial<DocLayout>): Partial<DocLayout> {
  const pages = cleanCarriedPages(carried)
  const [layout, today] = [pages && bandsWhenOpened(pages), {}].map(own => ({
    ...DEFAULT_LAYOUT,
    ...file,
    ...own,
  }))
  return isSameRecord(layout, today) ? file : layout
}

/** Attributes of nodes and marks by the names of both, and marks in notes. */
function visitValues(node: NodeJson, found: (name: string, value: string) => void, inNote = false): void {
  for (const { type, attrs } of [node, ...(node.marks ?? [])]) {
    for (const [name, value] of Object.entries(attrs ?? {}))
      if (value !== null && value !== undefined) found(`${type}.${name}`, JSON.stringify(value))
  }
  if (inNote) for (const { type } of node.marks ?? []) found(`note.${type}`, '')
  const note = node.type === 'noteRef' && noteContent(node.attrs?.content)
  if (note) visitValues(note, found, true)
  for (const child of node.content ?? []) visitValues(child, found, inNote)
}

function without<T extends NodeJson>(node: T, names: ReadonlySet<string>, inNote = false): T {
  const kept = <P extends { type: string; attrs?: Record<string, any> }>(part: P): P => {
    const own = Object.entries(part.attrs ?? {}).filter(([name]) => !names.has(`${part.type}.${name}`))
    return part.attrs ? { ...part, attrs: Object.fromEntries(own) } : part
  }
  const { marks, content, ...rest }: NodeJson = kept(node)
  const note = node.type === 'noteRef' && noteContent(node.attrs?.content)
  if (note) rest.attrs!.content = JSON.stringify(without(note, names, true))
  const staying = marks?.filter(({ type }) => !inNote || !names.has(`note.${type}`)).map(kept)
  return {
    ...rest,
    ...(content && { content: content.map(child => without(child, names, inNote)) }),
    ...(staying?.length && { marks: staying }),
  } as T
}
