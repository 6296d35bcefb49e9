// Which comments answer others: LibreOffice saves all of them as comments of their own. The spares say which answered whom when
// the file was sent. What is answered there stands right behind what it answers.
import {
  type Archive,
  attribute,
  childrenNamed,
  elementsIn,
  elementXml,
  PackageWriter,
  parseXml,
  signOf,
  tag,
  textIn,
  withTexts,
  withWritten,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'

const lastLine = (comment: XmlElement) => childrenNamed(comment, 'p').at(-1)
/**
 * A comment is tied to others by the id of its last paragraph, so both the ties that are read and
 * those that are written go through this.
 */
const idOf = (comment: XmlElement) => attribute(lastLine(comment), 'paraId')

const wordsIn = (element: XmlElement): string =>
  elementsIn(element)
    .map(one => (one.local === 't' ? textIn(one) : wordsIn(one)))
    .join('')

/** Of what LibreOffice keeps of a comment. */
function signOfComment(comment: XmlElement): string {
  const [author, date] = ['author', 'date'].map(name => attribute(comment, name))
  // Blanks are dropped before signing, so "Looks good" and "Looks  good" by the same author at the
  // same date get one sign. The paragraph ids play no part, so a sign survives their renumbering.
  return signOf(new TextEncoder().encode(`${author} ${date} ${wordsIn(comment).replace(/\s/g, '')}`))
}

const parentsIn = (extended: XmlElement | undefined) =>
  new Map(
    childrenNamed(extended, 'commentEx').map(tie => [
      attribute(tie, 'paraId'),
      attribute(tie, 'paraIdParent'),
    ]),
  )

/** For the part of the spares. */
export function answersXml(comments: XmlElement, extended: XmlElement | undefined): string {
  const all = childrenNamed(comments, 'comment')
  const parents = parentsIn(extended)
  const signs = new Map(all.map(comment => [idOf(comment), signOfComment(comment)]))
  return all
    .map(comment => {
      // From the paragraph id to that of the parent, and from there to the parent's sign. A
      // comment that answers nobody ends with `to` undefined.
      const to = signs.get(parents.get(idOf(comment)) ?? '')
      return tag('comment', { sign: signOfComment(comment), to })
    })
    .join('')
}

/** What parts two comments, as words do. */
const BETWEEN = 'p drawing pict object tab br cr sym noBreakHyphen footnoteReference endnoteReference'.split(
  ' ',
)

/** Those that stand behind another comment, with nothing between, by their numbers. */
function answersBehind(document: XmlElement): Map<string, string> {
  const answered = new Map<string, string>()
  const starts = new Map<string, number>()
  // A position in the text: each character counts one, and so does each element of BETWEEN. As a
  // paragraph counts too, comments in different paragraphs never meet.
  let passed = 0
  // No position is -1, so the first comment cannot answer anything.
  let last = { number: '', at: -1 }
  const visit = (element: XmlElement) => {
    for (const one of elementsIn(element)) {
      const number = attribute(one, 'id')
      if (BETWEEN.includes(one.local)) passed++
      if (one.local === 't') passed += textIn(one).length
      else if (one.local === 'commentRangeStart') starts.set(number, passed)
      else if (one.local === 'commentReference') {
        // A comment without a start counts as a point. If comment 1 spans 5 to 9 and comment 2
        // starts and ends at 9, then 2 answers 1. Had 2 started at 5, it would cover text of its
        // own and answer nobody.
        const isPoint = (starts.get(number) ?? passed) === passed
        if (isPoint && last.at === passed) answered.set(number, last.number)
        // Set for answers as well, so a third comment at the same place is tied to the second, not
        // to the first.
        last = { number, at: passed }
      } else visit(one)
    }
  }
  visit(document)
  return answered
}

const [COMMENTS, EXTENDED] = ['word/comments.xml', 'word/commentsExtended.xml']
const RELATIONSHIP = 'http://schemas.microsoft.com/office/2011/relationships/commentsExtended'
const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.commentsExtended+xml'
const NAMESPACE = 'http://schemas.microsoft.com/office/word/2012/wordml'
const FIRST_LINE = 0x2f000000

/** `known` are the comments that the file had when it was sent. */
export function withAnswers(
  archive: Archive,
  main: string,
  document: XmlElement,
  known: readonly XmlElement[],
): Archive {
  const source = known.length ? archive.text(COMMENTS) : undefined
  const parents = parentsIn(archive.has(EXTENDED) ? parseXml(archive.text(EXTENDED)!) : undefined)
  // A single parent in the file is enough to leave the whole archive as it is.
  if (!source || [...parents.values()].some(Boolean)) return archive // newer versions keep them
  const root = parseXml(source)
  const comments = childrenNamed(root, 'comment')
  const signs = new Map(known.map(one => [attribute(one, 'sign'), attribute(one, 'to')]))
  const behind = answersBehind(document)
  const byId = new Map(comments.map(one => [attribute(one, 'id'), one]))
  const bySign = new Map(comments.map(one => [signOfComment(one), one]))
  const answered = (comment: XmlElement): XmlElement | undefined => {
    const to = signs.get(signOfComment(comment))
    // A comment with a spare follows that alone, even where it answered nobody. Only one without a
    // spare is judged by where it stands.
    if (to !== undefined) return bySign.get(to)
    return byId.get(behind.get(attribute(comment, 'id')) ?? '')
  }
  const isDone = new Set(
    childrenNamed(archive.has(EXTENDED) ? parseXml(archive.text(EXTENDED)!) : undefined, 'commentEx')
      .filter(tie => attribute(tie, 'done') === '1')
      .map(tie => attribute(tie, 'paraId')),
  )
  // Must be read before the paragraph ids change below, since `isDone` holds the old ones.
  const done = comments.map(comment => isDone.has(idOf(comment)))
  comments.forEach((comment, i) => {
    const line = lastLine(comment)
    // The new ids count up from FIRST_LINE in hexadecimal: the eleventh comment (i = 10) gets
    // 2F00000A. This changes `root` itself, so the ties and the text of the comments, both made
    // later, agree on them.
    if (line)
      line.attributes = { ...line.attributes, 'w14:paraId': (FIRST_LINE + i).toString(16).toUpperCase() }
  })
  const ties = comments.map((comment, i) => {
    const parent = answered(comment)
    return tag('w15:commentEx', {
      'w15:paraId': idOf(comment),
      'w15:paraIdParent': parent && idOf(parent),
      'w15:done': done[i] ? '1' : '0',
    })
  })
  const extended = tag('w15:commentsEx', { 'xmlns:w15': NAMESPACE }, ties.join(''))
  const texts = new Map([[COMMENTS, XML_HEAD + elementXml(root)]])
  // An existing part only needs new text. Otherwise it must also be given its type and a
  // relationship from the main part.
  if (archive.has(EXTENDED)) return withTexts(archive, texts.set(EXTENDED, XML_HEAD + extended))
  const writer = new PackageWriter()
  writer.addXml(EXTENDED, extended, TYPE)
  writer.relate(main, RELATIONSHIP, 'commentsExtended.xml', { id: 'rIdAnswers' })
  return withWritten(archive, texts.set(main, archive.text(main)!), writer, () => true)
}
