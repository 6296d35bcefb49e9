/*
 * Draws glyphs at known places, has them made into clusters and lines, and checks which texts are
 * read from them. Glyphs are listed in the order in which they are drawn, mostly from left to
 * right, so Arabic words appear backwards in the input and in reading order in the expected texts.
 * Most tests go the same way: draw, clustersOf, groupLines, then readLine for the reading order or
 * drawnText for the order on the page. Others change font, code, object or baseline of the drawn
 * glyphs first, since these decide how the same signs are read. The direction of lines among their
 * neighbours is checked too.
 */
import { expect, test } from 'vitest'
import { readAfterArabic, readBeforeLatin, readLine } from './arabic'
import { undrawnBorders } from './cells'
import { clustersOf } from './clusters'
import { directionAround } from './direction'
import { drawnText, groupLines } from './lines'
import type { Glyph } from './operations'

/**
 * Both are empty, so they differ only as objects: a test that gives glyphs OTHER_FONT parts them
 * from the rest by identity, not by a name.
 */
const FONT = {}
const OTHER_FONT = {}

/** Glyphs of size 10 from the left: each a text, or a text with its width and the gap before it. `|` ends a text object. */
function draw(items: readonly (string | readonly [text: string, w: number, gap?: number])[]): Glyph[] {
  // x is the right end of the last glyph, not the place of the next one: a gap is added to it
  // first, and a negative gap moves back over what was drawn.
  let [x, object] = [0, 0]
  return items.flatMap(item => {
    if (item === '|') {
      // The mark takes no room and gives no glyph; only the glyphs after it carry the next number.
      object++
      return []
    }
    // A plain text is 4 wide, or 0 if it has a combining mark, so that the mark stays at the end
    // of the glyph before it. "ab" is drawn at 0 and 4.
    const [text, w, gap = 0] = typeof item === 'string' ? [item, /\p{Mn}/u.test(item) ? 0 : 4] : item
    x += gap + w
    return { text, x: x - w, w, baseline: 100, size: 10, font: FONT, object }
  })
}

/**
 * One entry for each line: null where a cluster has no source for its text, else the text as read
 * with true for a line that runs from the right.
 */
const read = (glyphs: Glyph[]) =>
  groupLines(clustersOf(glyphs, [])).map(({ clusters }) =>
    clusters.some(({ source }) => source === 'none') ? null : readLine(clusters, true)?.text,
  )

