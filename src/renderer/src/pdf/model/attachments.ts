// Files that are attached to a document: they go along with all of its pages.

import { type PDFDocument, PDFHexString } from '@cantoo/pdf-lib'
import type { Copier } from './copying'
import { namedIn } from './nameTree'
import { dictIn, key, textOf } from './objects'
import { ownDict } from './writing'

const attachedTo = ({ context, catalog }: PDFDocument) =>
  namedIn(context, dictIn(context, dictIn(context, catalog, 'Names'), 'EmbeddedFiles')).map(
    ([name, file]) => [textOf(context, name) ?? '', file] as const,
  )

export function copyAttachments(source: PDFDocument, target: PDFDocument, copier: Copier): void {
  const added = attachedTo(source)
  if (!added.length) return
  const files = new Map(attachedTo(target))
  for (const [name, file] of added) {
    const copy = copier.copy(file)
    let free = name
    for (let number = 2; files.has(free); number++) free = `${name}_${number}`
    if (copy) files.set(free, copy)
  }
  const { context, catalog } = target
  // Readers look names up by halves: they stand in the order of their bytes.
  const sorted = [...files].sort(([a], [b]) => (a < b ? -1 : 1))
  const Names = sorted.flatMap(([name, file]) => [PDFHexString.fromText(name), file])
  ownDict(context, catalog, 'Names').set(key('EmbeddedFiles'), context.obj({ Names }))
}
