// The search for articles: every word must occur, however its vowels and hamza are written.

import { english, tr } from '../i18n'
import type { HelpArticle } from './content'

const TITLE_SCORE = 3

const [ALEF, YA, HA] = [0x627, 0x64a, 0x647].map(code => String.fromCharCode(code))

export function normalize(text: string): string {
  return text
    .toLowerCase()
    .replace(/[\u064b-\u0652]|\u0640/g, '') // vowel marks and tatweel
    .replace(/[\u0622\u0623\u0625]/g, ALEF)
    .replace(/\u0649/g, YA)
    .replace(/\u0629/g, HA)
}

/** The English interface searches both languages. */
const searched = (texts: readonly string[]) =>
  normalize(texts.map(text => (english ? `${text} ${tr(text)}` : text)).join(' '))

function scoreOf({ title, topic, topicEn, body, keys = [] }: HelpArticle, words: readonly string[]): number {
  const topics = english && topicEn ? [topic, topicEn] : [topic]
  const [head, rest] = [searched([title]), searched([...topics, ...body, ...keys.flat()])]
  const scores = words.map(word => (head.includes(word) ? TITLE_SCORE : 0) + (rest.includes(word) ? 1 : 0))
  return scores.includes(0) ? 0 : scores.reduce((sum, score) => sum + score)
}

/** The best first; all of them for a query without words. */
export function searchArticles(query: string, articles: readonly HelpArticle[]): readonly HelpArticle[] {
  const words = normalize(query).split(/\s+/).filter(Boolean)
  if (!words.length) return articles
  return articles
    .map(article => ({ article, score: scoreOf(article, words) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ article }) => article)
}