// Gaps decide much here. With 16 before both "b" and "c" the three letters are one line; with 16
// and then 22 each is a line of its own. A new text object lowers the limit: after "a b|" a gap of
// 5 begins a cell, while one of 3 only parts words. Negative gaps imitate programs that draw from
// the right: after a letter at 0 to 4, a gap of -8 puts the next one at -4 to 0. Expected null
// means that the text cannot be told, which must not turn into a wrong word.
test.each<[string, Parameters<typeof draw>[0], (string | null | undefined)[]]>([
  ['lam-alef keeps its letters in reading order', ['م', '\ufefc', 'س'], ['سلام']],
  ['no blank is guessed in a word where blanks are drawn', ['ث', ['ت', 4, 2], ' ', 'ب'], ['ب تث']],
  ['a gap is a blank where none is drawn', ['ث', ['ت', 4, 2], 'ب'], ['بت ث']],
  ['half a vowel mark in a name tells nothing', ['م', 'ا', 'ي', 'أ⍏'], [null]],
  ['columns are lines of their own', ['a', ['b', 4, 15], ...'     c'], ['a', 'b', 'c']],
  [
    'a line set from end to end is one, however wide its blanks',
    ['a', ' ', ['b', 4, 16], ' ', ['c', 4, 16]],
    ['a b c'],
  ],
  [
    'so is one whose blanks stand in the middle of their gaps, and whose last word is underlined',
    ['a', [' ', 3, 9], ['b', 4, 9], [' ', 3, 9], ['c', 4, 9], [' ', 3, 9], '|', ['d', 4, 9]],
    ['a b c d'],
  ],
  ['columns have gaps of their own', ['a', ' ', ['b', 4, 16], ' ', ['c', 4, 22]], ['a', 'b', 'c']],
  ['cells are text objects that no blank joins', [...'a b|', ['c', 4, 5]], ['a b', 'c']],
  ['a clause stands apart from its number', [...'3.1.', ['a', 4, 8], ...' b'], ['3.1.', 'a b']],
  ['amounts are cells, though no blank is drawn at all', [...'1.5|', ['2', 4, 5]], ['1.5', '2']],
  ['a word of its own text object stays in its line', [...'a b|', ['c', 4, 3]], ['a b c']],
  ['a blank under the next letter parts nothing', ['a', ' ', ['b', 4, -4]], ['ab']],
  ['a mark is drawn before its letter', ['ا', '\u064b', 'ر', 'ك'], ['كرًا']],
  ['a mark is drawn after its letter', ['م', '\u0651', 'ت', ' ', 'ب', '\u064e', ' ', 'و'], ['و بَ تمّ']],
  ['a mark of letters drawn from the right', ['ك', ['ر', 4, -8], ['\u064b', 0], ['ا', 4, -8]], ['كرًا']],
  ['letters drawn from the right, the next one under the last', ['د', ['ا', 4, -7], ['ق', 8, 3.6]], ['قدا']],
  [
    'letters drawn from the right that reach over the last one',
    ['ر', ['ا', 3, -4.6], ['س', 6, -8.4]],
    ['راس'],
  ],
  ['an alef over its lam, in a word drawn from the right', ['س', ['ل', 6, -10], ['ا', 3, -5.8]], ['سلا']],
  ['a non-joiner stays between its letters', ['ا', 'ه', ['\u200c', 0], 'ش', 'و'], ['وش\u200cها']],
  ['brackets named by their shape', [...'(ب) و'], ['و (ب)']],
  ['brackets named as they were typed', [...')ب( و'], ['و (ب)']],
  ['an amount in brackets named as they were typed', [...')1,250('], ['(1,250)']],
  ['an amount in brackets named by their shape', [...'(1,250)'], ['(1,250)']],
  ['a comma that stands apart behind a name in brackets', [...'امو ، (TU) يف'], ['في (TU) ، وما']],
  ['a colon at the right end of Arabic words, in a file whose lines run from the left', [...'ةي:'], ['ية:']],
  ['its last words in quotation marks', [...'ةفاضإ» رتخا».'], ['اختر «إضافة».']],
  ['a sentence that was typed in a paragraph from the left', [...'مدختسن Excel انه.'], ['نستخدم Excel هنا.']],
  ['the number of a point before brackets', [...'(ة) فشك (2'], ['2) كشف (ة)']],
  ['brackets of which only the outer ones were turned', [...')HL-7 (a) x('], ['(HL-7 (a) x)']],
  ['a bracket that a line above has opened', [...'.)C:/Data'], ['C:/Data).']],
  ['a number that ends a paragraph', [...'.1084'], ['1084.']],
  ['brackets side by side, all turned', [...')1( )2('], ['(1) (2)']],
  ['a bracket that closes a number', [...'1) HL (a)'], ['1) HL (a)']],
  ['a number in the run of a Latin word', [...'ب |Windows 10| و'], ['و Windows 10 ب']],
  ['a number beside a Latin word', [...'ب |GB| |16| و'], ['و 16 GB ب']],
  ['a number kept together by hard blanks', [...'1 730,50 ب'], ['ب 1\u00a0730,50']],
  ['one that ordinary blanks have turned round', [...'318 245 74 ب'], ['ب 74 245 318']],
  ['a full stop tells the direction', [...'Say مع.'], ['Say عم.']],
  ['a square stays one', [...'5 m²'], ['5 m²']],
  ['ligatures with turned bytes', ['o', '\u6600\ucf00', 'c', 'e', '\u7400\u6900'], ['officeti']],
  ['a lam-alef of two glyphs', ['م', ['ا', 0], '\u0651', 'ل', 'س'], ['سلّام']],
  [
    'an alef on the last of letters drawn from the right',
    ['خ', ['ل', 4, -8], ['ا', 0, -4], ['ل', 4, -4]],
    [null],
  ],
  ['an Arabic ligature with turned bytes', ['م', '\u4406\u2706', 'س'], ['سلام']],
  ['a ligature named with a mark that is drawn apart', ['م', ['\u0644\u064b\u0627', 6], 'س'], ['سلام']],
  ['a mark on the lam of a ligature', [['\u064b', 0, 3], ['\ufefc', 6, -3], 'ي'], ['يلًا']],
  ['a mark on its alef', [['\u064b', 0], ['\ufefc', 6], 'ي'], ['يلاً']],
  ['a hamza drawn apart', ['و', ['\u0654', 0, 1], ['ا', 4, -1]], ['أو']],
  ['a number beside its unit, among Arabic in one text object', [...'ب GB 16 و'], ['و 16 GB ب']],
  ['strokes under a percentage', ['ب', ' ', ['$', 4], ['%', 6, -0.6], '2', ' ', 'و'], ['و 2% ب']],
  ['a bracket that reaches over a figure', [...'in', ' ', ['(', 4], ['2', 4, -0.6], '4', ')'], ['in (24)']],
  ['stray dots', ['ا', ['\u0125', 0], 'ب'], [null]],
  ['strokes of a justified line', ['ة', ['ـ', 4], ['ـ', 4, -3], 'ي', 'و'], ['وية']],
  ['strokes by the name of a sign', ['ة', ['$', 4], ['$', 4, -3], 'ي', ['$', 4], 'و'], ['وية']],
  ['a stroke that was typed', ['م', ['ـ', 4], 'ه'], ['هـم']],
  ['a sign that was typed', ['م', '/', 'ه'], ['ه/م']],
  ['control characters', ['ا', '\u0003', 'ب'], [null]],
])('%s', (_name, items, expected) => {
  expect(read(draw(items))).toEqual(expected)
})

