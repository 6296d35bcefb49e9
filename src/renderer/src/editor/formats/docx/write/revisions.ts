// Tracked changes of Word files: who inserted, deleted or reformatted what.
import { escapeXml } from '../../../../office'
import type { MarkJson } from '../../../schema/json'
import { formerMarks, readBlockRevision } from '../../../schema/revisions'
import { NO_AUTHOR } from '../names'
import type { DocxWriteContext } from './context'
import { type Props, paragraphProps, runOptions, runProps } from './props'

interface Stamp {
  author: string
  date: string
}

/** The revisions of one stretch of text: text that one person inserted may be deleted by another. */
export interface RunRevision {
  inserted?: Stamp
  deleted?: Stamp
  format?: Stamp & { before: string }
  /** Equal for equal revisions. */
  key: string
}

const NO_REVISION: RunRevision = { key: '' }
const FIRST_ID = 9000

export function revisionOf(marks: readonly MarkJson[] = []): RunRevision {
  const stampOf = (type: string) => {
    const attrs = marks.find(mark => mark.type === type)?.attrs
    return (
      attrs && { author: String(attrs.author ?? ''), date: String(attrs.date ?? ''), before: attrs.before }
    )
  }
  const [inserted, deleted, format] = ['insertion', 'deletion', 'formatChange'].map(stampOf)
  if (!inserted && !deleted && !format) return NO_REVISION
  return {
    inserted,
    deleted,
    format: format && { ...format, before: String(format.before ?? '[]') },
    key: JSON.stringify([inserted, deleted, format]),
  }
}

export const isRevised = ({ inserted, deleted }: RunRevision) => Boolean(inserted ?? deleted)

function stampXml({ ids }: DocxWriteContext, { author, date }: Stamp): string {
  const when = date && ` w:date="${escapeXml(date)}"`
  return `w:id="${ids.next('revision', FIRST_ID)}" w:author="${escapeXml(author || NO_AUTHOR)}"${when}`
}

/**
 * Finished runs inside the elements that tell who inserted and who deleted them. Both may bear one name, as two people who write in one
 * account do. LibreOffice takes such words for text that stands, unless a blank behind one of the names parts them.
 */
export function revisedXml(
  context: DocxWriteContext,
  { inserted, deleted }: RunRevision,
  runs: string,
): string {
  let xml = runs
  if (deleted) xml = `<w:del ${stampXml(context, deleted)}>${xml}</w:del>`
  if (inserted) {
    const author = inserted.author === deleted?.author ? `${inserted.author || NO_AUTHOR} ` : inserted.author
    xml = `<w:ins ${stampXml(context, { ...inserted, author })}>${xml}</w:ins>`
  }
  return xml
}

/** The last of a run's properties: the look that it had before a change of format. */
export function formerLook(context: DocxWriteContext, { format }: RunRevision): string {
  if (!format) return ''
  return `<w:rPrChange ${stampXml(context, format)}><w:rPr>${runProps(runOptions(formerMarks(format.before)))}</w:rPr></w:rPrChange>`
}

/** The revision of text as that of a paragraph mark, which can only say one thing. */
export function blockRevisionOf(marks: readonly MarkJson[] = []): string | undefined {
  const { inserted, deleted } = revisionOf(marks)
  const { author, date } = deleted ?? inserted ?? {}
  return author === undefined ? undefined : JSON.stringify({ kind: deleted ? 'del' : 'ins', author, date })
}

/** The last of a paragraph's settings: those that it had before a change of its look. */
export const formerSettings = (context: DocxWriteContext, stamp: Stamp, settings: Props): string =>
  `<w:pPrChange ${stampXml(context, stamp)}><w:pPr>${paragraphProps(settings)}</w:pPr></w:pPrChange>`

/** The revision of a paragraph mark or a table row as an empty element; '' without one. */
export function blockRevisionXml(context: DocxWriteContext, trackBlock: unknown): string {
  const revision = readBlockRevision(trackBlock)
  return revision ? `<w:${revision.kind} ${stampXml(context, revision)}/>` : ''
}

/** The runs that stand for a whole block, inside that block's revision. */
export function revisedBlockXml(context: DocxWriteContext, trackBlock: unknown, runs: string): string {
  const revision = readBlockRevision(trackBlock)
  if (!revision) return runs
  // Deleted text has elements of its own.
  const inner =
    revision.kind === 'ins'
      ? runs
      : runs.replace(/(<\/?w:)(t|instrText)\b/g, (_all, start, name) =>
          name === 't' ? `${start}delText` : `${start}delInstrText`,
        )
  return `<w:${revision.kind} ${stampXml(context, revision)}>${inner}</w:${revision.kind}>`
}
