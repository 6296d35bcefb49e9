/*
 * Renders a sound, a video file and an online video through `MediaView` to static markup. While
 * `live` stays true, only `exporting` decides whether a player element appears.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { el } from '../../testing/decks'
import { SlideContext } from './context'
import { MediaView } from './MediaView'

const SONG = el('song', { kind: 'media', media: 'audio', src: 'song.mp3' })
const FILM = el('film', { kind: 'media', media: 'video', src: 'film.mp4', poster: 'film.png' })
const ONLINE = el('online', { kind: 'media', media: 'video', online: 'https://youtu.be/aqz-KE-bpKQ' })

test.each([SONG, FILM, ONLINE])('$id has a player in the show and none in a film of it', el => {
  // Both cases share one context apart from `exporting`, so a difference in markup can come from
  // nothing else.
  const shown = (exporting: boolean) =>
    renderToStaticMarkup(
      <SlideContext value={{ live: true, exporting }}>
        <MediaView el={el} />
      </SlideContext>,
    )
  expect(shown(false)).toMatch(/<(audio|video|iframe)/)
  expect(shown(true)).not.toMatch(/<(audio|video|iframe)/)
})