test('several blanks are one in the text, and counted where they stand one after the other', () => {
  const blanksIn = (items: Parameters<typeof draw>[0]) =>
    groupLines(clustersOf(draw(items), [])).map(({ clusters }) => clusters[1]!.blanks)
  expect(read(draw([...'a   b']))).toEqual(['a b'])
  // The second cluster is the blank, and it stands for all three.
  expect(blanksIn([...'a   b'])).toEqual([3])
  // The second blank is drawn from 5 to 9 over the first one at 4 to 8, so the two do not follow
  // each other and no count is expected.
  expect(blanksIn(['a', ' ', [' ', 4, -3], 'b'])).toEqual([undefined])
})

test('numbers go on from a Latin word also where their fonts part them', () => {
  // The pattern picks the glyphs that get the other font. The same words can thus be parted by
  // font, by text object or by both.
  const readIn = (text: string, foreign: RegExp) =>
    read(draw([...text]).map(glyph => (foreign.test(glyph.text) ? { ...glyph, font: OTHER_FONT } : glyph)))
  expect(readIn('ب |SA|03 8000 12| و', /[A-Z]/)).toEqual(['و SA03 8000 12 ب'])
  expect(readIn('ب |USD| 500| و', /[A-Z]/)).toEqual(['و USD 500 ب'])
  expect(readIn('ب |GB| |16| و', /[A-Z]/)).toEqual(['و 16 GB ب'])
  // Digits share the font of the Latin letters here, but each group is an object of its own. The
  // code that has digits itself still keeps its order, while "GB" and "16" change places in the
  // next line.
  expect(readIn('ب |SA03| |8000| |12| و', /\w/)).toEqual(['و SA03 8000 12 ب'])
  expect(readIn('ب |GB| |16| و', /\w/)).toEqual(['و 16 GB ب'])
  expect(readIn('ب |AM| |10:30| و', /[\w:]/)).toEqual(['و 10:30 AM ب'])
  expect(readIn('ب |mAh| |5000| و', /\w/)).toEqual(['و 5000 mAh ب'])
  expect(readIn('ب |USD| |2,400.00| و', /[\w,.]/)).toEqual(['و USD 2,400.00 ب'])
  // This and the next line differ only in the object of the blank. Drawn together with the number,
  // it keeps "USD" first; as an object of its own, it lets the number come first.
  expect(readIn('ب |USD| 500| و', /[بو]/)).toEqual(['و USD 500 ب'])
  expect(readIn('ب |USD| |500| و', /[بو]/)).toEqual(['و 500 USD ب'])
})

test('a gap in Arabic text is a blank where it is as wide as those that another font draws', () => {
  // The gap before the second letter runs from 4 to 7 and is as wide as the drawn blank, 3. It is
  // read as a blank only when that blank is in another font.
  const glyphs = draw(['ث', ['ت', 4, 3], [' ', 3], 'ب'])
  const inOther = glyphs.map(glyph => (glyph.text === ' ' ? { ...glyph, font: OTHER_FONT } : glyph))
  expect([glyphs, inOther].map(read)).toEqual([['ب تث'], ['ب ت ث']])
  // Here the blanks come first, at 4.2, 7.6 and 21, and the letters are drawn after them from 0
  // on. The gaps between the letters are 3.4 wide. The middle one, from 13.4 to 16.8, holds no
  // drawn blank, since that blank lies over the lam-alef at 7.4 to 13.4, but is expected to part
  // the words like the others.
  const drawnFirst = draw([
    [' ', 2.6, 4.2],
    [' ', 2.6, 0.8], // over the lam-alef
    [' ', 2.6, 10.8],
    ['ت', 4, -23.6],
    ['\ufefb', 6, 3.4],
    ['ب', 4, 3.4],
    ['ث', 4, 3.4],
  ]).map(glyph => (glyph.text === ' ' ? { ...glyph, font: OTHER_FONT } : glyph))
  expect(read(drawnFirst)).toEqual(['ث ب لا ت'])
})

