// Parts of a workbook's package: found by their relationships, read as elements, missing ones as nothing.

import {
  type Archive,
  attribute,
  childAt,
  descendants,
  type Relationship,
  readRelationships,
  type XmlElement,
} from '../../../office'
import { END, OPEN, utf8Part, XmlScanner } from '../../../office/xmlScanner'
import { FileError } from '../records'
import { readTree } from './trees'

export { childAt as first, descendants }

export function flag(element: XmlElement | undefined, local: string, otherwise = false): boolean {
  const text = attribute(element, local)
  return text ? text === '1' || text === 'true' : otherwise
}

export function numberOf(element: XmlElement | undefined, local: string): number | undefined {
  const text = attribute(element, local).trim()
  const number = Number(text)
  return text && Number.isFinite(number) ? number : undefined
}

/** What an element without content says by its `val`: true unless it denies it. */
export const isOn = (parent: XmlElement | undefined, local: string): boolean => {
  const element = childAt(parent, local)
  return !!element && flag(element, 'val', true)
}

/** Kinds of relationships whose parts hold nothing that the user would miss. */
const UNMISSED = new Set(['calcChain', 'printerSettings', 'thumbnail', 'hyperlink'])

/** The package, with the faults of its lesser parts told to the console only. */
export class Parts {
  /** `onMissing` hears of parts that a relationship names and that are not there. */
  constructor(
    readonly archive: Archive,
    private readonly onMissing?: () => void,
  ) {}

  /** Undefined for a part that is missing or damaged. */
  tree(part: string | undefined): XmlElement | undefined {
    if (!part || !this.archive.has(part)) return undefined
    try {
      const scanner = new XmlScanner(this.bytes(part))
      for (let token = scanner.next(); token !== END; token = scanner.next())
        if (token === OPEN) return readTree(scanner)
      return undefined
    } catch (error) {
      if (error instanceof FileError) throw error
      console.warn('[xlsx]', part, error)
      return undefined
    }
  }

  /** A large part as UTF-8, whatever it was written in. */
  bytes(part: string): Uint8Array {
    return utf8Part(this.archive, part)
  }

  related(part: string): Relationship[] {
    const related = [...readRelationships(this.archive, part).values()]
    if (
      related.some(
        ({ kind, target, external }) => !external && !UNMISSED.has(kind) && !this.archive.has(target),
      )
    )
      this.onMissing?.()
    return related
  }

  /** The first part of that kind, or the name that it usually has. */
  partOf(from: string, kind: string, usual?: string): string | undefined {
    const found = this.related(from).find(each => each.kind === kind && this.archive.has(each.target))
    return found?.target ?? (usual && this.archive.has(usual) ? usual : undefined)
  }
}
