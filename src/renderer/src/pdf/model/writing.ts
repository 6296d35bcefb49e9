// Writing drawing commands and resources.

import { type PDFContext, PDFDict, type PDFName, type PDFObject, type PDFRef } from '@cantoo/pdf-lib'
import type { Matrix } from './geometry'
import { dictIn, key } from './objects'

/** Rounded to 5 decimals, in the shortest decimal form. */
export function fmt(value: number): string {
  const rounded = Math.round(value * 1e5) / 1e5
  if (!Number.isFinite(rounded) || rounded === 0) return '0'
  const text = String(rounded)
  return text.includes('e') ? rounded.toFixed(5).replace(/\.?0+$/, '') : text
}

export const matrixText = (matrix: Matrix) => matrix.map(fmt).join(' ')

export const hexOf = (bytes: readonly number[]) =>
  `<${bytes.map(byte => byte.toString(16).padStart(2, '0')).join('')}>`

export const pdfNameText = (name: string) =>
  `/${name.replace(/[^!-~]|[#()<>[\]{}/%]/g, char => `#${char.charCodeAt(0).toString(16).padStart(2, '0')}`)}`

/**
 * Resources of one page or form. The dictionaries it was given may be shared with others and never change: the first
 * addition or removal makes copies.
 */
export class Resources {
  /** Set once something had to change. */
  own: PDFDict | undefined
  private readonly copied = new Set<string>()

  constructor(
    private readonly context: PDFContext,
    private readonly given: PDFDict | undefined,
  ) {}

  entry(kind: string, name: string): PDFObject | undefined {
    return dictIn(this.context, this.dict, kind)?.get(key(name))
  }

  /** Enters the object under a new name that begins as given, and answers the name. */
  add(kind: string, prefix: string, suffix: string, object: PDFRef | PDFDict): string {
    const dict = this.writable(kind)
    let n = dict.keys().length + 1
    while (dict.has(key(`${prefix}${n}${suffix}`))) n++
    const name = `${prefix}${n}${suffix}`
    dict.set(key(name), object)
    return name
  }

  remove(kind: string, name: string): void {
    if (this.entry(kind, name)) this.writable(kind).delete(key(name))
  }

  private get dict(): PDFDict | undefined {
    return this.own ?? this.given
  }

  private writable(kind: string): PDFDict {
    const { context } = this
    this.own ??= this.given ? copyOf(this.given) : emptyDict(context)
    const found = dictIn(context, this.own, kind)
    if (found && this.copied.has(kind)) return found
    const copy = found ? copyOf(found) : emptyDict(context)
    this.own.set(key(kind), copy)
    this.copied.add(kind)
    return copy
  }
}

export const emptyDict = (context: PDFContext) => context.obj({}) as PDFDict

/** The dictionary under this name, made where there is none. */
export function ownDict(context: PDFContext, holder: PDFDict, name: string): PDFDict {
  const found = dictIn(context, holder, name)
  if (found) return found
  const made = emptyDict(context)
  holder.set(key(name), made)
  return made
}

export const copyOf = (dict: PDFDict, except: readonly PDFName[] = []): PDFDict => {
  const copy = PDFDict.withContext(dict.context)
  for (const [name, value] of dict.entries()) if (!except.includes(name)) copy.set(name, value)
  return copy
}