test('brackets may be named by their shape, and quotation marks as they were typed', () => {
  // Read from the right, the marks « and » come in the order in which they are named, while the
  // brackets have to be turned. One answer for all signs of the line would spoil one of the pairs.
  expect(read(draw([...'و (AB) »ب« ت']))).toEqual(['ت «ب» (AB) و'])
})

test('a blank of what a scan was read as parts its words, however wide they are drawn', () => {
  // The last letter stands at 14 to 18 and covers most of the blank at 15 to 19. Among visible
  // glyphs a blank that is covered by the next letter parts nothing, as the table above has it;
  // isUnseen makes the difference.
  const unseen = draw([...'a b', ['c', 4, -1], ' ', ['d', 4, -5]]).map(glyph => ({
    ...glyph,
    isUnseen: true,
  }))
  expect(read(unseen)).toEqual(['a bc d'])
})

test('text that is drawn over itself is there once, and looks bold where the copy stands aside', () => {
  const over = (aside: number) => {
    const glyphs = draw([...'all in'])
    // The copy is an object of its own, as when a program draws the whole text a second time.
    const copy = glyphs.map(glyph => ({ ...glyph, x: glyph.x + aside, object: 1 }))
    const [line, ...others] = groupLines(clustersOf([...glyphs, ...copy], []))
    expect([drawnText(line!), others]).toEqual(['all in', []])
    return line!.clusters.some(({ isThickened }) => isThickened)
  }
  // An exact copy leaves no trace, and one that is 0.3 aside marks clusters as thickened. In both
  // cases there must be one line with the text once.
  expect([0, 0.3].map(over)).toEqual([false, true])
})

test('a tick is no letter, whatever key it was typed with, and stays where a list has it', () => {
  // Only the glyph that stands for the tick gets the named font; the letters around it keep
  // theirs.
  const ticked = (text: string, name: string) =>
    read(draw([...text]).map(glyph => (/[4ü\uf0fc]/.test(glyph.text) ? { ...glyph, font: { name } } : glyph)))
  expect(ticked('a 4 b', 'ZapfDingbats')).toEqual(['a ✔ b'])
  expect(ticked('a ü b', 'ABCDEF+Wingdings-Regular')).toEqual(['a ✓ b'])
  // U+F0FC is the code of "ü", U+00FC, moved up by F000 into the private area, where symbol fonts
  // are often mapped. Both must give the same tick.
  expect(ticked('a \uf0fc b', 'Wingdings')).toEqual(['a ✓ b'])
  // At the start of a line the tick is left out of the text, unlike between two words.
  expect(ticked('ü b', 'ABCDEF+Wingdings-Regular')).toEqual(['b'])
  // A font of signs for which no tick is known gives null and not the "4" that was typed, while an
  // ordinary font keeps its figure.
  expect(ticked('a 4 b', 'Webdings')).toEqual([null])
  expect(ticked('a 4 b', 'Arial')).toEqual(['a 4 b'])
})

test('letters that are set apart are words, whether their blanks are drawn or not', () => {
  // Every letter is 4 wide with 2.5 before it, so 2.5 is the usual distance here and no blank.
  const spaced = [...'NONDISC'].map(letter => [letter, 4, 2.5] as const)
  expect(read(draw([...spaced, [' ', 4, 2.5], ...spaced]))).toEqual(['NONDISC NONDISC'])
  // The gap of 7 stands out from the others and is read as a blank; the 2.5 after the "A" is not.
  expect(read(draw([...spaced, ['A', 4, 7], ...spaced]))).toEqual(['NONDISC ANONDISC'])
  // Among letters that touch, a gap of 3 is enough for a blank, though it is hardly wider than the
  // 2.5 above.
  expect(read(draw([...'of', ['i', 4, 3], 't', ['i', 4, 3], 's']))).toEqual(['of it is'])
})

