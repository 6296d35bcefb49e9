// Another program's file, in which one of its comments is changed: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import { commentsOn, type DocumentJson, type NodeJson } from '../../../schema'
import type { CommentThread } from '../../records'
import {
  asItIs,
  CLAUSE,
  changed,
  p,
  reference,
  replace,
  TABLE,
  withPart,
  wordFile,
  words,
} from '../../testing/wordFile'
import { readDocx } from '../read'
import { savedDocx } from '.'

/**
 * A text node that has a comment mark where an id is given. Without one the spread adds nothing,
 * so the node has no marks field at all instead of an empty list.
 */
const marked = (text: string, id?: string): NodeJson => ({
  type: 'text',
  text,
  ...(id && { marks: [{ type: 'comment', attrs: { id } }] }),
})

test('a comment on a word of it is added, and goes again', async () => {
  const thread = { id: 'c', author: 'Layla', text: 'Monthly?', createdAt: 1e12, resolved: false, replies: [] }
  const comment = (doc: DocumentJson) => {
    doc.content[0].content = [
      { type: 'text', text: 'Rent', marks: [{ type: 'comment', attrs: { id: 'c' } }] },
      { type: 'text', text: '\t1,200' },
    ]
  }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE), comment, {}, [thread])
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  expect((await readDocx(bytes)).comments).toMatchObject([{ author: 'Layla', text: 'Monthly?' }])
  // With an empty list of threads the file's own thread finds no counterpart in CommentPatch, so
  // its number counts as gone: the text method takes its range and reference out of the document,
  // and the parts method leaves its element out of the comments part.
  const again = await changed(bytes, asItIs, {}, [])
  expect(again.xml).not.toContain('comment')
  expect(openArchive(again.bytes).text('word/comments.xml')).not.toContain('Monthly')
})

test('accepted insertions leave no change around the marks of a comment, in whichever line', async () => {
  const marks = `<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>`
  // The insertion holds the end of the range and the reference besides its words. Once these are
  // accepted the marks are alone in it, and withoutHollowChanges lifts them out in their order. If
  // they went with it, the comment would lose its end.
  const inserted = `<w:ins w:id="7" w:author="Layla">${marks}${words('in June')}</w:ins>`
  const line = p(`<w:commentRangeStart w:id="0"/>${words('Due ')}${inserted}`)
  const alone = '<w:r><w:commentReference w:id="1"/></w:r>'
  const other = p(`${words('Rent')}<w:ins w:id="8" w:author="Layla">${alone}</w:ins>${words(' paid')}`)
  const comment = ['When?', 'How?']
    .map((text, id) => `<w:comment w:id="${id}" w:author="Layla">${p(words(text))}</w:comment>`)
    .join('')
  // Takes up the first paragraph alone. The second line's insertion holds a reference and no
  // words, so it has to go from a line in which nothing was accepted, while the run of the
  // reference stays as it was.
  const accept = ({ content: [{ content = [] }] }: DocumentJson) => {
    for (const node of content) node.marks = node.marks?.filter(({ type }) => type !== 'insertion')
  }
  const { bytes, xml } = await changed(withPart(wordFile(line, other), 'comments', comment), accept)
  expect(xml).toContain(marks)
  expect(xml).toContain(alone)
  expect(xml).not.toContain('<w:ins')
  expect((await readDocx(bytes)).comments).toMatchObject([{ text: 'When?' }, { text: 'How?' }])
})

