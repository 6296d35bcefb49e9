// Lines that become text, headings or captions of an opened Word file look as its styles set these.
import type { Editor } from '@tiptap/core'
import type { Attrs, Mark, Node as PmNode } from '@tiptap/pm/model'
import { layoutOf } from '../references/context'
import type { Side } from '../schema/sides'
import { cleanFileLooks } from './model'
import { type FileLook, LINE_FIELDS, type LineKind, type LineLook } from './model/fileLooks'

const cleaned = new WeakMap<object, FileLook[]>()

/** Asked at every key. */
export function looksOf(editor: Editor): readonly FileLook[] {
  const stored = layoutOf(editor)?.fileLooks
  if (typeof stored !== 'object' || !stored) return []
  const known = cleaned.get(stored) ?? cleanFileLooks(stored) ?? []
  cleaned.set(stored, known)
  return known
}

export const lookOf = (editor: Editor, kind: LineKind | undefined): Partial<FileLook> =>
  looksOf(editor).find(one => one.kind === kind) ?? {}

/** Notes have the fonts of the text, and a size of their own. */
export const noteLooks = (editor: Editor): FileLook[] =>
  looksOf(editor).flatMap(({ kind, letters, others }) => {
    if (kind !== 'text' || letters?.fontFamily || !others?.fontFamily) return []
    const { side, fontFamily } = others
    return [{ kind, others: { side, fontFamily } }]
  })

/** The side of the letters that have looks of their own beside most text; undefined where none have. */
export const otherSide = (editor: Editor): Side | undefined =>
  looksOf(editor).find(({ others }) => others)?.others?.side

/** Whether the file's text follows a line of this style, as that of a title. */
export const isBeforeText = (editor: Editor, { type, attrs }: PmNode): boolean =>
  type.name === 'paragraph' &&
  !!attrs.fileStyle &&
  looksOf(editor).some(({ id, isBeforeText }) => isBeforeText && id === attrs.fileStyle)

export const kindOfLevel = (level: number): LineKind => (level ? (`h${level}` as LineKind) : 'text')

export const kindOf = ({ type, attrs }: PmNode): LineKind =>
  attrs.caption ? 'caption' : kindOfLevel(type.name === 'heading' ? attrs.level : 0)

/** What changes of a line's attributes when it becomes one of another kind. */
export function turnedInto(editor: Editor, attrs: Attrs, was: LineKind, is: LineKind | undefined): Attrs {
  return changedLines(attrs, lookOf(editor, was).line, lookOf(editor, is).line)
}

/** What changes of them where other looks hold. What somebody set himself stays. */
export function changedLines(attrs: Attrs, before: LineLook = {}, after: LineLook = {}): Attrs {
  const changes: Record<string, unknown> = {}
  for (const name of LINE_FIELDS) {
    const own = attrs[name] ?? null
    const next = after[name] ?? null
    if (own !== next && (own === null || own === before[name])) changes[name] = next
  }
  return changes
}

/** Of a new caption. */
export function captionLook(editor: Editor): { attrs: Attrs; marks: Mark[] } {
  const { line = {}, letters } = lookOf(editor, 'caption')
  const { bold, italic, ...style } = letters ?? {}
  const { marks } = editor.schema
  return {
    attrs: line,
    marks: [
      ...(bold ? [marks.bold.create()] : []),
      ...(italic ? [marks.italic.create()] : []),
      ...(Object.keys(style).length ? [marks.textStyle.create(style)] : []),
    ],
  }
}
