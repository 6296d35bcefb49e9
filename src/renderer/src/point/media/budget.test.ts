/*
 * Checks that an image as long as the whole budget takes nothing from it, while a film does: the
 * 400 characters it leaves are room for 300 bytes.
 */
import { expect, test } from 'vitest'
import { deckWith, el, slideOf } from '../testing/decks'
import { MEDIA_BUDGET, roomLeft } from './budget'

const address = (type: string, length: number) => `data:${type};base64,`.padEnd(length, 'A')

test('photographs leave the room for films and sounds as it is', () => {
  const photo = el('photo', { kind: 'image', src: address('image/jpeg', MEDIA_BUDGET) })
  const film = el('film', { kind: 'media', media: 'video', src: address('video/mp4', MEDIA_BUDGET - 400) })
  const roomBeside = (other: typeof film) =>
    roomLeft(deckWith([slideOf('a', [photo]), slideOf('b', [other])]))
  expect([photo, film].map(roomBeside)).toEqual([(MEDIA_BUDGET * 3) / 4, 300])
})