test('strokes that a font of renumbered glyphs does not name are no letters', () => {
  // The two dots overlap by 1, as pieces of a drawn stroke do.
  const glyphs = draw(['ل', ['.', 4], ['.', 4, -1], 'م', ' ', 'ا'])
  const coded = (codes: readonly number[]) => glyphs.map((glyph, i) => ({ ...glyph, code: codes[i] }))
  // The blank has code 1 instead of 32, which shows that the font's codes are its own. Code 46
  // then does not prove a full stop, and the dots are dropped.
  expect(read(coded([7, 46, 46, 9, 1, 2]))).toEqual(['ا مل'])
  // With the blank at its usual code 32 the same dots are believed and stay in the text.
  expect(read(coded([7, 46, 46, 9, 32, 2]))).toEqual(['ا م..ل'])
  const words = draw([...'م ل:ا']).map((glyph, i) => ({ ...glyph, code: [9, 32, 7, 1, 2][i] }))
  expect(read(words)).toEqual(['ا:ل م'])
  const box = draw([...':\ufe8f.\ufeb9']).map((glyph, i) => ({ ...glyph, code: [1, 111, 46, 112][i] }))
  expect(read(box)).toEqual(['ص.ب:']) // a point behind a letter that does not go on
  // The second stroke carries a told text by its span, an index into the list given to clustersOf.
  // That letter is kept, and only the other stroke is dropped. drawnText lists the signs from the
  // left, so the words are not turned.
  const told = coded([7, 46, 46, 9, 1, 2]).map((glyph, i) => (i === 2 ? { ...glyph, x: 8, span: 0 } : glyph))
  expect(groupLines(clustersOf(told, ['ح'])).map(drawnText)).toEqual(['لحم ا'])
  // Six strokes, each 1 wide, fill the room between two letters. Their text is the form feed with
  // its own code 12, and none of them may get into the word.
  const thin = Array.from({ length: 6 }, () => ['\f', 1] as const)
  const stretched = draw(['ل', ...thin, 'م', ' ', 'ا']).map(glyph => ({
    ...glyph,
    code: glyph.text === '\f' ? 12 : 7,
  }))
  expect(read(stretched)).toEqual(['ا مل'])
  const bracket = draw([...'،)م(']).map((glyph, i) => ({ ...glyph, code: [40, 41, 9, 48][i] }))
  expect(read(bracket)).toEqual(['(م)،'])
  // § has code 164 in Mac Roman, so a code that differs from Unicode does not mean by itself that
  // the font was renumbered. The blank is at 32, and the point at 46 stays.
  const macRoman = draw([...'§ م.ل']).map((glyph, i) => ({ ...glyph, code: [164, 32, 7, 46, 9][i] }))
  expect(read(macRoman)).toEqual(['ل.م §'])
})

test('letters that differ by their dots alone cannot be told where the file has lost the text of the dots', () => {
  const isLost = (word: string, ...told: string[]) => {
    // A dot in the word stands for a mark without width; it is drawn at the end of the letter
    // before it.
    const glyphs = draw([...word].map(letter => (letter === '.' ? [letter, 0] : letter)))
    const marked = glyphs.map(glyph => {
      if (glyph.text === '.') return { ...glyph, text: '\ufffd', span: 0 }
      // The letter that is told gets span 1, since the list below has the entry for the marks
      // first.
      return glyph.text === told[0] ? { ...glyph, span: 1 } : glyph
    })
    return clustersOf(marked, ['', ...told]).some(({ source }) => source === 'none')
  }
  // The same word is lost or not depending on whether the file tells one of its letters.
  expect([isLost('دن.ن.لا'), isLost('دن.ن.لا', 'د'), isLost('ةمجرتلاو رش.نلا')]).toEqual([true, false, true])
})

test('a number at the start of a line reads otherwise where its paragraph goes on from Arabic', () => {
  const [line] = groupLines(clustersOf(draw([...'وه ،2026-114']), []))
  // The line is read by itself first, because readAfterArabic takes that reading as its second
  // argument.
  const alone = readLine(line!.clusters, true)!
  expect(alone.text).toBe('2026-114، هو')
  // Only the parts of the number change places, from 2026-114 to 114-2026; the word and the comma
  // stay as they are.
  expect(readAfterArabic(line!.clusters, alone)?.text).toBe('114-2026، هو')
})

test('a line that begins with what goes on from a Latin word of the line above is read after a mark', () => {
  const [line] = groupLines(clustersOf(draw([...'.احابص Codeine 9 mgو ةرم 5 mg']), []))
  // The line is read from the right but starts with "5 mg", so the expected text begins with a
  // left-to-right mark, U+200E, which is easily missed in a comparison.
  expect(readLine(line!.clusters, true)?.text).toBe('\u200e5 mg مرة وCodeine 9 mg صباحا.')
})

test('a number that goes with Arabic words is drawn apart from the Latin ones before it', () => {
  const readFromLeft = (drawn: string) => {
    const [line] = groupLines(clustersOf(draw([...drawn]), []))
    // With false the line is read as one that runs from the left, unlike in read.
    return readLine(line!.clusters, false)?.text
  }
  // The number is drawn to the left of the word and comes after it in reading order. In the next
  // cases it belongs to "Total:" and is read before the word.
  expect(readFromLeft('No. / |15| مقر')).toBe('No. / رقم 15')
  expect(readFromLeft('Total: 25| رانيد')).toBe('Total: 25 دينار')
  expect(readFromLeft('Total: |25| |رانيد')).toBe('Total: 25 دينار') // in bold or another colour
})