test('what a reviewer set on a line of the contents stays with them, and never comes to the next heading', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  // The field begins in the first line of the contents and ends in the second, so both paragraphs
  // belong to it. Reading gives one block for them, which is why the comments of both lines are
  // expected on that block.
  const code = `${mark('begin')}<w:r><w:instrText> TOC \\o "1-3" </w:instrText></w:r>${mark('separate')}`
  const range = (id: number, inner: string) =>
    `<w:commentRangeStart w:id="${id}"/>${inner}<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`
  const comment = (id: number, text: string) =>
    `<w:comment w:id="${id}" w:author="Layla">${p(words(text))}</w:comment>`
  const line = (inner: string) => p(inner, '<w:pStyle w:val="TOC1"/>')
  const revised = `<w:ins w:id="7" w:author="Layla">${words(' (new)')}</w:ins><w:bookmarkStart w:id="8" w:name="here"/><w:bookmarkEnd w:id="8"/>${reference(2)}`
  const heading = (text: string) => p(words(text), '<w:pStyle w:val="Heading1"/>')
  const file = [
    ['comments', comment(0, 'Shorter?') + comment(1, 'Page?')],
    ['footnotes', `<w:footnote w:id="2">${p(words('In the contents'))}</w:footnote>`],
  ].reduce(
    (bytes, [kind, content]) => withPart(bytes, kind, content),
    wordFile(
      line(code + range(0, words('Palms')) + revised),
      line(range(1, words('Dates')) + mark('end')),
      heading('Palms'),
      heading('Dates'),
      CLAUSE,
    ),
  )
  const toc = ['Palms', 'Dates'].map((text, i) => ({ level: 1, text, page: i + 1 }))
  const { content, comments = [] } = await readDocx(file)
  const [contents, ...others] = content.content
  expect(commentsOn(contents)).toEqual(comments.map(({ id }) => id))
  // The first line also has a tracked insertion, a bookmark and a footnote reference. Whatever was
  // carried past the end of the field would land in the headings below, so all the blocks after
  // the contents are searched.
  expect(JSON.stringify(others)).not.toMatch(/"(comment|insertion|bookmark|noteRef)"/)

  // The words of those paragraphs that hold a comment's reference. Field code stands between tags
  // too and survives their removal, as do the inserted words: the first line can't be expected to
  // be just Palms, so a part of it is compared, while the second has to be exactly Dates.
  const linesWith = (xml: string) =>
    xml.split('</w:p>').flatMap(one => (one.includes('commentReference') ? one.replace(/<[^>]*>/g, '') : []))
  // Threads left undefined are those of the file, and its comments stay; the empty list further
  // down deletes them.
  const elsewhere = await changed(file, doc => replace(doc, '1,200', '1,300'), {}, undefined, toc)
  expect(linesWith(elsewhere.xml)).toEqual([expect.stringContaining('Palms'), 'Dates'])
  const renamed = [{ level: 1, text: 'Date palms', page: 1 }, toc[1]]
  // The heading and its entry in the contents change together, so the first line can't stay as the
  // file has it. Both comments must come through on the contents all the same, in their old order.
  const anew = await changed(file, doc => replace(doc, 'Palms', 'Date palms'), {}, undefined, renamed)
  const again = await readDocx(anew.bytes)
  expect(commentsOn(again.content.content[0])).toHaveLength(2)
  expect(again.comments?.map(({ text }) => text)).toEqual(['Shorter?', 'Page?'])
  // The contents keep their comments in an attribute of the block, not as marks on text. It has to
  // go along with the threads for the lines to lose their references.
  const without = await changed(file, doc => delete doc.content[0].attrs!.comments, {}, [], toc)
  expect(linesWith(without.xml)).toEqual([])
  // Sets the state of each thread: true for the one with this id, false for the others.
  // CommentPatch compares that state along with the words, so resolving alone is enough to have a
  // comment written anew, here beside one that did not change.
  const resolve = (id?: string) => (thread: CommentThread) => ({ ...thread, resolved: thread.id === id })
  // Saved directly from this reading, because the thread to be resolved is picked by its id in it.
  const read = await readDocx(file)
  const settled = await savedDocx({
    ...read,
    doc: read.content,
    layout: { ...DEFAULT_LAYOUT, ...read.layout },
    title: '',
    toc,
    comments: read.comments?.map(resolve(read.comments[1].id)),
  })
  const last = await readDocx(settled.bytes)
  expect(commentsOn(last.content.content[0])).toHaveLength(2)
  expect(last.comments?.map(({ text, resolved }) => [text, resolved])).toContainEqual(['Page?', true])
})

test.each([
  ['PAGEREF _Ref1 \\h', 'crossRef'],
  ['SEQ Figure \\* ARABIC', 'seqField'],
])('a comment within what a field shows is one on the field: %s', async (code, type) => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const shown = `<w:commentRangeStart w:id="0"/>${words('4')}<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>`
  const field = `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}${shown}${mark('end')}`
  // What the PAGEREF row points to. The SEQ row has no use for it.
  const target = `<w:bookmarkStart w:id="1" w:name="_Ref1"/>${words('Here')}<w:bookmarkEnd w:id="1"/>`
  const file = withPart(
    wordFile(p(words('Before ') + field + words(' after')), p(target)),
    'comments',
    `<w:comment w:id="0" w:author="Layla">${p(words('Sure?'))}</w:comment>`,
  )
  const { content } = await readDocx(file)
  // A field is read as one node, with no text node inside it that could hold the mark. So the
  // field itself has to carry the comment, and the words before and after it none.
  const commented = content.content[0].content!.filter(node => commentsOn(node).length)
  expect(commented.map(node => node.type)).toEqual([type])
  expect((await changed(file, asItIs)).xml).toContain(shown)
})

