// RIS: the sources of reference managers, read.
import { type CitationSource, cleanSource, makeTag, type SourceTypeId } from './sources'

export const RIS_TYPES: Record<string, SourceTypeId> = {
  BOOK: 'book',
  CHAP: 'bookSection',
  JOUR: 'article',
  CONF: 'conference',
  CPAPER: 'conference',
  RPRT: 'report',
  ELEC: 'website',
  WEB: 'website',
  GEN: 'misc',
}

/**
 * A tag is a capital followed by a capital or digit, then two blanks, a hyphen and at most one
 * blank, so a bare "ER  -" matches too. A line of another shape gives no tag and is skipped, even
 * one that carries on the value above it.
 */
const TAG_LINE = /^([A-Z][A-Z0-9]) {2}- ?(.*)$/

export function parseRis(text: string): CitationSource[] {
  const sources: CitationSource[] = []
  let record = new Map<string, string[]>()
  for (const line of text.replace(/^\ufeff/, '').split(/\r?\n/)) {
    const [, tag, value] = TAG_LINE.exec(line) ?? []
    if (!tag) continue
    if (tag !== 'ER') {
      record.set(tag, [...(record.get(tag) ?? []), value.trim()])
      continue
    }
    // The sources read so far go along so that the new tag differs from theirs: two equal records
    // of Ray from 2001 become Ray01 and Ray012. This happens just at ER, so a record that the text
    // breaks off is not returned.
    const source = cleanSource(sourceOf(record, sources))
    if (source) sources.push(source)
    record = new Map()
  }
  return sources
}

function sourceOf(record: Map<string, string[]>, earlier: CitationSource[]) {
  // Tags are tried in the order given, and of a repeated tag just its first value counts.
  const first = (...tags: string[]) => tags.map(tag => record.get(tag)?.[0]).find(Boolean) ?? ''
  const type = first('TY')
  const names = {
    authors: (record.get('AU') ?? record.get('A1') ?? []).map(name => {
      const [last, first = ''] = name.split(',')
      return { last: last.trim(), first: first.trim() }
    }),
    title: first('TI', 'T1'),
    year: first('PY', 'Y1').slice(0, 4),
  }
  return {
    ...names,
    tag: makeTag(
      names,
      earlier.map(source => source.tag),
    ),
    type: Object.hasOwn(RIS_TYPES, type) ? RIS_TYPES[type] : 'misc',
    city: first('CY'),
    publisher: first('PB'),
    // Many programs write a journal's name only as that of the whole that the article is in.
    journal: first('JO', 'JF', 'JA') || (type === 'JOUR' ? first('T2') : ''),
    bookTitle: first('T2', 'BT'),
    volume: first('VL'),
    issue: first('IS'),
    pages: [first('SP'), first('EP')].filter(Boolean).join('-'),
    edition: first('ET'),
    url: first('UR'),
  }
}