// Baselines grow downwards, so subtracting 4 and 5 raises two letters. Read from the right, the
// word starts 5 up, goes on at 4 and ends on the line.
test('a word whose letters climb from its last one stands in the line of the others', () => {
  const glyphs = draw([...'ب منع ب']).map((glyph, i) => ({
    ...glyph,
    baseline: 100 - [0, 0, 0, 4, 5, 0, 0][i]!,
  }))
  expect(read(glyphs)).toEqual(['ب عنم ب'])
})

test('a limit in an Arabic column keeps its sign, if its file tells how that was typed', () => {
  // This hides the outer read: readLine gets bare signs without places, so only their order, their
  // source and namesTyped can decide.
  const read = (drawn: string, source: string, namesTyped = false) => {
    const signs = [...drawn].map(text => ({ text, object: 1, source }))
    return readLine(signs, true, namesTyped)
  }
  expect(read('200 <', 'actualText')).toMatchObject({ text: '< 200', rtl: true })
  expect(read('200 <', 'font', true)).toMatchObject({ text: '< 200', rtl: true })
  expect(read('200 >', 'font')).toMatchObject({ text: '200 >', rtl: false }) // as it looks
  // The sign on the left with typed names gives the same text as the first two cases, but in a
  // line that runs from the left. That is why rtl is checked along with the text.
  expect(read('< 200', 'font', true)).toMatchObject({ text: '< 200', rtl: false })
})

test('signs at the end of a line read otherwise where its paragraph goes on in Latin letters', () => {
  const readTwice = (drawn: string) => {
    const [line] = groupLines(clustersOf(draw([...drawn]), []))
    const alone = readLine(line!.clusters, true)!
    // The second entry is undefined where the next line changes nothing, so a caller can keep the
    // first reading.
    return [alone.text, readBeforeLatin(line!.clusters, alone)?.text]
  }
  expect(readTwice('Palm & مسا')).toEqual(['اسم & Palm', 'اسم Palm &'])
  // The hyphen is drawn right after the address. Alone, the line reads it before the address; with
  // Latin letters following, it stays at the end.
  expect(readTwice('info@palm- مسا')).toEqual(['اسم -info@palm', 'اسم info@palm-'])
  expect(readTwice('Palm مسا')).toEqual(['اسم Palm', undefined])
  expect(readTwice('.مسا')).toEqual(['اسم.', undefined])
})

test('a border parts what stands on either side, even where blanks fill the row', () => {
  const glyphs = draw([...'a b c'])
  const border = { x: glyphs[1]!.x + 2, top: 80, bottom: 110 }
  // The first border, at 6, spans the baseline of 100 and cuts through the blank after "a". The
  // second, at 14, ends at 92, above the letters' baseline, and must not part "b" and "c".
  const lines = groupLines(clustersOf(glyphs, []), [border, { x: glyphs[3]!.x + 2, top: 80, bottom: 92 }])
  expect(lines.map(drawnText)).toEqual(['a', 'b c'])
})

test('letters that this program has put over their ink stay words where another program has printed the page', () => {
  // The spans below point into this list. The third entry is a letter with its mark, and so the
  // step after it is 12 and not 6.
  const told = ['د', 'ا', 'ّد', 'ح', 'و']
  const letters = draw(['،', '،', '،', '،', ' ', '،']).map((glyph, i) => {
    const x = [0, 6, 12, 24, 30, 34][i]! // a letter is wider with its mark
    // The letters have no width of their own, so their extent has to come from elsewhere. The
    // blank keeps its width and gets no span; the letter after it takes the last one, 4.
    return { ...glyph, x, ...(glyph.text === ' ' ? { font: OTHER_FONT } : { w: 0, span: Math.min(i, 4) }) }
  })
  // The ink covers 0 to 30 and 34 to 40, with the gap between the words at 30 to 34.
  const ink = draw([
    ['\u200b', 30],
    ['\u200b', 6, 4],
  ]).map(glyph => ({ ...glyph, font: OTHER_FONT }))
  const glyphs = [...ink, ...letters]
  expect(groupLines(clustersOf(glyphs, told)).map(({ clusters }) => readLine(clusters, true)?.text)).toEqual([
    'و حدّاد',
  ])
})