test('a comment on two paragraphs outlives the first, and a box that was moved its old place', async () => {
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const thread = { id: 'c', author: 'Layla', text: 'Both?', createdAt: 1e12, resolved: false, replies: [] }
  const mark = (text: string) => [{ type: 'text', text, marks: [{ type: 'comment', attrs: { id: 'c' } }] }]
  const file = wordFile(CLAUSE, p(words('One')), p(words('Two')), p(words('Beside') + box))
  const both = await changed(
    file,
    ({ content }) => {
      content[1].content = mark('One')
      content[2].content = mark('Two')
    },
    {},
    [thread],
  )
  const { bytes, xml } = await changed(both.bytes, ({ content }) => {
    // The comment marked something in two paragraphs and now does in one. CommentPatch sees 1 < 2,
    // takes it that an end of the range may be lost, and writes the comment anew around what is
    // left.
    content.splice(1, 1)
    // The box is read as a block of its own after the paragraph it stands in. With One gone the
    // blocks are the clause at 0, Two at 1, Beside at 2 and the box at 3.
    content[3].attrs = { ...content[3].attrs, width: 321 }
  })
  expect(xml).toContain('w:val="Clause"')
  // Once, as a box that is written anew must not also stay where the file had it.
  expect(xml.match(/In the box/g)).toHaveLength(1)
  const again = await readDocx(bytes)
  expect(again.comments).toMatchObject([{ text: 'Both?' }])
  expect(JSON.stringify(again.content.content[1])).toContain('"comment"')
})

// Each row is the text before, within and after the comment, in place of "within [seven days] from
// today". In the second row the letters up to "days" are the same and just the edges have moved,
// to the middle of one word and the end of the next; in the third an edge falls within a word.
test.each([
  ['', 'ten days', ' from today'],
  ['with', 'in seven', ' days'],
  ['within ', 'se', 'ven'],
  ['after ', 'one week', ' here'],
])('a comment keeps to its words when those at its edges are written anew: %s[%s]%s', async (...parts) => {
  const [before, inside, after] = parts
  const thread = { id: 'c', author: 'Me', text: 'Look', createdAt: 1, resolved: false, replies: [] }
  const content = [marked('within '), marked('seven days', 'c'), marked(' from today')]
  // Leaves out nodes without text, such as the one before the comment in the first row.
  const setText = (doc: DocumentJson, nodes: NodeJson[]) => {
    doc.content[0].content = nodes.filter(({ text }) => text)
  }
  const first = await changed(wordFile(p(words('within'))), doc => setText(doc, content), {}, [thread])
  const second = await changed(first.bytes, doc => {
    // The id is taken from the document as it was read again, where the commented words are the
    // second of three nodes; the one given above need not hold in this reading.
    const id = doc.content[0].content![1].marks![0].attrs!.id
    setText(doc, [marked(before), marked(inside, id), marked(after)])
  })
  // The group captures nothing, so the pieces are just what lies between the marks: the second is
  // what the range encloses, in however many runs.
  const [, text] = second.xml.split(/<w:commentRange(?:Start|End)[^>]*>/)
  expect(text.replace(/<[^>]*>/g, '')).toBe(inside)
})

test('a deleted comment takes no other along, also where the file ties none together', async () => {
  const threads = ['one', 'two'].map(text => ({
    ...{ id: text, author: 'Me', text, createdAt: 1, resolved: false, replies: [] },
  }))
  const both = await changed(
    wordFile(p(words('Rent'))),
    ({ content: [line] }) => {
      line.content = [marked('Rent', 'one'), marked(' is '), marked('due', 'two')]
    },
    {},
    threads,
  )
  const archive = openArchive(both.bytes)
  // Without the part that ties comments and without the numbers of their paragraphs, all these
  // paragraphs look alike. If repliesTo compared them regardless, each comment would pass for a
  // reply to the other and go with it.
  const untied = writeArchive(
    archive.names
      .filter(name => !name.includes('commentsExtended'))
      .map(name => ({ name, content: archive.text(name)!.replace(/ w14:paraId="\w*"/g, '') })),
  )
  const { comments = [] } = await readDocx(untied)
  expect(comments.map(({ text }) => text)).toEqual(['one', 'two'])
  const { bytes } = await changed(untied, doc => {
    doc.content[0].content![0].marks = []
  })
  expect((await readDocx(bytes)).comments).toMatchObject([{ text: 'two' }])
  // The two comments were numbered 500000 and 500001 when they were added. That the second still
  // has its number shows that it stayed and was not written anew.
  expect(openArchive(bytes).text('word/comments.xml')).toMatch(/<w:comment w:id="500001"/)
})

