/*
 * Checks how columns are matched to address fields and what text one recipient then gives. The
 * tests share a record and the match guessed from its headings, and vary only the block's
 * attributes or the record.
 */
import { expect, test } from 'vitest'
import { addressText, DEFAULT_ADDRESS, DEFAULT_GREETING, effectiveMatch, greetingText } from '..'

/**
 * The headings differ in case, the street holds a line break and the country is in capitals, so
 * that matching, joining and comparing are all put to work.
 */
const RECORD = {
  'First Name': 'Sami',
  surname: 'Haddad',
  company: 'Acme',
  Street: 'Main\r\n 5',
  City: 'عمّان',
  state: 'العاصمة',
  zip: '11118',
  Country: 'JORDAN',
}
const match = effectiveMatch(Object.keys(RECORD))

test('columns are found by name, unless the user chose', () => {
  const columns = ['first_name', 'Given', 'البريد']
  expect(effectiveMatch(columns)).toMatchObject({ first: 'first_name', email: 'البريد', last: '' })
  // An empty choice stays empty although a column would fit; 'gone' is no longer in the list, so
  // it is guessed again.
  expect(effectiveMatch(columns, { first: 'Given', email: '', last: 'gone' })).toMatchObject({
    first: 'Given',
    email: '',
    last: '',
  })
})

test.each([
  ['whole', {}, 'Sami Haddad\nAcme\nMain 5\nعمّان، العاصمة 11118\nJORDAN'],
  ['without the home country', { except: ' Jordan ' }, 'Sami Haddad\nAcme\nMain 5\nعمّان، العاصمة 11118'],
  ['name alone', { company: '', postal: '' }, 'Sami Haddad'],
])('an address: %s', (_name, attrs, text) => {
  expect(addressText(RECORD, match, { ...DEFAULT_ADDRESS, ...attrs })).toBe(text)
})

test('a greeting without a title uses both names, without a name its own line', () => {
  const block = { ...DEFAULT_GREETING, nameFormat: 'titleLast', greeting: 'Dear', ending: ',' }
  expect(greetingText(RECORD, match, block)).toBe('Dear Sami Haddad,')
  // The match still names columns, but the empty record has none of them.
  expect(greetingText({}, match, block)).toBe(DEFAULT_GREETING.fallback)
})
