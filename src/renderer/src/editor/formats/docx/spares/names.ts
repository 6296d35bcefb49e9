// What LibreOffice drops of a Word file, as the codes of some fields and the names of controls, stands in it a second time: a
// part of the file's own holds it, by the hidden bookmark that is around the place in the text. LibreOffice keeps both. Where it
// has saved such a file, the spares are put back into the text before that is read, so that all others find it whole.

/** In the part's only element, by which it is known. */
export const SPARES_ADDRESS = 'urn:quorvel:spares'

/** Of the bookmarks. Word hides what begins so. Copies that are made in LibreOffice have more behind the name. */
export const SPARE = /^(_Qv\d+_)/
export const spareName = (number: number): string => `_Qv${number}_`

/** The name under which the place in the text had it. */
export const FIELD_NAMES = /^\s*(?:ASK|SET)\s+"?([^\s"]+)/i

/** Fields whose code, or a part of it, is gone in files that LibreOffice has saved. */
const LOST_CODE =
  /^\s*(?:(?:IF|SKIPIF|NEXTIF|NEXT|MERGEREC|ASK|FILLIN|SET)\b|=|MERGEFIELD\b.*\\|XE\b.*\\[tbi]\b)/is

/** Of an index. Several may come to stand in one place. */
export const isEntry = (code: string): boolean => /^\s*XE\b/i.test(code)

/** Which contents have page numbers, and what stands before them. */
export const lostOfContents = (code: string): string =>
  /^\s*TOC\b/i.test(code) ? (code.match(/\\[np]\b(?:\s+(?:"[^"]*"|[\d-]+))?/gi) ?? []).join(' ') : ''

export const losesCode = (code: string): boolean => LOST_CODE.test(code)

/** LibreOffice shows nothing of these: elsewhere nothing is left only where somebody has deleted it. */
export const isUnseen = (code: string): boolean => /^\s*(?:NEXT|MERGEREC)\b/i.test(code)

/** Their result follows from the cells around them, and may be written over. */
export const isCounted = (code: string): boolean => /^\s*=/.test(code)