test('an answer to a comment of a file that ties none is an answer there too, and leaves it its picture', async () => {
  const picture = '<w:r><w:drawing><g/></w:drawing></w:r>'
  const comment = `<w:comment w:id="0" w:author="Agency">${p(words('With tax?') + picture)}</w:comment>`
  // The reference stands in a formatted run within a tracked insertion. When the old mark is taken
  // out, the run has nothing but its properties and counts as hollow; with the run gone the
  // insertion is empty and hollow too, so neither is left behind.
  const marked = `<w:commentRangeStart w:id="0"/>${words('48,750')}<w:commentRangeEnd w:id="0"/><w:ins w:id="9" w:author="Agency"><w:r><w:rPr><w:b/></w:rPr><w:commentReference w:id="0"/></w:r></w:ins>`
  const file = withPart(wordFile(p(marked)), 'comments', comment)
  const { comments = [], content, layout, ...parsed } = await readDocx(file)
  const answer = { author: 'Layla', text: 'Yes', createdAt: 1 }
  // The answer and the new state make this a thread to be written anew. Its author and text are as
  // before, though, so elementsOf finds the file's own element for it, and the picture, which the
  // thread's text doesn't tell of, is kept.
  const answered = [{ ...comments[0], resolved: true, replies: [answer] }]
  // What else was read is passed on as it came, and the default layout fills in what the file's
  // doesn't say.
  const { bytes } = await savedDocx({
    ...parsed,
    ...{ doc: content, comments: answered, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout },
  })
  expect((await readDocx(bytes)).comments).toMatchObject([
    { text: 'With tax?', resolved: true, replies: [{ text: 'Yes' }] },
  ])
  expect(openArchive(bytes).text('word/comments.xml')).toContain(picture)
  expect(openArchive(bytes).text('word/document.xml')).not.toContain('<w:ins')
})

test('an answered comment keeps the number by which other parts of the file know it', async () => {
  const line = p(words('With tax?')).replace('<w:p>', '<w:p w14:paraId="7AD47A87">')
  const marked = `<w:commentRangeStart w:id="0"/>${words('48,750')}<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>`
  const file = [
    ['comments', `<w:comment w:id="0" w:author="Agency">${line}</w:comment>`],
    ['commentsExtended', '<w15:commentEx w15:paraId="7AD47A87" w15:done="0"/>'],
  ].reduce((bytes, [kind, content]) => withPart(bytes, kind, content), wordFile(p(marked)))
  const { comments = [], content, layout, ...parsed } = await readDocx(file)
  const answered = [{ ...comments[0], replies: [{ author: 'Layla', text: 'Yes', createdAt: 1 }] }]
  const { bytes } = await savedDocx({
    ...parsed,
    ...{ doc: content, comments: answered, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout },
  })
  // The pattern takes both paraId and paraIdParent, in the order in which they are written, and
  // the second group is the value.
  const numbers = (part: string) =>
    [
      ...openArchive(bytes)
        .text(`word/${part}.xml`)!
        .matchAll(/:(paraId\w*)="(\w+)"/g),
    ].map(([, , id]) => id)
  const [own, answer] = numbers('comments')
  expect(own).toBe('7AD47A87')
  // The first tie names the comment, the second the answer and then its parent. The file's former
  // tie of the comment has to make way for the new one: with both there, its number would come
  // twice at the start.
  expect(numbers('commentsExtended')).toEqual([own, answer, own])
})

