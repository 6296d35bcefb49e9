/*
 * Checks that the looks of a line's letters stay on the right ones when retyped changes its text.
 * Four tests compare the ranges of the parts. The last follows widened blanks through textRuns to
 * the text drawn.
 */
import { expect, test } from 'vitest'
import { textRuns } from './families'
import { partsIn, retyped } from './parts'

/** Raised letters in braces. */
function read(marked: string) {
  const parts = [...marked.matchAll(/\{(.*?)\}/g)].map(({ index, 1: letters = '' }, i) => {
    // Each earlier pair of braces shifts the index by two: the second one in 'm{2} and m{3}' opens
    // at 10, its letter stands at 8.
    const from = index - 2 * i
    return { from, to: from + letters.length, scale: 0.6, rise: 0.4 }
  })
  return { text: marked.replace(/[{}]/g, ''), parts }
}

// A raised part does not grow at its end, so the comma typed behind m2 stands on the line.
test.each([
  ['14{th} day', '15{th} day'],
  ['14{th} day', 'on the 14{th} day'],
  ['120 m{2}', '1200 m{2}'],
  ['120 m{2}', '120 m{2}, net'],
  ['m{2} and m{3}', 'm{2} or m{3}'],
  ['a note{12}', 'a note{13}'],
  ['a note{1} here', 'a note here'],
  ['1{st} day', 'final day'],
  ['plain', 'other'],
])('%s becomes %s', (before, after) => {
  const wanted = read(after)
  expect(retyped(read(before), wanted.text)).toEqual(wanted)
})

test('letters typed into a line look like those that they replace or follow', () => {
  const line = {
    text: 'Rent: 900 (net)',
    parts: [
      { from: 6, to: 9, bold: true },
      { from: 9, to: 15, scale: 0.7 },
    ],
  }
  // The amount is two letters longer, so the bold part ends at 11 and the next moves by 2.
  expect(retyped(line, 'Rent: 1,250 (net)').parts).toEqual([
    { from: 6, to: 11, bold: true },
    { from: 11, to: 17, scale: 0.7 },
  ])
  expect(retyped(line, 'Rent: 900 (net) now').parts).toEqual([line.parts[0], { from: 9, to: 19, scale: 0.7 }])
  expect(retyped(line, 'Rents: 900 (net)').parts?.[0]).toEqual({ from: 7, to: 10, bold: true })
})

test('a name that is typed over by a longer one is underlined as a whole, also before a blank', () => {
  let line = { text: 'For Mona here', parts: [{ from: 4, to: 8, under: 0.1 }] }
  // At 'Sara ' two blanks adjoin; the caret at 9 marks the first as typed, so it takes the
  // underline before it and 'Ali' can go on from there.
  for (const typed of ['S', 'Sara', 'Sara ', 'Sara A', 'Sara Ali'])
    line = retyped(line, `For ${typed} here`, 4 + typed.length)
  expect(line).toEqual({ text: 'For Sara Ali here', parts: [{ from: 4, to: 12, under: 0.1 }] })
})

test('of a line that is pasted anew, each word that changes keeps its look, and those between keep theirs', () => {
  const bold = (text: string, words: readonly string[]) =>
    words.map(word => ({ from: text.indexOf(word), to: text.indexOf(word) + word.length, bold: true }))
  const [old, text] = ['On 12 March the firm Mona Ltd pays', 'On 9 June the firm Samira Ltd pays']
  const line = { text: old, parts: bold(old, ['12 March', 'Mona']) }
  expect(retyped(line, text)).toEqual({ text, parts: bold(text, ['9 June', 'Samira']) })
})

test('blanks between two things in one line stay as wide while words around them change', () => {
  const letters = [...'No. 7 Date: 5'].map((text, i) => ({ text, look: i === 5 ? { blanks: 4 } : {} }))
  const line = { text: 'No. 7 Date: 5', family: 'Arial', parts: partsIn(letters) }
  const drawn = (text: string, caret?: number) =>
    textRuns(retyped(line, text, caret))
      .map(run => run.text)
      .join('')
  expect(drawn('No. 7 Date: 16')).toBe('No. 7    Date: 16')
  // The caret at 9 places the typed 'on ' from 6, behind the wide blank; typed letters don't take
  // over its width.
  expect(drawn('No. 7 on Date: 5', 9)).toBe('No. 7    on Date: 5')
  expect(drawn('No. 12 Date: 5')).toBe('No. 12    Date: 5')
})
