/*
 * Feeds youtubeId addresses built from the service's own host names and compares the id it takes
 * out, or null.
 */
import { expect, test } from 'vitest'
import { videoServiceOf } from '../../../common/videoService'
import { youtubeId } from './videoService'

const { host, shortHost, player } = videoServiceOf()

// An id needs six characters, so "abcde" gives null, and "v=" must follow "?" or "&", which "nov="
// does not.
test.each([
  [`https://www.${host}/watch?x=1&v=abcdefXYZ_-&t=4`, 'abcdefXYZ_-'],
  [`HTTPS://${shortHost.toUpperCase()}/abcdef?t=4`, 'abcdef'],
  [`https://m.${host}/shorts/abcdefg`, 'abcdefg'],
  [`${player}/embed/abcdefg`, 'abcdefg'],
  [`https://${host}/watch?v=abcde`, null],
  [`https://${host}/watch?nov=abcdefg`, null],
  ['https://example.com/watch?v=abcdefg', null],
])('the video of %s', (address, id) => {
  expect(youtubeId(address)).toBe(id)
})