test('narrow columns of running text are drawn one after the other', () => {
  const rows = (order: readonly (readonly [text: string, x: number, baseline: number])[]) => {
    const glyphs = order.flatMap(([text, x, baseline]) =>
      draw([...text]).map(glyph => ({ ...glyph, x: glyph.x + x, baseline })),
    )
    return groupLines(clustersOf(glyphs, [])).map(drawnText)
  }
  const [a, b, c, d] = [
    ['a b', 0, 100],
    ['c d', 0, 112],
    ['e f', 20, 100],
    ['g h', 20, 112],
  ] as const
  // The first column is drawn to its end before the second begins, and the 8 between them parts
  // the rows. Drawn row by row, as in the next case, the same glyphs are joined across that gap.
  expect(rows([a, b, c, d])).toEqual(['a b', 'e f', 'c d', 'g h'])
  expect(rows([a, c, b, d])).toEqual(['a b e f', 'c d g h'])
})

test('cells are parted by their fills, marked words are not', () => {
  const glyphs = draw([...'ab', ['c', 4, 2.8], 'd'])
  const linesIn = (h: number, ...sides: [number, number][]) => {
    const fills = sides.map(([x, end]) => ({ x, y: 103 - h, w: end - x, h }))
    return groupLines(clustersOf(glyphs, []), undrawnBorders(fills)).map(drawnText)
  }
  // The letters end at 8 and go on at 10.8, so the edge at 9.4 leaves 1.4 on either side. The
  // fills reach from 86 to 103, around the baseline of 100.
  expect(linesIn(17, [-1, 9.4], [9.4, 19.8])).toEqual(['ab', 'cd'])
  // Fills of 12 with the same sides are only as high as marked words and must not part the line.
  expect(linesIn(12, [-1, 9.4], [9.4, 19.8])).toEqual(['ab cd'])
  expect(linesIn(17, [0, 10.8], [10.8, 18.8])).toEqual(['ab cd']) // in a high font
  // The edge is the same as in the case above, but the second fill goes on to 40, far past its
  // last letter at 18.8. That tells a cell from a mark.
  expect(linesIn(17, [0, 10.8], [10.8, 40])).toEqual(['ab', 'cd']) // cells without a margin
})

test('cells of several lines are parted by their fills, though their words reach both edges', () => {
  const line = draw([
    ['a', 20],
    ['b', 20, 2.8],
  ])
  const linesIn = (glyphs: Glyph[], h: number) => {
    // The fills meet at 22.8, where the second word begins, so neither leaves a margin beside that
    // edge.
    const fills = [0, 22.8].map(x => ({ x, y: 103 - h, w: x ? 20 : 22.8, h }))
    return groupLines(clustersOf(glyphs, []), undrawnBorders(fills)).map(drawnText)
  }
  expect(linesIn(line, 17)).toEqual(['a b'])
  const lower = line.map(glyph => ({ ...glyph, baseline: 88 }))
  // A second row 12 above the first lies in the same fills, now 30 high. Each row has to be parted
  // at the edge, hence four lines.
  expect(linesIn([...line, ...lower], 30)).toHaveLength(4)
})

test('a line with Arabic at one end runs as the lines that it is flush with', () => {
  const at = (text: string, x: number, baseline: number) =>
    draw([...text]).map(glyph => ({ ...glyph, x: glyph.x + x, baseline }))
  const glyphs = [
    at('Sum', 0, 20),
    at('ت ب و', 200, 40),
    at('Net ب', 0, 60),
    at('PDF ب', 200, 80),
    at('PDF ب', 90, 99),
  ]
  const lines = groupLines(clustersOf(glyphs.flat(), []))
  // The first two lines only serve as neighbours. The third begins at 0 like "Sum", the fourth
  // spans 200 to 220 like the Arabic line, and the last is flush with neither.
  expect(lines.slice(2).map(directionAround(lines))).toEqual([false, true, true])
})

test('the far edge of justified lines does not tell where they begin', () => {
  const lineAt = (text: string, x: number, row: number) =>
    draw([...text]).map(glyph => ({ ...glyph, x: glyph.x + x, baseline: 100 + 20 * row, object: row }))
  const runsFromRight = (indented: string, x: number, full: string) => {
    // Nine full rows from 0 to 48 outvote nothing by themselves: both their edges are even, so
    // only the script of the rows and the indent of the first line are left to tell.
    const rows = Array.from({ length: 9 }, (_none, row) => lineAt(full, 0, row + 1))
    const lines = groupLines(clustersOf([...lineAt(indented, x, 0), ...rows.flat()], []))
    return directionAround(lines)(lines[0]!)
  }
  // The line ends at 32 and is flush on the left, yet must run from the right. In the next case it
  // begins at 16 and ends at 48 with the rows, and must run from the left.
  expect(runsFromRight('PDF بببب', 0, 'ب'.repeat(12))).toBe(true)
  expect(runsFromRight('Nets ببب', 16, 'a'.repeat(12))).toBe(false)
})

