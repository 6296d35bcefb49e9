/*
 * Checks the pure parts of the update feed: which server addresses are accepted, how versions
 * compare, and what a manifest must hold. Nothing here touches the network or the disk.
 */
import { expect, test, vi } from 'vitest'
import { feedOf, isNewer, releaseIn } from './feed'

test.each([
  [undefined, null],
  ['', null],
  ['https://a.example/x//', 'https://a.example/x/updates'],
  ['http://127.0.0.1:80', 'http://127.0.0.1:80/updates'],
  ['http://a.example', null], // anybody on the way could send another program
  ['a.example', null],
])('the feed of %s', (server, feed) => {
  // Refused addresses are logged, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(feedOf(server)).toBe(feed)
})

// Parts compare as numbers, so 10 beats 9, and an absent third part counts as 0.
test.each([
  ['1.10.0', '1.9.3', true],
  ['1.9', '1.9.0', false],
  ['1.9.3', '1.10.0', false],
  ['2.0.0', '1.9.9', true],
])('%s is newer than %s: %s', (version, than, newer) => {
  expect(isNewer(version, than)).toBe(newer)
})

/**
 * The carriage return and the indented sha512 are traps: neither may end up in a field.
 */
const MANIFEST = `version: 1.2.0\r
files:
  - url: other.bin
    sha512: bbb==
path: 'setup-1.2.0.bin'
sha512: "aaa=="
`

test('a manifest names version, file and hash; without any of them it is refused', () => {
  expect(releaseIn(MANIFEST)).toEqual({ version: '1.2.0', file: 'setup-1.2.0.bin', hash: 'aaa==' })
  for (const [line, other] of [
    ['version: 1.2.0', ''],
    ["'setup-1.2.0.bin'", '../setup.bin'],
    ['sha512: "aaa=="', ''],
  ])
    expect(() => releaseIn(MANIFEST.replace(line!, other!))).toThrow('manifest')
})
