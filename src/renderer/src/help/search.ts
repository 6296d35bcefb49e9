// The search for articles.

import { english, tr } from '../i18n'
import { bestMatches } from '../lib/bestMatches'
import type { HelpArticle } from './content'

/** The English interface searches both languages. */
const inBoth = (text: string) => (english ? `${text} ${tr(text)}` : text)

/** The best first; all of them for a query without words. */
export const searchArticles = (query: string, articles: readonly HelpArticle[]): readonly HelpArticle[] =>
  bestMatches(query, articles, ({ title, topic, topicEn = '', body, keys = [], words = '' }) => [
    inBoth(title),
    ...[topic, ...body, ...keys.flat(), words].map(inBoth),
    english ? topicEn : '',
  ])
