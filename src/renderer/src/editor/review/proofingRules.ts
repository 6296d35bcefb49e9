// The writing rules, and the findings of proofing in a document.
import type { Node as PmNode } from '@tiptap/pm/model'
import { onlyWords } from '../../lib/words'
import { textBlocks } from '../positions'
import { type Piece, piecesOf, rangeOf, textOf } from './proofingText'

export interface ProofIssue {
  kind: 'spelling' | 'grammar' | 'refinement'
  rule?: string // id of the writing rule, or "long"; none for spelling
  from: number
  to: number
  text: string
  message: string
  replace?: string // what a writing rule would put there
}

interface Rule {
  id: string
  pattern: RegExp
  message: string
  replace: (match: RegExpExecArray) => string
}

export const WORD = /[\p{L}\p{M}][\p{L}\p{M}\u00ad'’-]*/gu

/** A soft hyphen says where a word may break; it is no part of its spelling. */
export const asSpelt = (text: string): string => text.replaceAll('\u00ad', '')
const ARABIC = /[\u0600-\u06ff]/
const LONG_SENTENCE = 40 // words

export const RULES: readonly Rule[] = [
  {
    id: 'repeat',
    pattern: /(?<![\p{L}\p{M}])([\p{L}\p{M}]{2,})\s+\1(?![\p{L}\p{M}])/giu,
    message: 'كلمة مكررة.',
    replace: match => match[1],
  },
  {
    id: 'spaces',
    pattern: /(?<=\S) {2,}(?=\S)/gu,
    message: 'أكثر من مسافة بين كلمتين.',
    replace: () => ' ',
  },
  {
    id: 'before-mark',
    pattern: /(?<![ \t])[ \t]+(?!\.\.)([،؛؟.,;:!?])/gu,
    message: 'مسافة قبل علامة الترقيم.',
    replace: match => match[1],
  },
  {
    id: 'after-mark',
    pattern: /[،؛؟](?=\p{L})/gu,
    message: 'لا توجد مسافة بعد علامة الترقيم.',
    replace: match => `${match[0]} `,
  },
  {
    id: 'arabic-comma',
    pattern: /(?<=[\u0600-\u06ff]) ?,(?= ?[\u0600-\u06ff])/gu,
    message: 'فاصلة لاتينية في نص عربي.',
    replace: () => '،',
  },
  {
    id: 'arabic-semicolon',
    pattern: /(?<=[\u0600-\u06ff]);/gu,
    message: 'فاصلة منقوطة لاتينية في نص عربي.',
    replace: () => '؛',
  },
  {
    id: 'arabic-question',
    pattern: /(?<=[\u0600-\u06ff])\?/gu,
    message: 'علامة استفهام لاتينية في نص عربي.',
    replace: () => '؟',
  },
  {
    id: 'capital',
    // The stop of "e.g.", "et al.", "Ltd." or "U.S." ends no sentence.
    pattern:
      /(?:^|(?:(?<!\b(?:[a-z]|al|approx|ca|cf|ed|eds|etc|pp|resp|vol|vs|Bros|Co|Corp|Inc|Jr|Ltd|Sr)|\.[A-Z])\.|[!?])\s+)[a-z](?=[a-z]+\s)/gu,
    message: 'تبدأ الجملة الإنجليزية بحرف كبير.',
    replace: match => match[0].slice(0, -1) + match[0].slice(-1).toUpperCase(),
  },
  {
    id: 'an',
    // "a unit", "a user", "a European", "a one-time": these begin with another sound than letter.
    pattern:
      /(?<![\p{L}\p{M}\p{N}])([aA]) (?=[aeiou][a-z])(?!eu|ewe|on(?:e|ce)\b|ubi|uni(?![dmn]|ss)|ur[aei]|us[aeiu]|ut[eio])/gu,
    message: 'قبل الحرف المتحرك تُكتب an.',
    replace: match => `${match[1]}n `,
  },
]

/** Under which a finding is ignored from then on. */
export function ignoreKey({ rule, text }: Pick<ProofIssue, 'rule' | 'text'>): string {
  return rule ? `rule:${rule}:${text}` : text
}

/** What can be known of a paragraph without a dictionary. Places count from the start of its content. */
interface Reading {
  words: Pick<ProofIssue, 'from' | 'to' | 'text'>[]
  issues: ProofIssue[]
}

const readings = new WeakMap<PmNode, Reading>()

/** Reads a text block once; an edit gives a new node, which is read anew. Program code is no prose. */
export function readBlock(block: PmNode): Reading {
  let reading = readings.get(block)
  if (!reading) {
    const pieces = piecesOf(block, 0)
    const text = textOf(pieces)
    reading =
      text.trim() && !block.type.spec.code
        ? { words: wordsOf(text, pieces), issues: judge(text, pieces) }
        : NOTHING
    readings.set(block, reading)
  }
  return reading
}

const NOTHING: Reading = { words: [], issues: [] }

function wordsOf(text: string, pieces: readonly Piece[]): Reading['words'] {
  return Array.from(onlyWords(text).matchAll(WORD), ({ 0: word, index }) => ({
    ...rangeOf(pieces, index, index + word.length),
    text: asSpelt(word),
  }))
}

const misspelt = (word: Reading['words'][number]): ProofIssue => ({
  kind: 'spelling',
  ...word,
  message: ARABIC.test(word.text)
    ? 'لا توجد هذه الكلمة في القاموس العربي.'
    : 'لا توجد هذه الكلمة في القاموس الإنجليزي.',
})

function judge(text: string, pieces: readonly Piece[]): ProofIssue[] {
  const issues: ProofIssue[] = []
  for (const { id, pattern, message, replace } of RULES)
    for (const match of text.matchAll(pattern))
      issues.push({
        kind: 'grammar',
        rule: id,
        ...rangeOf(pieces, match.index, match.index + match[0].length),
        text: match[0],
        message,
        replace: replace(match),
      })
  longSentences(text, pieces, issues)
  return issues
}

export function longSentences(text: string, pieces: readonly Piece[], out: ProofIssue[]): void {
  for (const { 0: sentence, index } of text.matchAll(/[^.!?؟\n]+[.!?؟]?/gu)) {
    const count = sentence.match(WORD)?.length ?? 0
    if (count <= LONG_SENTENCE) continue
    out.push({
      kind: 'refinement',
      rule: 'long',
      ...rangeOf(pieces, index, index + sentence.length),
      text: sentence.trim(),
      message: `جملة طويلة (${count} كلمة). قد يسهل قراءتها تقسيمها.`,
    })
  }
}

/** The findings of one text block that starts at a position. */
export function issuesIn(
  block: PmNode,
  pos: number,
  bad: ReadonlySet<string>,
  ignored: ReadonlySet<string>,
): ProofIssue[] {
  const { words, issues } = readBlock(block)
  return [
    ...words.filter(({ text }) => bad.has(text) && !ignored.has(text)).map(misspelt),
    ...issues.filter(issue => issue.kind === 'refinement' || !ignored.has(ignoreKey(issue))),
  ]
    .map(issue => ({ ...issue, from: pos + 1 + issue.from, to: pos + 1 + issue.to }))
    .sort((a, b) => a.from - b.from)
}

/** All findings in the order of the text. */
export function findIssues(
  doc: PmNode,
  bad: ReadonlySet<string>,
  ignored: ReadonlySet<string>,
): ProofIssue[] {
  return textBlocks(doc).flatMap(({ node, pos }) => issuesIn(node, pos, bad, ignored))
}