test('a page of Arabic lines that all begin at the left runs from there', () => {
  const page = (isFlushLeft: boolean) => {
    const glyphs = Array.from({ length: 9 }, (_none, row) =>
      draw([...'ب'.repeat(row + 3)]).map(glyph => ({
        ...glyph,
        x: isFlushLeft ? glyph.x : 200 - glyph.x,
        baseline: 100 + 20 * row,
        object: row,
      })),
    )
    const lines = groupLines(clustersOf(glyphs.flat(), []))
    return new Set(lines.map(directionAround(lines)))
  }
  expect([true, false].map(page)).toEqual([new Set([false]), new Set([true])])
})

test('raised and lowered letters are of the line that they stand in', () => {
  const small = (glyph: Glyph, rise: number) => ({ ...glyph, size: 6, baseline: glyph.baseline - rise })
  // "th" and the "2" of "m2" rise by 4, and the "2" of "H2O" sinks by 2, all at size 6.
  const glyphs = draw([...'14th m2 H2O']).map((glyph, i) =>
    [2, 3, 6].includes(i) ? small(glyph, 4) : i === 9 ? small(glyph, -2) : glyph,
  )
  expect(read(glyphs)).toEqual(['14th m2 H2O'])
  // A large initial with its baseline 20 lower reaches over the small line but does not belong to
  // it.
  const initial = { ...glyphs[0]!, size: 30, baseline: 120, x: -4 }
  expect(read([initial, ...draw([...'nce'])])).toEqual(['nce', '1'])
})

test('what was written on the dots, strokes and boxes of a form is text of its own', () => {
  const writtenOn = (form: string, text: string, at: number, rise = 0) => {
    // The pen's glyphs are laid over the form by x and rise, and object 9 keeps them apart from
    // the form's own.
    const pen = draw([...text]).map(glyph => ({
      ...glyph,
      x: glyph.x + at,
      baseline: glyph.baseline - rise,
      object: 9,
    }))
    return read([...draw([...form]), ...pen])
  }
  // The dots run from 24 to 88 and the date from 30 to 70. What is left of the dots on both sides
  // must not show up as a text.
  expect(writtenOn('Date: ................', '30.12.2026', 30)).toEqual(['Date:', '30.12.2026'])
  expect(writtenOn('________________', 'Amman', 10, 2)).toEqual(['Amman'])
  expect(writtenOn('................ :مسا', 'يماس', 20, 5)).toEqual(['سامي', 'اسم:'])
  expect(writtenOn('..../..../....', '30.12.2026', 8)).toEqual(['30.12.2026'])
  for (const box of '☐◻') expect(writtenOn(`${box} rent`, 'x', 0)).toEqual(['x', 'rent'])
  expect(writtenOn('buy ☐ rent', 'x', 16)).toEqual(['buy', 'rent', 'x'])
  // The dots end at 60, just where "12" begins. Nothing is written on them, so they stay and the
  // figures join the line.
  expect(writtenOn('Prices ........', '12', 60)).toEqual(['Prices ........12'])
})

test('a watermark is no part of the lines that it stands behind', () => {
  // Its baseline of 104 lies between the rows at 100 and 112, and its letter is 60 wide, so by
  // place alone it would touch both.
  const mark = { ...draw([['D', 60]])[0]!, size: 100, baseline: 104 }
  const [first, second] = ['abc', 'def'].map((text, row) =>
    draw([...text]).map(glyph => ({ ...glyph, baseline: 100 + 12 * row, object: row + 1 })),
  )
  expect(groupLines(clustersOf([mark, ...first!, ...second!], [])).map(drawnText)).toEqual([
    'abc',
    'D',
    'def',
  ])
})

test('a letter whose mark is drawn apart, without a text, cannot be told', () => {
  const isTold = (word: string) => {
    // The blank at the end keeps the tested word apart from the words before it.
    const others = 'نوناقلا نسحلا بتكملا '
    const glyphs = draw([...(others + word)].map(text => (text === '.' ? ['\ufffd', 0] : text)))
    // Only the dots have no width, so they alone get a span.
    const marked = glyphs.map(glyph => (glyph.w ? glyph : { ...glyph, span: 0 }))
    return clustersOf(marked, ['']).every(({ source }) => source !== 'none')
  }
  expect(['عبر.ا', 'عب.را', 'عبرا'].map(isTold)).toEqual([false, false, true])
})
