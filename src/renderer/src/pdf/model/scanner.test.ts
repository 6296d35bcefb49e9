/*
 * Feeds short pieces of source to a Scanner and compares the operands that come back. The helper
 * reads one value and turns the bytes of a string into Latin-1 text, so that cases can be written
 * as plain text; any other value passes through as it is. The later tests keep one scanner over
 * several calls, because its place and its last operator carry over.
 */
import { expect, test } from 'vitest'
import { toLatin1 } from './objects'
import { Scanner } from './scanner'

const text = (source: string) => {
  const value = new Scanner(source).value()
  return value && typeof value === 'object' && 'str' in value ? toLatin1(Uint8Array.from(value.str)) : value
}

test.each([
  ['nested brackets stay', '(a(b)c)', 'a(b)c'],
  ['an escaped bracket ends nothing', '(a\\)b)', 'a)b'],
  ['an octal escape is one byte', '(a\\053b)', 'a+b'],
  ['a backslash joins two lines', '(a\\\r\nb\\\nc)', 'abc'],
  ['any other escape is the letter', '(\\q\\n)', 'q\n'],
  ['hexadecimal digits may stand apart, and an odd one gets a 0', '<4 1 4>', 'A@'],
  ['a text without an end runs to the end', '(abc', 'abc'],
])('a string: %s', (_name, source, expected) => {
  expect(text(source)).toBe(expected)
})

test('operands, operators, comments and strays', () => {
  const scanner = new Scanner('/A#20B -.5 [1 (x) true] % no\n<</K(>>)>> ) Tj')
  const values = Array.from({ length: 5 }, () => scanner.value())
  expect(values).toEqual([
    { name: 'A B' },
    -0.5,
    [1, { str: [120] }, true],
    { dict: '<</K(>>)>>' },
    undefined,
  ])
  // The stray bracket has given nothing and left no operator, which tells it from one; the next
  // call goes on behind it.
  expect(scanner.word).toBe('')
  expect([scanner.value(), scanner.word]).toEqual([undefined, 'Tj'])
})

test('the data of an inline picture may hold its own end sign', () => {
  // The first two EI have no white space before them and the third runs on into x, so just the one
  // after the line break ends the data.
  const scanner = new Scanner('BI /W 1 ID xEI.EI EIx\nEI Q')
  scanner.at = 2
  scanner.skipInlineImage()
  expect([scanner.value(), scanner.word]).toEqual([undefined, 'Q'])
})
