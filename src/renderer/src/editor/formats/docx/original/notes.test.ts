// Another program's file, in which one of its notes is changed: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { decidedNote, type NodeJson } from '../../../schema'
import { changed, OFFICE, p, reference, withPart, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'
import { LIMITS } from '../read/limits'

/**
 * Changes the document's blocks in place; what it returns is ignored. The second argument makes
 * the content of a note with the given words.
 */
type Change = (content: NodeJson[], note: (text: string) => NodeJson) => unknown

/**
 * The keys become the ids of the notes. Each text follows its number directly, so a blank between
 * them has to be part of the text.
 */
function withNotes(file: Uint8Array, texts: Record<number, string>): Uint8Array {
  const notes = Object.entries(texts).map(
    ([id, text]) => `<w:footnote w:id="${id}">${p(`<w:r><w:footnoteRef/></w:r>${words(text)}`)}</w:footnote>`,
  )
  return withPart(file, 'footnotes', notes.join(''))
}

// The only note of the file decides: closeness gives 1 for the first text, and the blank of new
// notes is taken out; it gives -1 for the second, and the blank stays.
test.each([
  ['right behind it', 'By post', '#By mail#By hand'],
  ['after a blank', ' By post', '# By mail# By hand'],
])(
  'the text of changed and new notes begins %s, as in the rest of the file',
  async (_name, text, expected) => {
    const file = withNotes(wordFile(p(reference(5)), p(words('Signed'))), { 5: text })
    const { bytes } = await changed(file, ({ content: [first, second] }) => {
      const { attrs } = first.content![0]
      attrs!.content = attrs!.content.replace('post', 'mail')
      // The blank before the words is dropped as well, so the one expected in the second case has
      // to come from saving.
      const added = attrs!.content.replace(/ ?By mail/, 'By hand')
      second.content!.push({ type: 'noteRef', attrs: { ...attrs, id: 'b', content: added } })
    })
    const notes = openArchive(bytes).text('word/footnotes.xml')!
    // Numbers become # before the other tags are removed, which leaves just the words and what
    // stands between number and text.
    const shown = notes.replaceAll('<w:footnoteRef/>', '#').replace(/<[^>]*>/g, '')
    expect(shown.trim()).toBe(expected)
  },
)

// Two of three notes are in Small, which is more than half, so usualStyle picks it.
test('new notes have the paragraph style of most notes of the file', async () => {
  const notes = ['Small', 'Small', 'FootnoteText'].map(
    (style, id) =>
      `<w:footnote w:id="${id + 2}">${p(words(`Note ${id}`), `<w:pStyle w:val="${style}"/>`)}</w:footnote>`,
  )
  const file = withPart(wordFile(p([2, 3, 4].map(reference).join(''))), 'footnotes', notes.join(''))
  const { bytes } = await changed(file, ({ content: [{ content }] }) => {
    // The new note is made from the last one, the only one in FootnoteText: a style taken over
    // from its model would show in the result.
    const { attrs } = content!.at(-1)!
    const text = attrs!.content.replace('Note 2', 'New')
    content!.push({ type: 'noteRef', attrs: { ...attrs, id: 'new', content: text } })
  })
  const styles = openArchive(bytes)
    .text('word/footnotes.xml')!
    .match(/(?<=<w:pStyle w:val=")\w+/g)
  // The new reference comes last in the text, so its note gets the highest id and is sorted to the
  // end.
  expect(styles).toEqual(['Small', 'Small', 'FootnoteText', 'Small'])
})

// The run style of the number and the spacing of 113 have to come from the file's own note: the
// whole paragraph is compared, with only the month replaced.
test('a changed note keeps the looks of its lines and number', async () => {
  const number = '<w:r><w:rPr><w:rStyle w:val="Mark"/></w:rPr><w:footnoteRef/></w:r>'
  const note = (text: string) => p(number + words(text), '<w:spacing w:after="113"/>')
  const notes = `<w:footnote w:id="5">${note('Measured in May')}</w:footnote>`
  const { bytes } = await changed(withPart(wordFile(p(reference(5))), 'footnotes', notes), ({ content }) => {
    const { attrs } = content[0].content![0]
    attrs!.content = attrs!.content.replace('May', 'June')
  })
  expect(openArchive(bytes).text('word/footnotes.xml')).toContain(note('Measured in June'))
})

test('a changed note keeps its pictures and deleted words, which the note on opening names', async () => {
  const deleted = '<w:del w:id="9" w:author="A"><w:r><w:delText>never sent</w:delText></w:r></w:del>'
  const drawing =
    '<w:r><w:drawing><inline><extent cx="900000" cy="900000"/><blip r:embed="rIdPlan"/></inline></w:drawing></w:r>'
  // Also builds the expected notes below, so what is saved is compared with the same markup in
  // other words.
  const note = (id: number, ...parts: string[]) =>
    `<w:footnote w:id="${id}">${p(`<w:r><w:footnoteRef/></w:r>${parts.join('')}`)}</w:footnote>`
  const notes = (by: string, with_: string) =>
    note(5, words(` ${by}, see `), drawing, words('there')) + note(6, words('Sent '), deleted, words(with_))
  const lines = [5, 6].map(id => p(words('Notice') + reference(id)))
  const archive = openArchive(withPart(wordFile(...lines), 'footnotes', notes('By post', 'with care')))
  // The relationships of the header are lent to the footnotes, so that rIdPlan leads to a picture
  // from there too.
  const rels = archive.text('word/_rels/header.xml.rels')!
  const file = writeArchive([
    ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
    { name: 'word/_rels/footnotes.xml.rels', content: rels },
  ])
  // One warning for each note: the first has the picture, the second the deleted words.
  expect((await readDocx(file)).warnings).toEqual([LIMITS.notePictures, LIMITS.noteChanges])
  const { bytes, gone } = await changed(file, ({ content }) => {
    for (const { content: line } of content) {
      const { attrs } = line!.at(-1)!
      attrs!.content = attrs!.content.replace('post', 'mail').replace('with care', 'today')
    }
  })
  // Both notes are still matched with their former ones, so nothing that was named on opening is
  // lost.
  expect(gone).toEqual([])
  // With hardly a word in common, the first note is no longer taken for a changed one but written
  // anew, and its picture is reported as gone. The second isn't touched, so its deleted words are
  // not reported.
  const anew = await changed(file, ({ content }) => {
    const { attrs } = content[0].content!.at(-1)!
    attrs!.content = attrs!.content
      .replace(/By post, see/, 'Nothing of what stood in this note before is left')
      .replace('there', '')
  })
  expect(anew.gone).toEqual([LIMITS.notePictures])
  const now = openArchive(bytes)
  const shown = now.text('word/footnotes.xml')!.replaceAll(' xml:space="preserve"', '')
  const expected = notes('By mail', 'today').replaceAll(' xml:space="preserve"', '')
  // Ids are left out on both sides, since changed notes may be saved under others. This strips the
  // id of the deletion too.
  expect(shown.replace(/ w:id="\d+"/g, '')).toContain(expected.replace(/ w:id="\d+"/g, ''))
  expect(now.text('word/_rels/footnotes.xml.rels')).toContain('plan.png')
})

// The note has a deletion, an insertion and a change of format from underlined to italic, so each
// decision has three effects to check.
test('changes tracked in a note stay in the file until they are accepted or rejected', async () => {
  const by = (tag: string, text: string) => `<w:${tag} w:id="9" w:author="A">${text}</w:${tag}>`
  const changes =
    by('del', '<w:r><w:delText>by hand</w:delText></w:r>') + by('ins', words('by post', '<w:b/>'))
  const date = words('2 May', `<w:i/>${by('rPrChange', '<w:rPr><w:u w:val="single"/></w:rPr>')}`)
  const note = `<w:footnote w:id="5">${p(`<w:r><w:footnoteRef/></w:r>${words(' Sent ')}${changes}${date}`)}</w:footnote>`
  const file = withPart(wordFile(p(words('Notice') + reference(5))), 'footnotes', note)
  // Without a decision the note's content is left alone. The word in the line changes in every
  // case, so there is always something to save.
  const saved = async (accept?: boolean) => {
    const { bytes } = await changed(file, ({ content: [line] }) => {
      const { attrs } = line.content!.at(-1)!
      if (accept !== undefined) attrs!.content = decidedNote(attrs!.content, accept)
      line.content![0].text = 'Notices'
    })
    return openArchive(bytes).text('word/footnotes.xml')!
  }
  expect(await saved()).toContain(changes)
  const accepted = await saved(true)
  expect(accepted).not.toMatch(/<w:(ins|del|rPrChange)/)
  // Accepting unwraps the inserted words, drops the deleted ones and keeps the italics.
  expect(accepted).toContain(words('by post', '<w:b/>') + words('2 May', '<w:i/>'))
  const rejected = await saved(false)
  expect(rejected).not.toMatch(/<w:(ins|del|rPrChange)/)
  // Rejecting turns the deleted words into ordinary text, directly followed by the date: the
  // insertion is gone, and the underline is back in place of the italics.
  expect(rejected).toContain(`>by hand</w:t></w:r>${words('2 May', '<w:u w:val="single"/>')}`)
})

test('links in notes stay when their words change, and go when they are taken away', async () => {
  const link = `<w:hyperlink r:id="rIdAnnex">${words('the annex')}</w:hyperlink>`
  const notes = `<w:footnote w:id="5">${p(`<w:r><w:footnoteRef/></w:r>${words(' See ')}${link}`)}</w:footnote>`
  const archive = openArchive(withPart(wordFile(p(words('Notice') + reference(5))), 'footnotes', notes))
  const address = 'https://example.org/annex'
  // The same file with another target for the link, as the footnotes part has its relationships in
  // a file of its own.
  const fileTo = (target: string) =>
    writeArchive([
      ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
      {
        name: 'word/_rels/footnotes.xml.rels',
        content: `<Relationships><Relationship Id="rIdAnnex" Type="${OFFICE}/officeDocument/2006/relationships/hyperlink" Target="${target}" TargetMode="External"/></Relationships>`,
      },
    ])
  const saved = async (change: (content: string) => string, target = address) => {
    const { bytes } = await changed(fileTo(target), ({ content: [line] }) => {
      const { attrs } = line.content!.at(-1)!
      attrs!.content = change(attrs!.content)
      line.content![0].text = 'Notices'
    })
    // The saved file is read again, so the address is looked for in what a reader gets and not
    // just in the markup.
    const note = (await readDocx(bytes)).content.content[0].content!.at(-1)!
    return { notes: openArchive(bytes).text('word/footnotes.xml')!, content: note.attrs!.content as string }
  }
  const edited = await saved(content => content.replace('See', 'Compare'))
  expect(edited.content).toMatch(new RegExp(`Compare.*the annex.*${address}`))
  // Takes the first list of marks out of the note's JSON, up to its first closing bracket, which
  // leaves the words without their link.
  const unlinked = await saved(content => content.replace(/,"marks":\[.*?\]/, ''))
  expect(unlinked.notes).not.toContain('hyperlink')

  // A target that is no web address is warned of on opening, yet the link keeps its relationship
  // when the words beside it change.
  expect((await readDocx(fileTo('annex.pdf'))).warnings).toEqual([LIMITS.noteLinks])
  const toFile = await saved(content => content.replace('See', 'Compare'), 'annex.pdf')
  expect(toFile.notes).toMatch(/Compare.*<w:hyperlink r:id="rIdAnnex">/)
})

// Expected are the words of the notes in the order of their references, whatever ids they end up
// with.
test.each<[string, Change, string]>([
  [
    'changed one',
    ([, second], note) => second.content!.splice(-1, 1, note('By car')),
    'By post;By car;By sea',
  ],
  ['new one', ([first], note) => first.content!.push(note('By car')), 'By post;By car;By air;By sea'],
  ['moved paragraph', content => content.splice(0, 2, content[1], content[0]), 'By air;By post;By sea'],
  ['deleted one', ([, second]) => second.content!.pop(), 'By post;By sea'],
])('the ids of notes rise through the text with a %s', async (_name, change, expected) => {
  const texts = { 2: 'By post', 3: 'By air', 4: 'By sea' }
  const lines = [2, 3, 4].map(id => p(words(`Notice ${id}`) + reference(id)))
  const { bytes, xml } = await changed(withNotes(wordFile(...lines), texts), ({ content }) => {
    const { attrs } = content[0].content!.at(-1)!
    // New notes are made from the first one, so only their words differ.
    const note = (text: string) => attrs!.content.replace('By post', text)
    change(content, text => ({ type: 'noteRef', attrs: { ...attrs, id: text, content: note(text) } }))
  })
  const notes = openArchive(bytes).text('word/footnotes.xml')!
  const ids = [...xml.matchAll(/<w:footnoteReference w:id="(\d+)"/g)].map(([, id]) => Number(id))
  // Sorted as a copy: sorting in place would compare the list with itself.
  expect(ids).toEqual(ids.toSorted((a, b) => a - b))
  const shown = ids.map(id => {
    // A reference whose id has no note makes this fail, so each has to lead to one.
    const [, note] = notes.split(`<w:footnote w:id="${id}">`)
    return note.split('</w:footnote>')[0].replace(/<[^>]*>/g, '')
  })
  expect(shown.join(';')).toBe(expected)
})
