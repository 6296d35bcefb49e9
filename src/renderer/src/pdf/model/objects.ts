// Reading PDF objects: each reader follows references first, and answers nothing for another kind of object.

import {
  decodePDFRawStream,
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib'
import { textOfCodes } from '../../../../common/longLists'
import { undoPredictor } from './predictors'

/**
 * The library keeps one object for each name, so that a key made here finds the entry that was
 * read from a file.
 */
export const key = (name: string) => PDFName.of(name)

type Value = PDFObject | undefined

/**
 * A reference to an object that the file lacks gives undefined, so the readers below answer for it
 * as for a missing entry.
 */
export const resolved = (context: PDFContext, value: Value): Value =>
  value instanceof PDFRef ? context.lookup(value) : value

export function numberIn(context: PDFContext, value: Value): number | undefined {
  const found = resolved(context, value)
  return found instanceof PDFNumber ? found.asNumber() : undefined
}

export function nameOf(context: PDFContext, value: Value): string | undefined {
  const found = resolved(context, value)
  return found instanceof PDFName ? found.decodeText() : undefined
}

export function textOf(context: PDFContext, value: Value): string | undefined {
  const found = resolved(context, value)
  return found instanceof PDFString || found instanceof PDFHexString ? found.decodeText() : undefined
}

/**
 * A stream answers with the dictionary in front of its data, so callers can ask for entries
 * without knowing which of the two they hold.
 */
export function asDict(context: PDFContext, value: Value): PDFDict | undefined {
  const found = resolved(context, value)
  return found instanceof PDFStream ? found.dict : found instanceof PDFDict ? found : undefined
}

export const dictIn = (context: PDFContext, dict: PDFDict | undefined, name: string): PDFDict | undefined =>
  asDict(context, dict?.get(key(name)))

function asArray(context: PDFContext, value: Value): PDFArray | undefined {
  const found = resolved(context, value)
  return found instanceof PDFArray ? found : undefined
}

export const arrayIn = (context: PDFContext, dict: PDFDict | undefined, name: string): PDFArray | undefined =>
  asArray(context, dict?.get(key(name)))

/**
 * An item that is no number becomes 0 instead of being dropped, so that the others keep their
 * places: [1 /A 3] gives [1, 0, 3]. Without an array the answer is undefined, not an empty list.
 */
export function numbersIn(
  context: PDFContext,
  dict: PDFDict | undefined,
  name: string,
): number[] | undefined {
  const array = arrayIn(context, dict, name)
  return array?.asArray().map(item => numberIn(context, item) ?? 0)
}

/**
 * The short names that inline images may use, by the full ones that the decoder is given.
 */
const FILTERS: Record<string, string> = {
  Fl: 'FlateDecode',
  LZW: 'LZWDecode',
  A85: 'ASCII85Decode',
  AHx: 'ASCIIHexDecode',
  RL: 'RunLengthDecode',
}

/**
 * Filters and their settings may stand alone or in an array. Both become a list here, and a
 * missing value an empty one.
 */
const listOf = (context: PDFContext, value: Value): Value[] => {
  const found = resolved(context, value)
  return found instanceof PDFArray ? found.asArray() : found ? [found] : []
}

/** The stream's data with its filters undone; fails for a filter that has no decoder here. */
export function decodeStream(stream: PDFStream): Uint8Array {
  if (!(stream instanceof PDFRawStream)) return stream.getContents()
  const { dict } = stream
  const { context } = dict
  const filters = listOf(context, dict.get(key('Filter')) ?? dict.get(key('F')))
  const settings = listOf(context, dict.get(key('DecodeParms')) ?? dict.get(key('DP')))
  // Filters are undone in the order listed, each on what the one before it gave: for [/A85 /Fl]
  // the text form goes first, then the compression. Settings are matched by place. Without a
  // filter the stream's own bytes come back, not a copy.
  return filters.reduce<Uint8Array>((bytes, filter, i) => {
    const name = nameOf(context, filter) ?? ''
    if (name === 'Crypt') return bytes // an encrypted file is never opened for writing: this one says "as it is"
    const setting = asDict(context, settings[i])
    // A dictionary with this one filter makes the decoder undo a single step. The predictor is
    // left to `undoPredictor`, with the format's defaults where settings are missing; predictor 1
    // means none.
    const single = context.obj({ Filter: FILTERS[name] ?? name }) as PDFDict
    if (setting) single.set(key('DecodeParms'), setting)
    return undoPredictor(decodePDFRawStream(PDFRawStream.of(single, bytes)).decode(), {
      predictor: numberIn(context, setting?.get(key('Predictor'))) ?? 1,
      colors: numberIn(context, setting?.get(key('Colors'))) ?? 1,
      bits: numberIn(context, setting?.get(key('BitsPerComponent'))) ?? 8,
      columns: numberIn(context, setting?.get(key('Columns'))) ?? 1,
    })
  }, stream.contents)
}

/** The bytes as text, one character for each. */
export const toLatin1 = (bytes: Uint8Array): string => textOfCodes(bytes)

/**
 * The way back from `toLatin1`. It holds for codes up to 255; of a higher one only the low eight
 * bits stay, so 0x141 becomes 0x41.
 */
export function fromLatin1(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}
