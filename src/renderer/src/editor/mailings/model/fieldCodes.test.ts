// biome-ignore-all lint/suspicious/noThenProperty: an attribute's name in stored documents
import { describe, expect, test } from 'vitest'
import { DEFAULT_ADDRESS, DEFAULT_GREETING, mergeInstruction, mergeNodeFromInstruction, OP_WORDS } from '..'

/** As a Word file's reader hands an instruction over: nested fields stand between braces. */
const fromFile = (code: string) => code.replaceAll('\ue002', '{').replaceAll('\ue003', '}')

const write = (type: string, attrs: object) => mergeInstruction({ type, attrs })!

// The expected codes pin down the escaping as well: blanks in a field name become underscores, a
// quote or backslash inside a text gets a backslash before it, and a line break in a text becomes
// a blank. Line breaks of an address picture stay as they are.
test.each([
  ['a field', 'mergeField', { name: 'First Name' }, 'MERGEFIELD "First_Name"'],
  [
    'a test that contains',
    'mergeIf',
    { field: 'First Name', op: 'contains', value: 'x', then: 'a "b"\nc', otherwise: '\\' },
    'IF \ue002MERGEFIELD "First_Name"\ue003 = "*x*" "a \\"b\\" c" "\\\\"',
  ],
  [
    'an empty test',
    'mergeRule',
    { kind: 'skipif', field: 'a', op: 'empty' },
    'SKIPIF \ue002MERGEFIELD "a"\ue003 = ""',
  ],
  [
    'a question',
    'mergeRule',
    { kind: 'ask', name: 'my name', prompt: 'Who?', value: 'me', once: '1' },
    'ASK my_name "Who?" \\d "me" \\o',
  ],
  [
    'a bare address',
    'mergeBlock',
    { ...DEFAULT_ADDRESS, company: '', postal: '' },
    'ADDRESSBLOCK \\f "<<_FIRST0_>><< _LAST0_>>" \\c 0 \\l 1033',
  ],
  [
    'a whole address',
    'mergeBlock',
    DEFAULT_ADDRESS,
    'ADDRESSBLOCK \\f "<<_FIRST0_>><< _LAST0_>>\n<<_COMPANY_\n>><<_STREET1_\n>><<_STREET2_\n>><<_CITY_>><<, _STATE_>><< _POSTAL_>><<\n_COUNTRY_>>" \\c 2 \\e "" \\l 1033',
  ],
  [
    'a greeting',
    'mergeBlock',
    { ...DEFAULT_GREETING, nameFormat: 'titleLast', greeting: 'Dear', ending: ',', fallback: '' },
    'GREETINGLINE \\f "<<_BEFORE_ Dear >><<_TITLE0_ >><<_LAST0_>><<_AFTER_ ,>>" \\l 1033',
  ],
])('mergeInstruction writes %s', (_name, type, attrs, code) => {
  expect(write(type, attrs)).toBe(code)
})

describe('what is written reads back', () => {
  // Each character here means something to the tokenizer outside quotes. Its braces hold no field
  // keyword, so an IF with this text is still read as a merge node.
  const tricky = 'a "quoted" \\ {text} = <x>'
  // The name has its underscore already: a blank would be written as one and not come back.
  const test0 = { field: 'City_Name', value: 'عمّان "الشرقية"' }
  // Attributes that a node does not use are spelled out as empty strings, because the reader fills
  // in the defaults of every rule and toEqual compares them. The two tests for emptiness need an
  // empty value, since the code that is written for them drops any other.
  const cases = [
    ...Object.keys(OP_WORDS).map(op => ({
      type: 'mergeIf',
      attrs: { ...test0, op, value: /empty/i.test(op) ? '' : test0.value, then: tricky, otherwise: '' },
    })),
    {
      type: 'mergeRule',
      attrs: { kind: 'nextif', ...test0, op: 'greaterEq', name: '', prompt: '', once: '' },
    },
    {
      type: 'mergeRule',
      attrs: { kind: 'fillin', prompt: tricky, value: tricky, once: '1', name: '', field: '', op: '' },
    },
    {
      type: 'mergeRule',
      attrs: { kind: 'set', name: 'n', value: tricky, prompt: '', once: '', field: '', op: '' },
    },
    {
      type: 'mergeBlock',
      attrs: { ...DEFAULT_ADDRESS, nameFormat: 'titleFirstMiddleLast', except: 'الأردن' },
    },
    { type: 'mergeBlock', attrs: { ...DEFAULT_GREETING, nameFormat: 'nick', greeting: tricky } },
  ]
  test.each(cases.map(node => [`${node.type} ${JSON.stringify(node.attrs)}`, node] as const))(
    '%s',
    (_name, node) => {
      // A new set for each case keeps the names of one ASK or SET from reaching another.
      expect(mergeNodeFromInstruction(fromFile(mergeInstruction(node)!), new Set())).toEqual(node)
    },
  )
})

test('REF is a merge rule only after the field that gives its value', () => {
  // The one set is shared by the three calls, so their order is the test: REF is refused, ASK puts
  // the name in, and the same REF is then taken, blanks around it or not.
  const names = new Set<string>()
  expect(mergeNodeFromInstruction('REF who', names)).toBeNull()
  mergeNodeFromInstruction('ASK who "?"', names)
  expect(mergeNodeFromInstruction(' REF who ', names)?.attrs).toMatchObject({ kind: 'ref', name: 'who' })
})

// The first two fail on their texts, one being a nested field and the other holding one inside its
// quotes. The third has no nested field to test, the fourth lacks the name that ASK needs, and the
// last falls through to the default.
test.each([
  ['a text that is a field', 'IF {MERGEFIELD a} = "1" {MERGEFIELD b} ""'],
  ['a text that holds a field', 'IF {MERGEFIELD a} = "1" "Dear {MERGEFIELD b}," ""'],
  ['a comparison of two texts', 'IF "a" = "b" "c" "d"'],
  ['a question without a name', 'ASK'],
  ['another keyword', 'PAGE'],
])('%s is no merge node', (_name, code) => {
  expect(mergeNodeFromInstruction(code, new Set())).toBeNull()
})

test('a block without a picture writes everything', () => {
  // With no \f switch the picture is empty, which turns on the company and the postal lines, and
  // with no \c switch the country counts as always.
  const node = mergeNodeFromInstruction('ADDRESSBLOCK', new Set())
  expect(node?.attrs).toEqual({ ...DEFAULT_ADDRESS, country: 'always' })
})
