// The address behind a link, once the line that it stands on has changed. Whoever corrects an address, a phone or a case
// means the link as well, and what was taken out of the words is not to be told by it.

import { latinDigits } from '../../../../common/digits'
import { type ChangedLine, plain } from './bookmarks'

type Line = Pick<ChangedLine, 'before' | 'after'>

/** Also where a browser would write them in an address. */
export function decoded(address: string): string {
  try {
    return decodeURI(address)
  } catch {
    return address
  }
}

const ADDRESS =
  /[\w.+~%-]+@[\w.-]+\w|(?:https?:\/\/)?(?:[\w-]+\.)+[a-z]{2,}(?:\/[^\s()<>"«»]*[^\s()<>"«».,;:!?])?/gi
const SCHEME = /^(?:mailto:|https?:\/\/)/i

/** The address behind a link once its line has changed: null where it would tell what the line says no more. */
export function followed(address: string, line: Line): string | null {
  const { before, after } = line
  const bare = (text: string) => text.replace(SCHEME, '').replace(/\/$/, '').toLowerCase()
  const has = (line: string, wanted: string) => addressesIn(line).some(other => bare(other) === bare(wanted))
  if (has(after, address)) return address
  if (!has(before, address)) return isOfReplaced(address, line) ? null : renumbered(address, line)
  const next = addressesIn(after).filter(other => !has(before, other))
  const [scheme = ''] = SCHEME.exec(address) ?? []
  return next.length === 1 ? scheme + next[0]!.replace(SCHEME, '') : null
}

const wordsIn = (text: string) => new Set(text.toLowerCase().match(/\p{L}{2,}/gu))

/** Whether a mail address names somebody whose whole name was replaced. */
function isOfReplaced(address: string, { before, after }: Line): boolean {
  const [, owner = ''] = /^mailto:([^@]*)@/i.exec(decoded(address)) ?? []
  const [name, old, now] = [owner, before, after].map(wordsIn) as [Set<string>, Set<string>, Set<string>]
  return name.size > 1 && [...name].every(word => old.has(word) && !now.has(word))
}

/** Digits, also as phones group them. */
const GROUPED = /\d(?:[ .()/-]{0,2}\d)*/g
/** Of a number that tells of a person, an account or a day, and of one that may stand behind a country's. */
const [TELLING_DIGITS, LOCAL_DIGITS] = [5, 7]

function digitsIn(text: string): Set<string> {
  const latin = latinDigits(plain(text))
  const found = [GROUPED, /\d+/g].flatMap(pattern => latin.match(pattern) ?? [])
  return new Set(found.map(number => number.replace(/\D/g, '')))
}

/** How many last digits two numbers share, if they are one: "0501234567" and "966501234567". */
function commonDigits(one: string, other: string): number {
  const [short, long] = [one, other]
    .map(number => number.replace(/^0+/, ''))
    .sort((a, b) => a.length - b.length) as [string, string]
  return long.endsWith(short) && short.length >= (long === short ? TELLING_DIGITS : LOCAL_DIGITS)
    ? short.length
    : 0
}

/** An address with the number that its line has now, as of a phone: null where that has none in its place. */
function renumbered(address: string, { before, after }: Line): string | null {
  const [old, now] = [before, after].map(digitsIn) as [Set<string>, Set<string>]
  const came = [...now].filter(number => !old.has(number))
  const whole = /^tel:/i.test(address) ? address.replace(/[\s().-]/g, '') : address
  let isGone = false
  const next = whole.replace(/\d+/g, digits => {
    const number = [...old].find(each => !now.has(each) && commonDigits(each, digits))
    if (!number) return digits
    const alike = came.filter(({ length }) => length === number.length)
    if (alike.length !== 1) isGone = true
    const count = commonDigits(number, digits)
    return digits.slice(0, -count) + (alike[0] ?? '').slice(-count)
  })
  if (isGone) return null
  return next === whole ? address : next
}

/** Of whole words: half an address is none. */
const addressesIn = (text: string) =>
  [...text.matchAll(ADDRESS)]
    .filter(({ 0: found, index }) => !/[^\s("'<«[:،]$/u.test(text.slice(0, index)) && found)
    .map(([found]) => found)
