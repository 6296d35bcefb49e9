/*
 * Each row gives followed() a link's address and its line before and after a change, then the
 * address that has to come out. Null stands for a link that must go, since it would still tell
 * what was taken out of the words.
 */
import { expect, test } from 'vitest'
import { followed } from './linkAddresses'

// In the row of +966-50-123-4567, 0501234567 shares its last nine digits with 966501234567, so
// these give way to 507654321 and 966 stays. The four digits of 2026 are too few to count, so that
// address is kept.
test.each([
  [
    'mailto:a.b@old.example',
    'Write (a.b@old.example) soon',
    'Write (c@new.example) soon',
    'mailto:c@new.example',
  ],
  [
    'https://old.example/',
    'See www.site or old.example.',
    'See www.site or new.example/x.',
    'https://new.example/x',
  ],
  ['mailto:a.b@old.example', 'to a.b@old.example', 'to ███.b@old.example', null],
  ['mailto:a.b@old.example', 'to a.b@old.example', 'for a.b@old.example', 'mailto:a.b@old.example'],
  ['https://else.example', 'the price list', 'the list', 'https://else.example'],
  ['mailto:ann.reed@a.example', 'Write to Ann Reed', 'Write to the tenant', null],
  ['mailto:ann.reed@a.example', 'Write to Anne Reed', 'Write to Ann Reed', 'mailto:ann.reed@a.example'],
  ['mailto:sales@a.example', 'Write to Sales', 'Write to us', 'mailto:sales@a.example'],
  ['tel:+966-50-123-4567', 'Call 050 123 4567 by 9', 'Call 050 765 4321 by 10', 'tel:+966507654321'],
  ['tel:0501234567', 'هاتف: +٩٦٦ ٥٠ ١٢٣ ٤٥٦٧', 'هاتف: محجوب', null],
  ['https://a.example/2/9925558810', 'ID 9925558810', 'ID 9925558811', 'https://a.example/2/9925558811'],
  ['https://a.example/2/9925558810', 'Ann Reed (ID 9925558810)', 'Ann Reed (ID withheld)', null],
  ['https://a.example/2026', 'Prices of 2026', 'Prices of 2027', 'https://a.example/2026'],
])('a link to %s from "%s" as "%s" leads to %s', (address, before, after, wanted) => {
  expect(followed(address, { before, after })).toBe(wanted)
})