test('an answer below others leaves each of them its words, author and number, also where two say the same', async () => {
  const said = [
    ['Agency', 'With tax?'],
    ['Karim', 'Yes'],
    ['Layla', 'Since June'],
    ['Karim', 'Yes'],
  ]
  const ids = said.map((_, i) => `7AD47A8${i}`)
  const range = (mark: (id: number) => string) => said.map((_, i) => mark(i)).join('')
  const marked = `${range(id => `<w:commentRangeStart w:id="${id}"/>`)}${words('48,750')}${range(id => `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`)}`
  const comment = ([author, text]: string[], i: number) =>
    `<w:comment w:id="${i}" w:author="${author}">${p(words(text)).replace('<w:p>', `<w:p w14:paraId="${ids[i]}">`)}</w:comment>`
  // All but the first are tied to the first, so the four comments are one thread with three
  // replies.
  const tie = (id: string, i: number) =>
    `<w15:commentEx w15:paraId="${id}"${i ? ` w15:paraIdParent="${ids[0]}"` : ''} w15:done="0"/>`
  const file = [
    ['comments', said.map(comment).join('')],
    ['commentsExtended', ids.map(tie).join('')],
  ].reduce((bytes, [kind, content]) => withPart(bytes, kind, content), wordFile(p(marked)))
  const { comments = [], content, layout, ...parsed } = await readDocx(file)
  const answer = { author: 'Layla', text: 'Thanks', createdAt: 1 }
  const { bytes } = await savedDocx({
    ...parsed,
    ...{ doc: content, comments: [{ ...comments[0], replies: [...comments[0].replies, answer] }] },
    ...{ title: '', toc: [], layout: { ...DEFAULT_LAYOUT, ...layout } },
  })
  const [thread, ...others] = (await readDocx(bytes)).comments ?? []
  expect(others).toEqual([])
  // Karim says the same twice. elementsOf takes each comment of the file out of its list once it
  // is matched, so the second Yes gets the fourth comment and not the second again, and both keep
  // their own numbers.
  expect([thread, ...thread.replies].map(({ author, text }) => [author, text])).toEqual([
    ...said,
    ['Layla', 'Thanks'],
  ])
  const numbers = [
    ...openArchive(bytes)
      .text('word/comments.xml')!
      .matchAll(/paraId="(\w+)"/g),
  ]
  // Four known numbers in their old order, then some number for the new answer.
  expect(numbers.map(([, id]) => id)).toEqual([...ids, expect.anything()])
})

