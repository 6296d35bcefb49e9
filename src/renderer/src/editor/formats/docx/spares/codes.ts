// Fields whose code, or a part of it, is gone in files that LibreOffice has saved, and what it leaves of them.

const LOST_CODE =
  /^\s*(?:(?:IF|SKIPIF|NEXTIF|NEXT|MERGEREC|ASK|FILLIN|SET)\b|=|MERGEFIELD\b.*\\|XE\b.*\\[tbi]\b)/is

export const losesCode = (code: string): boolean => LOST_CODE.test(code)

/** Whether the text of a file may have such codes. */
export const MAY_LOSE_CODE =
  /<w:(?:delI|i)nstrText[^>]*>\s*(?:(?:IF|SKIPIF|NEXTIF|NEXT|MERGEREC|ASK|FILLIN|SET)\b|=|(?:MERGEFIELD|TOC)\b[^<]*\\)|\bXE\b[^<]*\\/i

/** The name under which the place in the text had it. */
export const FIELD_NAMES = /^\s*(?:ASK|SET)\s+"?([^\s"]+)/i

/** Of an index. */
export const isEntry = (code: string): boolean => /^\s*XE\b/i.test(code)

/** Which contents have page numbers, and what stands before them. */
export const lostOfContents = (code: string): string =>
  /^\s*TOC\b/i.test(code) ? (code.match(/\\[np]\b(?:\s+(?:"[^"]*"|[\d-]+))?/gi) ?? []).join(' ') : ''

/** An empty run is all that LibreOffice leaves of these. */
export const isUnseen = (code: string): boolean => /^\s*(?:NEXT|MERGEREC)\b/i.test(code)

/** Of these, it leaves the field of the column that they test. */
export const isTestOfNext = (code: string): boolean => /^\s*NEXTIF\b/i.test(code)

/** Their result follows from the cells around them. */
export const isCounted = (code: string): boolean => /^\s*=/.test(code)

/** Without what LibreOffice sets otherwise: switches, quotes and blanks, and a colon behind the words of an entry. */
export const bareCode = (code: string): string =>
  code
    .replace(/\s\\[a-z#*@].*$/is, '')
    .replace(/[\s"\\]/g, '')
    .replace(/:+$/, '')

/** What a code is there when nobody has touched it, without the same. */
export const leftOf = (code: string): string =>
  bareCode(
    code.replace(/^\s*IF\b.*$/is, 'IF').replace(/^\s*(SKIPIF)\s+(MERGEFIELD\s+\S+)(.*)$/is, '$1 $3 $2'),
  )
