// File properties: what a workbook says about itself, its author and its label.

import { readSensitivity } from '../../../lib/sensitivity'
import { textIn, type XmlElement } from '../../../office'
import type { BookProps, WorkbookDocProps } from '../../model/records'
import { first, type Parts } from './parts'

/**
 * Turns a workbook's core, extended and custom property parts into its document properties and
 * sensitivity label. The two tables pair each record field with a local element name; textsOf
 * looks these up, and readProperties merges the texts, adds the print time and awaits the label.
 */
export const CORE = {
  title: 'title',
  subject: 'subject',
  tags: 'keywords',
  category: 'category',
  comments: 'description',
  status: 'contentStatus',
  author: 'creator',
  lastBy: 'lastModifiedBy',
} as const
export const EXTENDED = { company: 'Company', manager: 'Manager' } as const

/** What this program writes where no author is set. */
export const OWN_NAME = 'Gridmont'

const CUSTOM = 'docProps/custom.xml'

export async function readProperties(parts: Parts): Promise<Pick<BookProps, 'docProps' | 'sensitivity'>> {
  const core = parts.tree(parts.partOf('', 'core-properties', 'docProps/core.xml'))
  const extended = parts.tree(parts.partOf('', 'extended-properties', 'docProps/app.xml'))
  const docProps: WorkbookDocProps = { ...textsOf(core, CORE), ...textsOf(extended, EXTENDED) }
  // Our own placeholder must not come back as a real author.
  if (docProps.author === OWN_NAME) delete docProps.author
  const printed = first(core, 'lastPrinted')
  // A missing or unreadable date gives NaN, which the next check keeps out; otherwise this is
  // milliseconds since 1970.
  const time = printed ? Date.parse(textIn(printed)) : Number.NaN
  if (Number.isFinite(time)) docProps.lastPrinted = time
  const custom = parts.archive.has(CUSTOM)
    ? (parts.archive.bytes(CUSTOM) as Uint8Array<ArrayBuffer>)
    : undefined
  const sensitivity = custom && (await readSensitivity({ [CUSTOM]: custom }))
  // Spreading 0 or undefined adds nothing, so a key without content is absent, not empty.
  return {
    ...(Object.keys(docProps).length && { docProps }),
    ...(sensitivity && { sensitivity }),
  }
}

function textsOf(root: XmlElement | undefined, names: Readonly<Record<string, string>>): WorkbookDocProps {
  const texts: Record<string, string> = {}
  for (const [name, local] of Object.entries(names)) {
    const element = first(root, local)
    const text = element ? textIn(element) : ''
    // Blank text counts as unset, but text that is kept is not trimmed.
    if (text.trim()) texts[name] = text
  }
  return texts
}
