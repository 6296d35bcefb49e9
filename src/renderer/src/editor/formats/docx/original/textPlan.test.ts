/*
 * Checks planOf together with joinFields on small runs of document XML. Each row gives a run, its
 * text before and after, and the old place of each new letter; planned makes leaves of the run,
 * joins its fields and flattens the resulting steps. The string shows which elements stay and on
 * which side of them new letters land.
 */
import { expect, test } from 'vitest'
import { parseXml, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { joinFields, type Leaf, planOf } from './textPlan'

const mark = (type: string) => `<w:fldChar w:fldCharType="${type}"/>`
/**
 * Without ffData the marks stay only while the words do: "Mar" over "May" leaves just "Ma +r".
 */
const FIELD = `${mark('begin')}<w:instrText>DATE</w:instrText>${mark('separate')}<w:t>May</w:t>${mark('end')}`
/**
 * The ffData lets the marks outlive another answer; the answer holds letters 4 and 5.
 */
const ANSWER = `<w:t>No. </w:t><w:fldChar w:fldCharType="begin"><w:ffData/></w:fldChar>${mark('separate')}<w:t>12</w:t>${mark('end')}<w:t>!</w:t>`
const COMMENT = '<w:commentRangeStart/><w:t>ten</w:t><w:commentRangeEnd/>'

/** A text whose comments stand in brackets, as letters with a node for each part. */
const lettersOf = (text: string) =>
  text.split(/(\[.*?\])/).flatMap(part => {
    // Letters of a part must share this one object: planOf compares nodes by identity and would
    // otherwise keep them one by one.
    const node: NodeJson = { type: 'text', text: part }
    return [...part.replace(/[[\]]/g, '')].map(letter => ({ text: letter, node }))
  })

/** Letters that stayed, "+" for new ones, and the names of elements without letters. */
function planned(xml: string, before: string, after: string, from: readonly number[]): string {
  let start = 0
  const elements = parseXml(`<w:r>${xml}</w:r>`).children as XmlElement[]
  const leaves = elements.map((element): Leaf => {
    // Code such as DATE has no letters. The leaves of ANSWER start at 0, 4, 4, 4, 6 and 6.
    const length = element.local === 't' ? element.children.join('').length : 0
    start += length
    return { element, chain: [], length, start: start - length }
  })
  // Must run before planOf, as it sets the field on the leaves themselves, which decides whether
  // marks stay.
  joinFields(leaves, () => false)
  const [was, is] = [before, after].map(lettersOf)
  const steps = planOf({
    ...{ leaves, was, is, from },
    commentsOf: node => (node?.text?.startsWith('[') ? [1] : []),
    edge: () => [],
  })
  return steps
    .flatMap(step => {
      if (step.kind === 'pass')
        return step.leaf.element.attributes['w:fldCharType'] ?? step.leaf.element.local
      if (step.kind === 'keep')
        return was
          .slice(step.from, step.to)
          .map(({ text }) => text)
          .join('')
      // An add step is empty here, and the empty array keeps it from leaving a stray space.
      return step.kind === 'type' ? `+${step.letters.map(({ text }) => text).join('')}` : []
    })
    .join(' ')
}

const KEPT = [0, 1, 2]
/**
 * The bookmark ends before letter 3. Letters written over 3 to 5 go behind its mark, those
 * inserted before 3 go in front.
 */
const MARKED = '<w:t>abc</w:t><w:bookmarkEnd/><w:t>: d</w:t>'
test.each([
  ['letters in the middle of a run', '<w:t>abc</w:t>', 'abc', 'abxc', [0, 1, -1, 2], 'ab +x c'],
  ['text behind a field', FIELD, 'May', 'May 1', [...KEPT, -1, -1], 'begin instrText separate May end + 1'],
  ['another word in a field', FIELD, 'May', 'Mar', [0, 1, -1], 'Ma +r'],
  [
    'another answer in a form',
    ANSWER,
    'No. 12!',
    'No. 345!',
    [0, 1, 2, 3, -1, -1, -1, 6],
    'No.  begin separate +345 end !',
  ],
  [
    'another beginning of an answer in a form',
    ANSWER,
    'No. 12!',
    'No. 32!',
    [0, 1, 2, 3, -1, 5, 6],
    'No.  begin separate +3 2 end !',
  ],
  ['words over an answer and more', ANSWER, 'No. 12!', 'No. x', [0, 1, 2, 3, -1], 'No.  +x'],
  ['no answer any more', ANSWER, 'No. 12!', 'No. !', [0, 1, 2, 3, 6], 'No.  !'],
  [
    'words before an answer',
    ANSWER,
    'No. 12!',
    'No. x12!',
    [0, 1, 2, 3, -1, 4, 5, 6],
    'No.  +x begin separate 12 end !',
  ],
  [
    'words over those behind a bookmark',
    MARKED,
    'abc: d',
    'abc: e',
    [...KEPT, -1, -1, -1],
    'abc bookmarkEnd +: e',
  ],
  [
    'a word at the end of a bookmark',
    MARKED,
    'abc: d',
    'abcx: d',
    [...KEPT, -1, 3, 4, 5],
    'abc +x bookmarkEnd : d',
  ],
  [
    'a word behind a comment',
    COMMENT,
    '[ten]',
    '[ten]s',
    [...KEPT, -1],
    'commentRangeStart ten commentRangeEnd +s',
  ],
  [
    'a word over a comment’s',
    COMMENT,
    '[ten]',
    '[six]',
    [-1, -1, -1],
    'commentRangeStart +six commentRangeEnd',
  ],
])('%s', (_name, xml, before, after, from, expected) => {
  expect(planned(xml, before, after, from)).toBe(expected)
})