test('answers keep their comments when another program has numbered all of them anew', async () => {
  const range = (id: number, text: string) =>
    p(
      `<w:commentRangeStart w:id="${id}"/>${words(text)}<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`,
    )
  const said = (text: string, id: number) =>
    `<w:comment w:id="${id}" w:author="Agency">${p(words(text))}</w:comment>`
  const file = withPart(
    wordFile(range(0, 'Rent'), range(1, 'Keys')),
    'comments',
    ['Tax?', 'Two?'].map(said).join(''),
  )
  // One round of opening, answering the comment at this place and saving. The other threads are
  // passed on as they were read.
  const answered = async (bytes: Uint8Array, place: number, ...answers: string[]) => {
    const { comments = [], content, layout, ...parsed } = await readDocx(bytes)
    const replies = answers.map(text => ({ author: 'Layla', text, createdAt: 1 }))
    const now = comments.map((thread, i) =>
      i === place ? { ...thread, replies: [...thread.replies, ...replies] } : thread,
    )
    const saved = await savedDocx({
      ...{ ...parsed, doc: content, comments: now, title: '', toc: [] },
      layout: { ...DEFAULT_LAYOUT, ...layout },
    })
    return saved.bytes
  }
  const archive = openArchive(await answered(file, 0, 'Yes'))
  const numbers = [...archive.text('word/comments.xml')!.matchAll(/w:id="(\d+)"/g)].map(([, id]) => id)
  // Gives each comment its place in the comments part as its number. The comment that stayed is
  // written before those written anew, so Two? goes from 1 to 0, and the others follow. The
  // pattern covers ranges and references as well, so the marks in the text still point to their
  // comments.
  const renumbered = (xml: string) =>
    xml.replace(/(<w:comment\w* [^>]*w:id=")(\d+)/g, (_all, start, id) => start + numbers.indexOf(id))
  const returned = writeArchive(
    archive.names.map(name => ({ name, content: renumbered(archive.text(name)!) })),
  )
  // Looked up by its words, since the comments may come in another order after the first saving.
  const [other] = (await readDocx(returned)).comments!.flatMap(({ text }, i) => (text === 'Two?' ? i : []))
  const last = await answered(returned, other, 'All', 'of them')
  const { comments = [] } = await readDocx(last)
  const threads = comments.map(({ text, replies }) => [text, ...replies.map(reply => reply.text)].join(' '))
  expect(threads.sort()).toEqual(['Tax? Yes', 'Two? All of them'])
  const paragraphs = openArchive(last)
    .text('word/comments.xml')!
    .match(/paraId="\w+"/g)!
  // Five paragraphs: two questions and three answers. Answers are tied to comments by these
  // numbers, so if the second saving gave out one that the first had used, an answer would come
  // under the wrong question.
  expect(new Set(paragraphs).size).toBe(5)
})

test('a comment stays on its words when these come into another paragraph', async () => {
  const START = 'The rent of the flat, its garage and both of the gardens comes to 1,200'
  const thread = { id: 'c', author: 'Me', text: 'Look', createdAt: 1, resolved: false, replies: [] }
  const first = await changed(
    wordFile(p(words('Rent')), p(words('Keys')), CLAUSE),
    ({ content }) => {
      content[0].content = [
        marked(`${START} and is due within `),
        marked('seven days', 'c'),
        marked(' from today'),
      ]
    },
    {},
    [thread],
  )
  // Makes each change to the same saved file and returns the words that are marked when it is read
  // again, with a bar between nodes. The change gets all the lines and the nodes of the first.
  const commented = async (change: (lines: NodeJson[], parts: NodeJson[]) => unknown) => {
    const { bytes, xml } = await changed(first.bytes, ({ content }) => change(content, content[0].content!))
    expect(xml).toContain('w:val="Clause"')
    const { content, comments } = await readDocx(bytes)
    expect(comments).toMatchObject([{ text: 'Look' }])
    const found = content.content.flatMap(line => line.content ?? []).filter(({ marks }) => marks?.length)
    return found.map(({ text }) => text).join('|')
  }
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', content })
  const divided = await commented((lines, [before, ...rest]) =>
    lines.splice(0, 1, line(marked(START)), line({ ...before, text: ' and is due within ' }, ...rest)),
  )
  const joined = await commented((lines, parts) => lines.splice(0, 2, line(marked('Keys '), ...parts)))
  // The commented words are now in the document twice, yet the range stays on one of them. In
  // astray the wanted text is both copies, 18 letters without spaces, but it spans more than that
  // because other words lie between; the text under the file's range is part of it, so the comment
  // may stay.
  const copied = await commented((lines, parts) => lines.push(line(...parts)))
  expect([divided, joined, copied]).toEqual(['seven days', 'seven days', 'seven days'])
})

test('between notes, the comments of the file get numbers that no note has', async () => {
  const marked = `<w:commentRangeStart w:id="2"/>${words('Rent')}<w:commentRangeEnd w:id="2"/><w:r><w:commentReference w:id="2"/></w:r>`
  const comment = `<w:comment w:id="2" w:author="Agency">${p(words('With tax?', '<w:kern w:val="28"/>'))}</w:comment>`
  const note = [1, 2].map(id => `<w:footnote w:id="${id}">${p(words('By post'))}</w:footnote>`).join('')
  const saved = async (line: string) => {
    const file = withPart(withPart(wordFile(p(line)), 'comments', comment), 'footnotes', note)
    const { bytes, xml } = await changed(file, ({ content: [{ content }] }) => {
      content!.push({ type: 'text', text: ' is due' })
    })
    expect((await readDocx(bytes)).comments).toMatchObject([{ text: 'With tax?' }])
    const comments = openArchive(bytes).text('word/comments.xml')!
    expect(comments).toContain('<w:kern w:val="28"/>')
    // Four numbers: the start, the end and the reference in the text, then the comment itself.
    // They have to agree, or the marks would point to no comment.
    return [...(xml + comments).matchAll(/<w:comment\w* [^>]*w:id="(\d+)"/g)].map(([, id]) => id)
  }
  expect(await saved(marked)).toEqual(['2', '2', '2', '2'])
  // The comment has the same number as the note but stands before it, not between two. From the
  // first note to the last, beyondNotes finds no mark of a comment and changes nothing.
  expect(await saved(marked + reference(2))).toEqual(['2', '2', '2', '2'])
  // Here the marks lie between the first and the last note, so the comment's number, being below
  // FIRST_COMMENT, is replaced in all four places.
  const between = await saved(reference(1) + marked + reference(2))
  expect(between).toEqual(['500000', '500000', '500000', '500000'])
})
